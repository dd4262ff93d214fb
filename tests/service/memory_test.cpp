/*
 * Checks the buffer cache behind vtr_serv_allocate and the block functions beside it, by comparing
 * the bytes and buffers the cache reports with the requests that reached the test allocator. Each
 * Memory test starts with the switch-off variables removed and must end with no byte, buffer or
 * live block left, so a test gives back what it takes. Choices that are settled at the first
 * request are tried in death tests, whose child processes answer through their exit code. The
 * other tests cover threads, a fork, huge pages and two small service functions.
 */
#include <dlfcn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vtr/service.h>

#include <barrier>
#include <cstdio>
#include <fstream>
#include <latch>
#include <thread>

#include "support/environment.hpp"
#include "support/reference.hpp"

namespace vtr::test {
namespace {

using Usage = std::pair<int64_t, int32_t>;

// Bytes first, then the number of buffers. With the cache turned off the number is -1.
Usage usage() {
    Usage now;
    now.first = vtr_serv_vtr_memstat(&now.second);
    return now;
}

// Null counts as not aligned, so this also checks that a request succeeded.
bool is_aligned(void* address, size_t alignment) {
    return address && address == align_up(address, alignment);
}

// These tests are about the cache, so they want it whatever the environment says.
class Memory : public testing::Test {
    void SetUp() override {
        unsetenv("VTR_DISABLE_FAST_MM");
        unsetenv("VTR_MM_DISABLE");
        // In this style a death test runs the program anew instead of only forking, so its
        // statement starts in a process whose cache is untouched.
        GTEST_FLAG_SET(death_test_style, "threadsafe");
    }
    void TearDown() override {
        vtr_serv_freebuffers();
        EXPECT_EQ(usage(), Usage(0, 0));
        EXPECT_EQ(test_allocator.live_blocks, 0);
    }
};

TEST_F(Memory, ABufferThatWasGivenBackIsReusedWithoutTheAllocator) {
    void* first = vtr_serv_allocate(2000, 128);
    EXPECT_TRUE(is_aligned(first, 128));
    vtr_serv_deallocate(first);
    const int64_t requests = test_allocator.requests;
    // The smaller request must get the same buffer. The account stays at 2000 + 128 = 2128 bytes,
    // because a reused buffer keeps its full size.
    for (const size_t size : {2000, 1000}) {
        void* again = vtr_serv_allocate(size, 128);
        EXPECT_EQ(again, first);
        vtr_serv_deallocate(again);
    }
    EXPECT_EQ(test_allocator.requests, requests);
    EXPECT_EQ(usage(), Usage(2128, 1));
}

TEST_F(Memory, TheSixthBufferAndAHugeOneAreNotKept) {
    // One byte above 40 MiB is too large to keep, and 40 MiB is just small enough.
    std::vector<void*> buffers = {vtr_serv_allocate((40 << 20) + 1, 128), vtr_serv_allocate(40 << 20, 128)};
    // An alignment of 48 is not a power of two. The buffers must come out aligned to 64 and are
    // charged 100 + 64 = 164 bytes.
    for (int i = 0; i < 5; ++i) buffers.push_back(vtr_serv_allocate(100, 48));
    EXPECT_EQ(usage().second, 7);
    for (void* buffer : buffers) {
        EXPECT_TRUE(is_aligned(buffer, 64));
        vtr_serv_deallocate(buffer);
    }
    // Freed in order, the huge buffer is dropped, the next five are kept and the last finds no
    // room: 41'943'040 + 128 + 656 bytes in 5 buffers.
    EXPECT_EQ(usage(), Usage((40 << 20) + 128 + 4 * 164, 5));
}

TEST_F(Memory, ReleasingSparesWhatIsInUse) {
    void *idle = vtr_serv_allocate(100, 4), *busy = vtr_serv_allocate(200, 4);
    vtr_serv_deallocate(idle);
    vtr_serv_freebuffers();
    // The bytes fall to the 200 + 4 of the busy buffer, while the number still reads 2. It returns
    // to 0 once the busy buffer has been released too.
    EXPECT_EQ(usage(), Usage(204, 2));
    std::memset(busy, 1, 200);
    vtr_serv_deallocate(busy);
    vtr_serv_vtr_thread_free_buffers();
    EXPECT_EQ(usage(), Usage(0, 0));
}

TEST_F(Memory, ImpossibleRequestsGiveNull) {
    // Adding the alignment would wrap these sizes to small ones: SIZE_MAX + 128 becomes 127, and
    // SIZE_MAX - 8 + 64 becomes 55. In the last request the product of count and size overflows
    // already.
    EXPECT_FALSE(vtr_serv_allocate(0, 128) || vtr_serv_allocate(SIZE_MAX, 128) ||
                 vtr_serv_vtr_malloc(SIZE_MAX - 8, 64) || vtr_serv_vtr_calloc(SIZE_MAX / 2, 4, 16));
    with_each_allocation_failing([](const ShortOfMemory& memory) {
        void* buffer = vtr_serv_allocate(100, 128);
        // Null must come exactly when memory was refused. The call after it then passes null,
        // which has to be accepted.
        EXPECT_EQ(buffer == nullptr, memory.refused_any());
        vtr_serv_deallocate(buffer);
    });
}

TEST_F(Memory, ABlockKeepsItsDataAndAlignmentWhereverItMoves) {
    auto* block = static_cast<char*>(vtr_serv_vtr_calloc(4, 25, 4096));
    EXPECT_EQ(std::count(block, block + 100, 0), 100);
    // A block is charged its size, its alignment and 16 bytes more, here 4212.
    EXPECT_EQ(usage(), Usage(100 + 4096 + 16, 1));
    std::memset(block, 7, 100);
    for (const size_t size : {5'000, 70'000, 3'000'000, 100}) {
        // Takes memory between two reallocations, so that the block cannot count on growing where
        // it lies.
        void* obstacle = vtr_serv_vtr_malloc(size / 3, 8);
        block = static_cast<char*>(vtr_serv_vtr_realloc(block, size));
        ASSERT_TRUE(is_aligned(block, 4096));
        EXPECT_EQ(std::count(block, block + 100, 7), 100);
        vtr_serv_vtr_free(obstacle);
    }
    {
        const ShortOfMemory memory;
        // A failed reallocation must leave the old block valid and its charge unchanged, so the
        // old pointer is still the one to free.
        EXPECT_EQ(vtr_serv_vtr_realloc(block, 1000), nullptr);
    }
    EXPECT_EQ(usage(), Usage(100 + 4096 + 16, 1));
    vtr_serv_vtr_free(block);
}

TEST_F(Memory, AThreadThatEndsLeavesItsPoolToTheNextAndItsBuffersValid) {
    void* survivor;
    std::thread([&] { survivor = vtr_serv_allocate(100, 4); }).join();
    // Joining each thread at once lets the next inherit its pool. All 1100 share one kept buffer,
    // which with the survivor makes 2 * 104 = 208 bytes.
    for (int i = 0; i < 1100; ++i) std::thread([] { vtr_serv_deallocate(vtr_serv_allocate(100, 4)); }).join();
    EXPECT_EQ(usage(), Usage(208, 2));
    std::memset(survivor, 1, 100);
    vtr_serv_deallocate(survivor);
}

TEST_F(Memory, ThreadsPassBuffersToEachOther) {
    std::array<std::atomic<void*>, 3> shelves{};
    std::barrier start(4);
    std::vector<std::jthread> threads;
    for (int t = 0; t < 4; ++t) {
        threads.emplace_back([&, t] {
            Random random(t);
            start.arrive_and_wait();
            for (int round = 0; round < 20'000; ++round) {
                const Index size = random.between(1, 2000);
                auto* buffer = static_cast<char*>(vtr_serv_allocate(size, 16));
                std::memset(buffer, t, size);
                if (round % 100 == 0) usage(), vtr_serv_vtr_thread_free_buffers();
                // The buffer must still hold this thread's number, even after idle buffers were
                // released. Another value would mean that two threads were given the same memory.
                ASSERT_EQ(std::count(buffer, buffer + size, t), size);
                // Leaves the buffer for whoever comes next and frees what lay there, often another
                // thread's buffer and at first null.
                vtr_serv_deallocate(shelves[round % 3].exchange(buffer));
            }
        });
    }
    // Joins the threads, so that the last three buffers are freed when nobody can exchange them
    // any more.
    threads.clear();
    for (auto& shelf : shelves) vtr_serv_deallocate(shelf);
}

TEST_F(Memory, AForkWaitsForTheLockSoThatTheChildCanTakeIt) {
    std::latch lock_is_held(1), has_forked(1);
    const std::jthread holder([&] {
        vtr_serv_lock();
        lock_is_held.count_down();
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        vtr_serv_unlock();
        has_forked.wait();  // the thread sanitizer would miss the join of a finished thread in the child
    });
    lock_is_held.wait();

    // Only the forking thread exists in the child. Had the fork not waited, the child would
    // inherit a lock whose holder is gone, and the alarm would end it with a nonzero status.
    const pid_t child = fork();
    if (child == 0) {
        alarm(10);  // ends a child that hangs
        usage();
        // Leaves without running destructors, since the child has no holder thread to join.
        _exit(0);
    }
    has_forked.count_down();
    int status = -1;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_EQ(status, 0);
}

// A fork takes the lock of an allocator that is safe across forks, and may do so before it takes ours. So no
// thread may take them in the other order.
TEST_F(Memory, NoLockIsHeldWhileTheAllocatorRuns) {
    const auto exit_after_first_request = [] {
        alarm(10);  // ends a process that hangs
        // Takes the lock from inside a request. If the cache held it there, the process would hang
        // until the alarm. The exit code 2 shows that the hook was reached, by the two requests of
        // a first allocation.
        test_allocator.during_request = [] {
            vtr_serv_lock();
            vtr_serv_unlock();
        };
        vtr_serv_deallocate(vtr_serv_allocate(100, 4));
        std::exit(test_allocator.requests);
    };
    EXPECT_EXIT(exit_after_first_request(), testing::ExitedWithCode(2), "");
}

// Each case needs a process in which nothing has asked for memory yet.
TEST_F(Memory, TheCacheCanBeTurnedOffBeforeItsFirstUseOnly) {
    const auto exit_with_whether_off = [](auto prepare) {
        prepare();
        vtr_serv_deallocate(vtr_serv_allocate(100, 128));
        // Exits with 1 if the cache is off, with 0 if it is on, and with 2 if it could still be
        // turned off after its first use, which no case expects.
        std::exit(vtr_serv_disable_fast_mm() ? 2
                                             : usage() == Usage(0, -1) && test_allocator.live_blocks == 0);
    };
    EXPECT_EXIT(exit_with_whether_off([] { setenv("VTR_DISABLE_FAST_MM", "0", 1); }),
                testing::ExitedWithCode(1), "");
    EXPECT_EXIT(exit_with_whether_off([] { setenv("VTR_MM_DISABLE", "x", 1); }), testing::ExitedWithCode(1),
                "");
    EXPECT_EXIT(exit_with_whether_off([] { setenv("VTR_MM_DISABLE", "", 1); }), testing::ExitedWithCode(0),
                "");
    EXPECT_EXIT(exit_with_whether_off(vtr_serv_disable_fast_mm), testing::ExitedWithCode(1), "");
}

TEST_F(Memory, AnIncompleteAllocatorLibraryIsNotUsed) {
    const auto exit_with_requests = [] {
        *static_cast<void**>(dlsym(dlopen("libumalloc.so", RTLD_NOW), "u_free_dll")) = nullptr;
        // The library must be spoiled before this first request. One missing function rules out
        // the whole set, so the test allocator sees 0 requests.
        vtr_serv_vtr_free(vtr_serv_vtr_malloc(100, 64));
        std::exit(test_allocator.requests);
    };
    EXPECT_EXIT(exit_with_requests(), testing::ExitedWithCode(0), "");
}

// Whether the kernel has been asked for huge pages at this address.
bool wants_huge_pages(const char* address) {
    std::ifstream mappings("/proc/self/smaps");
    bool is_inside = false;
    for (std::string line; std::getline(mappings, line);) {
        void *first, *end;
        // Only the header line of a mapping parses as two addresses. The lines below it, down to
        // VmFlags, belong to the same mapping, so the answer stands until the next header.
        if (std::sscanf(line.c_str(), "%p-%p ", &first, &end) == 2) {
            is_inside = first <= address && address < end;
        }
        if (is_inside && line.starts_with("VmFlags:")) return line.find(" hg") != std::string::npos;
    }
    return false;
}

bool middle_wants_huge_pages(size_t size) {
    auto* buffer = static_cast<char*>(vtr_serv_allocate(size, 128));
    // Looks at the middle, because the ends of a buffer may share pages with other data, and
    // before the buffer is freed, while its mapping surely exists.
    const bool answer = wants_huge_pages(buffer + size / 2);
    vtr_serv_deallocate(buffer);
    return answer;
}

TEST_F(Memory, ABufferTooLargeToKeepAsksForHugePagesUnlessTheProgramHasItsOwnAllocator) {
    if (access("/sys/kernel/mm/transparent_hugepage", F_OK) != 0) GTEST_SKIP();
    constexpr size_t kept = 40 << 20, too_large = 50 << 20;
    const auto exit_with_whether_asked = [] {
        *static_cast<void**>(dlsym(dlopen("libumalloc.so", RTLD_NOW), "u_free_dll")) = nullptr;
        std::exit(middle_wants_huge_pages(too_large) && !middle_wants_huge_pages(kept));
    };
    EXPECT_EXIT(exit_with_whether_asked(), testing::ExitedWithCode(1), "");
    // This process still has the complete test allocator, so the same size must not lead to a
    // request for huge pages.
    EXPECT_FALSE(middle_wants_huge_pages(too_large));
}

TEST(Service, NamesItsProcessorClass) { EXPECT_EQ(dll_cpu_version(), 2); }

TEST(Service, ComparesFirstLettersWithoutCase) {
    EXPECT_TRUE(vtr_serv_lsame("No", "n") && vtr_serv_lsame("t", "Transpose") && vtr_serv_lsame("", ""));
    // The two brackets differ in the same single bit as a capital and its small letter, so a
    // comparison that merely masks that bit would take them for equal.
    EXPECT_FALSE(vtr_serv_lsame("N", "T") || vtr_serv_lsame("[", "{"));
}

}  // namespace
}  // namespace vtr::test
