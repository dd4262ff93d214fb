// A message is an opening line, a line that says "error" or "warning", and a run of consecutive texts from
// the catalogue, each on a line of its own. Two tables of recipes tell the run and its arguments for each
// code, and one composer follows them.
#include "pde/messages.hpp"

#include <vtr/core.h>

#include <cstdio>
#include <cstring>

namespace vtr::pde {
namespace {

// Looks up the recipe for a message code, fetches its run of catalogue texts with the values
// filled in, and gathers them in one fixed buffer. The buffer then goes to the console or to the
// end of a log file, as a switch in the caller's integers tells: positive means the console,
// negative the file. Text numbers in the recipes are relative, and an offset chosen by style, and
// for transforms also by precision, leads to the real place in the catalogue. Recipes, offsets and
// catalogue therefore have to change together. The limit of seven is set by the box sides message,
// which shows entries 3 to 9.
constexpr int most_integers = 7;

// What one text of a message shows: some entries of int_param, one real, or the caller's note.
struct Arguments {
    enum class Kind { none, integers, real, note };

    // No text has a negative number, so an unused slot in a recipe never matches a text.
    int32_t text = -1;
    Kind kind = Kind::none;
    int32_t count = 0;
    std::array<int8_t, most_integers> entries = {};
};

// The tables are constant expressions, so a list of more than most_integers entries does not
// compile instead of writing past the array.
constexpr Arguments integers(int32_t text, std::initializer_list<int8_t> entries) {
    Arguments arguments{.text = text, .kind = Arguments::Kind::integers, .count = int32_t(entries.size())};
    std::ranges::copy(entries, arguments.entries.begin());
    return arguments;
}
constexpr Arguments real(int32_t text, int8_t entry) {
    return {.text = text, .kind = Arguments::Kind::real, .count = 1, .entries = {entry}};
}
constexpr Arguments note(int32_t text) { return {.text = text, .kind = Arguments::Kind::note, .count = 1}; }

// Both text numbers are inclusive: 13 and 17 stand for five texts. At most two texts of a run can
// carry arguments, each keyed by its number before the offset is added. A text without a key is
// fetched without arguments.
template <class Code>
struct Recipe {
    Code code;
    int32_t first_text, last_text;
    std::array<Arguments, 2> arguments = {};
};

// The numbers of the _c style. No routine reports the codes that have no name, but a caller may print them.
constexpr Recipe<Index> problem_recipes[] = {
    {VTR_PDE_MESSAGE_NX, 13, 17, {integers(13, {10})}},
    {VTR_PDE_MESSAGE_NY, 18, 22, {integers(18, {11})}},
    {VTR_PDE_MESSAGE_SPHERE_NX, 23, 27, {integers(23, {10})}},
    {VTR_PDE_MESSAGE_SPHERE_NY, 28, 32, {integers(28, {11})}},
    {VTR_PDE_MESSAGE_NZ, 33, 37, {integers(33, {12})}},
    {2, 38, 41, {integers(38, {10})}},
    {VTR_PDE_MESSAGE_SPHERE_ODD_NX, 42, 45, {integers(42, {10})}},
    {10002, 46, 49, {integers(46, {10})}},
    {17, 50, 53, {integers(50, {11})}},
    {VTR_PDE_MESSAGE_X_EXTENT, 54, 58, {real(54, 0)}},
    {VTR_PDE_MESSAGE_Y_EXTENT, 59, 63, {real(59, 1)}},
    {VTR_PDE_MESSAGE_SPHERE_X_EXTENT, 64, 68, {real(64, 0)}},
    {VTR_PDE_MESSAGE_SPHERE_Y_EXTENT, 69, 73, {real(69, 1)}},
    {VTR_PDE_MESSAGE_Z_EXTENT, 74, 78, {real(74, 2)}},
    {VTR_PDE_MESSAGE_RECTANGLE_MASK, 79, 82, {integers(79, {3})}},
    {VTR_PDE_MESSAGE_BOX_MASK, 83, 86, {integers(83, {3})}},
    {VTR_PDE_MESSAGE_SIDE_AX, 87, 90, {integers(87, {4})}},
    {VTR_PDE_MESSAGE_SIDE_BX, 91, 94, {integers(91, {5})}},
    {VTR_PDE_MESSAGE_SIDE_AY, 95, 98, {integers(95, {6})}},
    {VTR_PDE_MESSAGE_SIDE_BY, 99, 102, {integers(99, {7})}},
    {VTR_PDE_MESSAGE_SPHERE_WARNING_SWITCH, 103, 106, {integers(103, {2})}},
    {VTR_PDE_MESSAGE_SIDE_AZ, 107, 110, {integers(107, {8})}},
    {VTR_PDE_MESSAGE_SIDE_BZ, 111, 114, {integers(111, {9})}},
    {VTR_PDE_MESSAGE_RECTANGLE_SIDES, 115, 117, {integers(115, {3, 4, 5, 6, 7})}},
    {VTR_PDE_MESSAGE_BOX_SIDES, 118, 120, {integers(118, {3, 4, 5, 6, 7, 8, 9})}},
    {VTR_PDE_MESSAGE_SEQUENCE, 121, 123},
    {VTR_PDE_MESSAGE_SPHERE_SEQUENCE, 124, 126},
    {VTR_PDE_MESSAGE_MASK_IN_SOLVE, 127, 128, {integers(127, {3})}},
    {23, 129, 130, {integers(130, {46})}},
    {29, 131, 132, {integers(132, {66})}},
    {VTR_PDE_MESSAGE_X_COMMIT, 133, 134, {integers(134, {46})}},
    {VTR_PDE_MESSAGE_Y_COMMIT, 135, 136, {integers(136, {66})}},
    {10023, 137, 138, {integers(138, {46})}},
    {10029, 139, 140, {integers(140, {66})}},
    {VTR_PDE_MESSAGE_SPHERE_FIRST_COMMIT, 141, 142, {integers(142, {46})}},
    {VTR_PDE_MESSAGE_SPHERE_SECOND_COMMIT, 143, 144, {integers(144, {66})}},
    {25, 145, 146, {integers(146, {46})}},
    {31, 148, 150, {integers(149, {46, 66})}},
    {VTR_PDE_MESSAGE_RECTANGLE_FREE, 151, 152, {integers(152, {46})}},
    {VTR_PDE_MESSAGE_BOX_FREE, 153, 155, {integers(154, {46, 66})}},
    {VTR_PDE_MESSAGE_EIGENVALUES, 156, 157},
    {VTR_PDE_MESSAGE_MEMORY, 158, 159},
    {28, 160, 161},
    {VTR_PDE_MESSAGE_Y_STEP, 162, 164, {real(162, 1)}},
    {16, 165, 166},
    {VTR_PDE_MESSAGE_SINGULAR, 167, 168},
    {VTR_PDE_MESSAGE_POSITIONS, 169, 170},
    {VTR_PDE_MESSAGE_NEGATIVE_Q, 171, 173, {real(171, 3)}},
    {VTR_PDE_MESSAGE_SPHERE_FIRST_FREE, 174, 175, {integers(175, {46})}},
    {VTR_PDE_MESSAGE_SPHERE_SECOND_FREE, 176, 178, {integers(177, {46, 66})}},
    {VTR_PDE_MESSAGE_SPHERE_EIGENVALUES, 179, 180},
    {VTR_PDE_MESSAGE_SPHERE_MEMORY, 181, 182},
    {10028, 183, 184},
    {VTR_PDE_MESSAGE_SPHERE_Y_STEP, 185, 187, {real(185, 1)}},
    {VTR_PDE_MESSAGE_SPHERE_SCALING, 188, 189},
    {VTR_PDE_MESSAGE_SPHERE_SINGULAR, 190, 191},
    {10903, 192, 193},
    {VTR_PDE_MESSAGE_SPHERE_NEGATIVE_Q, 194, 196, {real(194, 3)}},
};
// Taken when the search fails. Its code is never compared, and its texts show no values.
constexpr Recipe<Index> unknown_problem_recipe = {-1, 197, 200};

// The numbers count from the start of a set of texts. The reals are the two of Tolerances.
constexpr int8_t current_tolerance = 0, standard_tolerance = 1;
// Every enumerator of TrigMessage needs a row here, because report_for_transform uses the result
// of its search without checking it.
constexpr Recipe<TrigMessage> transform_recipes[] = {
    {TrigMessage::commit_refused, 0, 1, {integers(0, {VTR_TRIG_STATUS})}},
    {TrigMessage::too_short, 2, 3, {integers(2, {VTR_TRIG_LENGTH})}},
    {TrigMessage::unknown_type, 4, 7, {integers(4, {VTR_TRIG_TYPE})}},
    {TrigMessage::zero_divisor, 8, 10},
    {TrigMessage::compute_refused, 11, 14, {integers(12, {VTR_TRIG_STATUS})}},
    {TrigMessage::zero_length, 15, 17, {integers(16, {VTR_TRIG_LENGTH})}},
    {TrigMessage::negative_tolerance, 18, 22, {real(18, current_tolerance), real(22, standard_tolerance)}},
    {TrigMessage::sine_first_value, 23, 25, {note(23), real(24, current_tolerance)}},
    {TrigMessage::sine_last_value, 26, 28, {note(26), real(27, current_tolerance)}},
    {TrigMessage::staggered_last_value, 29, 31, {note(29), real(30, current_tolerance)}},
    {TrigMessage::negative_thread_count, 32, 34, {integers(32, {VTR_TRIG_USER_THREADS}), note(34)}},
    {TrigMessage::staggered_first_value, 35, 37, {note(35), real(36, current_tolerance)}},
    {TrigMessage::fourier_failed, 38, 38, {note(38)}},
};

// Where the arguments come from.
template <RealElement R>
struct Values {
    Entries<const Index> integers;
    Entries<const R> reals;
    const char* note;
};

// The text `number` of the catalogue with its arguments filled in, or null.
template <RealElement R>
const char* look_up(int32_t number, const Arguments& arguments, const Values<R>& values) {
    // Only the source that the kind names is read. The reals may thus be null for a message that
    // shows none, which free_problem relies on.
    switch (arguments.kind) {
    case Arguments::Kind::none: return vtr_serv_vtr_get_msg(number, 0);
    case Arguments::Kind::note: return vtr_serv_vtr_get_msg(number, 1, values.note);
    case Arguments::Kind::real:
        return vtr_serv_vtr_get_msg(number, 1, double(values.reals[arguments.entries[0]]));
    case Arguments::Kind::integers: break;
    }
    // A long long takes at most 20 characters with its sign, and the terminator makes 21, so 24
    // are enough. Through text, integers reach the catalogue in one form whatever the width of
    // Index.
    char digits[most_integers][24] = {};
    for (int i = 0; i < arguments.count; ++i) {
        const long long value = values.integers[arguments.entries[i]];
        std::snprintf(digits[i], sizeof digits[i], "%lli", value);
    }
    // All seven buffers are passed every time, and the count tells how many of them matter. A
    // larger most_integers needs more arguments here as well.
    return vtr_serv_vtr_get_msg(number, arguments.count, digits[0], digits[1], digits[2], digits[3],
                                digits[4], digits[5], digits[6]);
}

class Message {
public:
    // The initializer sets the rest of the array to zero, which gives the terminator that the
    // first strncat looks for.
    explicit Message(char first_character) : text_{first_character} {}

