// The three ways in which a program brings its threads, written as a program would write them, and several
// threads on one node.
#include <vtr/core.h>
#include <vtr/service.h>

#include <atomic>
#include <thread>

#include "dft/checker.hpp"

namespace vtr::test {
namespace {

using Z = Complex<double>;

// Counts the calls of on_threads, so that computes_right_in_parallel can tell whether threads were
// used at all.
std::atomic<int> parallel_regions = 0;

// task(i) on a thread of its own for each i below `threads`. Answers 0, or one of their other statuses.
vtr_dft_status on_threads(int32_t threads, const std::function<vtr_dft_status(int32_t)>& task) {
    ++parallel_regions;
    std::atomic<vtr_dft_status> failure = VTR_DFT_SUCCESS;
    std::vector<std::thread> team;
    for (int32_t i = 0; i < threads; ++i) {
        // i is captured by value, since the loop moves on while the threads run. The rest may go
        // by reference because the threads are joined before the function returns.
        team.emplace_back([&, i] {
            // If several tasks fail, the last one to store its status wins. Success is not stored,
            // so it cannot cover up a failure.
            if (const vtr_dft_status status = task(i)) failure = status;
        });
    }
    for (std::thread& thread : team) thread.join();
    return failure;
}

// One thread's part of a pass.
struct Share {
    // count may be 0. work is for this thread alone, and in_shares leaves it null when the node
    // has no workspace.
    Index first, count;
    void* work;
};

// Deals 0 to total - 1 out to the node's threads. Some may get nothing.
vtr_dft_status in_shares(const vtr_dft_node* node, Index total,
                         const std::function<vtr_dft_status(const Share&)>& task) {
    const Index threads = node->thread_count;
    return on_threads(threads, [&](int32_t i) {
        // The end of a share is computed like the start of the next, so the shares meet without
        // gap or overlap. A total of 3 on 5 threads gives the bounds 0, 0, 1, 1, 2, 3 and so the
        // counts 0, 1, 0, 1, 1.
        const Index first = total * i / threads;
        char* workspace = static_cast<char*>(node->workspace);
        // The workspace is cut into one piece of max_work_size bytes per thread, hence the char
        // pointer. Two passes over the same node must therefore not run at once.
        return task({first, total * (i + 1) / threads - first,
                     workspace ? workspace + i * node->max_work_size : nullptr});
    });
}

// The same for the workers that answer through an argument.
vtr_dft_status in_slices(const vtr_dft_node* node, Index total,
                         const std::function<void(const Share&, vtr_dft_status*)>& task) {
    return in_shares(node, total, [&](const Share& share) {
        // Starts as a failure, so a worker that returns without writing its status is not taken
        // for a success.
        vtr_dft_status status = -1;
        task(share, &status);
        return status;
    });
}

// The first way: the hooks.

constexpr int32_t team_size = 5;

// Puts the program's own functions into the hooks for as long as the object lives. The table is
// reached through a node but is shared with the nodes made later, so the destructor has to put the
// old contents back for the tests that follow.
class Hooks {
public:
    // hooks_ must be declared ahead of before_, which copies the table that hooks_ points to. The
    // node that lent the pointer is gone after the first initializer.
    Hooks() : hooks_(make_node({.lengths = {1}})->hooks), before_(*hooks_) {
        hooks_->thread_count = [] { return team_size; };
        // Runs the worker on five threads whatever count says; the worker learns the size of the
        // team from its second argument.
        hooks_->parallel_loop = [](vtr_int count, vtr_dft_worker worker, void* arguments) {
            EXPECT_GE(count, 1);
            return on_threads(team_size, [=](int32_t i) { return worker(i, team_size, arguments); });
        };
    }
    ~Hooks() { *hooks_ = before_; }
    vtr_dft_hooks* operator->() const { return hooks_; }

private:
    vtr_dft_hooks* hooks_;
    vtr_dft_hooks before_;
};

// The result alone does not tell whether threads took part, since one thread computes it correctly
// too. A right result without a new parallel region therefore counts as a failure, and a wrong one
// is passed on as it is.
testing::AssertionResult computes_right_in_parallel(const Case& c) {
    const int regions_before = parallel_regions;
    auto result = computes_right(c);
    if (result && parallel_regions == regions_before) {
        return testing::AssertionFailure() << "no threads for " << c;
    }
    return result;
}

TEST(ThreadsByHooks, ShareSeparateParts) {
    const Hooks hooks;
    Random random;
    for (const std::vector<Index>& lengths : {std::vector<Index>{6}, {100}, {20, 37}, {4, 18, 3}}) {
        for (Case c :
             variants_of({.lengths = lengths, .form = Form::separate_parts, .count = 3, .scale = 0.5})) {
            EXPECT_TRUE(computes_right_in_parallel(c));
            scatter_layout(c, random);
            EXPECT_TRUE(computes_right_in_parallel(c));
        }
    }
}

TEST(ThreadsByHooks, ShareALongRealLine) {
    const Hooks hooks;
    // 128 x 128; an odd m1 with an odd m2 / 2; and only four columns.
    const std::pair<Index, Form> lines[] = {{16384, Form::real_interleaved},
                                            {2 * 81 * 121, Form::real_permuted},
                                            {2 * 2 * 2 * 2 * 1031, Form::real_ccs}};
    for (const auto& [n, form] : lines) {
        for (const Case& c :
             variants_of({.lengths = {n}, .form = form, .signal = {3, {1}}, .spectrum = {1, {1}}})) {
            if (c.placement == VTR_DFT_IN_PLACE) continue;
            EXPECT_TRUE(computes_right_in_parallel(c));
        }
    }
}

TEST(ThreadsByHooks, AreFewerOnSmallProblemsIfTheProgramAllows) {
    const Hooks hooks;
    hooks->thread_count = [] { return 1000; };
    const auto threads_for = [](const Case& c) { return committed_node(c)->thread_count; };
    EXPECT_EQ(threads_for({.lengths = {32, 32}}), 1000);
    EXPECT_EQ(threads_for({.lengths = {1000}}), 1);

    // From here on the commit may lower the count: 32 * 32 = 1024 points get one thread and 33 *
    // 33 = 1089 get two. The same 1024 * 1024 points get 43 threads as a batch of lines and 86 as
    // a plane.
    hooks->commit_query = [] { return 1; };
    EXPECT_EQ(threads_for({.lengths = {32, 32}}), 1);
    EXPECT_EQ(threads_for({.lengths = {33, 33}}), 2);
    EXPECT_EQ(threads_for({.lengths = {1024}, .count = 1024}), 43);
    EXPECT_EQ(threads_for({.lengths = {1024, 1024}}), 86);
    // The estimate raises the 2 threads of 33 x 33 to 6, but does not hold 100 x 100 down, which
    // gets 8.
    hooks->thread_estimate = [] { return 6; };
    EXPECT_EQ(threads_for({.lengths = {33, 33}}), 6);
    EXPECT_EQ(threads_for({.lengths = {100, 100}}), 8);
    hooks->thread_count = [] { return -1; };
    EXPECT_EQ(threads_for({.lengths = {100, 100}}), 1);
}

// The second way: compute functions of the program's own, in place of the core's.

// The line computes of T's precision.
template <Element T>
auto lines_of(const vtr_dft_lines& lines) {
    return pick<T>(lines.s, lines.d);
}

const vtr_dft_node* record_of(const vtr_dft_node* node, Index dimension) {
    // Follows the links that many times, so 0 gives the node itself. The end of the chain is not
    // checked: dimension must stay below the working rank.
    for (; dimension > 0; --dimension) node = node->next_dimension;
    return node;
}

const vtr_dft_node* last_record(const vtr_dft_node* node) { return record_of(node, node->working_rank - 1); }

// The dimension whose indices are shared out in the pass along dimension k.
const vtr_dft_node* shared_record(const vtr_dft_node* node, Index k) {
    // A pass along k cannot be cut along k itself. At rank 4 the pass along 2 is cut along 3, and
    // the pass along 3 is cut along 2.
    return k == node->working_rank - 1 ? record_of(node, k - 1) : last_record(node);
}

// The passes along the dimensions from 2 on, in place on a complex output.
template <ComplexElement C>
vtr_dft_status further_dimensions(const vtr_dft_node* node, C* out, decltype(vtr_dft_z1_nd_out_par)* worker) {
    // The planes have already dealt with the dimensions 0 and 1. in_shares joins its threads, so a
    // pass finds the one before it complete.
    for (Index k = 2; k < node->working_rank; ++k) {
        const vtr_dft_node *record = record_of(node, k), *shared = shared_record(node, k);
        const vtr_dft_status status = in_shares(node, shared->first_length, [&](const Share& s) {
            // The pointer moves by output strides, so a caller that passes data in place needs
            // records with the same strides on both sides.
            return worker(out + s.first * shared->first_output_stride, &s.count, &k, node,
                          lines_of<C>(record->complex_line).forward, record, s.work);
        });
        if (status != VTR_DFT_SUCCESS) return status;
    }
    return VTR_DFT_SUCCESS;
}

// Forward and out of place, the passes for complex data and for reals with an interleaved spectrum differ
// only in their workers.
template <Element In>
vtr_dft_status forward_by_passes(const vtr_dft_node* node, const In* in, Complex<RealOf<In>>* out) {
    const vtr_dft_node *second = node->next_dimension, *last = last_record(node);
    // Rows of reals use the real line and leave complex data behind, so the columns after them use
    // the complex line for either input type.
    const vtr_dft_line row_line = lines_of<In>(is_complex<In> ? node->complex_line : node->line).forward;
    const vtr_dft_line column_line = lines_of<In>(second->complex_line).forward;

    if (node->working_rank > 2) {
        const auto planes = pick<In>(vtr_dft_ssc2_nd_out_par, vtr_dft_ddz2_nd_out_par, vtr_dft_c2_nd_out_par,
                                     vtr_dft_z2_nd_out_par);
        const auto lines = pick<In>(vtr_dft_ssc1_nd_out_par, vtr_dft_ddz1_nd_out_par, vtr_dft_c1_nd_out_par,
                                    vtr_dft_z1_nd_out_par);
        const vtr_dft_status status = in_shares(node, last->first_length, [&](const Share& s) {
            return planes(in + s.first * last->first_input_stride, out + s.first * last->first_output_stride,
                          &s.count, row_line, column_line, node, s.work);
        });
        return status != VTR_DFT_SUCCESS ? status : further_dimensions(node, out, lines);
    }

    const Index is0 = node->first_input_stride, is1 = second->first_input_stride;
    const Index os0 = node->first_output_stride, os1 = second->first_output_stride;
    const auto rows =
        pick<In>(vtr_dft_ssc2_c_out_dft, vtr_dft_ddz2_c_out_dft, vtr_dft_c2_c_out_dft, vtr_dft_z2_c_out_dft);
    const auto columns = pick<In>(vtr_dft_c2_r_dft, vtr_dft_z2_r_dft);
    const vtr_dft_status rows_status =
        in_slices(node, second->first_length, [&](const Share& s, vtr_dft_status* status) {
            rows(in + s.first * is1, out + s.first * os1, &is0, &is1, &os0, &os1, &s.count, row_line, node,
                 status, s.work);
        });
    // A column takes values from the rows of all shares, so the columns may not start until the
    // rows are done without error.
    if (rows_status != VTR_DFT_SUCCESS) return rows_status;
    // Reals of length n0 have n0 / 2 + 1 frequencies to compute, so 70 x 45 needs 36 columns
    // instead of 70.
    return in_slices(node, is_complex<In> ? node->first_length : node->first_half_length,
                     [&](const Share& s, vtr_dft_status* status) {
                         columns(out + s.first * os0, &os0, &os1, &s.count, column_line, node, status,
                                 s.work);
                     });
}

// A batch is shared out whole, and a single transform pass by pass.
template <Element In>
vtr_dft_status forward_out_of_place(const vtr_dft_node* node, const In* in, Complex<RealOf<In>>* out) {
    if (node->transform_count == 1) return forward_by_passes(node, in, out);
    const auto driver = pick<In>(vtr_dft_xscforward_out, vtr_dft_xdzforward_out, vtr_dft_xcforward_out,
                                 vtr_dft_xzforward_out);
    // The input distance counts elements of In, the output distance complex elements. With 3
    // transforms on 5 threads two shares are empty, and the driver is called for them with a count
    // of 0.
    return in_shares(node, node->transform_count, [&](const Share& s) {
        return driver(node, in + s.first * node->input_distance, out + s.first * node->output_distance,
                      s.count, s.work);
    });
}

template <ComplexElement C>
vtr_dft_status complex_forward_in_place(const vtr_dft_node* node, C* data) {
    if (node->transform_count != 1) {
        // A batch in place goes to the core's driver in one call, on the calling thread and with
        // the whole workspace.
        return pick<C>(vtr_dft_xcforward, vtr_dft_xzforward)(node, data, node->transform_count,
                                                             node->workspace);
    }
    const auto planes = pick<C>(vtr_dft_c2_nd_par, vtr_dft_z2_nd_par);
    const auto rows = pick<C>(vtr_dft_c2_c_dft, vtr_dft_z2_c_dft);
    const auto lines = pick<C>(vtr_dft_c1_nd_par, vtr_dft_z1_nd_par);

    const vtr_dft_node *second = node->next_dimension, *last = last_record(node);
    const vtr_dft_line row_line = lines_of<C>(node->complex_line).forward;
    const vtr_dft_line column_line = lines_of<C>(second->complex_line).forward;
    if (node->working_rank > 2) {
        const vtr_dft_status status = in_shares(node, last->first_length, [&](const Share& s) {
            return planes(data + s.first * last->first_input_stride, &s.count, row_line, column_line, node,
                          s.work);
        });
        return status != VTR_DFT_SUCCESS ? status : further_dimensions(node, data, lines);
    }
    const Index s0 = node->first_input_stride, s1 = second->first_input_stride, k = 1;
    const vtr_dft_status rows_status =
        in_slices(node, second->first_length, [&](const Share& s, vtr_dft_status* status) {
            rows(data + s.first * s1, &s0, &s1, &s.count, row_line, node, status, s.work);
        });
    if (rows_status != VTR_DFT_SUCCESS) return rows_status;
    // The columns of a plane are the pass along dimension 1, which is what k tells the worker, so
    // they are cut along dimension 0.
    return in_shares(node, node->first_length, [&](const Share& s) {
        return lines(data + s.first * s0, &s.count, &k, node, column_line, second, s.work);
    });
}

// The records of the node, but with the input strides of a dense spectrum.
std::vector<vtr_dft_node> dense_records(const vtr_dft_node* node) {
    std::vector<vtr_dft_node> records;
    Index stride = 1;
    for (const vtr_dft_node* record = node; record; record = record->next_dimension) {
        records.push_back(*record);
        // The strides of a dense half spectrum: 1, then first_half_length, then the product with
        // the full lengths. For 5 x 2 x 18 this gives 1, 3 and 6.
        records.back().first_input_stride = stride;
        stride *= record == node ? record->first_half_length : record->first_length;
    }
    // Linked in a loop of its own, because push_back may move the records while the vector grows.
    // Returning the vector keeps the addresses, but a copy of it would still point into the
    // original. The previous_dimension pointers keep leading into the node's own chain.
    for (size_t d = 1; d < records.size(); ++d) records[d - 1].next_dimension = &records[d];
    return records;
}

// From rank 3 on: the further dimensions into a dense spectrum, and the planes from there. The worker of the
// dimensions reads with the input strides of the records that it is given, so all passes but the first need
// dense ones.
template <RealElement R>
vtr_dft_status volume_to_reals(const vtr_dft_node* node, const Complex<R>* in, R* out) {
    const auto lines = pick<R>(vtr_dft_ccs1_nd_out_par, vtr_dft_zzd1_nd_out_par);
    const auto planes = pick<R>(vtr_dft_ccs2_nd_out_par, vtr_dft_zzd2_nd_out_par);
    const std::vector<vtr_dft_node> records = dense_records(node);
    std::vector<Complex<R>> dense(node->spectrum_size);

    const Complex<R>* from = in;
    // The first pass reads the caller's spectrum with the node's strides. After it both source
    // variables switch to the dense copy, and any further pass works there in place.
    const vtr_dft_node* from_records = node;
    // Runs from the last dimension down to 2, so the rank must be at least 3. Otherwise no pass
    // would fill dense before the planes read it.
    for (Index k = node->working_rank - 1; k >= 2; --k) {
        const vtr_dft_node *record = record_of(node, k), *shared = shared_record(node, k);
        const Index from_step = shared_record(from_records, k)->first_input_stride;
        const Index dense_step = shared_record(records.data(), k)->first_input_stride;
        const vtr_dft_status status = in_shares(node, shared->first_length, [&](const Share& s) {
            return lines(from + s.first * from_step, dense.data() + s.first * dense_step, &s.count, &k,
                         lines_of<R>(record->complex_line).backward, from_records, record, s.work);
        });
        if (status != VTR_DFT_SUCCESS) return status;
        from = dense.data();
        from_records = records.data();
    }
    const vtr_dft_node* last = last_record(node);
    const Index volume = records.back().first_input_stride;
    return in_shares(node, last->first_length, [&](const Share& s) {
        return planes(dense.data() + s.first * volume, out + s.first * last->first_output_stride, &s.count,
                      node, nullptr, s.work);
    });
}

// A plane goes back through the output, where its rows wait in the permuted format. The program itself sees
// to the columns of the frequencies 0 and n / 2, whose results are real.
template <RealElement R>
vtr_dft_status plane_to_reals(const vtr_dft_node* node, const Complex<R>* in, R* out) {
    const auto columns = pick<R>(vtr_dft_ccs2_r_out_dft, vtr_dft_zzd2_r_out_dft);
    const auto rows = pick<R>(vtr_dft_ccs2_c_dft, vtr_dft_zzd2_c_dft);
    const vtr_dft_node* second = node->next_dimension;
    const vtr_dft_line column_line = lines_of<R>(second->complex_line).backward;
    const Index n0 = node->first_length, is0 = node->first_input_stride, os0 = node->first_output_stride;
    const Index n1 = second->first_length, is1 = second->first_input_stride,
                os1 = second->first_output_stride;
    // The frequency n0 / 2 exists for even lengths only, so 70 has two real columns and 45 has
    // one.
    const Index real_columns = n0 % 2 == 0 ? 2 : 1;

    for (Index c = 0; c < real_columns; ++c) {
        // The column is gathered, transformed on the calling thread and stored by its real parts,
        // since its imaginary parts are zero up to rounding. Frequency 0 goes to place 0 of the
        // rows and n0 / 2 to place 1.
        std::vector<Complex<R>> column(n1);
        for (Index j = 0; j < n1; ++j) column[j] = in[c * (n0 / 2) * is0 + j * is1];
        if (const vtr_dft_status status =
                column_line(column.data(), column.data(), second, node->workspace)) {
            return status;
        }
        for (Index j = 0; j < n1; ++j) out[c * os0 + j * os1] = column[j].re;
    }
    // The other (n0 - 1) / 2 columns take two reals each, behind the real ones. With n0 = 6 the
    // frequencies 1 and 2 start at the places 2 and 4, and 2 + 2 * 2 = 6 reals fill the row.
    const vtr_dft_status columns_status =
        in_slices(node, (n0 - 1) / 2, [&](const Share& s, vtr_dft_status* status) {
            columns(in + (1 + s.first) * is0, out + (real_columns + 2 * s.first) * os0, &s.count, column_line,
                    node, status, s.work);
        });
    if (columns_status != VTR_DFT_SUCCESS) return columns_status;
    // Works in place in out. A row needs values from all the columns, so this pass has to be the
    // last.
    return in_slices(node, n1, [&](const Share& s, vtr_dft_status* status) {
        rows(out + s.first * os1, &os0, &os1, &s.count, lines_of<R>(node->line).backward, node, status,
             s.work);
    });
}

template <RealElement R>
vtr_dft_status backward_to_reals(const vtr_dft_node* node, const Complex<R>* in, R* out) {
    if (node->transform_count != 1) {
        return pick<R>(vtr_dft_xcsbackward_out, vtr_dft_xzdbackward_out)(node, in, out, node->transform_count,
                                                                         node->workspace);
    }
    return node->working_rank == 2 ? plane_to_reals(node, in, out) : volume_to_reals(node, in, out);
}

// A plane in the pack format, in place or, backward, also out of place. Its real columns are the first and,
// for an even length, the last.
template <RealElement R>
vtr_dft_status packed_plane(const vtr_dft_node* node, Way way, const R* in, R* out) {
    const vtr_dft_node* second = node->next_dimension;
    const bool forward = way == Way::forward;
    const Index n0 = node->first_length, n1 = second->first_length;
    const Index is0 = node->first_input_stride, is1 = second->first_input_stride;
    // Equal pointers are the sign for working in place. The results then go back to where the
    // input lies, and the output strides of the records do not count.
    const Index s0 = in == out ? is0 : node->first_output_stride,
                s1 = in == out ? is1 : second->first_output_stride;
    const auto real_lines = forward ? pick<R>(vtr_dft_sc2_c_dft, vtr_dft_dz2_c_dft)
                                    : pick<R>(vtr_dft_cs2_c_dft, vtr_dft_zd2_c_dft);
    const auto line_of = [=](const vtr_dft_lines& lines) {
        return forward ? lines_of<R>(lines).forward : lines_of<R>(lines).backward;
    };

    // Reads from out. Forward this is the first pass, so forward needs in and out to be the same;
    // backward the columns have filled out before.
    const auto rows = [&] {
        return in_slices(node, n1, [&](const Share& s, vtr_dft_status* status) {
            real_lines(out + s.first * s1, &s0, &s1, &s.count, line_of(node->line), node, status, s.work);
        });
    };
    const auto real_columns = [&] {
        // The pack format keeps frequency 0 at the first place and n0 / 2 at the last. A length of
        // 70 gives the columns 0 and 69, which are 69 * s0 apart.
        const Index count = n0 % 2 == 0 ? 2 : 1, distance = (n0 - 1) * s0;
        for (Index c = 0; c < count; ++c) {
            // Backward and out of place this brings the real columns over to out; in place it
            // copies values onto themselves.
            for (Index j = 0; j < n1; ++j) out[c * distance + j * s1] = in[c * (n0 - 1) * is0 + j * is1];
        }
        vtr_dft_status status = -1;
        // The strides change roles: s1 leads along a line and distance from one line to the next,
        // because these lines run along the second dimension. There are at most two, and the
        // calling thread computes them.
        real_lines(out, &s1, &distance, &count, line_of(second->line), second, &status, node->workspace);
        return status;
    };
    const auto complex_columns = [&] {
        const auto in_place = forward ? pick<R>(vtr_dft_sc2_r_dft, vtr_dft_dz2_r_dft)
                                      : pick<R>(vtr_dft_cs2_r_dft, vtr_dft_zd2_r_dft);
        const auto out_of_place = pick<R>(vtr_dft_cs2_r_out_dft, vtr_dft_zd2_r_out_dft);
        return in_slices(node, (n0 - 1) / 2, [&](const Share& s, vtr_dft_status* status) {
            // Between the real columns lie pairs of real and imaginary parts, at the places 1 and
            // 2, then 3 and 4, so complex column f starts at 1 + 2 * f.
            const Index place = 1 + 2 * s.first;
            const vtr_dft_line line = line_of(second->complex_line);
            if (in != out) {
                out_of_place(in + place * is0, out + place * s0, &s.count, line, node, status, s.work);
            } else {
                in_place(out + place * s0, &s0, &s1, &s.count, line, node, status, s.work);
            }
        });
    };

    std::vector<std::function<vtr_dft_status()>> passes{rows, real_columns, complex_columns};
    // Backward takes the passes in the opposite order. The columns have to come before the rows
    // there, because they are what carries the data from in to out.
    if (!forward) std::ranges::reverse(passes);
    for (const auto& pass : passes) {
        if (const vtr_dft_status status = pass()) return status;
    }
    return VTR_DFT_SUCCESS;
}

// The rank is not looked at. packed_plane follows next_dimension, so a single transform in this
// format must have two dimensions.
bool is_single_plane_in_pack_format(const vtr_dft_node* node) {
    return node->transform_count == 1 && node->packed_format == VTR_DFT_PACK_FORMAT;
}

template <RealElement R>
vtr_dft_status packed_in_place(const vtr_dft_node* node, Way way, R* data) {
    if (is_single_plane_in_pack_format(node)) return packed_plane(node, way, data, data);
    const auto driver = way == Way::forward ? pick<R>(vtr_dft_xsforward, vtr_dft_xdforward)
                                            : pick<R>(vtr_dft_xsbackward, vtr_dft_xdbackward);
    return driver(node, data, node->transform_count, node->workspace);
}

template <RealElement R>
vtr_dft_status packed_backward_out_of_place(const vtr_dft_node* node, const R* in, R* out) {
    if (is_single_plane_in_pack_format(node)) return packed_plane(node, Way::backward, in, out);
    return pick<R>(vtr_dft_xsbackward_out, vtr_dft_xdbackward_out)(node, in, out, node->transform_count,
                                                                   node->workspace);
}

}  // namespace
}  // namespace vtr::test

