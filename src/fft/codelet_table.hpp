// The tables of the codelets. Taking a codelet's address here is what has the compiler write it.
#pragma once

#include "fft/codelets.hpp"

namespace vtr::fft {

// Reals of the even lengths from 22 to 30 go faster as half as many complex numbers, and have no codelet.
template <RealElement R, int N, Direction Way>
constexpr RealCodelet<R> real_codelet() {
    if constexpr (N % 2 == 0 && N > 20 && N < 32) {
        return nullptr;
    } else if constexpr (Way == Direction::forward) {
        return &real_forward_codelet<R, N>;
    } else {
        return &real_backward_codelet<R, N>;
    }
}

// The codelets of the lengths First, First + Step, and so on up to Last.
template <int First, int Step, int Last>
struct CodeletTable {
    template <RealElement R>
    static ComplexCodelet<R> find_complex(Index n) {
        return find(n, []<int N>(Constant<N>) { return &complex_codelet<R, N>; });
    }

    template <RealElement R>
    static RealCodelet<R> find_real(Index n, Direction direction) {
        if (direction == Direction::forward)
            return find(n, []<int N>(Constant<N>) { return real_codelet<R, N, Direction::forward>(); });
        return find(n, []<int N>(Constant<N>) { return real_codelet<R, N, Direction::backward>(); });
    }

private:
    // CodeletOf is a function from Constant<n> to the codelet.
    template <class CodeletOf>
    static auto find(Index n, CodeletOf) {
        static constexpr auto table = values_of<(Last - First) / Step + 1>(
            []<int I>(Constant<I>) { return CodeletOf{}(Constant<First + Step * I>{}); });
        return table[(n - First) / Step];
    }
};

}  // namespace vtr::fft
