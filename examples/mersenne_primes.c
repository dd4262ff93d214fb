/* Finds the Mersenne primes 2^p - 1 with an odd p below 1300, and prints one of them in full.
 *
 *     cc mersenne_primes.c $(pkg-config --cflags --libs vtr)
 */
#include <stdio.h>
#include <vtr/gmp.h>

/* m := 2^p - 1 */
static void set_mersenne_number(vtr_mpz* m, uint32_t p) {
    vtr_gmp___gmpz_ui_pow_ui(m, 2, p);
    vtr_gmp___gmpz_sub_ui(m, m, 1);
}

/* The test of Lucas and Lehmer: begin with s = 4 and replace s by s^2 - 2, p - 2 times over. 2^p - 1 is prime
 * if and only if it divides the last s. */
static int is_mersenne_prime(uint32_t p) {
    vtr_mpz m, s;
    vtr_gmp___gmpz_init(&m);
    vtr_gmp___gmpz_init_set_ui(&s, 4);
    set_mersenne_number(&m, p);

    for (uint32_t step = 0; step < p - 2; ++step) {
        vtr_gmp___gmpz_mul(&s, &s, &s); /* a result may be one of the operands */
        vtr_gmp___gmpz_sub_ui(&s, &s, 2);
        vtr_gmp___gmpz_mod(&s, &s, &m);
    }
    const int is_prime = vtr_gmp___gmpz_sgn(&s) == 0;

    vtr_gmp___gmpz_clear(&m);
    vtr_gmp___gmpz_clear(&s);
    return is_prime;
}

int main(void) {
    static const uint32_t known[] = {3, 5, 7, 13, 17, 19, 31, 61, 89, 107, 127, 521, 607, 1279};
    const size_t known_count = sizeof known / sizeof known[0];
    size_t found = 0;
    int is_right = 1;

    printf("2^p - 1 is prime for p =");
    for (uint32_t p = 3; p < 1300; p += 2) {
        if (!is_mersenne_prime(p)) continue;
        printf(" %u", (unsigned)p);
        if (found >= known_count || known[found] != p) is_right = 0;
        ++found;
    }

    vtr_mpz prime;
    vtr_gmp___gmpz_init(&prime);
    set_mersenne_number(&prime, 127);
    printf("\n2^127 - 1 = ");
    vtr_gmp___gmpz_out_str(stdout, 10, &prime);
    printf("\n");
    vtr_gmp___gmpz_clear(&prime);

    return is_right && found == known_count ? 0 : 1;
}