using namespace vtr::test;

// Defines seven functions outside the namespaces, under the names by which the core calls them. r
// and c are the letters in those names, R and C the types to which the void pointers are cast. The
// casts hold as long as the commit picks the function that fits the node's precision and domain.
#define DEFINE_COMPUTE_FUNCTIONS(r, R, c, C)                                                                 \
    vtr_dft_status vtr_dft_compute_forward_##c##_out_par(vtr_dft_node** block, const void* in, void* out) {  \
        return forward_out_of_place(*block, static_cast<const C*>(in), static_cast<C*>(out));                \
    }                                                                                                        \
    vtr_dft_status vtr_dft_compute_forward_##r##c##_out_par(vtr_dft_node** block, const void* in,            \
                                                            void* out) {                                     \
        return forward_out_of_place(*block, static_cast<const R*>(in), static_cast<C*>(out));                \
    }                                                                                                        \
    vtr_dft_status vtr_dft_compute_forward_##c##_par(vtr_dft_node** block, void* data) {                     \
        return complex_forward_in_place(*block, static_cast<C*>(data));                                      \
    }                                                                                                        \
    vtr_dft_status vtr_dft_compute_backward_##c##r##_out_par(vtr_dft_node** block, const void* in,           \
                                                             void* out) {                                    \
        return backward_to_reals(*block, static_cast<const C*>(in), static_cast<R*>(out));                   \
    }                                                                                                        \
    vtr_dft_status vtr_dft_compute_forward_##r##_par(vtr_dft_node** block, void* data) {                     \
        return packed_in_place(*block, Way::forward, static_cast<R*>(data));                                 \
    }                                                                                                        \
    vtr_dft_status vtr_dft_compute_backward_##r##_par(vtr_dft_node** block, void* data) {                    \
        return packed_in_place(*block, Way::backward, static_cast<R*>(data));                                \
    }                                                                                                        \
    vtr_dft_status vtr_dft_compute_backward_##r##_out_par(vtr_dft_node** block, const void* in, void* out) { \
        return packed_backward_out_of_place(*block, static_cast<const R*>(in), static_cast<R*>(out));        \
    }
