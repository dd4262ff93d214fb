// Statuses with their messages, and where the messages go. This program replaces the catalogue by one that
// hands on to the real one, unless a test wants other texts.
#include <dlfcn.h>
#include <vtr/core.h>

#include <cstdarg>
#include <filesystem>
#include <fstream>
#include <functional>
#include <regex>

#include "pde/problems.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

// RTLD_NEXT looks past this program, whose own definition below would otherwise be found first,
// and reaches the one in the library. That works only if the library is linked dynamically.
const auto real_catalogue =
    reinterpret_cast<decltype(&vtr_serv_vtr_get_msg)>(dlsym(RTLD_NEXT, "vtr_serv_vtr_get_msg"));

std::function<const char*(int32_t number)> pretended_catalogue;

// The destructor goes back to the real texts, not to an earlier pretended catalogue. Of two in one
// scope the later one counts, and the first to be destroyed ends the pretence.
struct PretendCatalogue {
    explicit PretendCatalogue(std::function<const char*(int32_t)> texts) { pretended_catalogue = texts; }
    ~PretendCatalogue() { pretended_catalogue = nullptr; }
};

// The next call overwrites the text, so a caller has to use up one text before it asks for
// another.
const char* number_as_text(int32_t number) {
    static std::string text;
    text = std::to_string(number);
    return text.c_str();
}

}  // namespace
}  // namespace vtr::test

const char* vtr_serv_vtr_get_msg(int32_t number, int32_t count, ...) {
    using namespace vtr::test;
    if (pretended_catalogue) return pretended_catalogue(number);
    // With a count of 0 the real catalogue returns the text with its placeholders open. They are
    // compared with `count` because vsnprintf would read arguments that nobody passed if the text
    // had more of them. A literal "%%" would count as two.
    const char* const format = real_catalogue(number, 0);
    EXPECT_EQ(std::ranges::count(std::string_view(format), '%'), count) << "text " << number;

    static char text[512];
    va_list arguments;
    va_start(arguments, count);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    return text;
}

namespace vtr::test {
namespace {

std::string output_of(const std::function<void()>& call) {
    testing::internal::CaptureStdout();
    call();
    return testing::internal::GetCapturedStdout();
}

testing::AssertionResult contains(const std::string& text, const std::string& part) {
    if (text.find(part) != std::string::npos) return testing::AssertionSuccess();
    return testing::AssertionFailure() << '"' << part << "\" is not in \"" << text << '"';
}

// An empty `words` means that nothing may be printed.
void expect_outcome(const std::function<Index()>& call, Index status, const std::string& words) {
    SCOPED_TRACE(words);
    const std::string output = output_of([&] { EXPECT_EQ(call(), status); });
    EXPECT_TRUE(contains(output, words));
    EXPECT_EQ(output.empty(), words.empty());
    // Words can come with status 0, and then they are a warning: a box with Neumann sides alone
    // and q = 0 is solved with 0 but still prints one.
    if (!words.empty()) {
        EXPECT_TRUE(contains(output, status < 0 ? "Error" : "Warning"));
    }
}

template <class R>
class Messages : public testing::Test {};
TYPED_TEST_SUITE(Messages, RealTypes);

// A problem with one thing wrong, and what the call that meets it must answer.
struct Fault {
    // `commit_again` and `solve` need a commit that succeeds before the entries are spoilt. The
    // other two calls meet a problem that has not been committed.
    enum Call { commit, commit_again, solve, free_uncommitted };

