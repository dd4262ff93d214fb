// The exported copies, comparisons, sums and products. They write straight into the result record, and take
// nothing else from the hooks at ordinary lengths.
#include "gmp/results.hpp"

using namespace vtr;
using namespace vtr::gmp;

namespace {

// A product that cannot be written in place waits on the stack up to this length.
constexpr Index product_stack_limbs = 2 * ordinary_limbs;

// A record, or a word. Growing the result may move the limbs of a record, so its View is taken afterwards.
template <class T>
concept Operand = std::convertible_to<T, const vtr_mpz*> || std::integral<T>;

// r := value, with the limbs above it cleared.
void assign(vtr_mpz* r, View value) {
    // The view may describe the limbs of r itself, as when a number is negated in place. Its
    // length is kept in value, so value.size() still holds after deliver has changed r->size.
    const Attempt attempt;
    // Limbs are cleared only once the value is stored. With 4 limbs allocated and a value of 1
    // limb, limbs 1 to 3 become zero.
    if (deliver(r, value)) std::fill(r->limbs + value.size(), r->limbs + r->alloc, 0);
}

// Subtraction is treated as adding the negated operand, so write_sum serves both signs.
template <Sign S>
View with_operator(View b) {
    return S == plus ? b : -b;
}

// r := a + b or a - b.
template <Sign S>
void assign_sum(vtr_mpz* r, Operand auto a, Operand auto b) {
    // The operands stay pointers or words until write_sum, because reserve may move the limbs of r
    // and r may also be a or b. A View made before the growth would point at the old limbs. If
    // reserve fails, nothing is written here.
    if (reserve(r, room_for_sum(a, b))) set_size(r, write_sum(r->limbs, a, with_operator<S>(b)));
}

// Calls use(a b), unless memory is short.
void with_product(View a, View b, std::invocable<View> auto use) {
    const Attempt attempt;
    // The product lies in scratch memory, so use has to consume it before it returns.
    with_scratch<product_stack_limbs>(room_for_product(a, b),
                                      [&](Limb* scratch) { use(write_product(scratch, a, b)); });
}

void assign_product(vtr_mpz* r, const vtr_mpz* a, Operand auto b) {
    // Zero is settled before any growth: only the size changes, and the limbs and their allocation
    // stay as they are.
    if (View(a) == 0 || View(b) == 0) {
        r->size = 0;
        return;
    }
    if (!reserve(r, room_for_product(a, b))) return;

    // These views are taken after reserve, so they see the limbs where they now are.
    const View x(a);
    const View y(b);
    // An operand that is the same record as r has the same limb pointer, which is how the overlap
    // is found.
    const bool replaces_a_factor = x.limbs() == r->limbs || y.limbs() == r->limbs;
    // With two long factors, later steps still need limbs that the product would already have
    // overwritten. A factor of one limb can be multiplied in place. So r := r r with 3 limbs goes
    // through scratch, while r := r 7 does not.
    if (replaces_a_factor && x.size() > 1 && y.size() > 1) {
        with_product(a, b, [&](View product) { deliver(r, product); });
    } else {
        set_size(r, write_product(r->limbs, x, y));
    }
}

// r := r + a b or r - a b.
template <Sign S>
void accumulate_product(vtr_mpz* r, View a, View b) {
    // The product is complete in scratch before r grows, so a or b may be r although both were
    // already turned into Views. With r = 5, a = 3, b = 4 and minus, the product 12 is negated and
    // r becomes -7.
    with_product(a, b, [&](View product) {
        if (reserve(r, room_for_sum(r, product)))
            set_size(r, write_sum(r->limbs, r, with_operator<S>(product)));
    });
}

// The whole number is compared with both limits, so an unsigned Word refuses every negative
// number. For int16_t, -32768 fits and 32768 does not.
template <std::integral Word>
bool fits(View a) {
    return a >= std::numeric_limits<Word>::min() && a <= std::numeric_limits<Word>::max();
}

}  // namespace

void vtr_gmp___gmpz_set(vtr_mpz* r, const vtr_mpz* a) {
    // Assigning a record to itself does nothing, not even the clearing of its upper limbs.
    if (r != a) assign(r, a);
}
void vtr_gmp___gmpz_set_ui(vtr_mpz* r, uint32_t a) {
    const Attempt attempt;
    deliver(r, a);
}
void vtr_gmp___gmpz_set_si(vtr_mpz* r, int32_t a) {
    const Attempt attempt;
    deliver(r, a);
}

void vtr_gmp___gmpz_init_set(vtr_mpz* r, const vtr_mpz* a) {
    // The record has to be set up first, because the assignment works with the limbs and the
    // allocation it finds there.
    vtr_gmp___gmpz_init(r);
    vtr_gmp___gmpz_set(r, a);
}
void vtr_gmp___gmpz_init_set_ui(vtr_mpz* r, uint32_t a) {
    vtr_gmp___gmpz_init(r);
    vtr_gmp___gmpz_set_ui(r, a);
}
void vtr_gmp___gmpz_init_set_si(vtr_mpz* r, int32_t a) {
    vtr_gmp___gmpz_init(r);
    vtr_gmp___gmpz_set_si(r, a);
}

