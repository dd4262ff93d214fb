// y += alpha op(A) x in DIA. The matrix is cut into tiles, and the part of a diagonal inside a tile is a
// *run*: it adds (value alpha) x to consecutive elements of y. An element takes its terms tile by tile, and
// inside a tile in the order in which the diagonals are stored. That order, with the size of the tiles, is
// part of the interface.
//
// One pass over y for each run would spend its time on loading and storing y. So the runs of a tile are
// collected, and a strip of y then takes its terms from all of them at once.
#include <limits>
#include <span>

#include "blas/level1/elementwise.hpp"
#include "spblas/dia/diagonals.hpp"
#include "spblas/strips.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

constexpr Index tile_rows = 20000;
constexpr Index tile_columns = 5000;

// body(interval) for the pieces of `size` that cover 0 to n - 1. The last one takes the remainder as well.
// The body returns the element with which to go on, and so may leave out the pieces before that.
template <class Body>
void for_each_tile_side(Index n, Index size, Body body) {
    Index first = 0;
    while (first < n) {
        const Index next = body(Interval{first, n - first < 2 * size ? n : first + size});
        if (next >= n) return;
        first = std::min(next, n - size) / size * size;
    }
}

template <Element T>
struct Run {
    Diagonal<T> diagonal;
    Interval rows;
    ProductSigns<T> signs;  // whether the values are conjugated, and whether the terms are subtracted
};

// Adds the terms of one run to all columns.
template <Element T>
VTR_INLINE void add_run(const Run<T>& run, Vec<T> alpha, const DenseOperands<T>& dense) {
    const auto times_alpha = run.signs.times(alpha);
    const T* values = run.diagonal.values + run.rows.first;
    for (Index j = dense.columns.first; j < dense.columns.end; ++j) {
        const T* x = dense.column_of_b(j) + run.rows.first + run.diagonal.distance;
        T* y = dense.column_of_c(j) + run.rows.first;
        for_each_vector<T, 2>(run.rows.size(), [=](auto at) {
            at.store(y, at.load(y) + times_alpha(at.load(values)) * at.load(x));
        });
    }
}

// Adds the terms of these runs, in their order, to rows that all of them cover.
template <Element T>
VTR_KERNEL void add_runs(std::span<const Run<T>* const> runs, Interval rows, Vec<T> alpha, const T* x, T* y) {
    constexpr int longest_strip = 8 * Vec<T>::lanes;
    // The values are prefetched, because there are more streams of them than the processor follows.
    constexpr Index ahead = 512 / sizeof(T);
    for_each_group<longest_strip>(rows, [&](auto size, Index first) {
        using Rows = Strip<T, size>;
        auto sums = Rows::load(y + first);
        for (const Run<T>* run : runs) {
            const auto times_alpha = run->signs.times(alpha);
            const T* values = run->diagonal.values + first;
            const T* elements = x + first + run->diagonal.distance;
            Rows::for_each_register([&](int r, auto at) {
                at.prefetch(values + ahead);
                accumulate(sums.registers[r], times_alpha(at.load(values)) * at.load(elements));
            });
        }
        Rows::store(y + first, sums);
    });
}

// Takes runs in the order in which their terms are due, and applies them to all columns in batches.
template <Element T>
class RunQueue {
public:
    RunQueue(T alpha, const DenseOperands<T>& dense) : alpha_(Vec<T>::broadcast(alpha)), dense_(dense) {}

    VTR_INLINE void push(const Run<T>& run) {
        if (run.rows.size() < shortest_batched) {
            flush();
            add_run(run, alpha_, dense_);
        } else {
            if (count_ == capacity) flush();
            runs_[count_++] = run;
        }
    }

    VTR_INLINE void flush() {
        if (count_ > 0) apply_batch({runs_, std::exchange(count_, 0)});
    }

private:
    static constexpr size_t capacity = 16;
    static constexpr Index shortest_batched = 256;  // a shorter run does not repay the cutting
    static constexpr Index cached_rows = 256;       // their values stay in the cache from column to column
    static constexpr Index no_cut = std::numeric_limits<Index>::max();

    // Cuts the rows wherever a run starts or ends. Between two cuts, the same runs cover every row.
    [[gnu::noinline]] void apply_batch(std::span<const Run<T>> runs) const {
        Index cut = next_cut(runs, -1);
        while (cut != no_cut) {
            const Interval rows{cut, next_cut(runs, cut)};
            const Run<T>* covering[capacity];
            size_t count = 0;
            for (const Run<T>& run : runs) {
                if (run.rows.has(rows.first)) covering[count++] = &run;
            }
            if (count > 0) apply({covering, count}, rows);
            cut = rows.end;
        }
    }

    static Index next_cut(std::span<const Run<T>> runs, Index after) {
        Index cut = no_cut;
        for (const Run<T>& run : runs) {
            if (run.rows.first > after) cut = std::min(cut, run.rows.first);
            if (run.rows.end > after) cut = std::min(cut, run.rows.end);
        }
        return cut;
    }