    Description description;
    Call call;
    Index status;
    const char* words;
    std::vector<std::pair<Index, Index>> integers = {};  // entries and values, written just before the call
    std::vector<std::pair<Index, double>> reals = {};
};

constexpr Shape rectangle = Shape::rectangle, box = Shape::box, patch = Shape::patch,
                periodic = Shape::periodic;

// Rows that spoil two entries also fix the order of the checks: 0 intervals along y are reported
// before the code 99. Entry 0 holds the request for a commit, in which a 9 leaves a part out. With
// 999 a rectangle gets by with 0 intervals along x, while the periodic shape is still refused. For
// solve the same entry tells whether the commit succeeded, so -100 there is out of sequence.
const Fault faults[] = {
    {{rectangle}, Fault::commit, -10000, "rectangle or a box was called out of sequence", {{0, 1}}},
    {{box}, Fault::commit, -10000, "out of sequence", {{0, 1999}}},
    {{box}, Fault::commit, -10000, "out of sequence", {{0, -9}}},
    {{rectangle}, Fault::commit, 0, "", {{0, 999}, {10, 0}}},
    {{rectangle}, Fault::commit, -100, "along x is -5", {{10, -5}, {11, 0}}},
    {{rectangle}, Fault::commit, -100, "along y is 0", {{11, 0}, {3, 99}}},
    {{box}, Fault::commit, -100, "along z is 0", {{12, 0}}},
    {{.shape = rectangle, .sides = "NXDN"}, Fault::commit, -100, "is -91.\nIt must lie in 0 to 15"},
    {{box}, Fault::commit, -100, "is 64.\nIt must lie in 0 to 63", {{3, 64}, {4, 2}}},
    {{rectangle}, Fault::commit, -100, "x = bx is 2", {{5, 2}, {6, 3}}},
    {{box}, Fault::commit_again, -100, "z = bz is -1", {{0, 909}, {9, -1}}},
    {{rectangle}, Fault::commit, -100, "is 3, but their codes are 0, 1, 0 and 0", {{3, 3}, {5, 1}}, {{0, 0}}},
    {{box}, Fault::commit, -100, "is 0, but their codes are 0, 0, 0, 0, 1 and 0", {{8, 1}}},
    {{rectangle}, Fault::commit, -100, "along x is -1.5", {}, {{0, -1.5}, {1, 0}}},
    {{rectangle}, Fault::commit, -100, "extent along y is nan", {}, {{1, nan}}},
    {{box}, Fault::commit, -100, "extent along z is 0", {}, {{2, 0}}},
    {{rectangle, {1, 4}}, Fault::commit, -1000, "along x has failed.\nIts status is -100"},
    {{box, {4, 1, 2}}, Fault::commit, -1000, "along y has failed.\nIts status is -100"},
    {{rectangle}, Fault::commit, -1000, "Its status is 10", {{22, -2}}},
    {{.shape = box, .q = -2.5}, Fault::commit, 1, "q is -2.5"},
    {{rectangle}, Fault::commit_again, -100, "step along y is 0", {{0, 9}}, {{1, 0}}},
    {{rectangle}, Fault::solve, -10000, "out of sequence", {{0, -100}}},
    {{box}, Fault::solve, -100, "along z is -1", {{12, -1}}},
    {{box}, Fault::solve, -10000, "out of sequence", {{11, 3}}},
    {{rectangle}, Fault::solve, -100, "Neumann sides to be 16", {{3, 16}}},
    {{rectangle}, Fault::solve, 1, "positions of the tables", {{18, 0}}},
    {{.shape = rectangle, .sides = "NNNN", .q = 0}, Fault::solve, 1, "lower real_param"},
    {{.shape = rectangle, .sides = "NNNN", .q = 0}, Fault::solve, 0, "", {{2, 0}}},
    {{.shape = box, .sides = "NNNNNN", .q = 0}, Fault::solve, 0, "lower real_param"},
    {{rectangle},
     Fault::free_uncommitted,
     -1000,
     "along x could not be freed.\nIts status is -1000",
     {{41, 0}}},
    {{box}, Fault::free_uncommitted, -1000, "are -1000 and -1000", {{41, 0}, {61, 0}}},

    {{patch}, Fault::commit, -10000, "sphere was called out of sequence", {{0, 1}}},
    {{patch}, Fault::commit, 0, "", {{0, 999}, {10, 0}}},
    {{periodic}, Fault::commit, -100, "longitude is 0", {{0, 999}, {10, 0}}},
    {{patch}, Fault::commit, -100, "along y is 0", {{0, 909}, {11, 0}}},
    {{periodic, {7, 4}}, Fault::commit, -100, "is 7.\nIn a periodic problem it must be even"},
    {{patch}, Fault::commit, -100, "warning switch is -1", {{2, -1}}},
    {{periodic, {2, 4}}, Fault::commit, -1000, "sine transform along the longitude has failed"},
    {{patch}, Fault::commit, -100, "extent of the longitude is 0", {}, {{0, 0}}},
    {{periodic}, Fault::commit, -100, "extent of the polar angle is -1", {}, {{1, -1}}},
    {{.shape = periodic, .q = -2.5}, Fault::commit, 1, "q is -2.5"},
    {{patch}, Fault::commit_again, -100, "step of the polar angle is -1", {{0, 99}}, {{1, -1}}},
    {{patch}, Fault::commit_again, -2, "right-hand side is not scaled", {{0, 9}}, {{0, 0}}},
    {{patch}, Fault::solve, -100, "polar angle is 0", {{11, 0}}},
    {{periodic}, Fault::solve, -10000, "sphere was called out of sequence", {{60, 3}}},
    {{.shape = periodic, .q = 1e-12}, Fault::solve, 1, "lower real_param"},
    {{.shape = patch, .q = 0}, Fault::solve, 0, ""},
    {{periodic},
     Fault::free_uncommitted,
     -1000,
     "The sine transform along the longitude could not",
     {{41, 0}}},
};

TYPED_TEST(Messages, OfProblems) {
    for (const Fault& fault : faults) {
        SCOPED_TRACE(fault.description);
        TestProblem<TypeParam> problem(fault.description);
        // Positive switches send the messages to the console, where output_of can catch them.
        problem.set_switches(1, 1);
        if (fault.call == Fault::commit_again || fault.call == Fault::solve) {
            ASSERT_EQ(problem.commit(), 0);
        }
        for (const auto& [entry, value] : fault.integers) problem.integers.set(entry, value);
        for (const auto& [entry, value] : fault.reals) problem.reals.set(entry, value);
        const auto call = [&] {
            if (fault.call == Fault::solve) return problem.solve();
            // Without an argument commit takes the request that the row has put in entry 0, such
            // as 909.
            return fault.call == Fault::free_uncommitted ? problem.free() : problem.commit();
        };
        expect_outcome(call, fault.status, fault.words);
    }
}

TYPED_TEST(Messages, OfAStepThatUnderflowsAndOfMissingMemory) {
    for (const Shape shape : all_shapes) {
        TestProblem<TypeParam> tiny({.shape = shape});
        tiny.set_switches(1, 1);
        // The smallest positive number passes the check for an extent above 0. No number lies
        // between it and 0, so what is computed from it underflows to 0.
        tiny.reals.set(VTR_PDE_STEPS, std::numeric_limits<TypeParam>::denorm_min());
        expect_outcome([&] { return tiny.commit(); }, VTR_PDE_ZERO_STEP, "eigenvalues cannot be formed");

        TestProblem<TypeParam> problem({.shape = shape});
        problem.set_switches(1, 1);
        ASSERT_EQ(problem.commit(), 0);
        // The shortage begins after commit, so the set-up still gets its memory and solve is the
        // call that goes without. It lasts to the end of the loop body.
        const ShortOfMemory memory;
        expect_outcome([&] { return problem.solve(); }, VTR_PDE_OUT_OF_MEMORY, "no memory");
    }
}

TYPED_TEST(Messages, OfTheCommitOfATransform) {
    // The ends of the data are held against the tolerance where the type wants a zero: both for
    // type 0, the last for 2, the first for 3 and neither for 1. The sign does not matter, and a
    // size equal to the tolerance passes. Warnings add up: 10 for a replaced parameter and 1 for
    // an end give 11.
    const struct {
        Index n, type;
        double first, last, tolerance;
        Index threads, status;
        const char* words;
    } cases[] = {
        {1, 7, 0, 0, 1, 1, -100, "length is 1"},
        {4, 6, 0, 0, 1, 1, -100, "type is 6"},
        {4, -1, 0, 0, 1, 1, -100, "type is -1"},
        {4, 0, 1, -1, 1, 0, 0, ""},
        {4, 0, -2, 0, 0.5, 1, 1, "first value of a sine transform has the size 2.000000e+00"},
        {4, 0, 0, 3, 0.5, 1, 1, "size 3.000000e+00.\nIt should be 0, within the tolerance of 0.5"},
        {4, 1, 5, 5, -1, 1, 0, ""},
        {4, 2, 5, 0, 1, 1, 0, ""},
        {4, 2, 0, 5, 1, 1, 1, "last value of a staggered cosine"},
        {4, 3, 5, 0, 1, 1, 1, "first value of a staggered sine"},
        {4, 2, 0, 0, -3, 1, 10, "tolerance is -3"},
        {4, 3, 1, 0, -3, 1, 11, "has been set to 4e-"},
        {4, 1, 0, 0, 1, -5, 10, "threads is -5.\nIt must not be negative.\nIt has been set to 1"},
    };
    for (const auto& c : cases) {
        TestTransform<TypeParam> transform(c.n, c.type);
        transform.f.set(0, c.first);
        transform.f.set(transform.f.size() - 1, c.last);
        transform.reals.set(VTR_TRIG_TOLERANCE, c.tolerance);
        transform.integers.set(VTR_TRIG_USER_THREADS, c.threads);
        expect_outcome([&] { return transform.commit(); }, c.status, c.words);
        if (c.status <= 0) continue;

        // A warning stays in the status word, and forward refuses to run until the caller clears
        // it. The refusal leaves -10000 there, so the next commit refuses as well. Writing 0 is
        // enough for forward to run, without another commit.
        expect_outcome([&] { return transform.forward(); }, -10000, "word is " + std::to_string(c.status));
        expect_outcome([&] { return transform.commit(); }, -10000, "status word -10000");
        transform.integers.set(VTR_TRIG_STATUS, 0);
        expect_outcome([&] { return transform.forward(); }, 0, "");
    }
}

TYPED_TEST(Messages, OfATransformThatIsNotReady) {
    using Transform = TestTransform<TypeParam>;
    // These transforms have not been committed, and the calls show which check answers first. Type
    // 6 is reported rather than the empty handle. Length 0 is reported for type 1, but for type 5
    // the handle is.
    expect_outcome([] { return Transform(4, 0).forward(); }, -1000, "handle is empty");
    expect_outcome([] { return Transform(0, 5).backward(); }, -1000, "handle is empty");
    expect_outcome([] { return Transform(4, 0).free(); }, -1000, "handle is empty");
    expect_outcome([] { return Transform(0, 1).forward(); }, -10000, "length is 0");
    expect_outcome([] { return Transform(4, 6).backward(); }, -100, "type is 6");

    Transform spoilt(4, VTR_TRIG_STAGGERED_COSINE);
    ASSERT_EQ(spoilt.commit(), 0);
    // The entry is spoilt after commit has filled the table, so it is forward that has to notice
    // the zero.
    spoilt.reals.set(6, 0);
    expect_outcome([&] { return spoilt.forward(); }, -200, "holds a zero");
}

// The arrays for a direct call of a printer.
struct Printed {
    std::vector<Index> integers = std::vector<Index>(VTR_PDE_INT_PARAM_SIZE, 1);
    std::vector<double> reals = std::vector<double>(4, 0.5);

