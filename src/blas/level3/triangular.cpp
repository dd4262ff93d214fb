// The triangular products and solves of level 3 on the recursion of halving.hpp: the leaves go to narrow.cpp,
// the rectangles between them to the matrix product.
#include "blas/level3/triangular.hpp"

#include <cstring>

#include "common/loops.hpp"
#include "common/work_buffer.hpp"

namespace vtr::blas {
namespace {

// B := alpha B
template <Element T>
void scale_lines(const TriangularProblem<T>& p) {
    const auto [side, count, length] = p.lines;
    apply_beta(side == Side::left ? count : length, side == Side::left ? length : count, p.alpha, p.b);
}

// The lines `target` of B += alpha times what they draw from the lines `source`.
template <Element T>
void add_lines(const TriangularProblem<T>& p, T alpha, Interval source, Interval target) {
    const Operand<T> coefficients = p.lines.coupling(p.a, source.first, target.first);
    p.lines.template add<T>(alpha, coefficients, p.b, source, p.b, target);
}

// The product with alpha in every term. A line is finished while those that it draws on still hold their
// inputs.
template <Element T>
void multiply_with_alpha_in_terms(const TriangularProblem<T>& p) {
    const auto leaf = [&](Interval range) { narrow_product(p.part(range)); };
    const auto rectangle = [&](Interval target, Interval source) { add_lines(p, p.alpha, source, target); };
    visit_triangle({0, p.lines.count}, narrow, p.dependents_first(), leaf, rectangle);
}

// Where alpha is multiplied in decides last bits, and which products overflow. From the left it scales B
// first, and multiply(problem) finds an alpha of one. Only a double triangle that is a single leaf takes it
// into the terms, if B has at least `least_size` rows and columns.
template <Element T, class Multiply>
void multiply_after_scaling(const TriangularProblem<T>& p, Index least_size, const Multiply& multiply) {
    if (p.is_empty()) return;
    const auto [side, count, length] = p.lines;
    const bool is_double_leaf =
        std::same_as<T, double> && count <= narrow && std::min(count, length) >= least_size;
    if (is_zero(p.alpha)) {
        scale_lines(p);
    } else if (is_one(p.alpha) || side == Side::right || is_double_leaf) {
        multiply(p);
    } else {
        scale_lines(p);
        TriangularProblem<T> scaled = p;
        scaled.alpha = one<T>;
        multiply(scaled);
    }
}

// Copies the block of a packed triangle that couples two sets of lines, as far as it is stored.
template <RealElement R>
void unpack_block(const TriangularProblem<R>& p, Interval source, Interval target, Matrix<R> block) {
    const auto packed = Columns<const R>::packed_triangle(p.uplo, p.lines.count, p.a.stored.data);
    const bool source_is_rows = (source.first < target.first) == (p.uplo == Uplo::upper);
    const Interval rows = source_is_rows ? source : target;
    const Interval columns = source_is_rows ? target : source;
    for (Index j = columns.first; j < columns.end; ++j) {
        const Interval stored = packed.rows(j).within(rows);
        std::memcpy(block.at(stored.first - rows.first, j - columns.first), packed.column(j) + stored.first,
                    stored.size() * sizeof(R));
    }
}

// The packed product, with each block of the triangle unpacked into a square buffer of `size` x `size`.
template <RealElement R>
void multiply_by_blocks(const TriangularProblem<R>& p, Index size, R* buffer) {
    const Matrix<R> square{buffer, size};
    const Operand<R> block{p.a.op, square};
    const auto for_each_piece = [size](Interval range, auto body) {
        while (range.size() > 0) body(range.take(std::min(size, range.size()), /*from_start=*/true));
    };

    const auto leaf = [&](Interval range) {
        unpack_block(p, range, range, square);
        multiply_with_alpha_in_terms(p.part(range, block));
    };
    const auto rectangle = [&](Interval targets, Interval sources) {
        for_each_piece(targets, [&](Interval target) {
            for_each_piece(sources, [&](Interval source) {
                unpack_block(p, source, target, square);
                p.lines.template add<R>(p.alpha, block, p.b, source, p.b, target);
            });
        });
    };
    visit_triangle({0, p.lines.count}, size, p.dependents_first(), leaf, rectangle);
}

// The side of a square that leaves the matrix product its share of the stack.
template <RealElement R>
constexpr Index size_on_stack = std::same_as<R, double> ? 24 : 32;

// Apart, so that its buffer is not on the stack of the other way.
template <RealElement R>
[[gnu::noinline]] void multiply_by_blocks_on_stack(const TriangularProblem<R>& p) {
    R buffer[size_on_stack<R> * size_on_stack<R>];
    multiply_by_blocks(p, size_on_stack<R>, buffer);
}

template <RealElement R>
void multiply_packed(const TriangularProblem<R>& p) {
    constexpr Index largest_size = 256;
    const Index size = std::min(p.lines.count, largest_size);
    const WorkBuffer<R> buffer(size > size_on_stack<R> ? size * size : 0);
    if (buffer) {
        multiply_by_blocks(p, size, buffer.data());
    } else {
        multiply_by_blocks_on_stack(p);
    }
}

}  // namespace

template <Element T>
void triangular_product(const TriangularProblem<T>& p) {
    multiply_after_scaling(p, /*least_size=*/1, multiply_with_alpha_in_terms<T>);
}

// A line is solved after those that it draws on have been taken out of it.
template <Element T>
void triangular_solve(const TriangularProblem<T>& p) {
    if (p.is_empty()) return;
    scale_lines(p);
    if (is_zero(p.alpha)) return;
    const auto leaf = [&](Interval range) { narrow_solve(p.part(range)); };
    const auto rectangle = [&](Interval source, Interval target) {
        add_lines(p, from_real<T>(-1), source, target);
    };
    visit_triangle({0, p.lines.count}, narrow, p.sources_first(), leaf, rectangle);
}

template <RealElement R>
void packed_triangular_product(const TriangularProblem<R>& p) {
    multiply_after_scaling(p, /*least_size=*/4, multiply_packed<R>);
}

#define INSTANTIATE(p, T)                                          \
    template void triangular_product(const TriangularProblem<T>&); \
    template void triangular_solve(const TriangularProblem<T>&);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)
template void packed_triangular_product(const TriangularProblem<float>&);
template void packed_triangular_product(const TriangularProblem<double>&);

}  // namespace vtr::blas
