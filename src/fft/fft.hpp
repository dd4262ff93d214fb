// The one-dimensional transforms as other families call them. A *spec* is made for one length, kind of data
// and scaling, and is then only read. The forward transform has exp(-2 pi i j k / n).
//
//     using Transforms = SpecsByLength<double, Data::complex>;
//     Spec* spec;
//     if (Transforms::create(&spec, 1000, FFT_SCALE_BACKWARD, 0) != FFT_STATUS_OK) ...
//     Transforms::run_complex<Direction::forward>(x, y, spec, nullptr);
//     Transforms::free(spec);
//
// A spec and its tables are one block of memory. `create` takes it, and `free` gives it back; a caller who
// has memory of its own asks get_sizes for the size, and `init` builds the spec there.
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

// Interleaved complex numbers, complex numbers in two arrays, reals, and interleaved complex numbers whose
// spectrum may have any order.
enum class Data { complex, split, real, scrambled };

// What every spec starts with: a code for the operations that may be applied to it, 0 once it is freed.
struct Spec {
    uint32_t kind = 0;
};

// The operations on the specs of one kind. The `size` of a spec is its length n; if ByOrder, it is the order,
// and n is 2^order.
template <RealElement R, Data D, bool ByOrder>
class Specs {
public:
    using C = Complex<R>;

    // The bytes that `init` wants as its memory, those of its buffer, of which it needs none, and those of a
    // work area. The mode is a hint, and no transform takes one.
    static Status get_sizes(int32_t size, int32_t scaling, int32_t /* mode */, Index* spec_bytes,
                            Index* init_bytes, Index* work_bytes) {
        if (const Status status = check_size(size); status != FFT_STATUS_OK) return status;
        if (!spec_bytes || !init_bytes || !work_bytes) return FFT_STATUS_NULL_POINTER;
        BlockCutter counter;
        Record draft;
        counter.take<Record>(1);
        if (const Status status = prepare(draft, size, scaling, counter); status != FFT_STATUS_OK) {
            return status;
        }
        *spec_bytes = counter.bytes() + alignment;
        *init_bytes = 0;
        *work_bytes = buffer_bytes(draft);
        return FFT_STATUS_OK;
    }

    // Builds a spec in the caller's memory, which may start anywhere. *spec is written on success only.
    static Status init(Spec** spec, int32_t size, int32_t scaling, int32_t /* mode */, void* memory,
                       void* /* buffer */) {
        if (!spec) return FFT_STATUS_NULL_POINTER;
        if (const Status status = check_size(size); status != FFT_STATUS_OK) return status;
        if (const Status status = check_length(length_of(size)); status != FFT_STATUS_OK) return status;
        if (!memory) return FFT_STATUS_NULL_POINTER;
        BlockCutter block(align_up(memory, alignment));
        Record* record = new (block.take<Record>(1)) Record;
        const Status status = prepare(*record, size, scaling, block);
        if (status == FFT_STATUS_OK) {
            record->kind = kind_code();
            *spec = record;
        }
        return status;
    }

    // The same in memory of the library.
    static Status create(Spec** spec, int32_t size, int32_t scaling, int32_t mode) {
        if (!spec) return FFT_STATUS_NULL_POINTER;
        Index spec_bytes = 0, init_bytes = 0, work_bytes = 0;
        const Status sizes_status = get_sizes(size, scaling, mode, &spec_bytes, &init_bytes, &work_bytes);
        if (sizes_status != FFT_STATUS_OK) return sizes_status;

        auto memory = make_table<std::byte>(spec_bytes);
        if (!memory) return FFT_STATUS_NO_MEMORY;
        Spec* made = nullptr;
        const Status status = init(&made, size, scaling, mode, memory.get(), nullptr);
        if (status != FFT_STATUS_OK) return status;
        static_cast<Record*>(made)->owned_memory = memory.release();
        *spec = made;
        return FFT_STATUS_OK;
    }

    // The bytes of a work area, which are 0 if the transform needs none.
    static Status get_buffer_size(const Spec* spec, Index* bytes) {
        if (!bytes) return FFT_STATUS_NULL_POINTER;
        if (const Status status = check(spec); status != FFT_STATUS_OK) return status;
        *bytes = buffer_bytes(*static_cast<const Record*>(spec));
        return FFT_STATUS_OK;
    }

    static Status free(Spec* spec) {
        if (const Status status = check(spec); status != FFT_STATUS_OK) return status;
        spec->kind = 0;
        fft_free(static_cast<Record*>(spec)->owned_memory);
        return FFT_STATUS_OK;
    }

