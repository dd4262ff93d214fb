// The one-dimensional transforms as other families call them. A spec is made for one length, kind of data and
// scaling, and is then only read. The forward transform has exp(-2 pi i j k / n).
//
// A transform tests its spec, the spec's kind and its arrays in this order. Its output may be its input. Its
// work area has the size that the spec tells, at any address; for a null one it takes memory, and fails
// before it writes if there is none.
#pragma once

#include <bit>
#include <new>

#include "fft/transforms.hpp"

namespace vtr::fft {

// Which directions are scaled: one of them by 1 / n, both by 1 / sqrt(n), or none.
enum Scaling : int32_t {
    FFT_SCALE_FORWARD = 1,
    FFT_SCALE_BACKWARD = 2,
    FFT_SCALE_SQRT = 4,
    FFT_SCALE_NONE = 8
};

enum class Data { complex, split, real, scrambled };

struct Spec {
    uint32_t kind;
};

// The operations on the specs of one kind. Those ByOrder are made for 2^order values.
template <RealElement R, Data D, bool ByOrder>
class Specs {
public:
    using C = Complex<R>;

    // *spec is written on success only. The mode is a hint, and no transform takes one.
    static Status create(Spec** spec, int32_t size, int32_t scaling, int32_t /* mode */) {
        constexpr int highest_order = (in_double ? 27 : 28) + (D == Data::real);
        if (ByOrder && (size < 0 || size > 30)) return FFT_STATUS_BAD_ORDER;
        if (!spec) return FFT_STATUS_NULL_POINTER;
        const Index n = ByOrder ? Index{1} << size : size;
        if (n < 1) return FFT_STATUS_BAD_LENGTH;
        void* memory = fft_malloc(sizeof(Record));
        if (!memory) return FFT_STATUS_NO_MEMORY;

        auto* record = new (memory)
            Record{{kind},
                   {scale_for(FFT_SCALE_FORWARD, scaling, n), scale_for(FFT_SCALE_BACKWARD, scaling, n)},
                   {}};
        const bool is_power = std::has_single_bit(size_t(n));
        const Status status = uint32_t(scaling) > FFT_SCALE_NONE || !std::has_single_bit(uint32_t(scaling))
                                  ? FFT_STATUS_BAD_FLAG
                              : is_power && n > Index{1} << highest_order ? FFT_STATUS_BAD_ORDER
                              : !is_power && n >= Index{1} << (in_double ? 26 : 27)
                                  ? FFT_STATUS_BAD_LENGTH
                                  : record->transform.prepare(n);
        if (status == FFT_STATUS_OK) {
            *spec = record;
        } else {
            free(record);
        }
        return status;
    }

    static Status get_buffer_size(const Spec* spec, Index* bytes) {
        if (const Status status = bytes ? check(spec) : FFT_STATUS_NULL_POINTER) return status;
        const size_t needed = static_cast<const Record*>(spec)->transform.work_bytes();
        *bytes = needed > 0 ? needed + work_alignment : 0;
        return FFT_STATUS_OK;
    }

    static Status free(Spec* spec) {
        if (const Status status = check(spec)) return status;
        static_cast<Record*>(spec)->~Record();
        fft_free(spec);
        return FFT_STATUS_OK;
    }

    template <Direction Way>
    static Status run_complex(const C* in, C* out, const Spec* spec, void* work) {
        return run<Way>(spec, in && out, work, [=](auto& transform, R scale, void* area) {
            transform.run(in, out, Way, scale, area);
        });
    }

    template <Direction Way>
    static Status run_split(const R* re_in, const R* im_in, R* re_out, R* im_out, const Spec* spec,
                            void* work) {
        return run<Way>(spec, re_in && im_in && re_out && im_out, work,
                        [=](auto& transform, R scale, void* area) {
                            transform.run({re_in, im_in}, {re_out, im_out}, Way, scale, area);
                        });
    }

    template <Direction Way, Layout L>
    static Status run_real(const R* in, R* out, const Spec* spec, void* work) {
        return run<Way>(spec, in && out, work, [=](auto& transform, R scale, void* area) {
            transform.run(in, out, Way, L, scale, area);
        });
    }

private:
    static constexpr bool in_double = sizeof(R) == 8;
    static constexpr size_t work_alignment = 32;
    // The scrambled kinds are the texts "JAMC" and "KAMC".
    static constexpr uint32_t kind =
        D == Data::scrambled ? 0x434D414A + in_double : (ByOrder ? 4 : 13) + 3 * in_double + int(D);

