// Every mode but the direct one. It takes direct sums where the filter is small or few outputs are wanted,
// and transforms elsewhere. The shorter input counts as the filter.
#include "conv/cyclic.hpp"

namespace vtr::conv {
namespace {

// Tuning constants: what the transforms cost for each position, and for each point of a grid, counted in
// terms of a direct sum.
template <Element A>
constexpr Index terms_for_a_position = is_complex<A> ? 16 : 32;
template <Element A>
constexpr Index terms_for_a_point = is_complex<A> ? 32 : 76;

// The largest filter that direct sums keep on the stack, and the largest that they may copy elsewhere: with
// strides of 0 a single element is a filter of any size.
constexpr Index largest_filter_on_stack = 256;
constexpr Index largest_direct_filter = Index{1} << 28;

// The most terms that direct sums add in single precision. The roundings of a longer sum can cost several
// digits, which the transforms would keep, so its arithmetic is double.
constexpr Index longest_single_sum = 2048;

// Cuts both inputs down to the elements that some output needs.
template <Element D>
void drop_unused_elements(Problem<D>& problem) {
    const Job asked_for = problem.job;
    problem.turn_into(Job::convolution);
    for (int d = 0; d < problem.rank(); ++d) {
        const Index nx = problem.x.lengths[d];
        const Index ny = problem.y.lengths[d];
        Window& window = problem.windows[d];
        const Interval positions = window.span({0, problem.z.lengths[d]});
        const Interval of_x = Interval{positions.first - (ny - 1), positions.end}.within({0, nx});
        const Interval of_y = Interval{positions.first - (nx - 1), positions.end}.within({0, ny});
        problem.x.keep(d, of_x);
        problem.y.keep(d, of_y);
        window.start -= of_x.first + of_y.first;
    }
    problem.turn_into(asked_for);
}

template <Element A>
bool needs_wider_sums(Index filter_size) {
    return std::same_as<RealOf<A>, float> && filter_size > longest_single_sum;
}

// Turns the problem into a correlation in which x is the filter.
template <Element D>
void correlate_with_filter(Problem<D>& problem) {
    problem.turn_into(Job::convolution);
    problem.put_shorter_input_first();
    problem.turn_into(Job::correlation);
}

// The costs of both methods are counted in terms of a direct sum.
template <Element D, Element A>
double cost_of_sums(const Problem<D>& problem, Index filter_size) {
    const double terms = 1.0 * problem.z.count() * filter_size;
    if (needs_wider_sums<A>(filter_size)) return 2 * terms;
    if (problem.rank() > 1) {
        constexpr double with_conversions = std::same_as<D, A> ? 1 : 1.25;
        return with_conversions * cost_of_grid_correlation<D, A>(problem);
    }

    // In a long line of single data the transforms cost less than the constants above tell.
    const bool is_long = problem.z.lengths[0] > 4096 && problem.windows[0].decimation == 1;
    if (std::same_as<RealOf<D>, double> || !is_long) return terms;
    return (std::same_as<A, float> ? 2.5 : 1.5) * terms;
}

template <Element D, Element A>
double cost_of_transforms(const Problem<D>& problem, Index filter_size) {
    const auto positions = [&](int d) { return problem.windows[d].span({0, problem.z.lengths[d]}); };
    if (problem.rank() == 1) {
        // Making the tables and transforming the filter takes about as long as one more section.
        const Index one_more_section = shortest_section + filters_in_a_section * filter_size;
        return terms_for_a_position<A> * (one_more_section + positions(0).size());
    }

    double points = 1;
    for (int d = 0; d < problem.rank(); ++d) {
        const Index nx = problem.x.lengths[d];
        const Index shift = nx - 1;  // from the positions of a correlation to those of a convolution
        const Interval cycle_positions{positions(d).first + shift, positions(d).end + shift};
        points *= shortest_cycle(nx, problem.y.lengths[d], cycle_positions);
    }
    return terms_for_a_point<A> * points;
}

// Calls the direct method with an arithmetic that suits the length of the sums.
template <Element D, Element A>
Status sum_in_suitable_precision(Problem<D>& problem, Index filter_size) {
    using Double = std::conditional_t<is_complex<A>, Complex<double>, double>;
    return needs_wider_sums<A>(filter_size) ? compute_directly<D, Double>(problem)
                                            : compute_directly<D, A>(problem);
}

// Prepares the problem for the direct method. That would take memory to pack the filter of a convolution; a
// small filter is packed here, on the stack. It also wants z apart from the inputs. If it is not, the outputs
// take a detour: moving an input instead would change its strides, and so the order of the additions.
template <Element D, Element A>
Status sum_directly(Problem<D>& problem, Index filter_size) {
    D filter[largest_filter_on_stack];
    if (filter_size <= largest_filter_on_stack) {
        correlate_with_filter(problem);
        const auto packed = Array<D>::dense(filter, problem.rank(), problem.x.lengths);
        copy_array(problem.x, packed);
        problem.x = packed;
    }

    const Array<D> z = problem.z;
    if (!share_memory(problem.x, z) && !share_memory(problem.y, z))
        return sum_in_suitable_precision<D, A>(problem, filter_size);

    const WorkBuffer<D> outputs(z.count());
    if (!outputs) return VTR_CONV_NO_WORK_MEMORY;
    problem.z = Array<D>::dense(outputs.data(), z.rank, z.lengths);
    const Status status = sum_in_suitable_precision<D, A>(problem, filter_size);
    if (status == VTR_CONV_SUCCESS) copy_array(problem.z, z);
    return status;
}

}  // namespace

template <Element D, Element A>
Status compute_by_faster_method(Problem<D>& problem) {
    drop_unused_elements(problem);
    if (problem.rank() > 1) correlate_with_filter(problem);
    const Index filter_size = std::min(problem.x.count(), problem.y.count());
    if (filter_size <= largest_direct_filter &&
        cost_of_sums<D, A>(problem, filter_size) < cost_of_transforms<D, A>(problem, filter_size))
        return sum_directly<D, A>(problem, filter_size);
    if (problem.rank() == 1) return compute_line_by_transforms<D, A>(problem);
    return compute_grid_by_transforms<D, A>(problem);
}

#define INSTANTIATE(D, A) template Status compute_by_faster_method<D, A>(Problem<D>&);
VTR_FOR_DATA_AND_ARITHMETIC(INSTANTIATE)

}  // namespace vtr::conv
