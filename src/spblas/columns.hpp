// The dense side of a sparse kernel. A kernel is written for one column, x[i] and y.set(i, ...), and so
// serves several side by side: each stored entry is then fetched once for all of them, and every column
// still sees the same operations in the same order.
#pragma once

#include "common/loops.hpp"
#include "spblas/call.hpp"

// A kernel is a function of its own with all its pieces inlined, so that each gets the registers to itself.
#define VTR_KERNEL [[gnu::noinline]] VTR_FLATTEN

namespace vtr::sparse {

// One number in a register: a complex one fills a vector.
template <Element T>
using Factor = std::conditional_t<is_complex<T>, Vec<T>, T>;

template <Element T>
VTR_INLINE Factor<T> load_factor(const T* address) {
    if constexpr (is_complex<T>) {
        return Vec<T>::template load<1>(address);
    } else {
        return load(address);
    }
}

template <Element T>
inline constexpr Division division =
    std::same_as<T, Complex<double>> ? Division::by_reciprocal : Division::twice;

// One row of some columns, in Count registers.
template <class Register, int Count>
struct Values {
    Register registers[Count];

    VTR_INLINE static Values of(auto value_at) {
        Values all;
        unroll<Count>([&](int r) VTR_INLINE_LAMBDA { all.registers[r] = value_at(r); });
        return all;
    }
    VTR_INLINE static Values zero() {
        return of([](int) { return Register{}; });
    }

    VTR_INLINE friend Values operator+(Values x, Values y) {
        return of([&](int r) { return x.registers[r] + y.registers[r]; });
    }
    VTR_INLINE friend Values operator-(Values x, Values y) {
        return of([&](int r) { return x.registers[r] - y.registers[r]; });
    }
    VTR_INLINE friend Values operator*(Values x, auto factor) {
        return of([&](int r) { return x.registers[r] * factor; });
    }
    VTR_INLINE Values& operator+=(Values other) { return *this = *this + other; }

    template <Element T>
    VTR_INLINE friend Values operator/(Values x, T d) {
        if constexpr (RealElement<Register>) {
            return of([&](int r) { return x.registers[r] / d; });
        } else {
            return of([&, divisor = Divisor<T, division<T>>(d)](int r) { return x.registers[r] / divisor; });
        }
    }
};

enum class Layout {
    single,     // one column whose elements are neighbours
    pair,       // two columns in any layout; with a step of 0 across, one column twice
    row_piece,  // 32 bytes of each row of a row-major block
};

template <class T, Layout L>
struct DenseColumns {
    using Element = std::remove_const_t<T>;
    static constexpr int count = L == Layout::single ? 1 : L == Layout::pair ? 2 : 32 / sizeof(T);
    static constexpr int lanes = std::min(count, Vec<Element>::lanes);
    using Row = Values<std::conditional_t<L == Layout::single, Factor<Element>, Vec<Element>>, count / lanes>;

    T* data;
    Index down, across;

    VTR_INLINE Row operator[](Index i) const {
        return Row::of([&](int r) VTR_INLINE_LAMBDA {
            if constexpr (L == Layout::single) {
                return load_factor<Element>(data + i);
            } else {
                return Cursor<lanes>{r * lanes}.load(row(i));
            }
        });
    }

    VTR_INLINE void set(Index i, Row values) const {
        unroll<count / lanes>([&](int r) VTR_INLINE_LAMBDA {
            if constexpr (L == Layout::single && !is_complex<Element>) {
                store(data + i, values.registers[r]);
            } else {
                Cursor<lanes>{r * lanes}.store(row(i), values.registers[r]);
            }
        });
    }
    VTR_INLINE void add(Index i, Row term) const { set(i, (*this)[i] + term); }
    VTR_INLINE void subtract(Index i, Row term) const { set(i, (*this)[i] - term); }

    // The same columns from row i on.
    VTR_INLINE DenseColumns from_row(Index i) const {
        return {data + (L == Layout::single ? i : i * down), down, across};
    }

private:
    VTR_INLINE auto row(Index i) const {
        if constexpr (L == Layout::pair) {
            return Strided<T>{data + i * down, across};
        } else {
            return data + (L == Layout::single ? i : i * down);
        }
    }
};

// The dense operands of a call: some columns of B and C, or one vector of each. A solve has no B.
template <Element T>
struct DenseOperands {
    const T* b = nullptr;
    Index ldb = 0;
    T* c = nullptr;
    Index ldc = 0;
    Interval columns = {0, 1};
    bool row_major = false;