// The sign is dropped: -5 gives 5.
uint32_t vtr_gmp___gmpz_get_ui(const vtr_mpz* a) { return View(a)[0]; }
// The low limb is multiplied by the sign and cut to 32 bits, so -5 gives -5 but 2^31 comes back as
// -2^31.
int32_t vtr_gmp___gmpz_get_si(const vtr_mpz* a) { return View(a)[0] * View(a).sign(); }
vtr_limb vtr_gmp___gmpz_getlimbn(const vtr_mpz* a, int32_t index) { return index < 0 ? 0 : View(a)[index]; }
// This reads the record and not a View, so zero limbs left on top are counted.
int32_t vtr_gmp___gmpz_size(const vtr_mpz* a) { return std::abs(a->size); }
int32_t vtr_gmp___gmpz_sgn(const vtr_mpz* a) { return View(a).sign(); }

int32_t vtr_gmp___gmpz_fits_sint_p(const vtr_mpz* a) { return fits<int32_t>(a); }
// A long counts as 32 bits here, so the slong and ulong tests equal those for sint and uint.
int32_t vtr_gmp___gmpz_fits_slong_p(const vtr_mpz* a) { return fits<int32_t>(a); }
int32_t vtr_gmp___gmpz_fits_sshort_p(const vtr_mpz* a) { return fits<int16_t>(a); }
int32_t vtr_gmp___gmpz_fits_uint_p(const vtr_mpz* a) { return fits<uint32_t>(a); }
int32_t vtr_gmp___gmpz_fits_ulong_p(const vtr_mpz* a) { return fits<uint32_t>(a); }
int32_t vtr_gmp___gmpz_fits_ushort_p(const vtr_mpz* a) { return fits<uint16_t>(a); }

int32_t vtr_gmp___gmpz_cmp(const vtr_mpz* a, const vtr_mpz* b) { return compare(a, b); }
int32_t vtr_gmp___gmpz_cmp_ui(const vtr_mpz* a, uint32_t b) { return compare(a, b); }
int32_t vtr_gmp___gmpz_cmp_si(const vtr_mpz* a, int32_t b) { return compare(a, b); }
int32_t vtr_gmp___gmpz_cmpabs(const vtr_mpz* a, const vtr_mpz* b) { return compare_magnitudes(a, b); }
int32_t vtr_gmp___gmpz_cmpabs_ui(const vtr_mpz* a, uint32_t b) { return compare_magnitudes(a, b); }

void vtr_gmp___gmpz_neg(vtr_mpz* r, const vtr_mpz* a) { assign(r, -View(a)); }
void vtr_gmp___gmpz_abs(vtr_mpz* r, const vtr_mpz* a) { assign(r, abs(a)); }
// In two's complement the inverted bits of a are -1 - a: 5 gives -6, and -1 gives 0.
void vtr_gmp___gmpz_com(vtr_mpz* r, const vtr_mpz* a) { assign_sum<minus>(r, -1, a); }

void vtr_gmp___gmpz_add(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b) { assign_sum<plus>(r, a, b); }
void vtr_gmp___gmpz_add_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b) { assign_sum<plus>(r, a, b); }
void vtr_gmp___gmpz_sub(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b) { assign_sum<minus>(r, a, b); }
void vtr_gmp___gmpz_sub_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b) { assign_sum<minus>(r, a, b); }
void vtr_gmp___gmpz_ui_sub(vtr_mpz* r, uint32_t a, const vtr_mpz* b) { assign_sum<minus>(r, a, b); }

void vtr_gmp___gmpz_mul(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b) { assign_product(r, a, b); }
void vtr_gmp___gmpz_mul_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b) { assign_product(r, a, b); }
void vtr_gmp___gmpz_mul_si(vtr_mpz* r, const vtr_mpz* a, int32_t b) { assign_product(r, a, b); }
void vtr_gmp___gmpz_mul_2exp(vtr_mpz* r, const vtr_mpz* a, uint32_t bits) {
    // As with sums, a is passed as a pointer so that its limbs are looked up again after r has
    // grown.
    if (reserve(r, room_for_shifted(a, bits))) set_size(r, write_shifted(r->limbs, a, bits));
}

void vtr_gmp___gmpz_addmul(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b) {
    accumulate_product<plus>(r, a, b);
}
void vtr_gmp___gmpz_addmul_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b) { accumulate_product<plus>(r, a, b); }
void vtr_gmp___gmpz_submul(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b) {
    accumulate_product<minus>(r, a, b);
}
void vtr_gmp___gmpz_submul_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b) {
    accumulate_product<minus>(r, a, b);
}