    void add_line(const char* line) {
        // A text that the catalogue returns as null leaves an empty line. A longer one is cut to
        // 512 characters, so a line adds at most 513 with its newline.
        if (line) std::strncat(text_, line, longest_line);
        std::strcat(text_, "\n");
    }
    void add_text(int32_t number) { add_line(vtr_serv_vtr_get_msg(number, 0)); }

    // The texts of a recipe, from the set that lies `offset` further on in the catalogue.
    template <class Code, RealElement R>
    void add_texts(const Recipe<Code>& recipe, int32_t offset, const Values<R>& values) {
        for (int32_t text = recipe.first_text; text <= recipe.last_text; ++text) {
            // The search uses the number without the offset. For code 31 with offset 193, texts
            // 341 to 343 are fetched, and the middle one, 149 in the recipe, gets entries 46 and
            // 66.
            const auto found = std::ranges::find(recipe.arguments, text, &Arguments::text);
            const Arguments arguments = found == recipe.arguments.end() ? Arguments{} : *found;
            add_line(look_up(offset + text, arguments, values));
        }
    }

    void print(int most_characters = capacity) const {
        // The precision cuts the text at most_characters. The default is the size of the buffer
        // and so cuts nothing.
        std::printf("%.*s", most_characters, text_);
        std::fflush(nullptr);
    }