    // In column-major operands.
    const T* column_of_b(Index j) const { return b + j * ldb; }
    T* column_of_c(Index j) const { return c + j * ldc; }
};

// kernel(x, y) for all the columns, a few at a time. Nothing outside them is stored, not even its own value:
// another thread owns it.
template <Element T>
VTR_INLINE void for_each_column_group(const DenseOperands<T>& dense, auto kernel) {
    const bool row_major = dense.row_major;
    for (Index k = dense.columns.first; k < dense.columns.end;) {
        const Index left = dense.columns.end - k;
        const auto run = [&]<Layout L>(Constant<L>) {
            const auto columns = [&]<class U>(U* data, Index ld) {
                const Index across = row_major ? 1 : ld;
                return DenseColumns<U, L>{data ? data + k * across : data, row_major ? ld : 1,
                                          left > 1 ? across : 0};
            };
            kernel(columns(dense.b, dense.ldb), columns(dense.c, dense.ldc));
            k += DenseColumns<T, L>::count;
        };
        if (row_major && left >= DenseColumns<T, Layout::row_piece>::count) {
            run(Constant<Layout::row_piece>{});
        } else if (row_major || left > 1) {
            run(Constant<Layout::pair>{});
        } else {
            run(Constant<Layout::single>{});
        }
    }
}

// The same for the vectors of a call, or for the columns of its range.
template <Element T, class I>
VTR_INLINE void for_each_column_group(const Call<T, I>& call, auto kernel) {
    const DenseOperands<T> dense{.b = call.b,
                                 .ldb = call.ldb ? load(call.ldb) : 0,
                                 .c = call.c,
                                 .ldc = call.ldc ? load(call.ldc) : 0,
                                 .columns = call.has_blocks() ? call.range() : Interval{0, 1},
                                 .row_major = call.has_blocks() && call.kind.base == 0};
    for_each_column_group(dense, kernel);
}

// y += alpha x over m rows. Unlike axpy it has no shortcut for an alpha of zero.
template <Element T, Layout L>
VTR_KERNEL void add_identity(Index m, Factor<T> alpha, DenseColumns<const T, L> x, DenseColumns<T, L> y) {
    for (Index i = 0; i < m; ++i) y.add(i, x[i] * alpha);
}

// The sum of term(p) over a span: whole groups of four in four partial sums, ((s0 + s1) + s2) + s3, and then
// the rest one by one.
VTR_INLINE auto four_way_sum(Interval span, auto term) {
    using Row = decltype(term(0));
    Row sum = Row::zero();
    Index p = span.first;
    if (p + 4 <= span.end) {
        Row s1 = sum, s2 = sum, s3 = sum;
        do {
            sum += term(p), s1 += term(p + 1), s2 += term(p + 2), s3 += term(p + 3);
        } while ((p = opaque(p + 4)) < span.end - 3);
        sum = ((sum + s1) + s2) + s3;
    }
    for (; p < span.end; ++p) sum += term(p);
    return sum;
}

// The values and columns of the entries, which both formats store alike.
template <Element T, class I>
struct Entries {
    Kind kind;
    const T* values;
    const I* columns;

    explicit Entries(const Call<T, I>& call) : kind(call.kind), values(call.values), columns(call.columns) {}

    VTR_INLINE Index column(Index p) const { return Index{load(columns + p)} - kind.base; }
    VTR_INLINE T number(Index p) const { return conj_if(kind.conjugated, load(values + p)); }
    VTR_INLINE Factor<T> value(Index p) const { return conj_if(kind.conjugated, load_factor(values + p)); }

    // What the entry is on the other side of the diagonal, but for the sign in an antisymmetric matrix.
    VTR_INLINE Factor<T> mirrored(Index p) const {
        return conj_if(kind.conjugated != (kind.type == Type::hermitian), load_factor(values + p));
    }
};

template <Element T, class I>
struct Csr : Entries<T, I> {
    const I *starts, *ends;
    Index origin;

    explicit Csr(const Call<T, I>& call)
        : Entries<T, I>(call), starts(call.row_starts), ends(call.row_ends), origin(load(starts)) {}

    VTR_INLINE Interval row(Index i) const { return {load(starts + i) - origin, load(ends + i) - origin}; }

    VTR_INLINE auto row_times(Interval span, auto x) const {
        x.data -= this->kind.base * x.down;  // once, not for each entry
        if constexpr (std::same_as<T, double> && decltype(x)::count == 1)
            return typename decltype(x)::Row{{row_times_vector(span, x.data)}};
        return four_way_sum(
            span, [&](Index p) VTR_INLINE_LAMBDA { return x[load(this->columns + p)] * this->value(p); });
    }

    // The same sum with two partial sums in a vector, which saves a quarter of the loads.
    VTR_INLINE T row_times_vector(Interval span, const T* x) const {
        const auto terms = [&](auto at) VTR_INLINE_LAMBDA {
            return at.load(this->values) * Vec<T>::template gather<at.count>(
                                               [&](int l) { return x + load(this->columns + at.index + l); });
        };
        Vec<T> low = Vec<T>::zero(), high = low;
        Index p = span.first;
        for (; p < span.end - 3; p = opaque(p + 4))
            low += terms(Cursor<2>{p}), high += terms(Cursor<2>{p + 2});
        T sum = ((low[0] + low[1]) + high[0]) + high[1];
        for (; p < span.end; ++p) sum += load(this->values + p) * load(x + load(this->columns + p));
        return sum;
    }

    // body(position, column)
    VTR_INLINE void for_each(Interval span, auto body) const {
        for (Index p = span.first; p < span.end; ++p) body(p, this->column(p));
    }
};

template <Element T, class I>
struct Coo : Entries<T, I> {
    const I* rows;

    explicit Coo(const Call<T, I>& call) : Entries<T, I>(call), rows(call.rows) {}

    VTR_INLINE Index row(Index p) const { return Index{load(rows + p)} - this->kind.base; }

    // body(position, row, column)
    VTR_INLINE void for_each(Interval span, auto body) const {
        for (Index p = span.first; p < span.end; ++p) body(p, row(p), this->column(p));
    }
};

}  // namespace vtr::sparse
