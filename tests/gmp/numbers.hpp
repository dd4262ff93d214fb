// Records that clear themselves, hooks that count and can refuse, and numbers that are hard on carries.
#pragma once

#include <vtr/gmp.h>

#include <map>

#include "support/reference.hpp"

namespace vtr::test {

__extension__ using Small = __int128;

struct Z : vtr_mpz {
    Z(Small value = 0) {
        vtr_gmp___gmpz_init(this);
        const Small size_of_value = value < 0 ? -value : value;
        set_limbs({vtr_limb(size_of_value), vtr_limb(size_of_value >> 64)}, value < 0);
    }
    Z(const Z& other) { vtr_gmp___gmpz_init_set(this, &other); }
    Z& operator=(const Z& other) {
        vtr_gmp___gmpz_set(this, &other);
        return *this;
    }
    ~Z() { vtr_gmp___gmpz_clear(this); }

    operator vtr_mpz*() { return this; }
    operator const vtr_mpz*() const { return this; }

    void set_limbs(std::vector<vtr_limb> values, bool negative) {
        while (!values.empty() && values.back() == 0) values.pop_back();
        vtr_gmp___gmpz_realloc(this, values.size());
        std::ranges::copy(values, limbs);
        size = (negative ? -1 : 1) * int32_t(values.size());
    }

    // Field by field, so a result that is not normalised differs.
    bool operator==(const Z& other) const {
        return size == other.size && std::equal(limbs, limbs + std::abs(size), other.limbs);
    }

    friend std::ostream& operator<<(std::ostream& out, const Z& a) {
        out << a.size << " limbs:" << std::hex;
        for (int i = std::min(std::abs(a.size), 4); i-- > 0;) out << ' ' << a.limbs[i];
        return out << std::dec;
    }
};

// What `operation` leaves in its first argument.
Z result(auto operation, const auto&... operands) {
    Z r(12345);
    operation(r, operands...);
    return r;
}
#define OF(name, ...) result(vtr_gmp___gmpz_##name, __VA_ARGS__)

// What `operation` makes of a record that is not initialised yet.
Z initialised(auto operation, const auto&... operands) {
    Z r;
    vtr_gmp___gmpz_clear(r);
    operation(r, operands...);
    return r;
}

// Exactly so many limbs: random ones, or with `extreme` mostly the values at which carries run.
inline Z random_number(Random& random, Index size, bool extreme, bool negative = false) {
    std::vector<vtr_limb> limbs(size);
    for (vtr_limb& limb : limbs) {
        const vtr_limb choices[] = {random.bits(), 0, 1, 1ull << 63, ~0ull, ~0ull, ~0ull, 0};
        limb = choices[extreme ? random.bits() % 8 : 0];
    }
    if (size > 0 && limbs.back() == 0) limbs.back() = 1;
    Z a;
    a.set_limbs(limbs, negative);
    return a;
}

// Every block must come back, with its size.
class Integers : public testing::Test {
protected:
    static inline std::map<void*, size_t> blocks;
    static inline int64_t allowed;               // so many more requests are granted,
    static inline size_t largest_block;          // unless they ask for more than this
    static inline std::vector<size_t> requests;  // the sizes of all, granted or not
    Random random;

    void SetUp() override {
        allowed = INT64_MAX;
        largest_block = 1 << 30;
        requests.clear();
        const auto allocate = [](size_t size) -> void* {
            requests.push_back(size);
            if (allowed-- <= 0 || size > largest_block) return nullptr;
            return blocks.emplace(std::memset(std::malloc(size), 0xa5, size), size).first->first;
        };
        const auto reallocate = [](void*, size_t, size_t) -> void* { std::abort(); };
        const auto release = [](void* block, size_t size) {
            EXPECT_EQ(blocks[block], size);
            blocks.erase(block);
            std::free(block);
        };
        vtr_gmp___gmp_set_memory_functions(allocate, reallocate, release);
    }
    void TearDown() override {
        EXPECT_TRUE(blocks.empty());
        vtr_gmp___gmp_set_memory_functions(nullptr, nullptr, nullptr);
    }
};

}  // namespace vtr::test