    template <Direction Way>
    static Status run_complex(const C* in, C* out, const Spec* spec, void* work) {
        const bool has_arrays = in && out;
        return check_and_run<Way>(spec, has_arrays, work,
                                  [=](const Transform& transform, R scale, void* area) {
                                      transform.run(in, out, Way, scale, area);
                                  });
    }

    template <Direction Way>
    static Status run_split(const R* re_in, const R* im_in, R* re_out, R* im_out, const Spec* spec,
                            void* work) {
        const bool has_arrays = re_in && im_in && re_out && im_out;
        return check_and_run<Way>(spec, has_arrays, work,
                                  [=](const Transform& transform, R scale, void* area) {
                                      transform.run({re_in, im_in}, {re_out, im_out}, Way, scale, area);
                                  });
    }

    template <Direction Way, Layout L>
    static Status run_real(const R* in, R* out, const Spec* spec, void* work) {
        const bool has_arrays = in && out;
        return check_and_run<Way>(spec, has_arrays, work,
                                  [=](const Transform& transform, R scale, void* area) {
                                      transform.run(in, out, Way, L, scale, area);
                                  });
    }

private:
    static constexpr bool in_double = std::same_as<R, double>;
    static constexpr size_t alignment = 32;

    using TransformOfComplex =
        std::conditional_t<D == Data::scrambled, ScrambledTransform<R>, ComplexTransform<R>>;
    using Transform = std::conditional_t<D == Data::real, RealTransform<R>, TransformOfComplex>;

    // The tables follow it in the same block.
    struct Record : Spec {
        void* owned_memory = nullptr;  // null in the caller's memory
        R forward_scale = 1;
        R backward_scale = 1;
        Transform transform;
    };
    static_assert(std::is_trivially_destructible_v<Record>);

    // clang-format off
    //                  complex   split   real   scrambled
    //   by order   s      4        5       6
    //              d      7        8       9
    //   by length  s     13       14      15     "JAMC"
    //              d     16       17      18     "KAMC"
    // clang-format on
    static constexpr uint32_t kind_code() {
        if (D == Data::scrambled) return in_double ? 0x434D414B : 0x434D414A;
        const uint32_t of_single_complex = ByOrder ? 4 : 13;
        return of_single_complex + (in_double ? 3 : 0) + uint32_t(D);
    }

    static Status check(const Spec* spec) {
        if (!spec) return FFT_STATUS_NULL_POINTER;
        return spec->kind == kind_code() ? FFT_STATUS_OK : FFT_STATUS_WRONG_KIND;
    }

    static Status check_size(int32_t size) {
        if (ByOrder) return size >= 0 && size <= 30 ? FFT_STATUS_OK : FFT_STATUS_BAD_ORDER;
        return size >= 1 ? FFT_STATUS_OK : FFT_STATUS_BAD_LENGTH;
    }
    static Index length_of(int32_t size) { return ByOrder ? Index{1} << size : size; }

    static Status check_length(Index n) {
        if (std::has_single_bit(size_t(n))) {
            const Index longest_complex = Index{1} << (in_double ? 27 : 28);
            const Index longest = D == Data::real ? 2 * longest_complex : longest_complex;
            return n <= longest ? FFT_STATUS_OK : FFT_STATUS_BAD_ORDER;
        }
        const Index too_long = Index{1} << (in_double ? 26 : 27);
        return n < too_long ? FFT_STATUS_OK : FFT_STATUS_BAD_LENGTH;
    }

    static Index buffer_bytes(const Record& record) {
        const size_t needed = record.transform.work_bytes();
        return needed > 0 ? needed + alignment : 0;
    }

    // See transforms.hpp: first only counts the tables, and then fills them.
    static Status prepare(Record& record, int32_t size, int32_t scaling, BlockCutter& tables) {
        const Index n = length_of(size);
        switch (scaling) {
        case FFT_SCALE_FORWARD: record.forward_scale = 1 / R(n); break;
        case FFT_SCALE_BACKWARD: record.backward_scale = 1 / R(n); break;
        case FFT_SCALE_SQRT:
            record.forward_scale = record.backward_scale = R(1 / std::sqrt(double(n)));
            break;
        case FFT_SCALE_NONE: break;
        default: return FFT_STATUS_BAD_FLAG;
        }
        if (const Status status = check_length(n); status != FFT_STATUS_OK) return status;
        return record.transform.prepare(n, tables);
    }

