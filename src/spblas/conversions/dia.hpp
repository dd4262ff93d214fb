// Between CSR and DIA, for a square matrix. The distance of an entry is its column minus its row, and the
// slot of a distance is its place in the list of stored diagonals.
//
// The conversion to DIA has no way to report missing memory. It keeps what it knows about each distance in a
// table if it can have one, and otherwise finds it out anew whenever it is needed.
#pragma once

#include <optional>

#include "common/work_buffer.hpp"
#include "spblas/compressed_rows.hpp"

namespace vtr::sparse {

template <Element T, class I>
struct StoredDiagonals {
    static constexpr Index no_slot = -1;

    Matrix<T> values;  // element (i, slot) belongs to row i
    I* distances;
    Index count;

    Index distance(Index slot) const { return load(distances + slot); }

    // The first slot with this distance.
    Index search(Index wanted) const {
        for (Index slot = 0; slot < count; ++slot) {
            if (distance(slot) == wanted) return slot;
        }
        return no_slot;
    }
};

// An integer for each distance inside a matrix of order m, or for none if there is no memory.
class DistanceTable {
public:
    DistanceTable(Index m, Index initial_value) : buffer_(2 * m - 1), largest_(buffer_ ? m - 1 : -1) {
        if (buffer_) std::fill_n(buffer_.data(), 2 * m - 1, initial_value);
    }

    bool has(Index distance) const { return -largest_ <= distance && distance <= largest_; }
    Index& operator[](Index distance) const { return buffer_[largest_ + distance]; }

private:
    WorkBuffer<Index> buffer_;
    Index largest_;
};

// Lists the distances of all entries, the most frequent first and equally frequent ones in ascending order.
template <Element T, class I>
void choose_diagonals(const CompressedRows<T, I> csr, Index m, StoredDiagonals<T, I>& dia) {
    const DistanceTable frequencies(m, 0);
    dia.count = 0;
    csr.for_each_entry(m, [&](Index, Index i, Index j) {
        const Index distance = j - i;
        const bool is_new =
            frequencies.has(distance) ? frequencies[distance]++ == 0 : dia.search(distance) == dia.no_slot;
        if (is_new) store(dia.distances + dia.count++, distance);
    });

    const auto frequency = [&](Index distance) {
        if (frequencies.has(distance)) return frequencies[distance];
        Index entries = 0;
        csr.for_each_entry(m, [&](Index, Index i, Index j) { entries += j - i == distance; });
        return entries;
    };
    const auto rank = [&](Index distance) { return std::pair(-frequency(distance), distance); };
    Unaligned<I>* const list = reinterpret_cast<Unaligned<I>*>(dia.distances);
    std::sort(list, list + dia.count,
              [&](Unaligned<I> x, Unaligned<I> y) { return rank(x.value) < rank(y.value); });
}

// Fills the listed diagonals. Entries on other diagonals go to `rest`, if there is one.
template <Element T, class I>
void csr_to_dia(const CompressedRows<T, I> csr, Index m, const StoredDiagonals<T, I> dia,
                const std::optional<CompressedRows<T, I>> rest) {
    // Backward, so that the first slot stays where a distance is listed twice.
    const DistanceTable slots(m, dia.no_slot);
    for (Index slot = dia.count - 1; slot >= 0; --slot) {
        if (slots.has(dia.distance(slot))) slots[dia.distance(slot)] = slot;
    }
    set_to_zero(dia.values.data, dia.count * dia.values.ld);

    Index rest_entries = 0;
    if (rest) rest->set_start(0, 0);
    for (Index i = 0; i < m; ++i) {
        csr.for_each_in_row(i, [&](Index p, Index j) {
            const Index slot = slots.has(j - i) ? slots[j - i] : dia.search(j - i);
            if (slot != dia.no_slot) {
                dia.values.set(i, slot, csr.value(p));
            } else if (rest) {
                rest->set_entry(rest_entries++, j, csr.value(p));
            }
        });
        if (rest) rest->set_end(i, rest_entries);
    }
}

template <Element T, class I>
void dia_to_csr(const StoredDiagonals<T, I> dia, Index m, Zeros zeros, const CompressedRows<T, I> csr) {
    Index entries = 0;
    csr.set_start(0, 0);
    for (Index i = 0; i < m; ++i) {
        for (Index slot = 0; slot < dia.count; ++slot) {
            // Unsigned, so that one test finds a column on either side of the matrix, however far out.
            const uint64_t j = uint64_t(i) + dia.distance(slot);
            if (j >= uint64_t(m)) continue;
            const T value = dia.values(i, slot);
            if (zeros == Zeros::keep || !is_zero(value)) csr.set_entry(entries++, j, value);
        }
        csr.set_end(i, entries);
    }
}

}  // namespace vtr::sparse
