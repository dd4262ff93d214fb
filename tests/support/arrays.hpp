// Operands that catch stray accesses: each ends at a page that cannot be touched.
#pragma once

#include <memory>

#include "common/views.hpp"
#include "support/reference.hpp"

namespace vtr::test {

// `bytes` bytes that end `gap` bytes before a guard page.
std::shared_ptr<void> guarded_bytes(size_t bytes, size_t gap);

// An array that ends at a guard page. A gap of a few bytes moves it off its natural alignment.
template <class T>
class GuardedArray {
public:
    GuardedArray(Index size, T value, size_t gap = 0)
        : size_(size), gap_(gap), bytes_(guarded_bytes(size * sizeof(T), gap)) {
        for (Index i = 0; i < size; ++i) set(i, value);
    }
    GuardedArray(const GuardedArray& other) : GuardedArray(other.size_, T{}, other.gap_) {
        std::memcpy(bytes_.get(), other.bytes_.get(), size_ * sizeof(T));
    }
    GuardedArray& operator=(const GuardedArray&) = delete;

    Index size() const { return size_; }
    T* data() const { return static_cast<T*>(bytes_.get()); }
    T operator[](Index i) const { return load(data() + i); }
    void set(Index i, T value) { store(data() + i, value); }

    bool operator==(const GuardedArray& other) const {
        return size_ == other.size_ && std::memcmp(bytes_.get(), other.bytes_.get(), size_ * sizeof(T)) == 0;
    }

private:
    Index size_;
    size_t gap_;
    std::shared_ptr<void> bytes_;
};

// What lies between the elements of an operand: a signalling NaN. Reading it spoils the result, and
// even adding zero to it changes its bits.
template <Element T>
T filler() {
    constexpr auto part = std::numeric_limits<RealOf<T>>::signaling_NaN();
    if constexpr (is_complex<T>) {
        return {part, part};
    } else {
        return part;
    }
}

// n elements `inc` apart, as callers pass them, with filler between them.
template <Element T>
struct TestVector {
    Index n, inc;
    GuardedArray<T> storage;

    // Element i is value_at(i).
    TestVector(Index count, Index increment, auto value_at, size_t gap = 0)
        : n(count), inc(increment), storage(n > 0 ? (n - 1) * std::abs(inc) + 1 : 0, filler<T>(), gap) {
        for (Index i = 0; i < n; ++i) set(i, value_at(i));
    }

    T* data() const { return storage.data(); }
    T operator[](Index i) const { return storage[place(i)]; }
    void set(Index i, T value) { storage.set(place(i), value); }

    // Elements `first` to first + count - 1, as callers pass them.
    T* part(Index first, Index count) const { return data() + place(inc < 0 ? first + count - 1 : first); }

    bool gaps_intact() const {
        for (Index p = 0; p < storage.size(); ++p) {
            if (inc != 0 && p % inc != 0 && !same_bits(storage[p], filler<T>())) return false;
        }
        return true;
    }

private:
    Index place(Index i) const { return inc < 0 ? (n - 1 - i) * -inc : i * inc; }
};

// A column-major matrix with rows of filler between its columns. Its last element ends the array.
template <Element T>
struct TestMatrix {
    Index rows, columns, ld;
    GuardedArray<T> storage;

    // Element (i, j) is value_at(i, j). The leading dimension is that many spare rows above m.
    TestMatrix(Index m, Index n, auto value_at, size_t gap = 0, Index spare_rows = 3)
        : rows(m),
          columns(n),
          ld(m + spare_rows),
          storage(m > 0 && n > 0 ? (n - 1) * ld + m : 0, filler<T>(), gap) {
        for (Index j = 0; j < n; ++j) {
            for (Index i = 0; i < m; ++i) set(i, j, value_at(i, j));
        }
    }

    T* data() const { return storage.data(); }
    T operator()(Index i, Index j) const { return storage[i + j * ld]; }
    void set(Index i, Index j, T value) { storage.set(i + j * ld, value); }

    // Element (i, j) of op(this), for the letters N, T and C in either case.
    Wide wide(char op, Index i, Index j) const {
        if (upper_case(op) == 'N') return widen((*this)(i, j));
        return upper_case(op) == 'T' ? widen((*this)(j, i)) : std::conj(widen((*this)(j, i)));
    }

    bool gaps_intact() const {
        for (Index p = 0; p < storage.size(); ++p) {
            if (p % ld >= rows && !same_bits(storage[p], filler<T>())) return false;
        }
        return true;
    }
};

}  // namespace vtr::test
