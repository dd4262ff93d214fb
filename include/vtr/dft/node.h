/* The node that describes a Fourier transform: its codes, its methods and its fields. vtr/dft.h shows how it
 * is used. */
#ifndef VTR_DFT_NODE_H
#define VTR_DFT_NODE_H

#include <vtr/types.h>

typedef int32_t vtr_dft_status;
enum {
    VTR_DFT_SUCCESS = 0,
    VTR_DFT_OUT_OF_MEMORY = 1,
    VTR_DFT_BAD_ARGUMENT = 2,
    VTR_DFT_BAD_VALUE = 3, /* also: settings that contradict each other */
    VTR_DFT_NO_DESCRIPTOR = 5,
    VTR_DFT_UNSUPPORTED = 6,
    VTR_DFT_INTERNAL_ERROR = 7, /* also: a function that libvtr_core should supply is missing */
    VTR_DFT_NO_SLOT = 8,   /* never answered here: a thread waits until a share of the workspace is free */
    VTR_DFT_TOO_LONG = 9,  /* a length that no plan can take, or a negative one */
    VTR_DFT_NO_SPLIT = 102 /* the four-step method needs a length with two factors */
};

enum {
    /* commit_status */
    VTR_DFT_COMMITTED = 30,
    VTR_DFT_UNCOMMITTED = 31,
    /* domain: what the forward transform reads */
    VTR_DFT_COMPLEX_DOMAIN = 32,
    VTR_DFT_REAL_DOMAIN = 33,
    /* precision */
    VTR_DFT_SINGLE_PRECISION = 35,
    VTR_DFT_DOUBLE_PRECISION = 36,
    /* complex_storage is INTERLEAVED, or SEPARATE_PARTS in two arrays of reals.
     * conjugate_even_storage, for the spectrum of real data, is INTERLEAVED: n / 2 + 1 complex numbers along
     * the first dimension and all along the others; or PACKED_REALS: reals in the packed_format. */
    VTR_DFT_INTERLEAVED = 39,
    VTR_DFT_PACKED_REALS = 40,
    VTR_DFT_SEPARATE_PARTS = 42,
    /* placement */
    VTR_DFT_IN_PLACE = 43,
    VTR_DFT_OUT_OF_PLACE = 44,
    /* ordering. SCRAMBLED allows a complex spectrum in an order that only the backward transform knows. */
    VTR_DFT_ORDERED = 48,
    VTR_DFT_SCRAMBLED = 49,
    /* packed_format: where the parts Rk and Ik of the spectrum of n = 2h reals lie. An odd n has no Rh.
     *
     *     CCS       R0 0 R1 I1 ... Rh 0     n + 2 reals, and n + 1 for an odd n
     *     PACK      R0 R1 I1 ... Rh         n reals
     *     PERMUTED  R0 Rh R1 I1 ...         n reals
     *     COMPLEX   only together with conjugate_even_storage = VTR_DFT_INTERLEAVED
     *
     * In two dimensions each row is packed so. The columns of R0 and of Rh are real, and are packed in the
     * same way downwards, which in the CCS format takes up to two more rows; the others are pairs (Rk, Ik).
     */
    VTR_DFT_CCS_FORMAT = 54,
    VTR_DFT_PACK_FORMAT = 55,
    VTR_DFT_PERMUTED_FORMAT = 56,
    VTR_DFT_COMPLEX_FORMAT = 57
};

/* Which scale. */
enum { VTR_DFT_FORWARD = 4, VTR_DFT_BACKWARD = 5 };

/* In flags: the node is withheld from the node algorithms, so that the planner gives it line computes. The
 * algorithms for small cubes and for long real lines do not look at it. */
enum { VTR_DFT_PLANNER_ONLY = 8 };

typedef struct vtr_dft_node vtr_dft_node;

/* Transforms the data of a committed node. The pointers beyond data_pointer_count are ignored; out of place
 * the input is only read.
 *
 *                     in place     out of place
 *     usually         data         in, out
 *     separate parts  re, im       re in, im in, re out, im out */
typedef vtr_dft_status (*vtr_dft_compute)(vtr_dft_node* node, void* a, void* b, void* c, void* d);

/* A line compute transforms one contiguous line of the dimension that `record` describes, and multiplies it
 * by the record's scale. `out` may be `in`. With separate parts each is the address of two pointers, to the
 * real and to the imaginary parts. `work` is a share of the workspace, or as many bytes at a multiple of 16,
 * and may be null if there is none. */
typedef vtr_dft_status (*vtr_dft_line)(const void* in, void* out, const vtr_dft_node* record, void* work);

/* Does share `index` of `count`. */
typedef vtr_dft_status (*vtr_dft_worker)(int32_t index, int32_t count, void* arguments);

/* Line computes for single and for double precision. */
typedef struct vtr_dft_lines {
    struct {
        vtr_dft_line backward, forward;
    } s, d;
} vtr_dft_lines;