    std::string operator()(Index code, decltype(&vtr_pdepl_d_pl_print_diagnostics_c) printer =
                                           vtr_pdepl_d_pl_print_diagnostics_c) {
        return output_of([&] { printer(&code, integers.data(), reals.data(), nullptr, 0); });
    }
};

TEST(Messages, EveryCodeHasWordsInBothStyles) {
    Printed printed;
    int known_codes = 0;
    for (const Index first : {0, 900, 10000, 10200, 10900}) {
        for (Index code = first; code < first + 40; ++code) {
            const std::string text = printed(code);
            // A message is a heading that ends in a colon and at least two lines of ten characters
            // or more. Unknown codes must pass this too, and are told apart by their words further
            // down.
            EXPECT_TRUE(std::regex_search(text, std::regex(":\n.{10,}\n.{10,}\n"))) << text;
            EXPECT_EQ(printed(code, vtr_pdepl_d_pl_print_diagnostics_f), text);
            if (!contains(text, "unknown")) ++known_codes;
        }
    }
    // Of the 5 * 40 = 200 codes tried, 58 are known. A code added or removed within these ranges
    // changes this number.
    EXPECT_EQ(known_codes, 58);
}

TEST(Messages, TheCatalogueFillsInItsArguments) {
    EXPECT_STREQ(real_catalogue(13, 1, "-5"), "The number of intervals along x is -5.");
    EXPECT_STREQ(real_catalogue(527 + 18, 1, -0.25), "The tolerance is -0.25.");
    EXPECT_STREQ(real_catalogue(5000, 0), "");
    EXPECT_EQ(output_of([] { vtr_serv_vtr_print(1, 412, 1, "0"); }), "The length is 0.\n");
}

template <RealElement R>
std::string message_of_short_transform(Index c_style = 1, Index error_switch = 1) {
    TestTransform<R> transform(1, 0);
    transform.integers.set(VTR_TRIG_C_STYLE, c_style);
    transform.integers.set(VTR_TRIG_ERROR_SWITCH, error_switch);
    return output_of([&] { transform.commit(); });
}

TEST(Messages, AreMadeOfTheRightTexts) {
    // Each text is now its own number, so an output lists the texts it is made of, in their order.
    const PretendCatalogue catalogue(number_as_text);
    Printed printed;
    EXPECT_EQ(printed(0), " 10\n11\n13\n14\n15\n16\n17\n");
    EXPECT_EQ(printed(904, vtr_pdepl_d_pl_print_diagnostics_f), " 203\n205\n364\n365\n366\n");
    EXPECT_EQ(printed(33), " 10\n12\n197\n198\n199\n200\n");

    TestProblem<float> problem({.shape = box});
    problem.set_switches(1, 1);
    problem.integers.set(VTR_PDE_C_STYLE, 0);
    problem.reals.set(VTR_PDE_STEPS + 2, 0);
    // Request 9 stands for 009, which takes the entries of `reals` as steps and not as extents.
    // The 0 written above is therefore refused as the step along z.
    EXPECT_EQ(output_of([&] { problem.commit(9); }), " 203\n205\n390\n391\n392\n393\n");

    // The texts of the four variants start 39 numbers apart: 412 and 451 for double, 490 and 529
    // for float, the lower of each pair with the C style off.
    EXPECT_EQ(message_of_short_transform<double>(1), "\n396\n397\n451\n452\n\n");
    EXPECT_EQ(message_of_short_transform<double>(0), "\n396\n397\n412\n413\n\n");
    EXPECT_EQ(message_of_short_transform<float>(1), "\n396\n397\n529\n530\n\n");
    EXPECT_EQ(message_of_short_transform<float>(0), "\n396\n397\n490\n491\n\n");
    EXPECT_EQ(output_of([] { TestTransform<float>(4, 0).free(); }), "\n396\n397\n487\n\n");
}

TEST(Messages, BearLongAndMissingTexts) {
    const std::string long_text(2000, '%');
    const PretendCatalogue long_texts([&](int32_t) { return long_text.c_str(); });
    // Code 0 has seven texts. Each is cut to 512 characters and followed by a newline, and one
    // space leads: 1 + 7 * 513 = 3592.
    EXPECT_EQ(Printed()(0).size(), 1 + 7 * 513);
    TestTransform<double> transform(4, 0);
    transform.reals.set(VTR_TRIG_TOLERANCE, -1);
    EXPECT_EQ(output_of([&] { transform.commit(); }).size(), 3079);

    // This catalogue takes over from long_texts, which is still in scope. Null leaves a line
    // empty, and code 27 has four of them.
    const PretendCatalogue no_texts([](int32_t) { return nullptr; });
    EXPECT_EQ(Printed()(27), " \n\n\n\n");
}

// Runs in a directory of its own.
class LogFiles : public testing::Test {
protected:
    static constexpr const char* solver_log = "VTR_Poisson_Library_Log.txt";
    static constexpr const char* transform_log = "VTR_Trig_Transforms_Log.txt";

