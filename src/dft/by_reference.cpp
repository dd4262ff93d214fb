// The routines by address. They reach a node only as a program would: by its fields, hooks and methods.
#include "dft/by_reference.hpp"

#include <string_view>

#include "dft/core_functions.hpp"

namespace vtr::dft {
namespace {

// Codes of settings that are known, and refused as unsupported.
constexpr Index reals_as_complex = 41;
constexpr Index forward_scrambled = 50;

// The null test comes first because the signature is read through the pointer. A handle that was
// emptied by a free or by a failed create is therefore told apart without touching memory.
bool is_node(const Node* node) { return node && node->signature == node_signature; }

bool is_among(Index value, std::initializer_list<Index> values) {
    return std::ranges::count(values, value) > 0;
}

// Every test is made on the caller's values before a node exists, so a refusal here leaves nothing
// to release. The handle is emptied before the first of these tests.
template <RealElement R>
Status create(Node** handle, const R* precision, const Index* domain, const Index* rank,
              const Index* length) {
    if (!handle) return VTR_DFT_BAD_VALUE;
    *handle = nullptr;
    // The precision code arrives as a real number, so the library's code is converted to R and the
    // two are compared as reals.
    if (*precision != R(precision_code<R>) || *rank != 1 || *length < 1) return VTR_DFT_BAD_ARGUMENT;
    // Once this has passed, a domain other than the complex one can only be the real one, which
    // the choice of create function below relies on.
    if (!is_among(*domain, {VTR_DFT_COMPLEX_DOMAIN, VTR_DFT_REAL_DOMAIN})) return VTR_DFT_BAD_ARGUMENT;

    constexpr bool in_double = std::same_as<R, double>;
    const auto create_complex = in_double ? vtr_dft_dfti_create_dc1d : vtr_dft_dfti_create_sc1d;
    const auto create_real = in_double ? vtr_dft_dfti_create_dr1d : vtr_dft_dfti_create_sr1d;
    const Status status =
        *domain == VTR_DFT_COMPLEX_DOMAIN ? create_complex(handle, *length) : create_real(handle, *length);
    // Only a successful create leaves a node that can be passed on.
    if (status == VTR_DFT_SUCCESS) dft_call_bless_node_omp(*handle);
    return status;
}

// A node of several dimensions is a chain of records, and each gets the value, so that a reader
// may ask any of them. The value is narrowed to 32 bits without a test, so callers must have
// checked it. The constant answer lets set_choice and set_value return this call directly.
Status set_on_every_record(Node* head, int32_t Node::* field, Index value) {
    for (Node* record = head; record; record = record->next_dimension) record->*field = int32_t(value);
    return VTR_DFT_SUCCESS;
}

// The lists only refer to arrays that live as long as the calling expression, so a Choices must
// not be kept after the call. With `unsupported` left empty, whatever is not accepted is a bad
// value.
struct Choices {
    std::initializer_list<Index> accepted;
    std::initializer_list<Index> unsupported = {};
};

// A refused value leaves the field as it was on every record. For real_storage, 41 is found in the
// second list and gives VTR_DFT_UNSUPPORTED, while a number in neither list gives
// VTR_DFT_BAD_VALUE.
Status set_choice(Node* head, int32_t Node::* field, Index value, const Choices& choices) {
    if (is_among(value, choices.accepted)) return set_on_every_record(head, field, value);
    return is_among(value, choices.unsupported) ? VTR_DFT_UNSUPPORTED : VTR_DFT_BAD_VALUE;
}

// The count and the distances go through the node's own methods, so the node must have its method
// table. The other settings are written straight into the records.
Status set_value(Node* node, Index code, Index value) {
    constexpr Index code_without_effect = 17;
    switch (code) {
    case parameter::transform_count: return node->methods->set_transform_count(node, value);
    case parameter::input_distance: return node->methods->set_input_distance(node, value);
    case parameter::output_distance: return node->methods->set_output_distance(node, value);
    case parameter::complex_storage:
        return set_choice(node, &Node::complex_storage, value,
                          {.accepted = {VTR_DFT_INTERLEAVED, VTR_DFT_SEPARATE_PARTS},
                           .unsupported = {VTR_DFT_PACKED_REALS, reals_as_complex}});
    case parameter::real_storage:
        return set_choice(node, &Node::real_storage, value,
                          {.accepted = {VTR_DFT_SEPARATE_PARTS}, .unsupported = {reals_as_complex}});
    case parameter::conjugate_even_storage:
        // Interleaved storage is among the accepted values below, so this first write is never
        // followed by a refusal. A packed format set earlier is lost, and one set later replaces
        // this one.
        if (value == VTR_DFT_INTERLEAVED) {
            set_on_every_record(node, &Node::packed_format, VTR_DFT_COMPLEX_FORMAT);
        }
        return set_choice(node, &Node::conjugate_even_storage, value,
                          {.accepted = {VTR_DFT_INTERLEAVED, VTR_DFT_PACKED_REALS},
                           .unsupported = {reals_as_complex, VTR_DFT_SEPARATE_PARTS}});
    case parameter::placement:
        return set_choice(node, &Node::placement, value,
                          {.accepted = {VTR_DFT_IN_PLACE, VTR_DFT_OUT_OF_PLACE}});
    case parameter::ordering:
        // The list below would accept the scrambled order for any node, so real data has to be
        // turned away before it.
        if (value == VTR_DFT_SCRAMBLED && is_real(node)) return VTR_DFT_UNSUPPORTED;
        return set_choice(
            node, &Node::ordering, value,
            {.accepted = {VTR_DFT_ORDERED, VTR_DFT_SCRAMBLED}, .unsupported = {forward_scrambled}});
    case parameter::packed_format:
        return set_choice(node, &Node::packed_format, value,
                          {.accepted = {VTR_DFT_CCS_FORMAT, VTR_DFT_PACK_FORMAT, VTR_DFT_PERMUTED_FORMAT,
                                        VTR_DFT_COMPLEX_FORMAT}});
    case parameter::user_threads:
        // This guards the narrowing in set_on_every_record: 2147483647 is stored, 2147483648 is
        // refused. Zero and negative numbers pass.
        if (!std::in_range<int32_t>(value)) return VTR_DFT_BAD_VALUE;
        return set_on_every_record(node, &Node::user_threads, value);
    case code_without_effect: return VTR_DFT_SUCCESS;
    // Codes 6, 16, 24 and 25 are known but not offered. A code such as 5, which has no case and is
    // not listed, is a bad value.
    default: return is_among(code, {6, 16, 24, 25}) ? VTR_DFT_UNSUPPORTED : VTR_DFT_BAD_VALUE;
    }
}

// The member pointer picks the forward or the backward hook, so that both directions share the
// same tests and answers.
Status compute_in_place(Node** handle, vtr_dft_compute Node::* function, void* data) {
    if (!handle || !*handle) return VTR_DFT_NO_DESCRIPTOR;
    Node* node = *handle;
    const vtr_dft_compute compute = node->*function;
    // The one data pointer is input and output at once, so the remaining three addresses are null.
    if (node->data_pointer_count == 1 && compute) return compute(node, data, nullptr, nullptr, nullptr);
    if (!is_node(node)) return VTR_DFT_NO_DESCRIPTOR;
    return node->data_pointer_count == 1 ? VTR_DFT_BAD_ARGUMENT : VTR_DFT_BAD_VALUE;
}

// In the catalogue of the core library.
int32_t message_number(Index status) {
    constexpr int32_t success_message = 761, unknown_status_message = 771;
    // The known codes form two runs with a gap between them. A code in the gap, below the first
    // run or above the second gets message 771, and the others get 761 plus the code. The test is
    // made on the full Index, before the narrowing.
    const bool is_known = (VTR_DFT_SUCCESS <= status && status <= VTR_DFT_BAD_VALUE) ||
                          (VTR_DFT_NO_DESCRIPTOR <= status && status <= VTR_DFT_TOO_LONG);
    return is_known ? success_message + int32_t(status) : unknown_status_message;
}

}  // namespace

// The type of `precision` alone fixes R, and through it both the code that is accepted and the
// pair of create functions.
Status dft_byref_create_1d_d(Node** handle, const double* precision, const Index* domain, const Index* rank,
                             const Index* length) {
    return create(handle, precision, domain, rank, length);
}

Status dft_byref_create_1d_s(Node** handle, const float* precision, const Index* domain, const Index* rank,
                             const Index* length) {
    return create(handle, precision, domain, rank, length);
}

Status dft_byref_set_value(Node** handle, const Index* code, const Index* value) {
    if (!handle) return VTR_DFT_BAD_VALUE;
    if (!is_node(*handle)) return VTR_DFT_NO_DESCRIPTOR;
    // Compute functions chosen for the old settings must not run with new ones, so the node is
    // uncommitted before anything is written, and compute_in_place refuses it until the next
    // commit.
    mark_uncommitted(*handle);
    return set_value(*handle, *code, *value);
}

Status dft_byref_commit(Node** handle) {
    if (!handle || !*handle) return VTR_DFT_NO_DESCRIPTOR;
    Node* node = *handle;
    if (node->methods && node->methods->commit) return node->methods->commit(node);
    return is_node(node) ? VTR_DFT_INTERNAL_ERROR : VTR_DFT_NO_DESCRIPTOR;
}

Status dft_byref_compute_forward(Node** handle, void* data) {
    return compute_in_place(handle, &Node::forward_compute, data);
}

Status dft_byref_compute_backward(Node** handle, void* data) {
    return compute_in_place(handle, &Node::backward_compute, data);
}

Status dft_byref_free(Node** handle) {
    if (!handle) return VTR_DFT_BAD_VALUE;
    if (!is_node(*handle)) return VTR_DFT_NO_DESCRIPTOR;
    // The handle is emptied before the node is destroyed, so the caller is not left with a pointer
    // to it, and a second free finds null and answers VTR_DFT_NO_DESCRIPTOR.
    Node* node = std::exchange(*handle, nullptr);
    if (node->destroy) node->destroy(node);
    return VTR_DFT_SUCCESS;
}

char* dft_byref_error_message(char* buffer, Index buffer_length, const Index* status) {
    const char* message = vtr_serv_vtr_get_msg(message_number(*status), 0);
    const std::string_view text = message ? message : "";
    // Every place in the buffer is written: a text of 5 characters in a buffer of 8 is followed by
    // 3 blanks, and a buffer of 3 gets the first 3 characters. If no message was found, the buffer
    // is all blanks. A length of 0 or less writes nothing.
    for (Index i = 0; i < buffer_length; ++i) buffer[i] = i < std::ssize(text) ? text[i] : ' ';
    return buffer;
}

}  // namespace vtr::dft
