// The functions that this library finds by name in libvtr_core, where a program can replace them.
#pragma once

#include <vtr/core.h>

#include <atomic>

#include "dft/node.hpp"

namespace vtr::dft {

class CoreFunction {
public:
    constexpr CoreFunction(const char* name) : name_(name) {}

    // The types of the arguments must be exactly those of the function's parameters.
    template <class... Argument>
    Status operator()(Argument... arguments) const {
        void* address = address_.load(std::memory_order_relaxed);
        if (!address) {
            address = vtr_serv_load_thread_fun(name_);
            if (!address) return VTR_DFT_INTERNAL_ERROR;
            address_.store(address, std::memory_order_relaxed);
        }
        return reinterpret_cast<Status (*)(Argument...)>(address)(arguments...);
    }

private:
    const char* name_;
    mutable std::atomic<void*> address_ = nullptr;
};

struct CoreCommits {
    CoreFunction one_dimension, several_dimensions;
};

struct CoreComputes {
    CoreFunction forward, backward, forward_out, backward_out;
};

// Those of one precision.
struct CoreFunctions {
    CoreCommits complex_commits, real_commits;
    CoreComputes complex_data, packed_spectrum, interleaved_spectrum;
};

struct CoreFunctionTable {
    CoreFunctions s, d;
    CoreFunction bless_node;
};
extern const CoreFunctionTable core_functions;

// Shows the core a node that the library has made for its own use.
inline void dft_call_bless_node_omp(Node* node) { core_functions.bless_node(node); }

// Runs the shares of a job on the program's threads, if it has offered them.
inline Status run_in_parallel(const Node* node, Index proposed_shares, vtr_dft_worker worker,
                              void* arguments) {
    if (!node->hooks->parallel_loop) return worker(0, 1, arguments);
    return node->hooks->parallel_loop(std::max<Index>(proposed_shares, 1), worker, arguments);
}

// Share `index` of 0 to total - 1, when that is dealt out evenly to `count` workers.
inline Interval share_of(Index total, int32_t index, int32_t count) {
    const Index workers = std::max(count, 1);
    const auto first_of = [=](Index worker) {
        return total / workers * worker + std::min(worker, total % workers);
    };
    return {first_of(index), first_of(index + 1)};
}

}  // namespace vtr::dft
