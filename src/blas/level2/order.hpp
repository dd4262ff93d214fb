// The order in which a product or a solve adds its terms. It decides the last bits of a result and differs
// from one variant to the next, so it is data: each algorithm has a table of orders and one body for all.
#pragma once

#include <string_view>

#include "common/vec.hpp"
#include "common/views.hpp"

namespace vtr::blas {

// A short sum, one character a term, added from the left: "01y(23)" is ((t0 + t1) + y) + (t2 + t3). A digit
// is the term of that column of a group, counted in the direction of the sweep; y is the value that receives
// the terms. Commas part the sums of the group's own rows.
struct Spelling {
    char text[32] = {};

    constexpr Spelling(const char* letters) : Spelling(std::string_view(letters)) {}
    constexpr Spelling(std::string_view letters) { letters.copy(text, letters.size()); }
    constexpr std::string_view view() const { return text; }

    // Sum number `row`, for a group of so many columns.
    constexpr Spelling of(int columns, int row = 0) const {
        Spelling sum = "";
        int size = 0;
        for (const char letter : view()) {
            const bool absent = letter >= '0' + columns && letter <= '9';
            if (letter == ',') --row;
            if (letter != ',' && row == 0 && !absent) sum.text[size++] = letter;
        }
        return sum;
    }
};

// term(Constant<letter>) gives a term.
template <Spelling S>
VTR_INLINE auto spelled_sum(auto term) {
    constexpr std::string_view all = S.view();
    constexpr size_t last = all.ends_with(')') ? all.rfind('(') : all.size() - 1;
    if constexpr (last == 0) {
        return term(Constant<all[0]>{});
    } else {
        constexpr Spelling last_term =
            all.ends_with(')') ? all.substr(last + 1, all.size() - last - 2) : all.substr(last);
        const auto so_far = spelled_sum<Spelling(all.substr(0, last))>(term);
        return so_far + spelled_sum<last_term>(term);
    }
}

// A long sum. Of every `step` terms, term i goes to lane i mod `lanes`; lane 0 holds the start. The lanes
// are folded by halves, and the terms of an incomplete step follow.
struct Stripes {
    int lanes = 1, step = lanes;

    bool operator==(const Stripes&) const = default;
};

enum class Terms {
    single,
    paired,       // neighbours are added first, and the stripes count such pairs
    half_paired,  // of every four, the first two go to lane 0 one by one, the others to lane 1 as a pair
};

// When a dot product takes the rows that not all columns of its group have.
enum class Ragged { in_turn, first, last };

struct Order {
    int columns = 1;               // in a group: 1, 2 or 4
    bool leftovers_first = false;  // the columns that fill no group
    Spelling update = "y0123";     // a row outside the group
    Spelling own = "";             // the group's own rows, if not in the algorithm's plain order
    Spelling own_sums = "";        // the same for the dot products of a symmetric matrix
    Stripes first = {};            // the dot product of a group's first column,
    Stripes later = first;         // and of the others; single columns take the two in turn
    Terms terms = Terms::single;
    bool upward = false;  // dot products go from the last row to the first
    Ragged ragged = Ragged::in_turn;
};

// What an order may depend on. A call has one flag of each line. The edge columns of a band are those that
// the matrix cuts short.
namespace variant {
// clang-format off
enum : unsigned {
    s = 1 << 0, d = 1 << 1, c = 1 << 2, z = 1 << 3,
    dense = 1 << 4, packed = 1 << 5, band = 1 << 6,
    upper = 1 << 7, lower = 1 << 8,
    plain = 1 << 9, conjugated = 1 << 10,
    non_unit = 1 << 11, unit = 1 << 12,
    contiguous = 1 << 13, strided = 1 << 14,
    middle = 1 << 15, edge = 1 << 16,
};
inline constexpr unsigned lines[] = {s | d | c | z, dense | packed | band, upper | lower, plain | conjugated,
                                     non_unit | unit, contiguous | strided, middle | edge};
// clang-format on

template <Element T>
inline constexpr unsigned of_precision = s << precision_index<T>;
constexpr unsigned of(Storage storage) { return dense << int(storage); }
constexpr unsigned of(Uplo uplo) { return upper << int(uplo); }
constexpr unsigned of(Diag diag) { return non_unit << int(diag); }
constexpr unsigned of(Op op) { return op == Op::conjugate_transpose ? conjugated : plain; }
}  // namespace variant

// A row of a table. It serves the variants that it names, and all of a line of which it names none.
struct OrderFor {
    unsigned served;
    Order order;

    constexpr OrderFor(unsigned named, Order given) : served(named), order(given) {
        for (const unsigned line : variant::lines) served |= named & line ? 0 : line;
    }
    constexpr bool serves(unsigned flags) const { return (flags & ~served) == 0; }
};

}  // namespace vtr::blas
