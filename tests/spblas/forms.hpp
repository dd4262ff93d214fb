// Tests of the routines that exist in four precisions and two integer widths. The form is a run-time value
// here: arrays convert from and to it, and routines are looked up by name, so one test body serves all eight.
#pragma once

#include <vtr/spblas.h>

#include <list>
#include <map>

#include "names.hpp"

namespace vtr::test::forms {

// The tests use small integers, which every precision holds and sums exactly.
using Number = std::complex<double>;
using Integers = std::vector<Index>;
using Numbers = std::vector<Number>;

// What an output holds before the call.
inline constexpr Index unwritten = -7777;

struct Form {
    char precision;
    bool lp64;

    bool is_complex() const { return precision == 'c' || precision == 'z'; }
    std::string name() const { return std::string(lp64 ? "lp64_" : "") + precision; }
};

inline std::ostream& operator<<(std::ostream& out, Form form) { return out << form.name(); }

// An array as a routine of some form takes it, before a guard page. Value is Index or Number.
template <class Value>
class Array {
public:
    Array(Form form, const std::vector<Value>& values) : form_(form), size_(values.size()) {
        with_stored_type([&]<class Stored>(Stored) {
            // Arrays may start at any byte. One element may be a scalar argument, which must be aligned.
            const size_t gap = size_ == 1 ? 0 : 1;
            bytes_ = guarded_bytes(size_ * sizeof(Stored), gap);
            for (Index i = 0; i < size_; ++i) {
                if constexpr (std::integral<Stored>) {
                    store(static_cast<Stored*>(data()) + i, values[i]);
                } else {
                    store(static_cast<Stored*>(data()) + i, narrow<Stored>(values[i]));
                }
            }
        });
    }
    // An output.
    Array(Form form, Index size) : Array(form, std::vector<Value>(size, Value(unwritten))) {}

    void* data() const { return bytes_.get(); }

    std::vector<Value> read() const {
        std::vector<Value> values;
        with_stored_type([&]<class Stored>(Stored) {
            for (Index i = 0; i < size_; ++i) {
                const Stored stored = load(static_cast<const Stored*>(data()) + i);
                if constexpr (std::integral<Stored>) {
                    values.push_back(stored);
                } else {
                    values.push_back(Value(widen(stored)));
                }
            }
        });
        return values;
    }
    Value operator[](Index i) const { return read().at(i); }

private:
    template <class Body>
    void with_stored_type(Body body) const {
        if constexpr (std::integral<Value>) {
            if (form_.lp64) body(int32_t{});
            if (!form_.lp64) body(int64_t{});
        } else {
            if (form_.precision == 's') body(float{});
            if (form_.precision == 'd') body(double{});
            if (form_.precision == 'c') body(Complex<float>{});
            if (form_.precision == 'z') body(Complex<double>{});
        }
    }

    Form form_;
    Index size_;
    std::shared_ptr<void> bytes_;
};

using IntegerArray = Array<Index>;
using NumberArray = Array<Number>;

struct Entry {
    Index column;  // from 0
    Number value;

    bool operator==(const Entry&) const = default;
};
inline std::ostream& operator<<(std::ostream& out, Entry entry) {
    return out << entry.column << ": " << entry.value;
}

// A sparse matrix as the tests think of it.
using Row = std::vector<Entry>;
using Rows = std::vector<Row>;

inline Index count_entries(const Rows& rows) {
    Index entries = 0;
    for (const Row& row : rows) entries += row.size();
    return entries;
}

inline Integers positions_of(const Rows& rows, Index base) {
    Integers positions = {base};
    for (const Row& row : rows) positions.push_back(positions.back() + row.size());
    return positions;
}

inline Integers columns_of(const Rows& rows, Index base) {
    Integers columns;
    for (const Row& row : rows) {
        for (const Entry& entry : row) columns.push_back(entry.column + base);
    }
    return columns;
}

inline Numbers values_of(const Rows& rows) {
    Numbers values;
    for (const Row& row : rows) {
        for (const Entry& entry : row) values.push_back(entry.value);
    }
    return values;
}

// Entries of one column keep their order.
inline Rows sorted(Rows rows) {
    for (Row& row : rows) {
        std::multimap<Index, Number> by_column;
        for (const Entry& entry : row) by_column.emplace(entry.column, entry.value);
        row.clear();
        for (const auto& [column, value] : by_column) row.push_back({column, value});
    }
    return rows;
}

inline Rows without_zeros(Rows rows) {
    for (Row& row : rows) std::erase_if(row, [](Entry entry) { return entry.value == 0.0; });
    return rows;
}

inline Rows conjugated(Rows rows) {
    for (Row& row : rows) {
        for (Entry& entry : row) entry.value = std::conj(entry.value);
    }
    return rows;
}

// Of the first n columns.
inline Rows transposed(const Rows& rows, Index n) {
    Rows result(n);
    for (Index i = 0; i < Index(rows.size()); ++i) {
        for (const Entry& entry : rows[i]) {
            if (entry.column < n) result[entry.column].push_back({i, entry.value});
        }
    }
    return result;
}

// The three arrays of a CSR matrix.
struct CsrArrays {
    NumberArray values;
    IntegerArray columns, positions;
    Index base;

