// Transforms and solves in units of the real Fourier transforms that they cannot do without, each of those
// timed in the cache; and small ones against plain loops.
#include <vtr/pde.h>

#include <cmath>
#include <numbers>

#include "fft/fft.hpp"
#include "support/bench.hpp"

namespace vtr::bench {
namespace {

// Both macros use the R of the surrounding template, so they work only where one is in scope.
// SOLVER(sph_p) chooses between vtr_pdepl_s_sph_p and vtr_pdepl_d_sph_p.
#define SOLVER(name) pick<R>(vtr_pdepl_s_##name, vtr_pdepl_d_##name)
#define TRIG(verb) pick<R>(vtr_pdett_s_##verb##_trig_transform, vtr_pdett_d_##verb##_trig_transform)

// Data of zeros stays as it is however often it is transformed or solved for.
template <RealElement R>
std::vector<R> zeros(Index count) {
    return std::vector<R>(count);
}

template <RealElement R>
class RealFourierTransform {
public:
    explicit RealFourierTransform(Index n) : x_(zeros<R>(n)) {
        // The spec has to exist before the size of its work buffer can be asked for, and the
        // buffer has to be there before the first run.
        Index bytes = 0;
        Specs::create(&spec_, n, fft::FFT_SCALE_NONE, 0);
        Specs::get_buffer_size(spec_, &bytes);
        work_.resize(bytes);
    }
    // The destructor frees spec_, so a copy would free it a second time.
    RealFourierTransform(const RealFourierTransform&) = delete;
    ~RealFourierTransform() { Specs::free(spec_); }

    void run(Index times) {
        for (Index i = 0; i < times; ++i) {
            // It works in place, so every repetition touches the same n numbers and no second
            // array takes up cache.
            Specs::template run_real<Direction::forward, fft::Layout::permuted>(x_.data(), x_.data(), spec_,
                                                                                work_.data());
        }
    }

private:
    using Specs = fft::SpecsByLength<R, fft::Data::real>;

    fft::Spec* spec_ = nullptr;
    std::vector<R> x_;
    std::vector<char> work_;
};

// The arrays of a transform or a problem.
template <RealElement R>
struct State {
    std::vector<R> f, reals;
    // Passed to every call together with reals, so what the init routine leaves in them reaches
    // the commit and the solve. A State therefore belongs to one problem.
    Index integers[VTR_PDE_INT_PARAM_SIZE] = {};
    // Null until a commit fills them in. A transform or a rectangle hands over only the first, so
    // the second stays null and the destructor passes over it.
    vtr_dft_node* handles[2] = {};

    State(Index node_count, Index real_count) : f(zeros<R>(node_count)), reals(real_count) {}
    State(const State&) = delete;
    ~State() {
        for (vtr_dft_node* node : handles) {
            if (node) node->destroy(node);
        }
    }

    // A call that fails would be timed as very fast.
    void call(auto routine, auto... first_arguments) {
        Index stat = 0;
        // The routines share their last three arguments, so callers give only those that come
        // before them.
        routine(first_arguments..., integers, reals.data(), &stat);
        if (stat != VTR_PDE_SUCCESS) std::abort();
    }
};

template <RealElement R>
struct Transform : State<R> {
    // The order is init, commit, then any number of runs. The array holds n + 1 points because
    // both ends of the interval are included.
    Transform(Index n, Index type) : State<R>(n + 1, VTR_TRIG_REAL_PARAM_SIZE(n)) {
        this->call(TRIG(init), &n, &type);
        run(TRIG(commit));
    }
    void run(auto routine) { this->call(routine, this->f.data(), this->handles); }
};

// On the unit square or cube, which may be thinner along its last axis, with q = 1.
template <RealElement R>
class Cartesian : State<R> {
public:
    // nz is 0 for a rectangle.
    Cartesian(Index nx, Index ny, Index nz, const char* sides, R thickness = 1)
        : State<R>((nx + 1) * (ny + 1) * (nz + 1), VTR_PDE_REAL_PARAM_SIZE(nx, ny)),
          is_box_(nz > 0),
          boundary_(zeros<R>(this->f.size())) {
        // The last axis runs from 0 to thickness: y in a rectangle, z in a box. With a thickness
        // of 1e-3, the 4096 by 4 grid spans 1 by 0.001.
        const R a = 0, b = 1, q = 1;
        if (is_box_) {
            this->call(SOLVER(init_helmholtz_3d), &a, &b, &a, &b, &a, &thickness, &nx, &ny, &nz, sides, &q);
        } else {
            this->call(SOLVER(init_helmholtz_2d), &a, &b, &a, &thickness, &nx, &ny, sides, &q);
        }
        // Written after init has been given the arrays and before the first commit receives them.
        this->reals[VTR_PDE_TOLERANCE] = 0;
        commit(0);
    }