VTR_FOR_PRECISION_PAIRS(DEFINE_COMPUTE_FUNCTIONS)

namespace vtr::test {
namespace {

TEST(ThreadsByComputeFunctions, ShareBatchesAndPasses) {
    constexpr int32_t in_place = VTR_DFT_IN_PLACE;
    std::vector<Case> cases = {{.lengths = {100}, .count = 3},
                               {.lengths = {36, 5}, .form = Form::real_interleaved, .count = 11}};
    for (const std::vector<Index>& lengths :
         {std::vector<Index>{3, 2}, {70, 45}, {45, 4}, {6, 20, 3}, {5, 2, 18}, {4, 3, 7, 2}}) {
        cases.push_back({.lengths = lengths});
        cases.push_back({.lengths = lengths, .placement = in_place});
        cases.push_back({.lengths = lengths, .form = Form::real_interleaved});
        cases.push_back({.lengths = lengths, .form = Form::real_interleaved, .way = Way::backward});
        if (lengths.size() > 2) continue;
        cases.push_back({.lengths = lengths, .form = Form::real_packed, .placement = in_place});
        cases.push_back(
            {.lengths = lengths, .form = Form::real_packed, .placement = in_place, .way = Way::backward});
        cases.push_back({.lengths = lengths, .form = Form::real_packed, .way = Way::backward});
    }
    Random random;
    for (const int32_t precision : both_precisions) {
        for (Case c : cases) {
            c.precision = precision;
            c.scale = 0.125;
            c.adjust = [](vtr_dft_node* node) { node->requested_threads = team_size; };
            EXPECT_TRUE(computes_right_in_parallel(c));
            scatter_layout(c, random);
            EXPECT_TRUE(computes_right_in_parallel(c));
        }
    }
}

// A program may also bring its own compute of one line, which is then given aligned data.
TEST(ThreadsByComputeFunctions, OneLineGoesToTheThreadedCompute) {
    const vtr_dft_line negate = [](const void* in, void* out, const vtr_dft_node* record,
                                   void*) -> vtr_dft_status {
        // A caller that passes unaligned pointers straight through is found out by this status.
        if (!is_aligned(in) || !is_aligned(out)) return VTR_DFT_BAD_ARGUMENT;
        for (Index j = 0; j < record->first_length; ++j) {
            static_cast<Z*>(out)[j] = -static_cast<const Z*>(in)[j];
        }
        return VTR_DFT_SUCCESS;
    };
    for (const int32_t placement : both_placements) {
        const NodeHandle node =
            committed_node({.lengths = {300}, .placement = placement, .adjust = [=](vtr_dft_node* shared) {
                                shared->requested_threads = 2;
                                shared->threaded.d.forward = negate;
                            }});
        const GuardedArray<Z> x(300, {1, 2}, 8), y(300, {0, 0}, 8);
        EXPECT_EQ(compute(node.get(), Way::forward, {x.data(), y.data()}), VTR_DFT_SUCCESS);
        // The negated values show that this function ran. A Fourier transform of 300 equal numbers
        // would give their sum in the first place and zeros after it.
        EXPECT_TRUE((placement == VTR_DFT_IN_PLACE ? x : y) == GuardedArray<Z>(300, {-1, -2}));
    }
}

// The third way: the steps of one long line.

template <RealElement R>
struct Steps {
    using C = Complex<R>;

