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

// Whether there is nothing more to do.
template <Element T>
bool settle_trivial(const TriangularProblem<T>& p) {
    if (p.lines.count <= 0 || p.lines.length <= 0) return true;
    if (is_zero(p.alpha)) scale_lines(p);
    return is_zero(p.alpha);
}

template <Element T>
void add_lines(const TriangularProblem<T>& p, T alpha, Interval source, Interval target) {
    p.lines.template add<T>(alpha, p.lines.coupling(p.a, source.first, target.first), p.b, source, p.b,
                            target);
}

// The packed product, with each block of the triangle unpacked into a square of `size` x `size`.
template <RealElement R>
void multiply_by_blocks(const TriangularProblem<R>& p, Index size, R* buffer) {
    const Index n = p.lines.count;
    const auto packed = Columns<const R>::packed_triangle(p.uplo, n, p.a.stored.data);
    const Operand<R> block{p.a.op, {buffer, size}};
    const auto unpack = [&](Interval first, Interval second) {
        const bool first_is_rows = (first.first < second.first) == (p.uplo == Uplo::upper);
        const Interval rows = first_is_rows ? first : second, columns = first_is_rows ? second : first;
        for (Index j = 0; j < columns.size(); ++j) {
            const Interval stored = packed.rows(columns.first + j).within(rows);
            std::memcpy(buffer + j * size + (stored.first - rows.first),
                        packed.column(columns.first + j) + stored.first, stored.size() * sizeof(R));
        }
    };
    const auto leaf = [&](Interval range) {
        unpack(range, range);
        triangular_product<R>({{p.lines.side, range.size(), p.lines.length},
                               p.uplo,
                               p.diag,
                               p.alpha,
                               block,
                               p.lines.from(p.b, range.first)});
    };
    const auto rectangle = [&](Interval targets, Interval sources) {
        for_each_block(targets.size(), size, [&](Index t, Index target_size) {
            for_each_block(sources.size(), size, [&](Index s, Index source_size) {
                const Interval target{targets.first + t, targets.first + t + target_size},
                    source{sources.first + s, sources.first + s + source_size};
                unpack(source, target);
                p.lines.template add<R>(p.alpha, block, p.b, source, p.b, target);
            });
        });
    };
    visit_triangle({0, n}, size, !p.draws_on_earlier_lines(), leaf, rectangle);
}

}  // namespace

// A line is finished while those that it draws on still hold their inputs. Every term takes alpha once.
template <Element T>
void triangular_product(const TriangularProblem<T>& p) {
    if (settle_trivial(p)) return;
    visit_triangle(
        {0, p.lines.count}, narrow, !p.draws_on_earlier_lines(),
        [&](Interval range) { narrow_product(p.part(range)); },
        [&](Interval target, Interval source) { add_lines(p, p.alpha, source, target); });
}

// A line is solved after those that it draws on have been taken out of it.
template <Element T>
void triangular_solve(const TriangularProblem<T>& p) {
    if (settle_trivial(p)) return;
    scale_lines(p);
    visit_triangle(
        {0, p.lines.count}, narrow, p.draws_on_earlier_lines(),
        [&](Interval range) { narrow_solve(p.part(range)); },
        [&](Interval source, Interval target) { add_lines(p, from_real<T>(-1), source, target); });
}

template <RealElement R>
void packed_triangular_product(const TriangularProblem<R>& p) {
    constexpr Index small = 32, large = 256;
    if (settle_trivial(p)) return;
    const Index size = std::min(p.lines.count, large);
    if (const WorkBuffer<R> buffer(size > small ? size * size : 0); buffer)
        return multiply_by_blocks(p, size, buffer.data());
    R on_stack[small * small];
    multiply_by_blocks(p, small, on_stack);
}

#define INSTANTIATE(p, T)                                          \
    template void triangular_product(const TriangularProblem<T>&); \
    template void triangular_solve(const TriangularProblem<T>&);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)
template void packed_triangular_product(const TriangularProblem<float>&);
template void packed_triangular_product(const TriangularProblem<double>&);

}  // namespace vtr::blas