    void commit(Index request) {
        // The status slot carries the request into the routine: 0 from the constructor,
        // VTR_PDE_SKIP_SETUP when only a new right-hand side is to be committed.
        this->integers[VTR_PDE_STATUS] = request;
        run(SOLVER(commit_helmholtz_2d), SOLVER(commit_helmholtz_3d));
    }
    void solve() { run(SOLVER(helmholtz_2d), SOLVER(helmholtz_3d)); }

private:
    // Commit and solve take the same arguments, so both come through here. A box has six sides and
    // two handles, a rectangle four sides and one handle.
    void run(auto for_rectangle, auto for_box) {
        const R* const side = boundary_.data();
        if (is_box_) {
            this->call(for_box, this->f.data(), side, side, side, side, side, side, this->handles,
                       this->handles + 1);
        } else {
            this->call(for_rectangle, this->f.data(), side, side, side, side, this->handles);
        }
    }

    bool is_box_;
    // One array of zeros stands for every side at once. It is as long as f, hence at least as long
    // as the largest face.
    std::vector<R> boundary_;
};

template <RealElement R>
std::string case_name(const std::string& kind, std::initializer_list<Index> sizes) {
    std::string name = "pde/" + letter<R> + "/" + kind;
    char separator = '/';
    for (const Index size : sizes) {
        // A size of 0 is left out, and only the first separator is a slash: {1024, 1024, 0}
        // becomes /1024x1024.
        if (size > 0) name += std::exchange(separator, 'x') + std::to_string(size);
    }
    return name;
}

template <RealElement R>
void add_transform(Index type, Index n) {
    const auto add_direction = [=](const char* direction, auto routine) {
        add(case_name<R>("type" + std::to_string(type) + "/" + direction, {n}), [=](Run& run) {
            // Everything is set up before the timing starts, so neither time includes the init or
            // the commit.
            RealFourierTransform<R> unit(n);
            Transform<R> transform(n, type);
            const auto one_fft = [&] { unit.run(1); };
            run.in_units_of("a real FFT", one_fft, [&] { transform.run(routine); });
        });
    };
    add_direction("forward", TRIG(forward));
    add_direction("backward", TRIG(backward));
}

// Every line along x, and in a box along y too, is transformed there and back.
template <RealElement R>
void add_solve(Index nx, Index ny, Index nz, const char* sides, R thickness = 1) {
    // The prefix keeps the names apart where the same grid and sides are measured at both
    // thicknesses, as 4096 by 4 with DDNN is.
    const std::string kind = thickness < 1 ? "thin_solve/" : "solve/";
    add(case_name<R>(kind + sides, {nx, ny, nz}), [=](Run& run) {
        RealFourierTransform<R> along_x(nx), along_y(ny);
        Cartesian<R> problem(nx, ny, nz, sides, thickness);
        const auto transforms = [&] {
            // For 1024 by 1024, nz is 0, which gives 2048 transforms along x and none along y. For
            // a box of 128 cubed it is 32,768 along each.
            along_x.run(2 * ny * std::max<Index>(nz, 1));
            along_y.run(2 * nx * nz);
        };
        run.in_units_of("its real FFTs", transforms, [&] { problem.solve(); });
    });
}

template <RealElement R>
void add_next_right_side(Index nx, Index ny, Index nz, const char* sides) {
    add(case_name<R>(std::string("commit_again/") + sides, {nx, ny, nz}), [=](Run& run) {
        Cartesian<R> problem(nx, ny, nz, sides);
        // The constructor has already made one full commit, so the setup that this request skips
        // is in place.
        run.in_units_of("a solve", [&] { problem.solve(); }, [&] { problem.commit(VTR_PDE_SKIP_SETUP); });
    });
}

template <RealElement R>
void add_globe(Index nx, Index ny) {
    add(case_name<R>("globe", {nx, ny}), [=](Run& run) {
        RealFourierTransform<R> along_x(nx);
        State<R> globe((nx + 1) * (ny + 1), VTR_PDE_REAL_PARAM_SIZE(nx, ny));
        const R start = 0, half_turn = std::numbers::pi, turn = 2 * half_turn, q = 100;
        // Commit and solve share these arguments. The init routine takes others and so goes to
        // globe.call directly.
        const auto call = [&](auto routine) {
            globe.call(routine, globe.f.data(), globe.handles, globe.handles + 1);
        };
        globe.call(SOLVER(init_sph_p), &start, &turn, &start, &half_turn, &nx, &ny, &q);
        call(SOLVER(commit_sph_p));
        // Each of the ny circles of nx points is transformed there and back, which makes 720
        // transforms of length 720 for the 720 by 360 grid.
        run.in_units_of("its real FFTs", [&] { along_x.run(2 * ny); }, [&] { call(SOLVER(sph_p)); });
    });
}

// The sine transform of x[1] to x[n - 1] as a product with a table of all its sines.
template <RealElement R>
class PlainSineTransform {
public:
    explicit PlainSineTransform(Index n) : n_(n), sines_(n * n), sums_(n) {
        // p is k * n + j, so p / n and p % n give back k and j. For n = 4, p = 6 means k = 1 and j
        // = 2, and the entry is sin(pi / 2) = 1.
        for (Index p = 0; p < n * n; ++p) sines_[p] = std::sin(std::numbers::pi * (p / n) * (p % n) / n);
    }

