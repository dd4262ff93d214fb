// Moves runs to their places with next to no spare memory. A "place" is an offset in the array, counted in
// runs. Each place of the result takes its run from one place of the source, its "origin", which is then free
// to take its own. Going from origin to origin, one either comes back to the start (a "cycle"), or, if there
// is padding, arrives at a place that is not part of the result (the end of a "chain").
#include "trans/cycles.hpp"

#include "trans/squares.hpp"

namespace vtr::trans {
namespace {

// The places of a column-major matrix of runs.
struct Shape {
    Index rows, columns, ld;

    Index end() const { return (columns - 1) * ld + rows; }
    bool has(Index place) const { return place < end() && (rows == ld || place % ld < rows); }
};

struct Permutation {
    Shape source, result;
    Index side;

    // Column k of block (i, j) of the result is column k of block (j, i) of the source.
    Index origin(Index place) const {
        const Index i = place % result.ld, column = place / result.ld;
        if (side == 1) return column + i * source.ld;
        const Index j = column / side, k = column % side;
        return j + (i * side + k) * source.ld;
    }

    // Whether `start` lies on a cycle, and is its lowest place.
    bool starts_cycle(Index start) const {
        Index place = origin(start);
        while (place > start && result.has(place)) place = origin(place);
        return place == start;
    }
};

// Remembers which of the lowest places have been filled. That spares most calls of `starts_cycle`.
class FilledPlaces {
public:
    explicit FilledPlaces(Index places) {
        std::fill_n(words_, round_up(std::min(places, capacity), 64) / 64, 0);
    }

    static bool covers(Index place) { return place < capacity; }
    bool has(Index place) const { return words_[place / 64] >> place % 64 & 1; }
    void add(Index place) {
        if (covers(place)) words_[place / 64] |= uint64_t(1) << place % 64;
    }

private:
    static constexpr Index capacity = 8 * (20 << 10);
    uint64_t words_[capacity / 64];
};

template <Element T>
class RunMover {
public:
    RunMover(Permutation permutation, T* data)
        : permutation_(permutation),
          data_(data),
          filled_(permutation.result.end()),
          unfilled_count_(permutation.result.rows * permutation.result.columns) {
        // Without padding the last run stays where it is. Left uncounted, it would keep the search for cycles
        // going to the end.
        const Index last = permutation.result.end() - 1;
        if (permutation.origin(last) == last) --unfilled_count_;
    }

    void move_all() {
        const Shape source = permutation_.source, result = permutation_.result;
        // A chain starts at each place of the result that holds nothing of the source.
        if (source.rows != source.ld || result.rows != result.ld) {
            fill_from_each([&](Index place) { return !source.has(place); });
        }
        fill_from_each([&](Index place) {
            return FilledPlaces::covers(place) ? !filled_.has(place) : permutation_.starts_cycle(place);
        });
    }

private:
    // Longer runs are moved in several pieces.
    static constexpr Index longest_piece = (8 << 10) / sizeof(T);

    // Fills the chain or cycle of each place of the result for which is_start(place), in ascending order.
    template <class IsStart>
    void fill_from_each(IsStart is_start) {
        const Shape result = permutation_.result;
        for (Index j = 0; j < result.columns && unfilled_count_ > 0; ++j) {
            for (Index place = j * result.ld; place < j * result.ld + result.rows && unfilled_count_ > 0;
                 ++place) {
                if (is_start(place)) unfilled_count_ -= fill_from(place);
            }
        }
    }

    // Returns the number of places filled.
    Index fill_from(Index start) {
        if (permutation_.side == 1) return fill_pieces(start, 0, Constant<Index(1)>{});
        Index count = 0;
        for_each_block(permutation_.side, longest_piece,
                       [&](Index offset, Index length) { count = fill_pieces(start, offset, length); });
        return count;
    }

    // Moves `length` elements from `offset` on of each run. Length is an Index or a Constant.
    template <class Length>
    Index fill_pieces(Index start, Index offset, Length length) {
        const Permutation permutation = permutation_;
        const auto piece = [&](Index place) { return data_ + place * permutation.side + offset; };
        const auto move = [=](const T* from, T* to)
                              VTR_INLINE_LAMBDA { copy_vector<T>(length, Unscaled<T>{}, from, to); };

        move(piece(start), set_aside_);
        Index place = start;
        Index origin = permutation.origin(place);
        for (Index count = 1;; ++count) {
            filled_.add(place);
            if (origin == start) {
                move(set_aside_, piece(place));
                return count;
            }
            move(piece(origin), piece(place));
            if (!permutation.result.has(origin)) return count;
            place = origin;
            origin = permutation.origin(place);
        }
    }

    Permutation permutation_;
    T* data_;
    FilledPlaces filled_;
    Index unfilled_count_;
    T set_aside_[longest_piece];  // what the start of a cycle held
};

}  // namespace

template <Element T>
void move_runs(Index m, Index n, Index side, Matrix<T> a, Index ldb) {
    const Permutation permutation{.source = {.rows = m / side, .columns = n, .ld = a.ld / side},
                                  .result = {.rows = n / side, .columns = m, .ld = ldb / side},
                                  .side = side};
    RunMover<T>(permutation, a.data).move_all();
}

#define INSTANTIATE(letter, T) template void move_runs(Index, Index, Index, Matrix<T>, Index);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::trans
