// The roads of a matrix product. One that is too thin for a tile goes to small.cpp, if need be in parts that
// thin.hpp makes, one that fits the stack to single_block.hpp, and all others to the worker, which cuts them
// into blocks.
#include "blas/gemm/worker.hpp"

#include "blas/gemm/single_block.hpp"
#include "blas/gemm/thin.hpp"
#include "common/loops.hpp"
#include "common/work_buffer.hpp"

namespace vtr::blas {
namespace {

// How an operand reaches the inner kernel.
enum class Supply { packed_here, given, in_place };

struct Path {
    int32_t code;
    Supply a, b;
    int32_t buffers;  // 0: none
};

constexpr Path paths[] = {
    {VTR_GEMM_PACK_BOTH, Supply::packed_here, Supply::packed_here, VTR_GEMM_BUFFERS_ABW},
    {VTR_GEMM_PACK_A_READ_B, Supply::packed_here, Supply::in_place, VTR_GEMM_BUFFERS_AW},
    {VTR_GEMM_GIVEN_A_PACK_B, Supply::given, Supply::packed_here, VTR_GEMM_BUFFERS_BW},
    {VTR_GEMM_GIVEN_A_READ_B, Supply::given, Supply::in_place, 0},
    {VTR_GEMM_PACK_A_GIVEN_B, Supply::packed_here, Supply::given, VTR_GEMM_BUFFERS_AW},
    {VTR_GEMM_GIVEN_BOTH, Supply::given, Supply::given, 0},
};

// Real kernels read B where it lies as long as a block of it stays in the cache.
template <Element T>
int32_t select_path(Index n, Index k, const Descriptor<T>& d) {
    const size_t block_bytes = std::min(d.kb, k) * std::min(d.nb, n) * sizeof(T);
    return !is_complex<T> && block_bytes <= 4 << 20 ? VTR_GEMM_PACK_A_READ_B : VTR_GEMM_PACK_BOTH;
}

// The buffers of one call, in the descriptor.
class Buffers {
public:
    template <Element T>
    Buffers(int32_t kind, const Product<T>& p, Descriptor<T>& d) {
        if (kind == 0) return;
        d.get_bufs_size(kind, VTR_GEMM_CLIPPED_BLOCKS, &p.m, &p.n, &p.k, &d);
        d.get_bufs(kind, &handle_, &d);
        missing_ = vtr_serv_check_ptr(handle_, "xgemm") != 0 || !handle_;
    }
    ~Buffers() { vtr_serv_deallocate(handle_); }
    Buffers(const Buffers&) = delete;

