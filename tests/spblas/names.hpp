// The coded names, put together here a second time letter by letter, and a way to call any routine by its
// name.
#pragma once

#include <dlfcn.h>

#include <string>
#include <vector>

#include "support/arrays.hpp"

namespace vtr::test {

// The name of a routine in one precision and integer width; a ? in the pattern stands for the precision
// letter.
template <Element T, class I>
std::string full_name(std::string pattern) {
    pattern[pattern.find('?')] = "sdcz"[precision_index<T>];
    return std::string("vtr_spblas_") + (sizeof(I) == 4 ? "lp64_" : "") + pattern;
}

struct Name {
    std::string format, operation;
    char base, op, type, triangle, diagonal;

    template <Element T, class I>
    std::string text() const {
        const char layout = base == '0' ? 'c' : 'f';
        return full_name<T, I>("?" + format + base + op + type + triangle + diagonal + layout + "__" +
                               operation + (has_range() ? "out_par" : "out_seq"));
    }
    bool is_csr() const { return format == "csr"; }
    bool is_dia() const { return format == "dia"; }
    bool solves() const { return operation[0] == 's'; }
    bool has_blocks() const { return operation[1] == 'm'; }
    bool has_range() const {
        if (is_dia()) return !solves() || (operation == "sm" && type == 't');
        if (operation == "mv") return type != 'd' && !(type == 't' && (op == 't' || op == 'c'));
        return operation == "sm" || (operation == "mm" && !(is_csr() && type == 'd'));
    }

    bool exists(bool complex) const {
        if (!parts_fit_type()) return false;
        if (solves() && type != 'd' && type != 't') return false;
        if (type == 'h' && !complex) return false;
        if (format == "bsr") return operation == "mv" && op == 'n' && type == 's' && diagonal == 'n';
        if (is_dia() && (base == '0' || op == 's' || (type == 'd' && diagonal == 'u'))) return false;
        if (op == 'n') return true;
        if (format == "coo") {
            return op == 's' && type != 'h' && (complex || (type == 't' && operation == "sm"));
        }
        if (is_dia() && type == 'a' && op == 't') return operation == "mm";
        if (type == 'g' || type == 't') return complex || op == 't';
        return complex && op == (type == 'h' ? 't' : 'c');
    }

    // Element (i, j) of op(A), where stored(i, j) gives the stored entries.
    Wide element(Index i, Index j, auto stored) const {
        if (op == 't' || (op == 'c' && type != 'a')) std::swap(i, j);
        const Wide value = element_before_op(i, j, stored);
        // In CSR the transpose of a Hermitian matrix is its conjugate, even where the diagonal is not real.
        const bool conjugated = op == 'c' || op == 's' || (is_csr() && op == 't' && type == 'h' && i == j);
        return conjugated ? std::conj(value) : value;
    }

    // Whether the stored entry (i, j) is part of the matrix.
    bool reads(Index i, Index j) const {
        if (type == 'g') return true;
        if (i == j) return diagonal == 'n';
        if (type == 'a' && op == 't') std::swap(i, j);  // the name gives the triangle of the transpose
        return triangle == (i > j ? 'l' : 'u');
    }

private:
    bool parts_fit_type() const {
        if (type == 'g') return triangle == '_' && diagonal == '_';
        if (type == 'a') return triangle != '_' && diagonal == '_';
        if (type == 'd') {
            return triangle == '_' && (diagonal == 'n' || (diagonal == 'u' && op == 'n' && !solves()));
        }
        return triangle != '_' && diagonal != '_';
    }

    Wide element_before_op(Index i, Index j, auto stored) const {
        if (reads(i, j)) return stored(i, j);
        if (i == j) return diagonal == 'u' ? 1 : 0;
        if (type == 's') return stored(j, i);
        if (type == 'h') return std::conj(stored(j, i));
        return type == 'a' ? -stored(j, i) : 0;
    }
};

inline std::vector<Name> all_names(bool complex) {
    std::vector<Name> names;
    for (int code = 0; code < 4 * 4 * 2 * 4 * 6 * 3 * 3; ++code) {
        int rest = code;
        const auto next = [&](int choices) { return std::exchange(rest, rest / choices) % choices; };
        const Name name{std::array{"csr", "coo", "dia", "bsr"}[next(4)],
                        std::array{"mv", "mm", "sv", "sm"}[next(4)],
                        "01"[next(2)],
                        "ntcs"[next(4)],
                        "gshadt"[next(6)],
                        "lu_"[next(3)],
                        "nu_"[next(3)]};
        if (name.exists(complex)) names.push_back(name);
    }
    return names;
}

inline void* find_function(const std::string& name) { return dlsym(RTLD_DEFAULT, name.c_str()); }

// All arguments are addresses, and a function ignores those beyond its own.
inline void call(void* function, std::vector<const void*> arguments) {
    constexpr size_t most = 19;
    ASSERT_TRUE(function);
    arguments.resize(most);
    [&]<size_t... K>(std::index_sequence<K...>) {
        reinterpret_cast<void (*)(std::tuple_element_t<K, std::array<const void*, most>>...)>(function)(
            arguments[K]...);
    }(std::make_index_sequence<most>{});
}

template <class U>
GuardedArray<U> guarded(const std::vector<U>& values, size_t gap = 0) {
    GuardedArray<U> array(values.size(), U{}, gap);
    for (size_t i = 0; i < values.size(); ++i) array.set(i, values[i]);
    return array;
}

// How the sparse solves divide.
template <Element T>
T divided(T x, T d) {
    return quotient<std::same_as<T, Complex<double>> ? Division::by_reciprocal : Division::twice>(x, d);
}

}  // namespace vtr::test
