// Packing: a block of an operand becomes panels that the tile kernel reads from front to back. The
// rows of A and the columns of B are both "lines" here. With panels of four lines:
//
//     line 0:  a0 a1 a2
//     line 1:  b0 b1 b2          a0 b0 c0 d0 | a1 b1 c1 d1 | a2 b2 c2 d2 | 0 0 0 0
//     line 2:  c0 c1 c2    ->       step 0        step 1        step 2     up to a multiple of ku
//     line 3:  d0 d1 d2
//
// One loop packs everything. What becomes of the values on the way is a `convert(cursor, source)`,
// which returns one vector for each target buffer.
#pragma once

#include "blas/gemm/kernel_table.hpp"
#include "common/loops.hpp"

namespace vtr::blas {

// Panel p starts at data + p stride.
template <class T>
struct Panels {
    T* data;
    Index stride;

    T* operator[](Index p) const { return data + p * stride; }
    operator Panels<const T>() const { return {data, stride}; }
};

// Several buffers that are packed side by side, with one stride.
template <class T, size_t Count>
struct PanelTargets {
    std::array<T*, Count> data;
    Index stride;
};

// The order 0 2 1 3 is its own inverse, so these lead from rows to places and back.
template <bool Shuffled, Element T>
VTR_INLINE Vec<T> reorder_rows(Vec<T> x) {
    if constexpr (Shuffled) return shuffle<0, 2, 1, 3>(x, x);
    return x;
}
constexpr Index reorder_row(bool shuffled, Index i) {
    const bool in_the_middle = i % 4 == 1 || i % 4 == 2;
    return shuffled && in_the_middle ? i ^ 3 : i;
}

namespace packing {

// A step of the last panel has `width` places, of which the first `written` are stored.
struct LastPanel {
    Index width, written;
};

// Packs panels of Width lines. Lines that lie across the columns of the source are copied, and lines that are
// its columns are transposed.
template <int Width, bool Shuffled, class T, size_t Count, class Source, class Convert>
struct Packer {
    static constexpr int lanes = Vec<T>::lanes;

    Matrix<const Source> source;
    bool lines_are_columns;  // of the source as stored
    PanelTargets<T, Count> targets;
    Convert convert;

    VTR_INLINE void put(size_t target, Index position, Vec<T> values) const {
        reorder_rows<Shuffled>(values).store(targets.data[target] + position);
    }

    // A few source columns at a time, so that both sides move through whole cache lines.
    VTR_INLINE void copy_steps(Index panels, Index k) const {
        for_each_block(k, 8, [&](Index first, Index steps) VTR_INLINE_LAMBDA {
            for (Index p = 0; p < panels; ++p) {
                for (Index l = first; l < first + steps; ++l) {
                    unroll<Width / lanes>([&](int v) VTR_INLINE_LAMBDA {
                        const auto values = convert(Cursor<lanes>{v * lanes}, source.at(p * Width, l));
                        unroll<Count>([&](int t) VTR_INLINE_LAMBDA {
                            put(t, p * targets.stride + l * Width + v * lanes, values[t]);
                        });
                    });
                }
            }
        });
    }

    // Squares of lanes x lanes values, turned in registers. k is a multiple of `lanes`.
    VTR_INLINE void transpose_steps(Index panels, Index k) const {
        for (Index p = 0; p < panels; ++p) {
            for (Index l = 0; l < k; l += lanes) {
                unroll<Width / lanes>([&](int v) VTR_INLINE_LAMBDA {
                    std::array<std::array<Vec<T>, lanes>, Count> squares;
                    unroll<lanes>([&](int i) VTR_INLINE_LAMBDA {
                        const auto values =
                            convert(Cursor<lanes>{l}, source.column(p * Width + v * lanes + i));
                        unroll<Count>([&](int t) VTR_INLINE_LAMBDA {
                            squares[t][reorder_row(Shuffled, i)] = values[t];
                        });
                    });
                    unroll<Count>([&](int t) VTR_INLINE_LAMBDA {
                        transpose(squares[t]);
                        unroll<lanes>([&](int i) VTR_INLINE_LAMBDA {
                            squares[t][i].store(targets.data[t] + p * targets.stride + (l + i) * Width +
                                                v * lanes);
                        });
                    });
                });
            }
        }
    }