    // The first m rows, or all.
    Rows read(Index m = -1) const {
        const Numbers all_values = values.read();
        const Integers all_columns = columns.read(), starts = positions.read();
        Rows rows(m < 0 ? starts.size() - 1 : m);
        for (size_t i = 0; i < rows.size(); ++i) {
            for (Index p = starts[i] - base; p < starts[i + 1] - base; ++p) {
                rows[i].push_back({all_columns.at(p) - base, all_values.at(p)});
            }
        }
        return rows;
    }
};

template <class Value>
bool is_unwritten(const Array<Value>& array) {
    return std::ranges::all_of(array.read(), [](Value value) { return value == Value(unwritten); });
}

class EveryForm : public testing::TestWithParam<Form> {
protected:
    const Form form = GetParam();
    Random random;

    Number random_number() {
        const double re = random.between(-2, 2), im = random.between(-2, 2);
        return {re, form.is_complex() ? im : 0};
    }

    // Rows of up to `longest` entries, unsorted and with repeated columns and zeros. Some are empty.
    Rows random_rows(Index m, Index n, Index longest) {
        Rows rows(m);
        for (Row& row : rows) {
            row.resize(std::max<Index>(random.between(-1, longest), 0));
            for (Entry& entry : row) entry = {random.between(0, n - 1), random_number()};
        }
        return rows;
    }

    CsrArrays csr(const Rows& rows, Index base = 1) const {
        return {
            {form, values_of(rows)}, {form, columns_of(rows, base)}, {form, positions_of(rows, base)}, base};
    }
    CsrArrays room_for(Index m, Index entries, Index base = 1) const {
        return {{form, entries}, {form, entries}, {form, m + 1}, base};
    }

    // Calls the routine whose name is `pattern` with the precision for its question mark. Integers and
    // numbers are passed by address, a CSR matrix as its three arrays, and nullptr for what must not be read.
    template <class... Arguments>
    void call(std::string pattern, const Arguments&... arguments) {
        pattern[pattern.find('?')] = form.precision;
        addresses_.clear();
        (pass(arguments), ...);
        call_with_addresses((form.lp64 ? "vtr_spblas_lp64_" : "vtr_spblas_") + pattern);
    }

    // The same for a routine whose last argument is a status, which is returned.
    template <class... Arguments>
    Index status_of(const std::string& pattern, const Arguments&... arguments) {
        const IntegerArray info(form, 1);
        call(pattern, arguments..., info);
        return info[0];
    }

private:
    void pass(std::nullptr_t) { addresses_.push_back(nullptr); }
    void pass(const IntegerArray& array) { addresses_.push_back(array.data()); }
    void pass(const NumberArray& array) { addresses_.push_back(array.data()); }
    void pass(const Integers& values) { pass(integer_inputs_.emplace_back(form, values)); }
    void pass(Index value) { pass(Integers{value}); }
    void pass(Number value) { pass(number_inputs_.emplace_back(form, Numbers{value})); }
    void pass(const CsrArrays& matrix) {
        pass(matrix.values);
        pass(matrix.columns);
        pass(matrix.positions);
    }

    void call_with_addresses(const std::string& name) {
        SCOPED_TRACE(name);
        test::call(find_function(name), addresses_);
        integer_inputs_.clear();
        number_inputs_.clear();
    }

    std::vector<const void*> addresses_;
    std::list<IntegerArray> integer_inputs_;
    std::list<NumberArray> number_inputs_;
};

inline auto all_forms() {
    std::vector<Form> forms;
    for (const char precision : {'s', 'd', 'c', 'z'}) {
        for (const bool lp64 : {false, true}) forms.push_back({precision, lp64});
    }
    return testing::ValuesIn(forms);
}

}  // namespace vtr::test::forms