    // False if the file cannot be opened.
    bool append_to(const char* file_name) const {
        // Mode "a+" creates a file that does not exist and otherwise writes after what is there.
        std::FILE* const file = std::fopen(file_name, "a+");
        if (!file) return false;
        std::fputs(text_, file);
        std::fclose(file);
        return true;
    }

private:
    static constexpr int longest_line = 512;
    // The longest messages have two opening texts and a run of five. With the first character, the
    // empty last line of a transform's message and the terminator, that is 1 + 7 * 513 + 1 + 1 =
    // 3594 characters. A recipe with a longer run has to be checked against this.
    static constexpr int capacity = 4105;  // no message has more than seven texts

    char text_[capacity];
};

constexpr int32_t on_console = 1;
constexpr int32_t log_file_failed_text = 0;

// Codes from 10000 on repeat the split of the lower ones: 10028 is an error and 10903 a warning.
// Negative codes count as warnings.
bool is_problem_error(Index code) { return (0 <= code && code < 900) || (10000 <= code && code < 10900); }

Index problem_switch(Index code, Entries<const Index> int_param) {
    return int_param[is_problem_error(code) ? VTR_PDE_ERROR_SWITCH : VTR_PDE_WARNING_SWITCH];
}

// Where the set of 39 texts for a precision and a style starts.
template <RealElement R>
int32_t transform_texts(Style style) {
    // The four sets lie one after another, 39 apart: double from 410 and float from 488, each with
    // the f style before the c style.
    if constexpr (std::same_as<R, double>) {
        return style == Style::c ? 449 : 410;
    } else {
        return style == Style::c ? 527 : 488;
    }
}

Style style_of(Index flag) { return flag != 0 ? Style::c : Style::f; }

}  // namespace

template <RealElement R>
void print_for_problem(Index code, Style style, Entries<const Index> integers, Entries<const R> reals) {
    constexpr int32_t opening_text = 10, error_text = 11, warning_text = 12;
    constexpr int32_t log_name_text = 201, log_advice_text = 202;
    // The f style texts repeat the whole c style block 193 further on, opening and log texts
    // included: text 10 becomes 203.
    const int32_t offset = style == Style::c ? 0 : 193;

    const Recipe<Index>* const recipe = std::ranges::find(problem_recipes, code, &Recipe<Index>::code);
    const bool is_known = recipe != std::end(problem_recipes);

    Message message(' ');
    message.add_text(offset + opening_text);
    // A code without a recipe is headed as a warning, whatever its range.
    message.add_text(offset + (is_known && is_problem_error(code) ? error_text : warning_text));
    message.add_texts(is_known ? *recipe : unknown_problem_recipe, offset, Values<R>{integers, reals, ""});

    // Zero also leads to the log file here. Silence for zero is left to report_for_problem, so a
    // direct call always gives output.
    if (problem_switch(code, integers) > 0) {
        message.print();
    } else if (!message.append_to("VTR_Poisson_Library_Log.txt")) {
        // If the log cannot be opened, these texts appear on the console in place of the message,
        // which is dropped.
        vtr_serv_vtr_print(on_console, log_file_failed_text, 0);
        vtr_serv_vtr_print(on_console, offset + log_name_text, 0);
        vtr_serv_vtr_print(on_console, offset + log_advice_text, 0);
        std::fflush(nullptr);
    }
}

template <RealElement R>
void report_for_problem(Index code, Entries<const Index> integers, Entries<const R> reals) {
    if (problem_switch(code, integers) == 0) return;
    print_for_problem(code, style_of(integers[VTR_PDE_C_STYLE]), integers, reals);
}

template <RealElement R>
void report_for_transform(TrigMessage code, Entries<const Index> integers, Tolerances tolerances,
                          const char* note) {
    constexpr int32_t opening_text = 396, error_text = 397, warning_text = 398;
    constexpr int32_t log_name_text = 408, log_advice_text = 409;
    constexpr int longest_on_console = 3079;
    constexpr const char* log_name = "VTR_Trig_Transforms_Log.txt";

    // Compares the enumerators' values: 0 to 6 and 1001 are errors, those from 300 to 309
    // warnings. A new enumerator has to fit this split.
    const bool is_error = code <= TrigMessage::zero_length || code == TrigMessage::fourier_failed;
    const Index message_switch = integers[is_error ? VTR_TRIG_ERROR_SWITCH : VTR_TRIG_WARNING_SWITCH];
    if (message_switch == 0) return;

    const Recipe<TrigMessage>& recipe =
        *std::ranges::find(transform_recipes, code, &Recipe<TrigMessage>::code);
    const int32_t offset = transform_texts<R>(style_of(integers[VTR_TRIG_C_STYLE]));
    // The order must match current_tolerance and standard_tolerance, which index this array. The
    // values are double for both precisions, so R only chooses the texts.
    const double reals[] = {tolerances.current, tolerances.standard};

    Message message('\n');
    // The opening and heading texts are shared by all styles and precisions and take no offset,
    // unlike those for problems.
    message.add_text(opening_text);
    message.add_text(is_error ? error_text : warning_text);
    message.add_texts(recipe, offset, Values<double>{integers, {reals}, note});
    message.add_line("");

    if (message_switch > 0) {
        // The console shows at most 3079 characters, while the log file gets the whole message.
        message.print(longest_on_console);
    } else if (!message.append_to(log_name)) {
        vtr_serv_vtr_print(on_console, log_file_failed_text, 0);
        vtr_serv_vtr_print(on_console, log_name_text, 1, log_name);
        vtr_serv_vtr_print(on_console, log_advice_text, 0);
        std::fflush(nullptr);
    }
}

// R appears in no parameter of report_for_transform, so it has to be named here and in each call.
// The other two deduce it from the reals.
#define INSTANTIATE(p, R)                                                                  \
    template void print_for_problem(Index, Style, Entries<const Index>, Entries<const R>); \
    template void report_for_problem(Index, Entries<const Index>, Entries<const R>);       \
    template void report_for_transform<R>(TrigMessage, Entries<const Index>, Tolerances, const char*);
// The template bodies are in this source file only, so other sources can link just to the
// precisions instantiated here.
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::pde
