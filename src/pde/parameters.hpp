// What transforms and problems have in common: a status, and state that lies in the caller's two arrays.
#pragma once

#include <vtr/pde.h>

#include "common/views.hpp"

namespace vtr::pde {

// VTR_PDE_SUCCESS and its kin.
using Status = Index;

// The caller's place for the descriptor of a Fourier transform.
using Handle = vtr_dft_node**;

// A caller's int_param or real_param, or a table within. It may start at any byte.
template <class T>
struct Entries {
    using Value = std::remove_const_t<T>;

    T* first;

    Value operator[](Index i) const { return load(first + i); }
    void set(Index i, Value value) const { store(first + i, value); }

    Entries operator+(Index i) const { return {first + i}; }
    operator Entries<const T>() const { return {first}; }
};

}  // namespace vtr::pde
