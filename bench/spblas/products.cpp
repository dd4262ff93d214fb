#include <vtr/spblas.h>

#include "support/bench.hpp"

namespace vtr::bench {
namespace {

// So many neighbouring columns in each row, as CSR and as COO, in about so many bytes.
template <Element T>
struct Banded {
    Index first = 1, m, nnz;
    std::vector<T> val, x, y;
    std::vector<Index> indx, rowind, starts;

    Banded(Index per_row, Index bytes, Index columns = 1)
        : m(bytes / (per_row * (sizeof(T) + 8) + 8 + 2 * sizeof(T))),
          nnz(m * per_row),
          val(random_values<T>(nnz)),
          x(random_values<T>(m * columns)),
          y(x) {
        for (Index p = 0; p < nnz; ++p)
            rowind.push_back(p / per_row + 1),
                indx.push_back(std::min(p / per_row, m - per_row) + p % per_row + 1);
        for (Index i = 0; i <= m; ++i) starts.push_back(i * per_row + 1);
    }
};

const Suite suite([] {
    for (const auto& [where, bytes] :
         {std::pair<std::string, Index>{"cache", 512 << 10}, {"memory", 256 << 20}}) {
        for (const Index per_row : {5, 50}) {
            const std::string ending = "/" + std::to_string(per_row) + "/" + where;
            const auto add_csr = [&]<class T>(const std::string& name, T, auto kernel) {
                add("spblas/" + name + ending, [=](Run& run) {
                    Banded<T> a(per_row, bytes);
                    run.against(read_bandwidth(bytes), bytes, [&] {
                        kernel(&a.first, &a.m, &a.m, &one<T>, a.val.data(), a.indx.data(), a.starts.data(),
                               a.starts.data() + 1, a.x.data(), a.y.data());
                    });
                });
            };
            add_csr("dcsr_general", 0.0, vtr_spblas_dcsr1ng__f__mvout_par);
            add_csr("dcsr_symmetric", 0.0, vtr_spblas_dcsr1nsunf__mvout_par);
            add_csr("zcsr_general", Complex<double>{}, vtr_spblas_zcsr1ng__f__mvout_par);
            add("spblas/dcoo_general" + ending, [=](Run& run) {
                Banded<double> a(per_row, bytes);
                const Index read = 24 * a.nnz + 16 * a.m;
                run.against(read_bandwidth(read), read, [&] {
                    vtr_spblas_dcoo1ng__f__mvout_par(&a.first, &a.nnz, &a.m, &a.m, &one<double>, a.val.data(),
                                                     a.rowind.data(), a.indx.data(), &a.nnz, a.x.data(),
                                                     a.y.data());
                });
            });
            add("spblas/dcsr_general_8_columns" + ending, [=](Run& run) {
                const Index n = 8;
                Banded<double> a(per_row, bytes, n);
                run.against(peak<double>(), 2 * n * a.nnz, [&] {
                    vtr_spblas_dcsr1ng__f__mmout_par(&a.first, &n, &a.m, &a.m, &one<double>, a.val.data(),
                                                     a.indx.data(), a.starts.data(), a.starts.data() + 1,
                                                     a.x.data(), &a.m, a.y.data(), &a.m);
                });
            });
        }
    }
});

}  // namespace
}  // namespace vtr::bench