    void apply(std::span<const Run<T>* const> runs, Interval rows) const {
        for_each_block(rows.size(), cached_rows, [&](Index start, Index size) {
            const Interval some{rows.first + start, rows.first + start + size};
            for (Index j = dense_.columns.first; j < dense_.columns.end; ++j) {
                add_runs<T>(runs, some, alpha_, dense_.column_of_b(j), dense_.column_of_c(j));
            }
        });
    }

    Vec<T> alpha_;
    DenseOperands<T> dense_;
    Run<T> runs_[capacity];
    size_t count_ = 0;
};

// Whether a stored diagonal is part of the matrix. The triangle in the name of a transposed antisymmetric
// kernel is that of the transpose; everywhere else it is that of the stored matrix.
bool takes_part(Kind kind, Index stored_distance) {
    if (kind.type == Type::general) return true;
    const bool names_transpose = kind.type == Type::antisymmetric && kind.transposed;
    return kind.counts(0, names_transpose ? -stored_distance : stored_distance);
}

// Queues what one diagonal of op(A) adds through its entries in these rows.
template <Element T>
VTR_INLINE void push_runs(Kind kind, Diagonal<T> diagonal, Interval rows, RunQueue<T>& queue) {
    const bool hermitian = kind.type == Type::hermitian;
    // Transposing a Hermitian matrix conjugates all but its main diagonal.
    const bool conjugated = kind.conjugated && !(hermitian && diagonal.distance == 0);
    const Run<T> direct{diagonal, rows, ProductSigns<T>(conjugated, /*negate=*/false)};
    if (!kind.is_mirrored() || diagonal.distance == 0) {
        queue.push(direct);
        return;
    }

    const Interval columns{rows.first + diagonal.distance, rows.end + diagonal.distance};
    const ProductSigns<T> signs(conjugated != hermitian, /*negate=*/kind.type == Type::antisymmetric);
    const Run<T> mirrored{diagonal.transposed(), columns, signs};
    // An element takes first the term of the entry in the earlier row.
    const bool below = diagonal.distance < 0;
    queue.push(below ? direct : mirrored);
    queue.push(below ? mirrored : direct);
}

template <Element T, class I>
void add_tiles(const DiaCall<T, I>& call, Index m, Index k, const DenseOperands<T>& dense) {
    const Kind kind = call.kind;
    const Index count = load(call.ndiag);
    const Diagonals stored(call, std::max(m, k));
    RunQueue<T> queue(load(call.alpha), dense);
    const auto diagonal_at = [&](Index p) { return kind.transposed ? stored[p].transposed() : stored[p]; };

    // The first column from `start` on that has an entry in these rows, or k. In a large matrix most tiles
    // are empty, and a look at each would take a time that grows with the square of the order.
    const auto next_column = [&](Interval rows, Index start) {
        Index next = k;
        for (Index p = 0; p < count; ++p) {
            const Index distance = diagonal_at(p).distance;
            if (rows.end + distance > start && takes_part(kind, stored[p].distance)) {
                next = std::min(next, std::max(start, rows.first + distance));
            }
        }
        return next;
    };

    for_each_tile_side(m, tile_rows, [&](Interval rows) {
        for_each_tile_side(k, tile_columns, [&](Interval columns) {
            for (Index p = 0; p < count; ++p) {
                const Diagonal<T> diagonal = diagonal_at(p);
                const Interval inside = diagonal.rows_meeting(columns).within(rows);
                if (inside.size() > 0 && takes_part(kind, stored[p].distance)) {
                    push_runs(kind, diagonal, inside, queue);
                }
            }
            queue.flush();
            return columns.end < k ? next_column(rows, columns.end) : k;
        });
        return rows.end;
    });
}

// Type d. Alpha meets x first in a product with a vector, and the entry first in one with a matrix.
template <Element T, class I>
void add_main_diagonals(const DiaCall<T, I>& call, Index m, const DenseOperands<T>& dense) {
    const Multiplier<T> alpha(load(call.alpha));
    const bool conjugated = call.kind.conjugated;
    for_each_main_diagonal(call, [&](const T* values) {
        if (call.has_vectors()) {
            for_each_vector<T>(m, [=, x = dense.b, y = dense.c](auto at) {
                at.store(y, at.load(y) + (alpha * at.load(x)) * conj_if(conjugated, at.load(values)));
            });
        } else {
            const Run<T> run{{values, 0}, {0, m}, ProductSigns<T>(conjugated, /*negate=*/false)};
            add_run(run, Vec<T>::broadcast(load(call.alpha)), dense);
        }
    });
}

}  // namespace

template <Element T, class I>
void dia_product(const DiaCall<T, I>& call) {
    const Index m = load(call.m);
    if (m < 1) return;
    if (call.kind.type == Type::diagonal) {
        add_main_diagonals(call, m, call.dense_operands());
        return;
    }

    const Index k = load(call.k);
    if (k < 1) return;
    const DenseOperands<T> dense = call.dense_operands();
    if (call.kind.unit) {
        for (Index j = dense.columns.first; j < dense.columns.end; ++j) {
            blas::axpy<T>(m, load(call.alpha), {dense.column_of_b(j), 1}, {dense.column_of_c(j), 1});
        }
    }
    add_tiles(call, m, k, dense);
}

#define INSTANTIATE(start, p, T, I) template void dia_product(const DiaCall<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
