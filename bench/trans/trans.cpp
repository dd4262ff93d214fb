// Large matrices against a plain copy of as many bytes; small, thin and odd ones against the plain loop.
#include "support/bench.hpp"
#include "trans/routines.hpp"

namespace vtr::bench {
namespace {

// Gives names such as "trans/domatcopy/memory/T/2900x2900".
std::string name_of(const std::string& routine, Index m, Index n) {
    return "trans/" + routine + "/" + std::to_string(m) + "x" + std::to_string(n);
}

// Repeated in-place calls with this factor neither overflow nor underflow.
template <Element T>
const T minus_one = -one<T>;

template <Element T>
void add_large_copy(char op, Index m, Index n) {
    add(name_of(letter<T> + "omatcopy/memory/" + op, m, n), [=](Run& run) {
        // Filling both arrays here touches their memory before the clock starts.
        const std::vector<T> a(m * n, one<T>);
        std::vector<T> b(m * n);
        // Columns are contiguous, so the leading dimension of the result is its number of rows: m
        // for a plain copy, n for a transposed one.
        const Index bytes = m * n * sizeof(T), ldb = op == 'N' ? m : n;
        run.against(copy_bandwidth(bytes), bytes,
                    [&] { omatcopy<T>('C', op, m, n, as_factor(minus_one<T>), a.data(), m, b.data(), ldb); });
    });
}

template <Element T>
void add_large_in_place(Index m, Index n) {
    add(name_of(letter<T> + "imatcopy/memory/T", m, n), [=](Run& run) {
        std::vector<T> a(m * n, one<T>);
        const Index bytes = m * n * sizeof(T);
        // Each call takes the previous result as a new m by n matrix. That fits because the number
        // of elements stays the same, and the values merely change sign.
        run.against(copy_bandwidth(bytes), bytes,
                    [&] { imatcopy<T>('C', 'T', m, n, as_factor(minus_one<T>), a.data(), m, n); });
    });
}

// Matrices of 60 to 130 MiB.
template <Element T>
void add_large_cases() {
    // For double, 2900 squared is 64 MiB and 4096 squared is 128 MiB. With a power of two,
    // neighbours in a row lie 32 KiB apart and compete for the same few cache sets, which makes a
    // transposition harder.
    const Index side = pick<T>(4100, 2900, 2900, 2100), power_of_two = pick<T>(4096, 4096, 4096, 2048);
    const Index elements = (64 << 20) / sizeof(T), half_side = pick<T>(3000, 2048, 2048, 1500);
    add_large_copy<T>('N', side, side);
    // Two squares and two strips with 64 rows or 64 columns; for double, the long side of a strip
    // is 131,072.
    for (const auto& [m, n] :
         {std::pair{side, side}, {power_of_two, power_of_two}, {64, elements / 64}, {elements / 64, 64}}) {
        add_large_copy<T>('T', m, n);
        add_large_in_place<T>(m, n);
    }
    add_large_in_place<T>(2 * half_side, half_side);
}

// B(j, i) := alpha A(i, j), with the elements of each column `stride` apart.
template <Element T>
[[gnu::noinline]] void plain_transposition(Index m, Index n, T alpha, const T* a, T* b, Index stride = 1) {
    // The stride also widens the distance between columns, so the leading dimensions are m *
    // stride and n * stride. With m = 2, n = 3 and stride 1, A(1, 0) moves from a[1] to b[3].
    for (Index i = 0; i < m; ++i) {
        for (Index j = 0; j < n; ++j) b[(j + i * n) * stride] = alpha * a[(i + j * m) * stride];
    }
}

// A rectangle goes through a second array, which the library does without.
template <Element T>
[[gnu::noinline]] void plain_in_place(Index m, Index n, T alpha, T* a, T* spare) {
    // In a rectangle an element's new place is in general not that of its mirror image, so
    // swapping pairs does not work. `spare` needs room for m * n elements.
    if (m != n) {
        plain_transposition(m, n, alpha, a, spare);
        std::copy_n(spare, m * n, a);
        return;
    }
    for (Index j = 0; j < n; ++j) {
        // Stopping at the diagonal visits each pair once; a full loop would swap it back. On the
        // diagonal both reads come before the writes, so the element is scaled once, not twice.
        for (Index i = 0; i <= j; ++i) {
            const T upper = a[i + j * n], lower = a[j + i * n];
            a[i + j * n] = alpha * lower;
            a[j + i * n] = alpha * upper;
        }
    }
}

// C := alpha A + beta transpose(B)
template <Element T>
[[gnu::noinline]] void plain_sum(Index m, Index n, T alpha, const T* a, T beta, const T* b, T* c) {
    for (Index j = 0; j < n; ++j) {
        // B has n rows and m columns, hence the leading dimension n and the swapped indices.
        for (Index i = 0; i < m; ++i) c[i + j * m] = alpha * a[i + j * m] + beta * b[j + i * n];
    }
}

template <Element T>
void add_loop_cases(Index m, Index n) {
    // `compare` receives alpha and two arrays with room for a stride of 2.
    const auto add_case = [=](const std::string& routine, auto compare) {
        // The arrays live in this closure while `compare` measures, so the loops may keep plain
        // pointers to them.
        add(name_of(letter<T> + routine, m, n), [=](Run& run) {
            auto a = random_values<T>(2 * m * n), b = random_values<T>(2 * m * n);
            T alpha = minus_one<T>;
            // Hides the value of alpha from the compiler, which could otherwise turn the plain
            // loop's multiplication into a change of sign.
            benchmark::DoNotOptimize(alpha);
            compare(run, alpha, a.data(), b.data());
        });
    };
    add_case("omatcopy/loop/T", [=](Run& run, T alpha, T* a, T* b) {
        run.against_loop([&] { plain_transposition(m, n, alpha, a, b); },
                         [&] { omatcopy<T>('C', 'T', m, n, as_factor(alpha), a, m, b, n); });
    });
    add_case("omatcopy2/loop/T", [=](Run& run, T alpha, T* a, T* b) {
        // Both contenders use every second element: the doubled leading dimensions match the plain
        // loop's stride of 2 and fill the arrays exactly.
        run.against_loop([&] { plain_transposition(m, n, alpha, a, b, 2); },
                         [&] { omatcopy2<T>('C', 'T', m, n, as_factor(alpha), a, 2 * m, 2, b, 2 * n, 2); });
    });
    add_case("imatcopy/loop/T", [=](Run& run, T alpha, T* a, T* spare) {
        // Both contenders transpose the same array in turn; the second one is scratch space for
        // the plain loop alone.
        run.against_loop([&] { plain_in_place(m, n, alpha, a, spare); },
                         [&] { imatcopy<T>('C', 'T', m, n, as_factor(alpha), a, m, n); });
    });
    add_case("omatadd/loop/NT", [=](Run& run, T alpha, T* a, T* c) {
        // The array has room for 2 * m * n elements, so its second half serves as B and the other
        // array is free for C.
        const T* b = a + m * n;
        run.against_loop(
            [&] { plain_sum(m, n, alpha, a, alpha, b, c); },
            [&] { omatadd<T>('C', 'N', 'T', m, n, as_factor(alpha), a, m, as_factor(alpha), b, n, c, m); });
    });
}

const Suite suite([] {
    for_each_type([]<class T>(T) {
        add_large_cases<T>();
        // The shapes run from 4 by 4 up to about a million elements. 1001 by 1000 and 1001 by 1001
        // are nearly the same size, but in place the first takes the plain loop's path through the
        // spare array and the second swaps pairs.
        for (const auto& [m, n] : {std::pair{4, 4},
                                   {7, 13},
                                   {31, 31},
                                   {3, 5000},
                                   {5000, 3},
                                   {100, 100},
                                   {256, 256},
                                   {301, 200},
                                   {1001, 1000},
                                   {1001, 1001}}) {
            add_loop_cases<T>(m, n);
        }
    });
});

}  // namespace
}  // namespace vtr::bench
