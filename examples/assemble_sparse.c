/* Builds the Laplacian of a small graph as D^T D, where D has one row for each edge: 1 at the vertex where
 * the edge starts and -1 where it ends. D is assembled in COO and converted to CSR; the sparse product is
 * counted, allocated and filled; and the result is printed as a dense matrix. */
#include <stdio.h>
#include <stdlib.h>
#include <vtr/spblas.h>

enum { VERTICES = 5, EDGES = 6, ENTRIES = 2 * EDGES };

/* A house: a square with a roof. */
static const int edge_ends[EDGES][2] = {{1, 2}, {2, 3}, {3, 4}, {4, 1}, {5, 3}, {5, 4}};

int main(void) {
    const int64_t m = EDGES, n = VERTICES, no = 0;
    int64_t entries = ENTRIES, info;

    /* COO takes the entries in any order. */
    double coo_values[ENTRIES];
    int64_t coo_rows[ENTRIES], coo_columns[ENTRIES];
    for (int p = 0; p < ENTRIES; ++p) {
        const int edge = p % EDGES, end = p / EDGES;
        coo_rows[p] = edge + 1;
        coo_columns[p] = edge_ends[edge][end];
        coo_values[p] = end == 0 ? 1 : -1;
    }

    /* The product wants sorted rows and indices from 1. */
    double d[ENTRIES];
    int64_t jd[ENTRIES], id[EDGES + 1];
    const int64_t from_coo[VTR_JOB_LENGTH] = {VTR_CSRCOO_BACK_AND_SORT,      1, 1, 0, ENTRIES,
                                              VTR_CSRCOO_ALL_WITHIN_CAPACITY};
    vtr_spblas_vtr_dcsrcoo(from_coo, &m, d, jd, id, &entries, coo_values, coo_rows, coo_columns, &info);
    if (info != 0) return 1;

    const int64_t count = VTR_SPARSE_COUNT, fill = VTR_SPARSE_FILL;
    int64_t ic[VERTICES + 1];
    vtr_spblas_dmultcsr_tr(&no, &m, &n, &n, &count, &n, d, jd, id, d, jd, id, NULL, NULL, ic, NULL, &info);
    if (info != 0) return 1;
    double* c = malloc((ic[n] - 1) * sizeof *c);
    int64_t* jc = malloc((ic[n] - 1) * sizeof *jc);
    if (!c || !jc) return 1;
    vtr_spblas_dmultcsr_tr(&no, &m, &n, &n, &fill, &n, d, jd, id, d, jd, id, c, jc, ic, NULL, &info);
    if (info != 0) return 1;

    /* A dense side of base 0 is row-major, like a C array. */
    double laplacian[VERTICES * VERTICES];
    const int64_t to_dense[VTR_JOB_LENGTH] = {VTR_CONVERT_BACK, 0, 1, VTR_CONVERT_WHOLE};
    vtr_spblas_vtr_ddnscsr(to_dense, &n, &n, laplacian, &n, c, jc, ic, &info);
    free(c);
    free(jc);

    /* Each edge adds 1 to the diagonal at both of its ends, and -1 between them. */
    double expected[VERTICES][VERTICES] = {{0}};
    for (int edge = 0; edge < EDGES; ++edge) {
        const int from = edge_ends[edge][0] - 1, to = edge_ends[edge][1] - 1;
        expected[from][from] += 1;
        expected[to][to] += 1;
        expected[from][to] = expected[to][from] = -1;
    }

    int wrong = info != 0;
    printf("The Laplacian has %d entries:\n", (int)ic[n] - 1);
    for (int i = 0; i < VERTICES; ++i) {
        for (int j = 0; j < VERTICES; ++j) {
            printf("%3g", laplacian[i * VERTICES + j]);
            wrong |= laplacian[i * VERTICES + j] != expected[i][j];
        }
        printf("\n");
    }
    return wrong;
}