typedef struct vtr_dft_methods {
    /* Plans the transform and installs the two compute functions. After a failure the node has none, and can
     * be changed and committed again. VTR_DFT_BAD_VALUE: real data in place whose offsets or further strides
     * are not 2 to 1. VTR_DFT_UNSUPPORTED: a packed spectrum of a rank above 2, or in no packed format.
     * VTR_DFT_TOO_LONG: a length beyond 2^24, or 2^26 for a power of two, and twice that in single precision.
     * Only separate parts, contiguous complex lines with an ordered spectrum, and the real lines that
     * vtr/dft/threads.h takes to a program's threads may be longer. */
    vtr_dft_status (*commit)(vtr_dft_node*);
    /* The same from the working dimensions and transforms as they stand. */
    vtr_dft_status (*recommit)(vtr_dft_node*);

    /* Arrays of rank + 1 numbers: the offset, then a stride of either sign for each dimension. Setting them
     * uncommits the node. In place, complex data and packed spectra use only those of the input. */
    vtr_dft_status (*get_input_strides)(const vtr_dft_node*, vtr_int* offset_and_strides);
    vtr_dft_status (*get_output_strides)(const vtr_dft_node*, vtr_int* offset_and_strides);
    vtr_dft_status (*set_input_strides)(vtr_dft_node*, const vtr_int* offset_and_strides);
    vtr_dft_status (*set_output_strides)(vtr_dft_node*, const vtr_int* offset_and_strides);
    vtr_dft_status (*get_lengths)(const vtr_dft_node*, vtr_int* lengths);

    /* At most ten bytes and no terminator. What `count` leaves of the ten is set to `fill`. */
    vtr_dft_status (*get_name)(const vtr_dft_node*, char* name, size_t count);
    vtr_dft_status (*set_name)(vtr_dft_node*, const char* name, size_t count, int32_t fill);

    /* `which` is VTR_DFT_FORWARD or VTR_DFT_BACKWARD, else VTR_DFT_BAD_VALUE. A new value uncommits the node.
     */
    vtr_dft_status (*get_scale)(const vtr_dft_node*, double* scale, int32_t which);
    vtr_dft_status (*set_scale)(vtr_dft_node*, double scale, int32_t which);

    /* A new node with the same settings, without the name and the flags. Its commit_status is 0 until it is
     * committed. */
    vtr_dft_status (*copy)(const vtr_dft_node*, vtr_dft_node** handle);

    /* A batch: so many transforms, whose first elements are a distance apart. */
    vtr_dft_status (*get_input_distance)(const vtr_dft_node*, vtr_int* distance);
    vtr_dft_status (*get_output_distance)(const vtr_dft_node*, vtr_int* distance);
    vtr_dft_status (*get_transform_count)(const vtr_dft_node*, vtr_int* count);
    vtr_dft_status (*set_input_distance)(vtr_dft_node*, vtr_int distance);
    vtr_dft_status (*set_output_distance)(vtr_dft_node*, vtr_int distance);
    vtr_dft_status (*set_transform_count)(vtr_dft_node*, vtr_int count);
} vtr_dft_methods;

/* Where a program offers its threads. There is one such block in the process, and any slot may be empty. */
typedef struct vtr_dft_hooks {
    /* Nonzero lets the planner use fewer threads on small problems. Empty: 0. */
    int32_t (*commit_query)(void);
    /* The threads of a node whose requested_threads is 0. Empty: 1. */
    int32_t (*thread_count)(void);
    /* The threads worth using on a middling transform of several dimensions. Empty: 0, no opinion. */
    int32_t (*thread_estimate)(void);
    void (*unused)(void);
    /* Filled by the library when the first node is made: the bytes of the second-level cache. */
    vtr_int (*cache_size)(void);
    /* Chooses a number of shares T >= 1, for which `count` is a proposal, calls worker(i, T, arguments) for
     * each i below T, in any order and on any threads, and answers 0 or one of their other statuses when all
     * have returned. Empty: worker(0, 1, arguments). */
    vtr_dft_status (*parallel_loop)(vtr_int count, vtr_dft_worker worker, void* arguments);
} vtr_dft_hooks;

/* The plan of one long line of n = m k values, m <= k. See vtr/dft/threads.h. */
typedef struct vtr_dft_four_step {
    vtr_int m, k;
    vtr_int scratch_stride, row_stride; /* m and k, padded to suit the cache */
    /* Of the lengths m and k. They have no workspace: whoever calls their line computes brings work_size
     * bytes. */
    vtr_dft_node *column_child, *row_child;
    void* twiddles; /* 2 half_size complex numbers */
    vtr_int half_size;
    int32_t layout_mode; /* the node's four_step_request when the plan was made */
} vtr_dft_four_step;

typedef struct vtr_dft_dimension {
    vtr_int length, input_stride, output_stride;
} vtr_dft_dimension;
typedef struct vtr_dft_dimensions {
    int32_t count;
    vtr_dft_dimension* triples;
} vtr_dft_dimensions;

/* One level of a batch. The methods reach the first; a node has more only as another node's child. */
typedef struct vtr_dft_level {
    vtr_int count, input_distance, output_distance;
} vtr_dft_level;
typedef struct vtr_dft_levels {
    int32_t count;
    vtr_dft_level* triples;
} vtr_dft_levels;

