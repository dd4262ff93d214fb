// Operands that exist twice: once for the library, off its natural alignment and at a guard page, and once
// for the plain loop. Both must end with the same bits, between the columns too.
#pragma once

#include <vector>

#include "lapack/plain_loops.hpp"
#include "lapack/routines.hpp"
#include "support/arrays.hpp"

namespace vtr::test {

template <Element T>
class Twins {
public:
    // A matrix whose element (i, j) is value_at(i, j).
    template <class ValueAt>
    Twins(Index rows, Index columns, ValueAt value_at)
        : library_(rows, columns, value_at, /*gap=*/rows % 3), copy_(library_.storage.size()) {
        for (Index p = 0; p < std::ssize(copy_); ++p) copy_[p] = library_.storage[p];
    }

    // A random matrix, and a random vector.
    Twins(Index rows, Index columns, Random& random)
        : Twins(rows, columns, [&](Index, Index) { return random.value<T>(); }) {}
    Twins(Index size, Random& random) : Twins(size, 1, random) {}

    T* data() const { return library_.data(); }
    const Index* ld() const { return &library_.ld; }
    T operator()(Index i, Index j = 0) const { return library_(i, j); }
    const TestMatrix<T>& matrix() const { return library_; }

    T* copy() { return copy_.data(); }
    plain::Array<T> array() { return {copy_.data(), library_.ld}; }

    void set(Index i, Index j, T value) {
        library_.set(i, j, value);
        array()(i, j) = value;
    }

    // Which NaN an operation gives is not promised, but the filler must keep its bits.
    testing::AssertionResult agree() const {
        const auto* const expected = as_reals(copy_.data());
        for (Index p = 0; p < std::ssize(copy_) * parts_of<T>; ++p) {
            const RealOf<T> actual = load(as_reals(data()) + p);
            if (same_bits(actual, expected[p])) continue;
            if (is_nan(actual) && is_nan(expected[p]) && !same_bits(expected[p], filler<RealOf<T>>()))
                continue;
            const Index place = p / parts_of<T>;
            return is_identical(library_.storage[place], copy_[place])
                   << " at (" << place % library_.ld << ", " << place / library_.ld << ")";
        }
        return testing::AssertionSuccess();
    }

private:
    TestMatrix<T> library_;
    std::vector<T> copy_;
};

// The same for a record of pivots, which starts with a value that no routine writes.
struct TwinPivots {
    static constexpr Index unwritten = -99999;

    GuardedArray<Index> given;
    std::vector<Index> copy;

    explicit TwinPivots(Index size) : given(size, unwritten, /*gap=*/size % 3), copy(size, unwritten) {}

    std::vector<Index> values() const {
        std::vector<Index> all;
        for (Index i = 0; i < given.size(); ++i) all.push_back(given[i]);
        return all;
    }
};

}  // namespace vtr::test
