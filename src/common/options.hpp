// Option letters, turned into enums once at the entry. Only the first letter counts, in either case,
// and no letter is refused: each reader names what the unknown ones mean.
#pragma once

#include "common/complex.hpp"

namespace vtr {

enum class Op { none, transpose, conjugate_transpose };
enum class Uplo { upper, lower };
enum class Diag { non_unit, unit };
enum class Side { left, right };

constexpr char upper_case(char letter) {
    return letter >= 'a' && letter <= 'z' ? letter - 'a' + 'A' : letter;
}

constexpr bool is_letter(const char* option, char capital) { return upper_case(*option) == capital; }

// A real matrix is its own conjugate, so real routines never see Op::conjugate_transpose.
template <Element T>
constexpr Op read_op(const char* option) {
    if (is_letter(option, 'N')) return Op::none;
    return !is_complex<T> || is_letter(option, 'T') ? Op::transpose : Op::conjugate_transpose;
}

constexpr const char* letter_of(Op op) { return op == Op::none ? "N" : op == Op::transpose ? "T" : "C"; }

constexpr Uplo read_uplo(const char* option) { return is_letter(option, 'U') ? Uplo::upper : Uplo::lower; }
constexpr Diag read_diag(const char* option) { return is_letter(option, 'N') ? Diag::non_unit : Diag::unit; }
constexpr Side read_side(const char* option) { return is_letter(option, 'L') ? Side::left : Side::right; }

}  // namespace vtr
