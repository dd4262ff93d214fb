// The part of an in-place transposition that changes the shape of the matrix.
//
// Cut A into blocks of side x side elements, and call a column of a block a "run". If every block has been
// transposed where it stands, the runs are already those of the result; they only lie in the wrong places.
// For 4 x 2 elements in blocks of side 2:
//
//      a e      blocks      a b      runs       a b c d
//      b f   ---------->    e f    -------->    e f g h
//      c g    transposed    c d     moved
//      d h                  g h
//
//    ab cd ef gh         ae cg bf dh          ae bf cg dh       in memory
#pragma once

#include "common/views.hpp"

namespace vtr::trans {

// Moves the runs of the m x n matrix A to their places in the n x m matrix with the leading dimension `ldb`.
// `side` divides m, n and both leading dimensions. With side 1, this is a whole transposition.
template <Element T>
void move_runs(Index m, Index n, Index side, Matrix<T> a, Index ldb);

}  // namespace vtr::trans