    const vtr_dft_node* node;
    Way way;
    // Initialised from node, which must therefore be declared before it and must already have its
    // four-step plan.
    const vtr_dft_four_step& plan = *node->four_step_data;

    vtr_dft_line line_of(const vtr_dft_node* child) const {
        const auto lines = lines_of<R>(child->complex_line);
        return way == Way::forward ? lines.forward : lines.backward;
    }

    // The children have no workspace, so each thread brings its own.
    vtr_dft_status share_out(Index total, const vtr_dft_node* child,
                             const std::function<vtr_dft_status(const Share&)>& task) const {
        return on_threads(team_size, [&](int32_t i) {
            // work_size counts bytes. The division rounds down and the + 1 makes up for it: 100
            // bytes give 6 + 1 elements of 16, that is 112 bytes. It also keeps the vector from
            // being empty.
            std::vector<Z> work(child->work_size / sizeof(Z) + 1);
            const Index first = total * i / team_size;
            return task({first, total * (i + 1) / team_size - first, work.data()});
        });
    }

    // The columns of `from` and of `to` are so many elements apart.
    vtr_dft_status columns(C* from, Index from_step, C* to, Index to_step) const {
        const auto step = pick<R>(vtr_dft_xc_4step_1_2, vtr_dft_xz_4step_1_2);
        // The plan.k columns are dealt out. The argument 2 * s.first has to move along with the
        // two pointers, or a share would be computed as if it began at column 0.
        return share_out(plan.k, plan.column_child, [&](const Share& s) {
            return step(node, plan.m, plan.k, from + s.first * from_step, to + s.first * to_step,
                        line_of(plan.column_child), s.count, s.work, plan.twiddles, 2 * s.first,
                        plan.half_size, way == Way::forward ? 1 : -1);
        });
    }