    void run(R* x) {
        for (Index k = 1; k < n_; ++k) {
            R sum = 0;
            for (Index j = 1; j < n_; ++j) sum += sines_[k * n_ + j] * x[j];
            // The sums are collected apart because every one of them reads all of x. sums_[0] is
            // never written and stays 0, so the copy also sets x[0] to 0, while x[n] is left
            // alone.
            sums_[k] = sum;
        }
        std::copy(sums_.begin(), sums_.end(), x);
    }

private:
    Index n_;
    std::vector<R> sines_, sums_;
};

template <RealElement R>
void add_short_transform(Index n) {
    add(case_name<R>("short_sine", {n}), [=](Run& run) {
        PlainSineTransform<R> plain(n);
        Transform<R> transform(n, VTR_TRIG_SINE);
        // Both sides work on the same array. The plain one costs (n - 1) squared products: 9 for n
        // = 4 and 900 for n = 31.
        run.against_loop([&] { plain.run(transform.f.data()); }, [&] { transform.run(TRIG(backward)); });
    });
}

// The plain loop is the same method, with sums for the transforms and one tridiagonal solve after another.
template <RealElement R>
void add_small_solve(Index nx, Index ny) {
    add(case_name<R>("small_solve", {nx, ny}), [=](Run& run) {
        PlainSineTransform<R> sine(nx);
        std::vector<R> f = zeros<R>((nx + 1) * (ny + 1)), diagonals(nx, 3), reciprocals(ny);
        // x varies fastest, so a line along x is contiguous and can go to the sine transform as it
        // lies.
        const auto u = [&](Index i, Index j) -> R& { return f[i + j * (nx + 1)]; };
        const auto plain_solve = [&] {
            for (Index j = 1; j < ny; ++j) sine.run(&u(0, j));
            for (Index i = 1; i < nx; ++i) {
                for (Index j = 1; j < ny; ++j) {
                    // reciprocals[0] stays 0, so the first row needs no special case: with 3 on
                    // the diagonal the values are 1/3, then 1 / (3 - 1/3) = 3/8, and so on.
                    reciprocals[j] = 1 / (diagonals[i] - reciprocals[j - 1]);
                    // Two sine transforms in a row multiply by nx / 2, which the factor 2 / nx
                    // undoes. u(i, 0) lies on the boundary and is 0, so j = 1 fits the same
                    // formula.
                    u(i, j) = (R(2) / nx * u(i, j) + u(i, j - 1)) * reciprocals[j];
                }
                // The last row, ny - 1, is already final because its neighbour is on the boundary.
                // This has to finish before the next i overwrites the reciprocals.
                for (Index j = ny - 2; j >= 1; --j) u(i, j) += reciprocals[j] * u(i, j + 1);
            }
            for (Index j = 1; j < ny; ++j) sine.run(&u(0, j));
        };
        Cartesian<R> problem(nx, ny, 0, "DDDD");
        run.against_loop(plain_solve, [&] { problem.solve(); });
    });
}

template <RealElement R>
void add_cases() {
    for (Index type = 0; type < 6; ++type) {
        // Two powers of two, and 105 = 3 * 5 * 7, which has no factor of two at all.
        for (const Index n : {1024, 64, 105}) add_transform<R>(type, n);
    }
    for (const char* sides : {"DDDD", "NNNN", "NDND", "DNDN"}) add_solve<R>(1024, 1024, 0, sides);
    for (const char* sides : {"DDDDDD", "NNNNNN", "NDNDND", "DNDNDN"}) add_solve<R>(128, 128, 128, sides);
    add_solve<R>(100, 75, 0, "DNND");
    add_solve<R>(4096, 4, 0, "DDNN");
    add_solve<R>(4096, 4, 0, "DDNN", 1e-3);
    add_solve<R>(16, 16, 16, "DDDDDD");
    add_solve<R>(45, 30, 7, "DNNNDD");
    add_next_right_side<R>(256, 256, 0, "DNDN");
    add_next_right_side<R>(32, 32, 32, "DNDNDN");
    add_globe<R>(720, 360);

    for (const Index n : {4, 7, 8, 15, 16, 31}) add_short_transform<R>(n);
    // The last shape has only three inner points along x but 999 along y, so there the tridiagonal
    // solves dominate the plain loop.
    for (const auto& [nx, ny] : {std::pair(4, 4), {8, 8}, {15, 9}, {33, 17}, {4, 1000}})
        add_small_solve<R>(nx, ny);
}

const Suite suite([] {
    add_cases<double>();
    add_cases<float>();
});

}  // namespace
}  // namespace vtr::bench