    // run(transform, scale, aligned work area), if all is in order.
    template <Direction Way, class Run>
    VTR_INLINE static Status check_and_run(const Spec* spec, bool has_arrays, void* work, Run run) {
        if (const Status status = check(spec); status != FFT_STATUS_OK) return status;
        if (!has_arrays) return FFT_STATUS_NULL_POINTER;
        const Record& record = *static_cast<const Record*>(spec);

        Owned<std::byte[]> own_work;
        if (!work && record.transform.work_bytes() > 0) {
            own_work = make_table<std::byte>(record.transform.work_bytes());
            if (!own_work) return FFT_STATUS_NO_MEMORY;
            work = own_work.get();
        }
        const R scale = Way == Direction::forward ? record.forward_scale : record.backward_scale;
        run(record.transform, scale, align_up(work, alignment));
        return FFT_STATUS_OK;
    }
};

template <RealElement R, Data D>
using SpecsByLength = Specs<R, D, false>;
template <RealElement R, Data D>
using SpecsByOrder = Specs<R, D, true>;

// Each operation also has a name of its own. Those on specs by order begin with fft_, those on specs by
// length with fft_dft_, and each ends in the letter of its precision, s or d:
//
// clang-format off
//     fft_       spec_create_  spec_get_buffer_size_  spec_free_     complex  split  real
//                spec_get_sizes_  spec_init_
//     fft_       forward_  backward_                                 complex  split  real (permuted)
//     fft_dft_   the same for specs                                  complex  complex_scrambled  split  real
//     fft_dft_   forward_  backward_                                 complex  complex_scrambled  split
//                                                                    real_perm  real_packed  real_ccs
// clang-format on

#define VTR_NAME_SPEC_OPERATIONS(prefix, name, Kind, R, data)                                         \
    inline constexpr auto prefix##spec_get_sizes_##name = Kind<R, Data::data>::get_sizes;             \
    inline constexpr auto prefix##spec_init_##name = Kind<R, Data::data>::init;                       \
    inline constexpr auto prefix##spec_create_##name = Kind<R, Data::data>::create;                   \
    inline constexpr auto prefix##spec_get_buffer_size_##name = Kind<R, Data::data>::get_buffer_size; \
    inline constexpr auto prefix##spec_free_##name = Kind<R, Data::data>::free;

#define VTR_NAME_COMPLEX_KIND(prefix, name, Kind, R, data, run)                                  \
    VTR_NAME_SPEC_OPERATIONS(prefix, name, Kind, R, data)                                        \
    inline constexpr auto prefix##forward_##name = Kind<R, Data::data>::run<Direction::forward>; \
    inline constexpr auto prefix##backward_##name = Kind<R, Data::data>::run<Direction::backward>;

#define VTR_NAME_REAL_TRANSFORMS(prefix, name, Kind, R, layout)    \
    inline constexpr auto prefix##forward_##name =                 \
        Kind<R, Data::real>::run_real<Direction::forward, layout>; \
    inline constexpr auto prefix##backward_##name =                \
        Kind<R, Data::real>::run_real<Direction::backward, layout>;

#define VTR_NAME_SPECS(p, R)                                                                         \
    VTR_NAME_COMPLEX_KIND(fft_, complex_##p, SpecsByOrder, R, complex, run_complex)                  \
    VTR_NAME_COMPLEX_KIND(fft_, split_##p, SpecsByOrder, R, split, run_split)                        \
    VTR_NAME_SPEC_OPERATIONS(fft_, real_##p, SpecsByOrder, R, real)                                  \
    VTR_NAME_REAL_TRANSFORMS(fft_, real_##p, SpecsByOrder, R, Layout::permuted)                      \
    VTR_NAME_COMPLEX_KIND(fft_dft_, complex_##p, SpecsByLength, R, complex, run_complex)             \
    VTR_NAME_COMPLEX_KIND(fft_dft_, complex_scrambled_##p, SpecsByLength, R, scrambled, run_complex) \
    VTR_NAME_COMPLEX_KIND(fft_dft_, split_##p, SpecsByLength, R, split, run_split)                   \
    VTR_NAME_SPEC_OPERATIONS(fft_dft_, real_##p, SpecsByLength, R, real)                             \
    VTR_NAME_REAL_TRANSFORMS(fft_dft_, real_perm_##p, SpecsByLength, R, Layout::permuted)            \
    VTR_NAME_REAL_TRANSFORMS(fft_dft_, real_packed_##p, SpecsByLength, R, Layout::packed)            \
    VTR_NAME_REAL_TRANSFORMS(fft_dft_, real_ccs_##p, SpecsByLength, R, Layout::ccs)
VTR_FOR_REAL_PRECISIONS(VTR_NAME_SPECS)

}  // namespace vtr::fft
