// Operands and the reference for C := alpha op(A) op(B) + beta C. The operands are small integers, so
// the result is exact in any order of summation.
#pragma once

#include "support/arrays.hpp"

namespace vtr::test {

template <Element T>
TestMatrix<T> integer_matrix(Index rows, Index columns, Random& random, size_t gap = 0) {
    return {rows, columns, [&](Index, Index) { return random.small_integer<T>(); }, gap};
}

// For the diagonal of a triangle: dividing by these is exact.
template <Element T>
T exact_divisor(Index i) {
    const T divisors[] = {one<T>, number<T>(-2), is_complex<T> ? number<T>(0, 1) : -one<T>, number<T>(1, -1)};
    return divisors[i % 4];
}

// An X for which op(X) is rows x columns.
template <Element T>
TestMatrix<T> operand_for(char op, Index rows, Index columns, auto value_at, size_t gap = 0) {
    if (upper_case(op) != 'N') std::swap(rows, columns);
    return {rows, columns, value_at, gap};
}

// The sum over l < k of a(i, l) b(l, j), for functions that give Wide elements.
inline Wide inner_product(Index i, Index j, Index k, auto a, auto b) {
    long double re = 0, im = 0;
    for (Index l = 0; l < k; ++l) {
        const Wide x = a(i, l), y = b(l, j);
        re += x.real() * y.real() - x.imag() * y.imag();
        im += x.real() * y.imag() + x.imag() * y.real();
    }
    return {re, im};
}

// Whether every element of c equals expected(i, j), and nothing between its columns was written.
template <Element T>
testing::AssertionResult has_elements(const TestMatrix<T>& c, auto expected) {
    for (Index j = 0; j < c.columns; ++j) {
        for (Index i = 0; i < c.rows; ++i) {
            const T value = expected(i, j);
            if (c(i, j) == value || same_bits(c(i, j), value)) continue;
            return testing::AssertionFailure()
                   << "element (" << i << ", " << j << ") is " << c(i, j) << ", not " << value;
        }
    }
    return c.gaps_intact() ? testing::AssertionSuccess() : testing::AssertionFailure() << "a gap was written";
}

struct Shape {
    Index m, n, k;
};

inline std::ostream& operator<<(std::ostream& out, Shape s) {
    return out << s.m << " x " << s.n << " x " << s.k;
}

// What must not be read holds NaN: C for a beta of zero, A and B for an alpha of zero.
template <Element T, Element A = T>
struct ProductCase {
    char transa, transb;
    Index m, n, k;
    T alpha, beta;
    Random random;
    TestMatrix<A> a;
    TestMatrix<T> b, c, old_c;

    ProductCase(const char* ops, Shape s, T alpha_ = number<T>(2, -1), T beta_ = number<T>(-3, 2),
                size_t gap = 0)
        : transa(ops[0]),
          transb(ops[1]),
          m(s.m),
          n(s.n),
          k(s.k),
          alpha(alpha_),
          beta(beta_),
          a(operand_for<A>(transa, m, k, values<A>(alpha), gap)),
          b(operand_for<T>(transb, k, n, values<T>(alpha), gap)),
          c(m, n, values<T>(beta), gap),
          old_c(c) {}

    auto run(auto routine, auto... more) {
        return routine(&transa, &transb, &m, &n, &k, &alpha, a.data(), &a.ld, b.data(), &b.ld, &beta,
                       c.data(), &c.ld, more...);
    }

    testing::AssertionResult is_right() const {
        const auto op_a = [&](Index i, Index l) { return a.wide(transa, i, l); };
        const auto op_b = [&](Index l, Index j) { return b.wide(transb, l, j); };
        return has_elements(
                   c,
                   [&](Index i, Index j) {
                       const Wide product =
                           is_zero(alpha) ? 0 : widen(alpha) * inner_product(i, j, k, op_a, op_b);
                       return narrow<T>(is_zero(beta) ? product : product + widen(beta) * widen(old_c(i, j)));
                   })
               << " for " << transa << transb << ", " << Shape{m, n, k} << ", alpha " << alpha << ", beta "
               << beta;
    }
    bool is_untouched() const { return c.storage == old_c.storage; }

private:
    template <Element U>
    std::function<U(Index, Index)> values(T factor) {
        return [=, this](Index, Index) { return is_zero(factor) ? poison<U> : random.small_integer<U>(); };
    }
};

}  // namespace vtr::test
