// Errors and warnings in words, on standard output or in a log file. The library knows only the numbers of
// the texts and the values that go into them; the words are in the catalogue of the core library.
#pragma once

#include "pde/parameters.hpp"

namespace vtr::pde {

enum class TrigMessage {
    commit_refused = 0,
    too_short = 1,
    unknown_type = 3,
    zero_divisor = 4,
    compute_refused = 5,
    zero_length = 6,
    negative_tolerance = 300,
    sine_first_value = 302,
    sine_last_value = 303,
    staggered_last_value = 307,
    negative_thread_count = 308,
    staggered_first_value = 309,
    fourier_failed = 1001
};

struct Tolerances {
    double current;
    double standard;  // what a negative one is replaced by
};

// Does nothing if the transform's switch for this kind of message is 0. `note` is a value that some messages
// show, as text. The precision chooses a set of texts.
template <RealElement R>
void report_for_transform(TrigMessage message, Entries<const Index> integers, Tolerances tolerances,
                          const char* note);

// The two sets of texts for problems.
enum class Style { c, f };

// `code` is one of vtr/pde/messages.h. Only the entries that its message shows are read from `reals`.
template <RealElement R>
void print_for_problem(Index code, Style style, Entries<const Index> integers, Entries<const R> reals);

// The same in the problem's own style, unless its switch for this kind of message is 0.
template <RealElement R>
void report_for_problem(Index code, Entries<const Index> integers, Entries<const R> reals);

}  // namespace vtr::pde
