// A trigonometric transform as its caller holds it, from init to free: the checks, the messages and the
// normalisation around a kernel. Every operation leaves its status in the status word and returns it.
#pragma once

#include "pde/kernels.hpp"
#include "pde/messages.hpp"

namespace vtr::pde {

template <RealElement R>
struct Transform {
    Entries<Index> integers;
    Entries<R> reals;
    R* tables;  // within `reals`
    Handle handle;

    Status init(Index n, Index type) const;
    Status commit(const R* f) const;
    Status compute(Direction direction, R* f) const;

    // The kernel alone, as a solver needs it. Reports a failure; a success leaves the status word as it is.
    Status run_kernel(TrigType type, Direction direction, R* x) const {
        const Status status = kernel(type).run(direction, x);
        if (status == VTR_PDE_SUCCESS) return status;
        const bool is_zero_divisor = status == VTR_PDE_ZERO_DIVISOR;
        return fail(is_zero_divisor ? TrigMessage::zero_divisor : TrigMessage::fourier_failed, status);
    }

private:
    Index length() const { return integers[VTR_TRIG_LENGTH]; }
    Kernel<R> kernel(TrigType type) const { return {type, length(), tables, handle}; }

    Status finish(Status status) const;
    Status fail(TrigMessage message, Status status) const;
    void report(TrigMessage message, const char* note = "") const;

    bool repair_tolerance() const;
    bool repair_thread_count() const;
    bool warn_of_nonzero_ends(TrigType type, const R* f) const;
    bool make_descriptor() const;
    void normalise(TrigType type, Direction direction, R* f) const;
};

// For either precision.
Status free_transform(Entries<Index> integers, Handle handle);

}  // namespace vtr::pde