    struct Record : Spec {
        R scales[2];
        std::conditional_t<
            D == Data::real, RealTransform<R>,
            std::conditional_t<D == Data::scrambled, ScrambledTransform<R>, ComplexTransform<R>>>
            transform;
    };

    static R scale_for(Scaling own, int32_t scaling, Index n) {
        return scaling == own ? 1 / R(n) : scaling == FFT_SCALE_SQRT ? R(1 / std::sqrt(double(n))) : 1;
    }

    static Status check(const Spec* spec) {
        return !spec ? FFT_STATUS_NULL_POINTER : spec->kind != kind ? FFT_STATUS_WRONG_KIND : FFT_STATUS_OK;
    }

    template <Direction Way>
    VTR_INLINE static Status run(const Spec* spec, bool has_arrays, void* work, auto body) {
        if (const Status status = check(spec)) return status;
        if (!has_arrays) return FFT_STATUS_NULL_POINTER;
        const auto& record = *static_cast<const Record*>(spec);
        Owned<std::byte[]> own;
        if (const size_t bytes = work ? 0 : record.transform.work_bytes(); bytes > 0) {
            if (!(own = make_table<std::byte>(bytes))) return FFT_STATUS_NO_MEMORY;
            work = own.get();
        }
        body(record.transform, record.scales[int(Way)], align_up(work, work_alignment));
        return FFT_STATUS_OK;
    }
};

// fft_dft_spec_create_complex_d, fft_dft_forward_real_ccs_s, fft_spec_free_split_d, fft_backward_complex_s,
// ...
#define VTR_NAME_LIFE(prefix, name, ...)                                                      \
    inline constexpr auto prefix##spec_create_##name = __VA_ARGS__::create;                   \
    inline constexpr auto prefix##spec_get_buffer_size_##name = __VA_ARGS__::get_buffer_size; \
    inline constexpr auto prefix##spec_free_##name = __VA_ARGS__::free;
#define VTR_NAME_RUNS(prefix, name, R, data, by_order, run, ...)                            \
    inline constexpr auto prefix##forward_##name =                                          \
        Specs<R, Data::data, by_order>::run<Direction::forward __VA_OPT__(, ) __VA_ARGS__>; \
    inline constexpr auto prefix##backward_##name =                                         \
        Specs<R, Data::data, by_order>::run<Direction::backward __VA_OPT__(, ) __VA_ARGS__>;
#define VTR_NAME_KIND(prefix, name, R, data, by_order, ...)     \
    VTR_NAME_LIFE(prefix, name, Specs<R, Data::data, by_order>) \
    VTR_NAME_RUNS(prefix, name, R, data, by_order, __VA_ARGS__)
#define VTR_NAME_SPECS(p, R)                                                           \
    VTR_NAME_KIND(fft_, complex_##p, R, complex, true, run_complex)                    \
    VTR_NAME_KIND(fft_, split_##p, R, split, true, run_split)                          \
    VTR_NAME_KIND(fft_, real_##p, R, real, true, run_real, Layout::permuted)           \
    VTR_NAME_KIND(fft_dft_, complex_##p, R, complex, false, run_complex)               \
    VTR_NAME_KIND(fft_dft_, complex_scrambled_##p, R, scrambled, false, run_complex)   \
    VTR_NAME_KIND(fft_dft_, split_##p, R, split, false, run_split)                     \
    VTR_NAME_LIFE(fft_dft_, real_##p, Specs<R, Data::real, false>)                     \
    VTR_NAME_RUNS(fft_dft_, real_perm_##p, R, real, false, run_real, Layout::permuted) \
    VTR_NAME_RUNS(fft_dft_, real_packed_##p, R, real, false, run_real, Layout::packed) \
    VTR_NAME_RUNS(fft_dft_, real_ccs_##p, R, real, false, run_real, Layout::ccs)
VTR_FOR_REAL_PRECISIONS(VTR_NAME_SPECS)

}  // namespace vtr::fft
