// The order in which a product or a solve of level 2 adds its terms. It decides the last bits of a result and
// differs from one variant to the next, so it is data: each algorithm has one body and a table of orders
// (orders.hpp). This file explains a row of such a table.
//
// clang-format off
// Columns are taken in *groups* of neighbours, so that an element of a vector is loaded once for several of
// them. Take y += alpha A x in double precision, for a symmetric A of order 6 whose lower triangle is stored.
// Its row in the table is
//
//     {dense | lower, {.columns = 4, .update = "y0123", .block = "y0s,y01s,y012s,y0123s",
//                      .block_dots = "123,23,3,", .stripes = {2}}}
//
//                  the group        leftovers
//              0    1    2    3      4    5
//          0  a00                               -.
//          1  a10  a11                           | the group's diagonal *block*
//          2  a20  a21  a22                      |
//          3  a30  a31  a32  a33                -'
//          4  a40  a41  a42  a43    a44         -. the rows *beside* the block
//          5  a50  a51  a52  a53    a54  a55    -'
//
// A stored element serves twice: column c is added to y with the factor fc = alpha xc, and it forms a dot
// product sc with x, which stands for the row c that is not stored. All sums below run from the left.
//
// `update` spells the sum for a row beside the block. A digit is the term from that column of the group, and
// y is the old value:
//
//     "y0123"     y4 := y4 + a40 f0 + a41 f1 + a42 f2 + a43 f3            and the same for y5
//
// `block_dots` spells how the four dot products begin, with commas between them. The rows beside the block
// follow in two `stripes`: even and odd rows have sums of their own, which are added at the end.
//
//     "123"       s0 = (a10 x1 + a20 x2 + a30 x3 + a40 x4) + (a50 x5)
//     "23"        s1 = (         a21 x2 + a31 x3 + a41 x4) + (a51 x5)
//     "3"         s2 = (                  a32 x3 + a42 x4) + (a52 x5)
//     ""          s3 = (                           a43 x4) + (a53 x5)
//
// `block` spells the four rows of the block; s is alpha times the row's dot product:
//
//     "y0s"       y0 := y0 + a00 f0                            + alpha s0
//     "y01s"      y1 := y1 + a10 f0 + a11 f1                   + alpha s1
//     "y012s"     y2 := y2 + a20 f0 + a21 f1 + a22 f2          + alpha s2
//     "y0123s"    y3 := y3 + a30 f0 + a31 f1 + a32 f2 + a33 f3 + alpha s3
//
// Columns 4 and 5 fill no group. They are taken one at a time, by a later row of the table with `columns` 1.
// clang-format on
#pragma once

#include <string_view>

#include "common/vec.hpp"
#include "common/views.hpp"

namespace vtr::blas {

// One or more short sums, with commas between them. Each character is a term and the terms are added from
// the left, but a pair of brackets makes one term: "01y(23)" is ((t0 + t1) + y) + (t2 + t3).
struct Spelling {
    char text[32] = {};

    constexpr Spelling(const char* letters) : Spelling(std::string_view(letters)) {}
    constexpr Spelling(std::string_view letters) { letters.copy(text, letters.size()); }

    constexpr std::string_view view() const { return text; }
    constexpr bool empty() const { return view().empty(); }
    constexpr bool contains(char letter) const { return std::ranges::count(text, letter) > 0; }

    // Sum number `row` for a group of so many columns. Digits beyond the group are dropped, so that a
    // spelling for four columns serves narrower groups too.
    constexpr Spelling of(int columns, int row = 0) const {
        Spelling sum = "";
        int size = 0;
        int commas = 0;
        for (const char letter : view()) {
            const bool beyond_group = letter >= '0' + columns && letter <= '9';
            if (letter == ',') {
                ++commas;
            } else if (commas == row && !beyond_group) {
                sum.text[size++] = letter;
            }
        }
        return sum;
    }
};

// The value of the single sum S, where term(Constant<letter>) gives the value of a letter.
template <Spelling S, class Term>
VTR_INLINE auto spelled_sum(Term term) {
    constexpr std::string_view all = S.view();
    constexpr bool ends_in_bracket = all.ends_with(')');
    constexpr size_t cut = ends_in_bracket ? all.rfind('(') : all.size() - 1;
    if constexpr (cut == 0) {
        return term(Constant<all[0]>{});
    } else {
        constexpr Spelling last =
            ends_in_bracket ? all.substr(cut + 1, all.size() - cut - 2) : all.substr(cut);
        const auto so_far = spelled_sum<Spelling(all.substr(0, cut))>(term);
        return so_far + spelled_sum<last>(term);
    }
}

// How a long sum is split into partial sums, its lanes; their number is a power of two. The terms come in
// steps of `step`, and term i goes to lane i mod `lanes`; lane 0 holds the value that the sum starts with.
// The lanes are folded by halves, and then the terms of an incomplete last step follow one by one. With two
// lanes and steps of four, seven terms give
//
//     (start + t0 + t2) + (t1 + t3) + t4 + t5 + t6
struct Stripes {
    int lanes = 1;
    int step = lanes;