    // Steps `first` to padded_k - 1 of panel p, which has so many lines, one value at a time.
    VTR_INLINE void finish_panel(Index p, Index lines, LastPanel shape, Index first, Index k,
                                 Index padded_k) const {
        for (Index place = 0; place < shape.written; ++place) {
            const Index line = reorder_row(Shuffled, place);
            const Index values_end = line < lines ? k : first;
            const Index start = p * targets.stride + place;
            for (Index l = first; l < values_end; ++l) {
                const Index i = p * Width + line;
                const auto values =
                    convert(Cursor<1>{0}, lines_are_columns ? source.at(l, i) : source.at(i, l));
                unroll<Count>([&](int t) VTR_INLINE_LAMBDA {
                    store(targets.data[t] + start + l * shape.width, values[t][0]);
                });
            }
            for (Index l = values_end; l < padded_k; ++l) {
                for (T* target : targets.data) store(target + start + l * shape.width, zero<T>);
            }
        }
    }
};

template <int Width, bool Shuffled, class T, size_t Count, class Source, class Convert>
VTR_FLATTEN void pack(Index lines, Index k, Index ku, LastPanel last, Matrix<const Source> source,
                      bool lines_are_columns, const PanelTargets<T, Count>& targets, const Convert& convert) {
    if (lines <= 0 || k <= 0) return;
    const Packer<Width, Shuffled, T, Count, Source, Convert> packer{source, lines_are_columns, targets,
                                                                    convert};
    const Index full = lines / Width;
    const Index padded_k = round_up(k, ku);
    const Index done = lines_are_columns ? round_down(k, Vec<T>::lanes) : k;
    if (lines_are_columns) {
        packer.transpose_steps(full, done);
    } else {
        packer.copy_steps(full, done);
    }
    for (Index p = 0; p < full && done < padded_k; ++p) {
        packer.finish_panel(p, Width, {Width, Width}, done, k, padded_k);
    }
    if (lines % Width != 0) packer.finish_panel(full, lines % Width, last, 0, k, padded_k);
}

}  // namespace packing

// How much of each step is written in a last panel of A that lacks some rows.
enum class Padding { least, whole_step };

// The converted m x k block a. Of a step of its last panel at least the rows and the first four places are
// written, or with `whole_pairs` whole vectors, unless `padding` asks for all.
template <int Row, Element T, size_t Count, class Source, class Convert>
void pack_rows(Index m, Index k, const Operand<Source>& a, const PanelTargets<T, Count>& targets,
               const Convert& convert, Padding padding = Padding::least) {
    using Traits = GemmTraits<T, Row>;
    const Index rows = m % Traits::mu;
    const Index least = std::min(4, Traits::mu);
    Index written = Traits::row.whole_pairs ? round_up(rows, least) : std::max(rows, least);
    if (padding == Padding::whole_step) written = Traits::mu;
    packing::pack<Traits::mu, Traits::row.shuffled_rows>(m, k, Traits::ku, {Traits::mu, written}, a.stored,
                                                         a.op != Op::none, targets, convert);
}

// The converted k x n block b.
template <int Row, Element T, size_t Count, class Source, class Convert>
void pack_columns(Index k, Index n, const Operand<Source>& b, const PanelTargets<T, Count>& targets,
                  const Convert& convert) {
    using Traits = GemmTraits<T, Row>;
    const Index width = Traits::b_width(n % Traits::nu);
    packing::pack<Traits::nu, /*Shuffled=*/false>(n, k, Traits::ku, {width, width}, b.stored,
                                                  b.op == Op::none, targets, convert);
}

// The conversions of the plain product.
template <Element T>
struct Copied {
    bool conjugate;

    template <class At>
    VTR_INLINE auto operator()(At at, const T* x) const {
        return std::array{conj_if(conjugate, at.load(x))};
    }
};

template <Element T>
struct Scaled {
    bool conjugate;
    Multiplier<T> alpha;

    template <class At>
    VTR_INLINE auto operator()(At at, const T* x) const {
        return std::array{alpha * conj_if(conjugate, at.load(x))};
    }
};

template <int Row = 0, Element T>
void pack_a(Index m, Index k, T alpha, const Operand<T>& a, Panels<T> panels) {
    pack_rows<Row>(m, k, a, PanelTargets<T, 1>{{panels.data}, panels.stride},
                   Scaled<T>{a.conjugated(), Multiplier(alpha)});
}

template <int Row = 0, Element T>
void pack_b(Index k, Index n, const Operand<T>& b, Panels<T> panels) {
    pack_columns<Row>(k, n, b, PanelTargets<T, 1>{{panels.data}, panels.stride}, Copied<T>{b.conjugated()});
}

}  // namespace vtr::blas
