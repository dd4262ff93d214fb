// The product of a panel and its mirror image with a vector (symv_nb, hemv_nb). It is the symmetric product
// of level 2, on fewer columns and with a table of orders of its own.
#pragma once

#include "blas/level1/elementwise.hpp"
#include "blas/level2/self_adjoint.hpp"
#include "lapack/panels/panel.hpp"

namespace vtr::lapack {

// Groups of four columns, then single ones; blas/level2/order.hpp explains the fields.
namespace panel_orders {
using namespace blas::variant;

// The rows of a group's block. Here the digits are all four of its columns, mirror images included.
inline constexpr blas::Spelling upper_block = "ys1230,ys1230,ys1230,ys1230";
inline constexpr blas::Spelling lower_block = "y0123s,y0123s,y0123s,y0123s";

// clang-format off
inline constexpr blas::OrderFor table[] = {
    {s | upper,     {.columns = 4, .block = upper_block, .stripes = {4}}},
    {s | lower,     {.columns = 4, .block = lower_block, .stripes = {4}}},
    {d | c | upper, {.columns = 4, .block = upper_block, .stripes = {2}}},
    {d | c | lower, {.columns = 4, .block = lower_block, .stripes = {2}}},
    {z | upper,     {.columns = 4, .update = "y3210", .block = upper_block}},
    {z | lower,     {.columns = 4, .update = "y3210", .block = lower_block}},

    {s | upper, {.block = "ys0", .stripes = {8, 8}}},
    {s | lower, {.block = "y0s", .stripes = {8, 8}}},
    {d | upper, {.block = "ys0", .stripes = {4, 8}}},
    {d | lower, {.block = "y0s", .stripes = {4, 8}}},
    {c | upper, {.block = "ys0", .stripes = {2, 4}}},
    {c | lower, {.block = "y0s", .stripes = {2, 4}}},
    {z | upper, {.block = "ys0"}},
    {z | lower, {.block = "y0s"}},
};
// clang-format on
}  // namespace panel_orders

// y := alpha S x + beta y, where S is the panel and its mirror image. An alpha of zero is no special case.
template <Element T>
void panel_product(Panel panel, T alpha, Matrix<const T> a, const T* x, T beta, T* y) {
    const Strided<const T> input{x, 1};
    const Strided<T> output{y, 1};
    blas::apply_beta(panel.n, beta, output);

    const auto triangle = Columns<const T>::triangle(panel.uplo, panel.n, a);
    const blas::Walk walk{panel.columns(), panel.uplo == Uplo::lower ? blas::From::left : blas::From::right};
    const auto add = [&](auto order, const blas::Walk& part, auto from, auto to) {
        blas::add_columns<order.value>(panel.uplo, part, alpha, triangle, from, to);
    };
    blas::in_order<panel_orders::table, T>(walk, blas::variant::of(panel.uplo), blas::widest_group(triangle),
                                           add, input, output);
}

}  // namespace vtr::lapack
