// The catalogue of messages: every text that the library shows to a person, by its number.
#include <vtr/core.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <iterator>

namespace {

// A text that takes arguments is a format of printf, with %s for a text and %e or %g for a double.
struct Message {
    // The key of the lookup. Numbers must be unique, because the search stops at the first match;
    // a second entry with the same number would never be shown. The ascending order helps the
    // reader, but the search does not rely on it.
    int32_t number;
    // Points to a literal or to one of the shared arrays below, so it stays valid for the whole
    // program. The compiler cannot check the conversions against a caller's arguments, so a change
    // in their number, order or type must be made at the callers too. Integers are shown with %s,
    // which means that callers pass them as text already.
    const char* text;
};

// Texts that several messages share.
constexpr char at_least_one[] = "It must be at least 1.";
// Follows the messages that show the code of one side, for a rectangle and for a box alike.
constexpr char side_codes[] = "It must be 0 for Dirichlet or 1 for Neumann.";
// Ends in a comma because the sentence goes on in needs_of_solve. The two must keep consecutive
// numbers, as in 122 and 123 or 125 and 126, and be shown in that order.
constexpr char order_of_calls[] =
    "Call init, then commit, then solve. A commit needs a status word of 0 or a request to skip,";
// The second half of the sentence begun in order_of_calls, hence the small first letter.
constexpr char needs_of_solve[] = "and a solve needs 0 or 1 and the handles of a commit.";
// The one shared text with a conversion. Each message that uses it needs the tolerance as a
// double, while the line before it takes the size as text.
constexpr char should_be_zero[] = "It should be 0, within the tolerance of %g.";
constexpr char release_memory[] = "Release some, clear the status word and solve again: f is unchanged.";
// Completes the messages that show a mesh step, 162 and 185.
constexpr char positive_step[] = "It must be positive: skip the setup only after a whole commit.";
// The name of the index is plain text here, so renaming the constant would not change this message
// or cause an error.
constexpr char lower_tolerance[] =
    "If q is meant to count, lower real_param[VTR_PDE_TOLERANCE] after the init.";
constexpr char changed_positions[] =
    "The positions of the tables in int_param are not those that the commit wrote.";
// "They" are the positions named in changed_positions, so this text makes sense only directly
// after that one.
constexpr char keep_positions[] = "They are ignored. Leave them as they are after a commit.";
constexpr char negative_q[] = "With a negative q the problem may have no solution, or many.";
constexpr char init_again[] = "Call the init again to change a boundary condition.";
// Shared by the solvers and the trigonometric transforms, at 202 and 409, so its wording must suit
// the log files of both.
constexpr char make_writable[] =
    "Make the directory writable, or set the switches to 1 to see the messages here.";

// A number without an entry, such as 15, yields an empty text. New entries must stay out of 203 to
// 395 and 449 to 565: those numbers are mapped to others before the search, so an entry there
// would never be found.
constexpr Message catalogue[] = {
    // The Poisson and Helmholtz solvers. A message is a run of consecutive numbers, some of which have
    // no text; src/pde/messages.cpp has the runs and their arguments.
    {0, "A message could not be written to its log file."},
    {10, "Poisson and Helmholtz solver"},
    {11, "Error:"},
    {12, "Warning:"},
    {13, "The number of intervals along x is %s."},
    {14, at_least_one},
    {18, "The number of intervals along y is %s."},
    {19, at_least_one},
    {23, "The number of intervals of the longitude is %s."},
    {24, at_least_one},
    {28, "The number of intervals of the polar angle is %s."},
    {29, at_least_one},
    {33, "The number of intervals along z is %s."},
    {34, at_least_one},
    {38, "%s intervals along x cannot be used."},
    {39, "Choose another number."},
    {42, "The number of intervals of the longitude is %s."},
    {43, "In a periodic problem it must be even."},
    {46, "%s intervals of the longitude cannot be used."},
    {47, "Choose another number."},
    {50, "%s intervals along y cannot be used."},
    {51, "Choose another number."},
    {54, "The extent along x is %g."},
    {55, "bx must be greater than ax."},
    {59, "The extent along y is %g."},
    {60, "by must be greater than ay."},
    {64, "The extent of the longitude is %g."},
    {65, "bx must be greater than ax."},
    {69, "The extent of the polar angle is %g."},
    {70, "by must be greater than ay."},
    {74, "The extent along z is %g."},
    {75, "bz must be greater than az."},
    {79, "The mask of the Neumann sides is %s."},
    {80, "It must lie in 0 to 15: give the init four letters, each D or N."},
    {83, "The mask of the Neumann sides is %s."},
    {84, "It must lie in 0 to 63: give the init six letters, each D or N."},
    {87, "The code of the side x = ax is %s."},
    {88, side_codes},
    {91, "The code of the side x = bx is %s."},
    {92, side_codes},
    {95, "The code of the side y = ay is %s."},
    {96, side_codes},
    {99, "The code of the side y = by is %s."},
    {100, side_codes},
    {103, "The warning switch is %s."},
    {104, "On the sphere it must be 0 or 1."},
    {107, "The code of the side z = az is %s."},
    {108, side_codes},
    {111, "The code of the side z = bz is %s."},
    {112, side_codes},
    {115, "The mask of the Neumann sides is %s, but their codes are %s, %s, %s and %s."},
    {116, init_again},
    {118, "The mask of the Neumann sides is %s, but their codes are %s, %s, %s, %s, %s and %s."},
    {119, init_again},
    {121, "A routine for a rectangle or a box was called out of sequence."},
    {122, order_of_calls},
    {123, needs_of_solve},
    {124, "A routine for the sphere was called out of sequence."},
    {125, order_of_calls},
    {126, needs_of_solve},
    {127, "The solve finds the mask of the Neumann sides to be %s."},
    {128, "It must stay as the init left it."},
    {129, "The init of the transform along x has failed."},
    {130, "Its status is %s; check nx."},
    {131, "The init of the transform along y has failed."},
    {132, "Its status is %s; check ny."},
    {133, "The commit of the transform along x has failed."},
    {134, "Its status is %s. It needs nx of at least 2, and some memory."},
    {135, "The commit of the transform along y has failed."},
    {136, "Its status is %s. It needs ny of at least 2, and some memory."},
    {137, "The init of the sine transform along the longitude has failed."},
    {138, "Its status is %s; check nx."},
    {139, "The init of the cosine transform along the longitude has failed."},
    {140, "Its status is %s; check nx."},
    {141, "The commit of the sine transform along the longitude has failed."},
    {142, "Its status is %s. It needs nx of at least 2, or 4 if periodic, and some memory."},
    {143, "The commit of the cosine transform along the longitude has failed."},
    {144, "Its status is %s. It needs nx of at least 4, and some memory."},
    {145, "The transform along x has failed."},
    {146, "Its status is %s; check the handle."},
    {148, "A transform along x or y has failed."},
    {149, "Their statuses are %s and %s; check the handles."},
    {151, "The transform along x could not be freed."},
    {152, "Its status is %s. Free a handle once, after a commit has filled it."},
    {153, "A transform along x or y could not be freed."},
    {154, "Their statuses are %s and %s. Free a handle once, after a commit has filled it."},
    {156, "The eigenvalues cannot be formed, because a mesh step is zero."},
    {157, "Choose a larger extent or fewer intervals."},
    {158, "There is no memory for the workspace of the solve."},
    {159, release_memory},
    {160, "The solve has failed."},
    {161, "Start again with the init."},
    {162, "The mesh step along y is %g."},
    {163, positive_step},
    {165, "The right-hand side could not be scaled."},
    {166, "Start again with the init."},
    {167, "All sides are Neumann and q counts as zero, so the solution with mean zero is returned."},
    {168, lower_tolerance},
    {169, changed_positions},
    {170, keep_positions},
    {171, "The coefficient q is %g."},
    {172, negative_q},
    {173, "Check the result."},
    {174, "The sine transform along the longitude could not be freed."},
    {175, "Its status is %s. Free a handle once, after a commit has filled it."},
    {176, "The cosine transform along the longitude could not be freed."},
    {177, "The statuses of both are %s and %s. Free a handle once, after a commit has filled it."},
    {179, "The eigenvalues cannot be formed, because the step of the longitude is zero."},
    {180, "Choose a larger extent or fewer intervals."},
    {181, "There is no memory for the workspace of the solve on the sphere."},
    {182, release_memory},
    {183, "The solve on the sphere has failed."},
    {184, "Start again with the init."},
    {185, "The step of the polar angle is %g."},
    {186, positive_step},
    {188, "The right-hand side is not scaled, because the step of the longitude is zero."},
    {189, "Skip the setup only after a whole commit."},
    {190, "The problem is periodic and q counts as zero, so the mean is taken from the solution."},
    {191, lower_tolerance},
    {192, changed_positions},
    {193, keep_positions},
    {194, "The coefficient q is %g."},
    {195, negative_q},
    {196, "Check the result."},
    {197, "The code of this message is unknown."},
    {198, "See the status, and the codes in vtr/pde/messages.h."},
    {201, "VTR_Poisson_Library_Log.txt could not be opened in the current directory."},
    {202, make_writable},

    // The trigonometric transforms.
    {396, "Trigonometric transform"},
    {397, "Error:"},
    {398, "Warning:"},
    {407, "The code of this message is unknown."},
    {408, "%s could not be opened in the current directory."},
    {409, make_writable},
    {410, "The commit finds the status word %s."},
    {411, "It must be 0: call the init first."},
    {412, "The length is %s."},
    {413, "It must be at least 2."},
    {414, "The type is %s."},
    {415, "It must lie in 0 to 5."},
    {418, "A table holds a zero by which the transform must divide."},
    {419, "Leave real_param as it is after the commit."},
    {421, "The transform was called out of sequence."},
    {422, "The status word is %s, and must be 0."},
    {423, "Clear it after a commit that has warned."},
    {425, "The transform has not been committed."},
    {426, "Its length is %s, and must be at least 2."},
    {428, "The tolerance is %g."},
    {429, "It must not be negative."},
    {432, "It has been set to %g."},
    {433, "The first value of a sine transform has the size %s."},
    {434, should_be_zero},
    {436, "The last value of a sine transform has the size %s."},
    {437, should_be_zero},
    {439, "The last value of a staggered cosine transform has the size %s."},
    {440, should_be_zero},
    {442, "The number of user threads is %s."},
    {443, "It must not be negative."},
    {444, "It has been set to %s."},
    {445, "The first value of a staggered sine transform has the size %s."},
    {446, should_be_zero},
    {448, "The Fourier transform beneath has failed: its handle is empty or memory is short.%s"},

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

// A catalogue may word the messages of the solvers in two styles, and those of the transforms in two styles
// for each precision. Here they all read alike.
int32_t first_number_of_same_text(int32_t number) {
    // The second style of the solvers' messages repeats 10 to 202 at a distance of 193: 203
    // becomes 10, 206 becomes 13 and 395 becomes 202. Number 0 has no such double.
    if (203 <= number && number <= 395) return number - 193;
    // The transforms' messages from 410 to 448 form a block of 39, and the range holds four such
    // blocks, since 565 - 410 + 1 = 156 = 4 * 39. Number 450 is 40 past the start, 40 % 39 = 1,
    // and so it becomes 411; 487 becomes 448. The headings and other texts from 396 to 409 lie
    // before the blocks and keep their numbers.
    if (410 <= number && number <= 565) return 410 + (number - 410) % 39;
    return number;
}

// Does the work of both public functions, which differ only in what they do with the text. The
// result belongs to the catalogue or to a buffer of the calling thread, so nobody frees it.
const char* text_with_arguments(int32_t number, int32_t count, va_list arguments) {
    // A linear search through the table, after the number has been reduced to the one under which
    // the text is stored.
    const Message* message =
        std::ranges::find(catalogue, first_number_of_same_text(number), &Message::number);
    // An unknown number gives an empty string and not null, so the result can go straight to
    // std::puts.
    if (message == std::end(catalogue)) return "";
    // The count only decides whether to format at all; it is not compared with the conversions in
    // the text. Without arguments the text comes back as it stands, and a %s in it would appear
    // literally.
    if (count < 1) return message->text;

    // One buffer for each thread, so threads do not overwrite each other's texts. Within a thread
    // the next message with arguments replaces the last one, so a caller that needs two at once
    // must copy the first.
    thread_local char filled_in[512];
    // A longer text is cut to 511 characters and the closing null. The call uses up the argument
    // list, which the callers afterwards only end.
    std::vsnprintf(filled_in, sizeof filled_in, message->text, arguments);
    return filled_in;
}

}  // namespace

// For example, number 206 with count 1 and the string "7" finds entry 13 and returns "The number
// of intervals along x is 7." The arguments must have the types that the stored format names,
// because a variadic call converts nothing to fit it.
const char* vtr_serv_vtr_get_msg(int32_t number, int32_t count, ...) {
    va_list arguments;
    va_start(arguments, count);
    const char* text = text_with_arguments(number, count, arguments);
    // The list must end in the function that started it. The text outlives it, because the
    // arguments have already been written into the buffer.
    va_end(arguments);
    return text;
}

// The first argument has no effect. The text goes to standard output with a newline, so an unknown
// number prints an empty line.
void vtr_serv_vtr_print(int32_t, int32_t number, int32_t count, ...) {
    va_list arguments;
    va_start(arguments, count);
    std::puts(text_with_arguments(number, count, arguments));
    va_end(arguments);
}
