// The catalogue of messages: every text that the library shows to a person, by its number.
#include <vtr/core.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <iterator>

namespace {

// A text that takes arguments is a format of printf, with %s for a text and %e or %g for a double.
struct Message {
    int32_t number;
    const char* text;
};

constexpr Message catalogue[] = {
    // The statuses of the Fourier transforms.
    {761, "Fourier transform: success"},
    {762, "Fourier transform: not enough memory"},
    {763, "Fourier transform: an argument is not valid"},
    {764, "Fourier transform: a setting is not valid, or contradicts another"},
    {765, "Fourier transform: a thread has failed"},
    {766, "Fourier transform: the descriptor is missing or not valid"},
    {767, "Fourier transform: this setting is not supported"},
    {768, "Fourier transform: internal error"},
    {769, "Fourier transform: more threads use the descriptor than it was committed for"},
    {770, "Fourier transform: a length is beyond the limits"},
    {771, "Fourier transform: unknown status"},
};

}  // namespace

const char* vtr_serv_vtr_get_msg(int32_t number, int32_t count, ...) {
    const Message* message = std::ranges::find(catalogue, number, &Message::number);
    if (message == std::end(catalogue)) return nullptr;
    if (count < 1) return message->text;

    thread_local char filled_in[512];
    va_list arguments;
    va_start(arguments, count);
    std::vsnprintf(filled_in, sizeof filled_in, message->text, arguments);
    va_end(arguments);
    return filled_in;
}