    void SetUp() override {
        // mkdtemp writes the final name over the XXXXXX in directory_ itself, so the lines that
        // use directory_ later see the real one. If it fails, the test stops before it changes the
        // directory.
        ASSERT_TRUE(mkdtemp(directory_.data()));
        std::filesystem::current_path(directory_);
    }
    void TearDown() override {
        // The process has to leave the directory before it is removed. Otherwise the next fixture
        // could not read its current path into before_.
        std::filesystem::current_path(before_);
        std::filesystem::remove_all(directory_);
    }

    static std::string contents_of(const char* name) {
        // A file that does not exist reads as an empty string, just like an empty one.
        return (std::ostringstream() << std::ifstream(name).rdbuf()).str();
    }

private:
    std::filesystem::path before_ = std::filesystem::current_path();
    std::string directory_ = testing::TempDir() + "logs_XXXXXX";
};

TEST_F(LogFiles, GrowByTheMessagesOfANegativeSwitch) {
    const PretendCatalogue catalogue([](int32_t) { return "%s"; });
    Printed printed;
    // The warning switch keeps its 1, so 900, 10900 and -1 still reach the console, while the
    // errors 27 and 10027 go to the file. The two blocks of four texts there show that the second
    // error is appended and that no warning is among them.
    printed.integers[VTR_PDE_ERROR_SWITCH] = -1;
    for (const Index warning : {900, 10900, -1}) EXPECT_NE(printed(warning), "");
    for (const Index error : {27, 10027}) EXPECT_EQ(printed(error), "");
    EXPECT_EQ(contents_of(solver_log), " %s\n%s\n%s\n%s\n %s\n%s\n%s\n%s\n");

    EXPECT_EQ(message_of_short_transform<float>(1, 0), "");
    // The log ends up with one message, that of the switch -1. The switch 0 in the call before has
    // written neither to the console nor to the file.
    EXPECT_EQ(message_of_short_transform<float>(1, -1), "");
    EXPECT_EQ(contents_of(transform_log), "\n%s\n%s\n%s\n%s\n\n");
}

TEST_F(LogFiles, AreNamedOnTheConsoleIfTheyCannotBeOpened) {
    // A directory with the name of the log cannot be opened for writing, whatever rights the user
    // has, so this failure can be had on demand.
    std::filesystem::create_directory(solver_log);
    std::filesystem::create_directory(transform_log);
    Printed printed;
    printed.integers[VTR_PDE_ERROR_SWITCH] = -1;
    EXPECT_TRUE(contains(printed(0), solver_log));
    EXPECT_TRUE(contains(printed(0, vtr_pdepl_d_pl_print_diagnostics_f), solver_log));
    EXPECT_TRUE(contains(message_of_short_transform<double>(1, -1), transform_log));
}

}  // namespace
}  // namespace vtr::test