    vtr_dft_status rows_in_place(C* data) const {
        const auto step = pick<R>(vtr_dft_xc_4step_3, vtr_dft_xz_4step_3);
        return share_out(plan.m, plan.row_child, [&](const Share& s) {
            return step(data + s.first, plan.m, plan.k, plan.row_stride, line_of(plan.row_child), s.count,
                        plan.row_child, s.work);
        });
    }

    vtr_dft_status rows_into(C* out, C* rows, R scale) const {
        const auto transpose = scale == 1 ? pick<R>(vtr_dft_xc_4step_4, vtr_dft_xz_4step_4)
                                          : pick<R>(vtr_dft_xc_4step_scale_4, vtr_dft_xz_4step_scale_4);
        return share_out(plan.m, plan.row_child, [&](const Share& s) {
            // The rows are transformed inside the buffer, row_stride apart, and then transposed.
            // Row r lands in out from element r on, in steps of m, so the shares write to
            // different elements.
            C* first = rows + s.first * plan.row_stride;
            for (C* row = first; row < first + s.count * plan.row_stride; row += plan.row_stride) {
                if (const vtr_dft_status status = line_of(plan.row_child)(row, row, plan.row_child, s.work)) {
                    return status;
                }
            }
            transpose(plan.k, first, plan.row_stride, out + s.first, plan.m, scale, s.count);
            // The cast gives both returns of the lambda the same type, which the deduction of its
            // result demands.
            return vtr_dft_status(VTR_DFT_SUCCESS);
        });
    }

