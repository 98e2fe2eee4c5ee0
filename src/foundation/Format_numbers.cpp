/*
 * Converts numbers to characters and back with digit loops of its own, so the locale has no say.
 * The signed writer puts a sign before the unsigned one, reals below 2^31 are assembled from
 * integer chunks, and larger ones go to std::to_chars. The readers stop at the first character
 * that doesn't fit, at the latest at the terminator.
 */
#include "foundation/Format.h"

#include "foundation/Text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

namespace {

int toHex(char* target, uint32_t value, const char* digits) {
    int length = 1;
    while (length < 8 && value >> (4 * length))
        ++length;
    for (int i = 0; i < length; ++i)
        target[i] = digits[value >> (4 * (length - 1 - i)) & 15];
    return length;
}

/// 10 to the power of -n, with the same rounding everywhere.
double negativePowerOfTen(int n) {
    static constexpr double powers[] = {1,     1e-1,  1e-2,  1e-3,  1e-4,  1e-5,  1e-6,  1e-7,
                                        1e-8,  1e-9,  1e-10, 1e-11, 1e-12, 1e-13, 1e-14, 1e-15,
                                        1e-16, 1e-17, 1e-18, 1e-19, 1e-20, 1e-21, 1e-22, 1e-23};
    if (n < static_cast<int>(std::size(powers)))
        return powers[n];
    double result = 1;
    // Squares 10 repeatedly and multiplies in the powers whose bit is set in n: 24 is 8 + 16, so
    // 1e8 * 1e16. For n = 300 the last squaring overflows, but the loop ends before that value is
    // used.
    for (double square = 10; n; n >>= 1, square *= square)
        if (n & 1)
            result *= square;
    return 1 / result;
}

} // namespace

namespace AM_STD {

// --- numbers to text

int uintToDecimal(char* target, uint32_t value, int minimumDigits) {
    char digits[numberSize];
    int length = 0;
    // Digits come out last first, and zeros fill up to the minimum: 5 with 3 digits is stored as
    // "500" and reversed to "005".
    for (; value || length < std::min(minimumDigits, numberSize - 1) || length == 0; value /= 10)
        digits[length++] = static_cast<char>('0' + value % 10);
    std::reverse_copy(digits, digits + length, target);
    return length;
}

int intToDecimal(char* target, int value, int minimumDigits) {
    if (value >= 0)
        return uintToDecimal(target, value, minimumDigits);
    *target = '-';
    // Negating as unsigned also works for -2147483648, whose magnitude no int holds. The sign
    // isn't counted among the minimum digits.
    return 1 + uintToDecimal(target + 1, 0u - static_cast<uint32_t>(value), minimumDigits);
}

int intToHexLower(char* target, uint32_t value) {
    return toHex(target, value, "0123456789abcdef");
}

int doubleToDecimal(char* target, double value, int precision) {
    precision = std::clamp(precision, 0, maxPrecision);
    if (std::isnan(value)) {
        memcpy(target, "NaN", 3);
        return 3;
    }
    char* const start = target;
    if (value < 0) {
        *target++ = '-';
        value = -value;
    }
    if (std::isinf(value)) {
        memcpy(target, "inf", 3);
        return static_cast<int>(target - start) + 3;
    }
    if (value >= 2147483648.0) {
        // Precision 0 cuts instead of rounding, as the cast to int does below for smaller values:
        // 2.9 gives "2".
        if (precision == 0)
            value = std::trunc(value);
        char* const end = start + realSize;
        return static_cast<int>(std::to_chars(target, end, value, std::chars_format::fixed, precision).ptr - start);
    }

    static constexpr double scales[] = {1, 10, 100, 1000, 10000, 100000, 1000000, 10000000};
    char digits[numberSize + maxPrecision] = {'0'}; // room for a carry
    int written = static_cast<int>(value);
    int length = 1 + intToDecimal(digits + 1, written, 1);
    if (precision > 0) {
        digits[length++] = '.';
        for (int remaining = precision; remaining > 0;) {
            // Seven digits at a time fit an int, and the chunk as minimum keeps leading zeros:
            // 0.05 with precision 2 becomes 5, written as "05".
            const int chunk = std::min(remaining, 7);
            value = (value - written) * scales[chunk];
            written = static_cast<int>(value);
            length += intToDecimal(digits + length, written, chunk);
            remaining -= chunk;
        }
        const double rest = value - written;
        // Rounds half to even: 0.125 with 2 digits stays "0.12", 0.375 becomes "0.38". The carry
        // passes over nines and the point, and the zero placed in front stops it: 9.96 with 1
        // digit turns "09.9" into "10.0".
        if (rest > 0.5 || (rest == 0.5 && (digits[length - 1] & 1))) {
            int i = length - 1;
            for (; digits[i] == '9' || digits[i] == '.'; --i)
                if (digits[i] == '9')
                    digits[i] = '0';
            ++digits[i];
        }
    }
    const char* first = digits;
    while (*first == '0' && isDigit(first[1]))
        ++first;
    const int count = static_cast<int>(digits + length - first);
    memcpy(target, first, count);
    return static_cast<int>(target - start) + count;
}

// --- text to numbers

int scanUint(const char* text, uint32_t* value) {
    int length = 0;
    for (*value = 0; isDigit(text[length]); ++length)
        *value = *value * 10 + (text[length] - '0');
    return length;
}

int scanInt(const char* text, int* value) {
    const int sign = *text == '-';
    uint32_t magnitude;
    const int length = sign + scanUint(text + sign, &magnitude);
    if (length)
        *value = static_cast<int>(sign ? 0u - magnitude : magnitude);
    return length;
}

int scanHex(const char* text, int* value) {
    uint32_t number = 0;
    int length = 0;
    for (;; ++length) {
        // The low four bits of 'a' and 'A' are both 1, so adding 9 gives 10. Beyond 8 digits only
        // the last 8 remain. A "0x" isn't skipped: reading ends at the x.
        const char c = text[length];
        if (isDigit(c))
            number = number << 4 | (c - '0');
        else if ((c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'))
            number = number << 4 | ((c & 15) + 9);
        else
            break;
    }
    if (length)
        *value = static_cast<int>(number);
    return length;
}

int scanFloat(const char* text, float* value) {
    const char* position = text;
    const bool negative = *position == '-';
    if (negative)
        ++position;
    double number = 0;
    for (; isDigit(*position); ++position)
        number = number * 10 + (*position - '0');
    if (*position == '.' || *position == ',') {
        const char* const fraction = ++position;
        bool onlyZeros = true;
        for (; isDigit(*position); ++position)
            onlyZeros = onlyZeros && *position == '0';
        // "3,25" is collected as 325 and multiplied by 1e-2. A fraction of zeros is read past but
        // not calculated, so "2.000" stays exactly 2.
        if (!onlyZeros) {
            // What no longer fits into the range of a double doesn't change the result either.
            int digits = 0;
            for (; fraction + digits < position && digits < 300 && number < 1e300; ++digits)
                number = number * 10 + (fraction[digits] - '0');
            number *= negativePowerOfTen(digits);
        }
    }
    *value = static_cast<float>(negative ? -number : number);
    return static_cast<int>(position - text);
}

} // namespace AM_STD

int ItoX(char* target, uint32_t value) {
    return toHex(target, value, "0123456789ABCDEF");
}