    bool missing() const { return missing_; }

private:
    void* handle_ = nullptr;
    bool missing_ = false;
};

template <class Slot>
Slot slot_for(Op op, Slot plain, Slot transposing, Slot conjugating) {
    if (op == Op::none) return plain;
    return op == Op::transpose ? transposing : conjugating;
}

template <Element T>
void call_kernel(const Descriptor<T>& d, const Product<T>& p, Supply b, Depth kind) {
    const bool b_is_packed = b != Supply::in_place;
    const Index depth = b_is_packed && kind == Depth::padded ? round_up(p.k, d.ku) : p.k;
    d.inner_kernel(letter_of(p.a.op), letter_of(p.b.op), &p.m, &p.n, &depth, &p.alpha, p.a.stored.data,
                   &p.a.stored.ld, p.b.stored.data, &p.b.stored.ld, &p.beta, p.c.data, &p.c.ld, d.w.data,
                   b_is_packed ? VTR_GEMM_B_PACKED : VTR_GEMM_B_IN_PLACE);
}

// C += alpha a b. A block of B is packed once and meets every block of A beside it. A given operand
// is a single block.
template <Element T>
void add_blocks(const Product<T>& p, const Path& path, Descriptor<T>& d, Depth kind) {
    const auto copy_a = slot_for(p.a.op, d.copyan, d.copyat, d.copyac);
    const auto copy_b = slot_for(p.b.op, d.copybn, d.copybt, d.copybc);
    const bool given_a = path.a == Supply::given;
    const bool given_b = path.b == Supply::given;
    const Index whole_depth = given_a || given_b ? std::min(p.k, d.kb) : p.k;

    for_each_block(p.n, given_b ? p.n : d.nb, [&](Index j, Index columns) {
        for_each_block(whole_depth, d.kb, [&](Index l, Index depth) {
            Operand<T> b = p.b.block(l, j);
            if (path.b == Supply::packed_here) {
                copy_b(&depth, &columns, b.stored.data, &b.stored.ld, d.b.data, &d.b.panel_stride);
                b.stored = {d.b.data, d.b.panel_stride};
            }
            for_each_block(p.m, given_a ? p.m : d.mb, [&](Index i, Index rows) {
                Operand<T> a = p.a.block(i, l);
                if (!given_a) {
                    copy_a(&rows, &depth, a.stored.data, &a.stored.ld, d.a.data, &d.a.panel_stride, &p.alpha);
                    a.stored = {d.a.data, d.a.panel_stride};
                }
                const Product<T> block{.m = rows,
                                       .n = columns,
                                       .k = depth,
                                       .alpha = one<T>,
                                       .a = a,
                                       .b = b,
                                       .beta = one<T>,
                                       .c = p.c.block(i, j)};
                call_kernel(d, block, path.b, kind);
            });
        });
    });
}

// For the small kernel beta is applied first as well, so that C := beta C means the same on all roads.
template <Element T>
VTR_INLINE void multiply_unpacked(const Product<T>& p) {
    apply_beta(p.m, p.n, p.beta, p.c);
    if (is_zero(p.alpha)) return;
    if (p.k >= many_terms && p.b.op != Op::none) {
        add_thin_product(p);
    } else {
        add_small_product(p);
    }
}

template <Element T>
bool fills_a_tile(const Product<T>& p, const KernelRow& row) {
    return p.m >= row.mu && p.n >= row.nu && p.k >= row.ku;
}

// Level 3 calls the product with a square of its own on the stack, and the inner kernel takes half of the 32
// KiB that a call may have.
constexpr Index panel_bytes_on_stack = 4096;

// A deeper product might be cut into blocks, which shows in its last bits.
template <Element T>
bool fits_the_stack(const Product<T>& p) {
    return p.k <= smallest_block_depth &&
           SingleBlock<T>::elements(p.m, p.n, p.k) <= panel_bytes_on_stack / Index(sizeof(T));
}

// Spares a small product the descriptor and the allocation, which would take longer than its arithmetic.
template <Element T>
[[gnu::noinline]] VTR_FLATTEN void multiply_on_stack(const Product<T>& p) {
    alignas(64) T panels[panel_bytes_on_stack / sizeof(T)];
    const SingleBlock<T> block(p, {0, p.k}, panels);
    block.multiply({0, p.m}, {0, p.n}, prepare_for_first_block(p));
}

template <Element T>
[[gnu::noinline]] void multiply_in_blocks(const Product<T>& p, int row) {
    Descriptor<T> d{};
    fill_descriptor<T>(row, d);
    run_worker(p, VTR_GEMM_CHOOSE_PATH, d, Depth::exact);
}

}  // namespace

template <Element T>
bool run_worker(const Product<T>& p, int32_t code, Descriptor<T>& d, Depth depth) {
    if (p.m <= 0 || p.n <= 0) return true;
    if (d.mb == 0 || d.nb == 0 || d.kb == 0) d.get_blks_size(&p.m, &p.n, &p.k, &d);
    if (code == VTR_GEMM_CHOOSE_PATH) code = select_path<T>(p.n, p.k, d);
    const Path* path = std::ranges::find(paths, code, &Path::code);
    if (path == std::end(paths) || !(d.path_mask & code)) return false;

    if (code == VTR_GEMM_GIVEN_BOTH) {
        call_kernel(d, p, Supply::given, depth);
        return true;
    }

    const bool has_operands = path->a != Supply::given && path->b != Supply::given;
    if (is_zero(p.alpha) || (has_operands && (p.m < d.minimum_m || p.n < d.minimum_n || p.k < d.minimum_k))) {
        multiply_unpacked(p);
        return true;
    }

    const Buffers buffers(path->buffers, p, d);
    if (buffers.missing()) {
        if (has_operands) multiply_unpacked(p);
        return has_operands;
    }
    apply_beta(p.m, p.n, p.beta, p.c);
    add_blocks(p, *path, d, depth);
    return true;
}

template <Element T>
void gemm(const Product<T>& p) {
    if (p.m <= 0 || p.n <= 0) return;
    const int row = row_for_processor();
    if (is_zero(p.alpha) || !fills_a_tile(p, kernel_row<T>(row))) {
        multiply_unpacked(p);
    } else if (fits_the_stack(p)) {
        multiply_on_stack(p);
    } else {
        multiply_in_blocks(p, row);
    }
}

// Each strip of columns meets only the tiles that touch the triangle. The blocks of k are those of `gemm`,
// and so are the results.
template <Element T>
void gemm_for_triangle(Uplo uplo, const Product<T>& p) {
    const KernelRow& row = kernel_row<T>(row_for_processor());
    const Index kb = block_depth(row, p.k);
    const bool gains = !is_zero(p.alpha) && fills_a_tile(p, row) && !fits_the_stack(p);
    const WorkBuffer<T> panels(gains ? SingleBlock<T>::elements(p.m, p.n, std::min(kb, p.k)) : 0);
    if (!panels) {
        gemm(p);
        return;
    }

    constexpr Index mu = GemmTraits<T>::mu;
    const Update first_update = prepare_for_first_block(p);
    for_each_block(p.k, kb, [&](Index l, Index depth) {
        const SingleBlock<T> block(p, {l, l + depth}, panels.data());
        for_each_block(p.n, GemmTraits<T>::nu, [&](Index j, Index width) {
            const Interval rows = uplo == Uplo::upper ? Interval{0, std::min(round_up(j + width, mu), p.m)}
                                                      : Interval{round_down(j, mu), p.m};
            block.multiply(rows, {j, j + width}, l == 0 ? first_update : Update::add);
        });
    });
}

#define INSTANTIATE(p, T)                                                        \
    template bool run_worker(const Product<T>&, int32_t, Descriptor<T>&, Depth); \
    template void gemm(const Product<T>&);                                       \
    template void gemm_for_triangle(Uplo, const Product<T>&);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