/* For what only the library reads: a function of any type, and a plan, in each precision. */
typedef void (*vtr_dft_routine)(void);
typedef struct vtr_dft_routines {
    vtr_dft_routine s, d;
} vtr_dft_routines;
typedef struct vtr_dft_specs {
    void *s, *d;
} vtr_dft_specs;

/* A node that the planner has committed is also the record of its first dimension, the head of a chain with
 * one record of the same type for each further dimension. Those of real data may stand in another order than
 * the working dimensions. Other nodes are computed by a node algorithm, which takes a whole transform of a
 * special kind; they have no chain, and need not have line computes. */
struct vtr_dft_node {
    vtr_dft_compute forward_compute, backward_compute; /* null unless committed */
    const struct vtr_dft_algorithm* algorithm_record;  /* the one that last took the node */
    void* algorithm_data;
    const struct vtr_dft_algorithm* const* algorithm_list; /* those that a commit tries */
    int32_t data_pointer_count;
    uint32_t flags;
    int32_t signature; /* "DFT" */
    int32_t commit_status;

    /* The shape as it was set, and as the commit works with it: complex data has its dimensions sorted by
     * their input strides, and none of length 1 unless it is the only one. */
    vtr_dft_dimensions user_dimensions;
    vtr_dft_levels user_transforms;
    int32_t rank, working_rank;
    vtr_dft_dimensions working_dimensions;
    vtr_dft_levels working_transforms;

    void (*release)(vtr_dft_node*); /* frees what a commit has built, and leaves the node uncommitted */
    void (*destroy)(vtr_dft_node*); /* frees the node too */
    const vtr_dft_methods* methods;
    vtr_dft_hooks* hooks;

    char name[10];
    /* The three config words are the program's; the planner copies them to the chain. The last starts as 53,
     * which means nothing to the library. */
    int32_t config_word_1;
    int32_t domain, precision;
    vtr_int transform_count;
    int32_t complex_storage;                         /* at first VTR_DFT_INTERLEAVED */
    int32_t real_storage;                            /* always VTR_DFT_SEPARATE_PARTS */
    int32_t conjugate_even_storage;                  /* at first VTR_DFT_PACKED_REALS */
    int32_t placement;                               /* at first VTR_DFT_IN_PLACE */
    int32_t packed_format;                           /* at first VTR_DFT_CCS_FORMAT */
    vtr_int first_input_stride, first_output_stride; /* of this record's dimension */
    int32_t config_word_2;
    int32_t four_step_request; /* 1 asks for the four-step method on a complex line from 2^16 values on */
    int32_t ordering;          /* at first VTR_DFT_ORDERED */
    int32_t config_word_4;
    vtr_int dim_index;                       /* this record's place in the chain */
    vtr_int first_length, first_half_length; /* its n, and n / 2 + 1 */
    void* released_blocks[4];                /* blocks of vtr_serv_vtr_malloc that `release` frees */

    /* The line computes read the first four, which a commit copies from the last two. */
    double forward_scale_d, backward_scale_d;
    float forward_scale_s, backward_scale_s;
    double forward_scale, backward_scale;

    vtr_int length_order; /* log2 of first_length, rounded down */
    vtr_int input_offset, output_offset, input_distance, output_distance;
    int32_t plan_flag; /* set to 0 with a power-of-two kernel for the lines, and to 1 with a spec */
    /* The product of all lengths, and the same with the head's first_half_length for its first_length. */
    vtr_int problem_size, spectrum_size;
    vtr_dft_node *previous_dimension, *next_dimension;

    /* The planner's line computes: complex_line on every record of complex data and on the further records of
     * real data, `line` between reals and their spectrum on every record of real data. `threaded` is for a
     * program to set before the planner runs; like a nonzero threaded_plan it keeps several threads for a
     * single complex line. */
    vtr_dft_lines complex_line, threaded, line;
    struct {
        uint64_t s, d;
    } threaded_plan;
    vtr_dft_routines md_driver, md_forward, md_backward; /* the drivers of a single plane */
    struct {
        struct {
            vtr_dft_routine backward, forward;
        } s, d;
    } spec_entries;         /* run real_spec in the layout of the spectrum */
    vtr_int scratch_length; /* the longest of all lengths */
    vtr_dft_specs complex_spec, split_spec, real_spec, scrambled_spec;
    /* The bytes of work area for this record's lines and, on the head, for any record's. The workspace has
     * one such share for each thread. */
    uint64_t work_size, max_work_size;
    void *workspace, *twiddles;

    int32_t user_threads;      /* how many threads may compute with this node at once; at first 1 */
    int32_t thread_count;      /* how many one compute may use; set by the commit. Separate parts ignore it */
    int32_t requested_threads; /* 0 asks hooks->thread_count */
    int32_t compact_input;     /* 1 if a real kernel reads its spectrum permuted, whatever the format */
    struct vtr_dft_thread_slot* thread_slots;
    vtr_dft_four_step* four_step_data;
    void (*four_step_release)(vtr_dft_node*);
    int32_t commit_query; /* what hooks->commit_query answered */
    void* bluestein_data;
    void (*bluestein_release)(vtr_dft_node*);
};

#endif
