// The life of a trigonometric transform. The order of the checks decides which message a caller sees, and is
// part of the interface.
#include "pde/transform.hpp"

#include <cmath>
#include <cstdio>

#include "dft/by_reference.hpp"
#include "pde/lines.hpp"

namespace vtr::pde {
namespace {

template <RealElement R>
R default_tolerance(Index n) {
    // The tolerance grows in proportion to n: in double precision n = 100 gives 1e-10, in single
    // precision 1e-3.
    return R(n) * R(std::same_as<R, double> ? 1e-12 : 1e-5);
}

// A code must pass this test before it is cast to TrigType. The test relies on the codes forming
// one unbroken range between these two.
bool is_type(Index code) { return VTR_TRIG_SINE <= code && code <= VTR_TRIG_DOUBLY_STAGGERED_SINE; }

// The values at the ends of f that a type expects to be 0, and the warning for each.
struct ZeroEnd {
    TrigType type;
    bool is_last;
    TrigMessage warning;
};
// A type without a row here, such as the cosine, has no end values checked at commit. The sine has
// two rows and can therefore warn twice.
constexpr ZeroEnd zero_ends[] = {
    {.type = TrigType::sine, .is_last = false, .warning = TrigMessage::sine_first_value},
    {.type = TrigType::sine, .is_last = true, .warning = TrigMessage::sine_last_value},
    {.type = TrigType::staggered_cosine, .is_last = true, .warning = TrigMessage::staggered_last_value},
    {.type = TrigType::staggered_sine, .is_last = false, .warning = TrigMessage::staggered_first_value},
};

// Types for which this is false never use the tolerance at commit, so a negative one is neither
// reported nor replaced for them.
bool has_zero_end(TrigType type) { return std::ranges::count(zero_ends, type, &ZeroEnd::type) > 0; }

}  // namespace

// The word written here gates what comes next: both commit and compute refuse to run unless it is
// 0. The codes that a commit returns for its warnings count as nonzero too.
template <RealElement R>
Status Transform<R>::finish(Status status) const {
    integers.set(VTR_TRIG_STATUS, status);
    return status;
}

template <RealElement R>
void Transform<R>::report(TrigMessage message, const char* note) const {
    const Tolerances tolerances{.current = reals[VTR_TRIG_TOLERANCE],
                                .standard = default_tolerance<R>(length())};
    report_for_transform<R>(message, integers, tolerances, note);
}

template <RealElement R>
Status Transform<R>::fail(TrigMessage message, Status status) const {
    report(message);
    return finish(status);
}

// Nothing is checked here; commit rejects a bad length or type. Resetting the status word to
// success is what lets a commit follow, even after an earlier failure.
template <RealElement R>
Status Transform<R>::init(Index n, Index type) const {
    integers.set(VTR_TRIG_LENGTH, n);
    integers.set(VTR_TRIG_TYPE, type);
    integers.set(VTR_TRIG_ERROR_SWITCH, 1);
    integers.set(VTR_TRIG_WARNING_SWITCH, 1);
    integers.set(VTR_TRIG_MAKE_TABLES, 1);
    integers.set(VTR_TRIG_C_STYLE, 1);
    integers.set(VTR_TRIG_USER_THREADS, 1);
    integers.set(VTR_TRIG_RAW, 0);
    reals.set(VTR_TRIG_TOLERANCE, default_tolerance<R>(n));
    return finish(VTR_PDE_SUCCESS);
}

// This and the next two tell whether they had to warn.
template <RealElement R>
bool Transform<R>::repair_tolerance() const {
    const bool is_negative = reals[VTR_TRIG_TOLERANCE] < 0;
    if (is_negative) {
        // The report reads the current tolerance from reals, so it has to come before the
        // replacement.
        report(TrigMessage::negative_tolerance);
        reals.set(VTR_TRIG_TOLERANCE, default_tolerance<R>(length()));
    }
    return is_negative;
}

template <RealElement R>
bool Transform<R>::repair_thread_count() const {
    // Counts of 0 and 1 pass unchanged, and make_descriptor then leaves the descriptor's own
    // thread setting alone.
    const bool is_negative = integers[VTR_TRIG_USER_THREADS] < 0;
    if (is_negative) {
        report(TrigMessage::negative_thread_count, "1");
        integers.set(VTR_TRIG_USER_THREADS, 1);
    }
    return is_negative;
}

// Only reads f, which needs n + 1 values when the last one is checked. A value exactly as large as
// the tolerance does not warn.
template <RealElement R>
bool Transform<R>::warn_of_nonzero_ends(TrigType type, const R* f) const {
    bool has_warned = false;
    for (const ZeroEnd& end : zero_ends) {
        if (end.type != type) continue;
        const R size = std::abs(load(end.is_last ? f + length() : f));
        if (size > reals[VTR_TRIG_TOLERANCE]) {
            char size_text[32];
            std::snprintf(size_text, sizeof size_text, "%e", size);
            report(end.warning, size_text);
            has_warned = true;
        }
    }
    return has_warned;
}

// After a failure a descriptor may be left in the handle, for free_transform.
template <RealElement R>
bool Transform<R>::make_descriptor() const {
    // The by-reference interface takes addresses, so even constants need a named variable.
    const Index domain = VTR_DFT_REAL_DOMAIN;
    const Index rank = 1;
    const Index n = length();
    vtr_dft_status status;
    if constexpr (std::same_as<R, double>) {
        const double precision = VTR_DFT_DOUBLE_PRECISION;
        status = dft::dft_byref_create_1d_d(handle, &precision, &domain, &rank, &n);
    } else {
        const float precision = VTR_DFT_SINGLE_PRECISION;
        status = dft::dft_byref_create_1d_s(handle, &precision, &domain, &rank, &n);
    }
    if (status != VTR_DFT_SUCCESS) return false;

    const auto set = [&](Index parameter, Index value) {
        return dft::dft_byref_set_value(handle, &parameter, &value) == VTR_DFT_SUCCESS;
    };
    if (!set(dft::parameter::packed_format, VTR_DFT_PERMUTED_FORMAT)) return false;
    const Index threads = integers[VTR_TRIG_USER_THREADS];
    if (threads > 1 && !set(dft::parameter::user_threads, threads)) return false;
    return dft::dft_byref_commit(handle) == VTR_DFT_SUCCESS;
}

template <RealElement R>
Status Transform<R>::commit(const R* f) const {
    if (integers[VTR_TRIG_STATUS] != 0) return fail(TrigMessage::commit_refused, VTR_PDE_OUT_OF_SEQUENCE);
    if (length() < 2) return fail(TrigMessage::too_short, VTR_PDE_BAD_PARAMETER);
    if (!is_type(integers[VTR_TRIG_TYPE])) return fail(TrigMessage::unknown_type, VTR_PDE_BAD_PARAMETER);
    const auto type = TrigType(integers[VTR_TRIG_TYPE]);

    // The tolerance is repaired before the ends are compared with it; against a negative one even
    // an exact 0 would warn.
    const bool has_new_tolerance = has_zero_end(type) && repair_tolerance();
    // In raw mode f is not read at all.
    const bool has_nonzero_end = !integers[VTR_TRIG_RAW] && warn_of_nonzero_ends(type, f);
    // Must precede make_descriptor, which reads the count.
    const bool has_new_thread_count = repair_thread_count();
    // With this switch at 0 the tables and the descriptor from an earlier commit stay in use, and
    // a changed thread count does not reach them.
    if (integers[VTR_TRIG_MAKE_TABLES]) {
        kernel(type).fill_tables();
        if (!make_descriptor()) return fail(TrigMessage::fourier_failed, VTR_PDE_TRANSFORM_FAILED);
    }

    // The codes add up, so one status can tell of both kinds of warning. Two replaced settings
    // still count once.
    Status status = VTR_PDE_SUCCESS;
    if (has_nonzero_end) status += VTR_PDE_WARNING;
    if (has_new_tolerance || has_new_thread_count) status += VTR_PDE_SETTING_REPLACED;
    return finish(status);
}

// Forward and backward together scale by 1 / 2n, which cancels the factor 2n that a pair of kernel
// runs leaves: for n = 8, 1/8 times 1/2 is 1/16.
template <RealElement R>
void Transform<R>::normalise(TrigType type, Direction direction, R* f) const {
    const Index n = length();
    const R factor = direction == Direction::forward ? 1 / R(n) : R(0.5);
    // The backward sine scales only the n - 1 inner values, f[1] to f[n - 1], and leaves both ends
    // untouched.
    if (type == TrigType::sine && direction == Direction::backward) {
        scale_line(n - 1, f + 1, factor);
    } else {
        // A doubly staggered type has n values rather than n + 1, so f[n] is not touched.
        scale_line(is_doubly_staggered(type) ? n : n + 1, f, factor);
    }
}

template <RealElement R>
Status Transform<R>::compute(Direction direction, R* f) const {
    if (integers[VTR_TRIG_STATUS] != 0) return fail(TrigMessage::compute_refused, VTR_PDE_OUT_OF_SEQUENCE);
    if (!is_type(integers[VTR_TRIG_TYPE])) return fail(TrigMessage::unknown_type, VTR_PDE_BAD_PARAMETER);
    // Only the forward factor divides by n, so only this direction needs the check.
    if (direction == Direction::forward && length() == 0) {
        return fail(TrigMessage::zero_length, VTR_PDE_OUT_OF_SEQUENCE);
    }
    const auto type = TrigType(integers[VTR_TRIG_TYPE]);
    const bool is_raw = integers[VTR_TRIG_RAW] != 0;

    // The staggered sine has its zero end at f[0], so the kernel starts at f[1]. A raw caller
    // passes the kernel's values from f[0] on. Normalisation counts from f either way.
    R* const values = type == TrigType::staggered_sine && !is_raw ? f + 1 : f;
    // run_kernel has already reported a failure and stored its status; the values then stay
    // unnormalised.
    if (const Status status = run_kernel(type, direction, values)) return status;
    if (!is_raw) normalise(type, direction, f);
    return finish(VTR_PDE_SUCCESS);
}

template struct Transform<float>;
template struct Transform<double>;

// The status word is not consulted, so this also works after a failed commit. No real array is at
// hand, so the report gets empty tolerances, and double merely selects an instance.
Status free_transform(Entries<Index> integers, Handle handle) {
    Status status = VTR_PDE_SUCCESS;
    if (dft::dft_byref_free(handle) != VTR_DFT_SUCCESS) {
        report_for_transform<double>(TrigMessage::fourier_failed, integers, Tolerances{}, "");
        status = VTR_PDE_TRANSFORM_FAILED;
    }
    integers.set(VTR_TRIG_STATUS, status);
    return status;
}

}  // namespace vtr::pde