    bool operator==(const Stripes&) const = default;
};

// What the stripes count as one term.
enum class Terms {
    single,
    paired,       // the sum of two neighbours
    half_paired,  // as `paired`, but the first two neighbours of a step go to lane 0 one by one
};

// In a band the columns of a group begin and end at different rows. The rows that only some of them have are
// *ragged* (sweep.hpp draws them), and a dot product takes them one by one.
enum class Ragged {
    in_turn,  // where its way down or up the column meets them
    first,    // before the rows that all columns have
    last,     // after those
};

struct Order {
    int columns = 1;                  // in a group: 1, 2 or 4
    bool leftovers_first = false;     // the columns that fill no group come before the groups
    Spelling update = "y0123";        // a row beside the block
    Spelling block = "";              // the rows of the block; each table says what its letters mean
    Spelling block_dots = "";         // symmetric products only: the block's terms of the dot products
    Stripes stripes = {};             // for the dot product of a group's first column,
    Stripes later_stripes = stripes;  // and of the others; single columns of a triangle take the two in turn
    Terms terms = Terms::single;      // other than single only for single columns
    bool upward = false;              // dot products go from the last row to the first
    Ragged ragged = Ragged::in_turn;
};

// What an order may depend on. Each line below is a property, and a call has one flag of each. The edge
// columns of a band are those that the matrix cuts short; all other columns are in the middle.
namespace variant {

using Flags = unsigned;

// clang-format off
enum : Flags {
    s = 1 << 0, d = 1 << 1, c = 1 << 2, z = 1 << 3,    // the precision
    dense = 1 << 4, packed = 1 << 5, band = 1 << 6,
    upper = 1 << 7, lower = 1 << 8,                    // the stored triangle
    plain = 1 << 9, conjugated = 1 << 10,              // whether op conjugates
    non_unit = 1 << 11, unit = 1 << 12,                // the diagonal
    contiguous = 1 << 13, strided = 1 << 14,           // whether all the vectors have increment 1
    middle = 1 << 15, edge = 1 << 16,
};
inline constexpr Flags properties[] = {s | d | c | z, dense | packed | band, upper | lower,
                                       plain | conjugated, non_unit | unit, contiguous | strided,
                                       middle | edge};
// clang-format on

inline constexpr Flags any = 0;

template <Element T>
inline constexpr Flags of_precision = s << precision_index<T>;
constexpr Flags of(Storage storage) { return dense << int(storage); }
constexpr Flags of(Uplo uplo) { return upper << int(uplo); }
constexpr Flags of(Diag diag) { return non_unit << int(diag); }
constexpr Flags of(Op op) { return op == Op::conjugate_transpose ? conjugated : plain; }

}  // namespace variant

// A row of a table. A property of which it names no flag does not matter to it: `c | z | dense` serves both
// complex precisions in dense storage, with either triangle, either diagonal, and so on.
struct OrderFor {
    variant::Flags served;
    Order order;

    constexpr OrderFor(variant::Flags named, Order given) : served(named), order(given) {
        for (const variant::Flags property : variant::properties) {
            if ((named & property) == 0) served |= property;
        }
    }
    constexpr bool serves(variant::Flags flags) const { return (flags & ~served) == 0; }
};

// Whether a table has a row with single columns for every variant with these flags, which name one of each
// property before number `property`.
template <size_t Rows>
constexpr bool serves_single_columns(const OrderFor (&table)[Rows], variant::Flags flags = variant::any,
                                     size_t property = 0) {
    if (property == std::size(variant::properties)) {
        return std::ranges::any_of(
            table, [=](const OrderFor& row) { return row.order.columns == 1 && row.serves(flags); });
    }
    for (variant::Flags flag = 1; flag <= variant::properties[property]; flag <<= 1) {
        const bool is_choice = (flag & variant::properties[property]) != 0;
        if (is_choice && !serves_single_columns(table, flags | flag, property + 1)) return false;
    }
    return true;
}

}  // namespace vtr::blas