    vtr_dft_status transform(C* in, C* out, R scale) const {
        // Layout 0 goes through a buffer, and the scale is applied on the way out of it. The
        // branches below do not look at scale, so they must be called with 1.
        if (plan.layout_mode == 0) {
            std::vector<C> rows(plan.m * plan.row_stride);
            const vtr_dft_status status = columns(in, 1, rows.data(), 1);
            return status != VTR_DFT_SUCCESS ? status : rows_into(out, rows.data(), scale);
        }
        vtr_dft_status status;
        if (plan.layout_mode == 1 && in != out) {
            status = columns(in, 1, out, plan.m);
        } else {
            // Transposes before the columns: element p goes to column p % k and place p / k within
            // it. With k = 3 and m = 2, element 4 goes to 1 * 2 + 1 = 3. The copy is needed
            // because in and out may be the same array.
            const std::vector<C> x(in, in + plan.m * plan.k);
            for (Index p = 0; p < std::ssize(x); ++p) out[p % plan.k * plan.m + p / plan.k] = x[p];
            status = columns(out, plan.m, out, plan.m);
        }
        return status != VTR_DFT_SUCCESS ? status : rows_in_place(out);
    }
};

testing::AssertionResult steps_compute_right(const Case& c, const vtr_dft_node* node) {
    return computes_right(c, [&](const DataPointers& data) {
        void* out = c.placement == VTR_DFT_IN_PLACE ? data[0] : data[1];
        if (c.precision == VTR_DFT_DOUBLE_PRECISION) {
            return Steps<double>{node, c.way}.transform(static_cast<Z*>(data[0]), static_cast<Z*>(out),
                                                        c.scale);
        }
        return Steps<float>{node, c.way}.transform(static_cast<Complex<float>*>(data[0]),
                                                   static_cast<Complex<float>*>(out), c.scale);
    });
}

TEST(ThreadsByFourSteps, ShareALongLine) {
    const Case c{.lengths = {1 << 16}, .adjust = [](vtr_dft_node* node) { node->four_step_request = 1; }};
    const NodeHandle node = committed_node(c);
    // ASSERT, because Steps dereferences the plan. The program's steps and the node's own compute
    // must then both be right on the same node.
    ASSERT_NE(node->four_step_data, nullptr);
    EXPECT_TRUE(steps_compute_right(c, node.get()));
    EXPECT_TRUE(computes_right(c, node.get()));
}

TEST(ThreadsByFourSteps, InEveryLayout) {
    // The scale 0.3 goes with layout 0 alone, since that is the one branch of Steps::transform
    // that applies it.
    const std::pair<int32_t, double> layouts_and_scales[] = {{0, 1}, {0, 0.3}, {1, 1}, {-1, 1}};
    for (const Index n : {6, 3 * 401, 2100}) {
        for (const auto& [layout, scale] : layouts_and_scales) {
            for (const Case& c : variants_of({.lengths = {n}, .scale = scale})) {
                const NodeHandle node = committed_node(c);
                // The layout is requested after the commit, so the set-up is called by hand to
                // make the plan for it.
                node->four_step_request = layout;
                const auto set_up = c.precision == VTR_DFT_DOUBLE_PRECISION ? vtr_dft_xz_init_data_1d_via_2d
                                                                            : vtr_dft_xc_init_data_1d_via_2d;
                ASSERT_EQ(set_up(node.get(), node.get()), VTR_DFT_SUCCESS);
                EXPECT_TRUE(steps_compute_right(c, node.get())) << "layout " << layout;
            }
        }
    }
}

TEST(ThreadsOfTheUser, TakeTurnsWithTheSharesOfOneNode) {
    const auto two_at_once = [](vtr_dft_node* node) { node->user_threads = 2; };
    const Case cases[] = {
        {.lengths = {1000}, .adjust = two_at_once},
        {.lengths = {100, 6}, .form = Form::real_interleaved, .adjust = two_at_once},
    };
    for (const Case& c : cases) {
        const NodeHandle node = committed_node(c);
        ASSERT_NE(node->workspace, nullptr);
        // Seven callers meet on a node set up for two at once, so calls have to wait for a share
        // of the workspace. Each thread checks its own data.
        on_threads(7, [&](int32_t) {
            EXPECT_TRUE(computes_right(c, [&](const DataPointers& data) {
                vtr_dft_status status = VTR_DFT_SUCCESS;
                // Repeated so that calls of different threads meet. The cases are out of place, so
                // the input survives and a later round gives the same result as the first.
                for (int round = 0; round < 200 && status == VTR_DFT_SUCCESS; ++round) {
                    status = compute(node.get(), c.way, data);
                }
                return status;
            }));
            return VTR_DFT_SUCCESS;
        });
    }
}

}  // namespace
}  // namespace vtr::test
