#include "parameters/BinaryCodec.h"

#include <boost/test/unit_test.hpp>

#include <numeric>
#include <random>

namespace {

std::string encode(const std::string& data) {
    std::string text;
    const std::size_t written = AM_BinaryCodec::encode(text, data.data(), data.size());
    BOOST_TEST(written == text.size());
    return text;
}

/// What stands between the tables and the checksum.
std::string body(const std::string& text) {
    std::string plain;
    for (char c : text.substr(text.find('!') + 1)) {
        if (c != '\n')
            plain += c;
    }
    return plain;
}

/// A text with a right checksum around the given header and body.
std::string sealed(const std::string& content) {
    int sum = '?';
    for (unsigned char c : content)
        sum += c > 0x20 ? c : 0;
    return '?' + content + '=' + std::to_string(sum);
}

std::string counting(int n) {
    std::string data(n, '\0');
    std::iota(data.begin(), data.end(), '\0');
    return data;
}

} // namespace

BOOST_AUTO_TEST_SUITE(BinaryCodec)

BOOST_AUTO_TEST_CASE(writes_known_texts) {
    const struct {
        std::string data, expected;
    } cases[] = {
        {counting(16), "qrst=15683"},  {"", "=15105"},
        {std::string(8, '\0'), "q1="}, {std::string(12, '\7') + std::string(4, '\0'), "B11q="},
        {std::string(5, '\7'), "A4="}, {counting(7), "DEFGABC="}, // no long codes unless the size is a multiple of four
    };
    for (const auto& c : cases)
        BOOST_TEST(body(encode(c.data)).substr(0, c.expected.size()) == c.expected);

    const std::string text = encode(counting(16));
    BOOST_TEST(text.substr(0, 37) == "?aaabacad:aeafagah:aiajakal:amanaoap:");
    BOOST_TEST(text.find('\n') == 64u);
}

BOOST_AUTO_TEST_CASE(every_sequence_comes_back) {
    std::mt19937 random(1);
    for (int i = 0; i < 3000; ++i) {
        // From runs of a few values to noise.
        const int values = 1 << random() % 9;
        std::string data(1 + random() % 200, '\0');
        for (std::size_t j = 0; j < data.size(); ++j)
            data[j] = random() % 4 && j ? data[j - 1] : static_cast<char>(random() % values);
        if (i % 3 == 0)
            data += data;
        std::string text = encode(data);
        // Hosts may change line ends and put words in front.
        for (std::size_t j = text.find('\n'); i % 2 && j != std::string::npos; j = text.find('\n', j + 3))
            text.replace(j, 1, " \r\n");
        std::string back = "left over";
        BOOST_REQUIRE(AM_BinaryCodec::decode(&back, "123\n" + text + "\n", data.size()));
        BOOST_REQUIRE(back == data);
        BOOST_REQUIRE(!AM_BinaryCodec::decode(nullptr, text, data.size() - 1));
    }
}

BOOST_AUTO_TEST_CASE(damaged_texts_are_refused) {
    const std::string good = encode("a text");
    std::string changed = good;
    ++changed[changed.find('!') + 1];
    const std::string texts[] = {
        "",
        "no start",
        "?",
        "?=",
        "?!=",
        good.substr(0, good.size() / 2),
        good.substr(0, good.size() - 1),
        changed,
        sealed("aaaa"),                           // the header never ends
        sealed("aaaaaaaaaaaaaaaa!ab"),            // an item of 16 letters
        sealed(std::string(27 * 3, 'a') + "!ab"), // no separators at all
        sealed("!4"),                             // a count without an item
        sealed("!az"),                            // half a byte
        sealed("!a"),
        sealed("!A99"),                   // more than fits
        sealed("!A18446744073709551615"), // a count that wraps to nothing
        sealed("!q4611686018427387903"),  // four bytes each: wraps as well
        sealed("!q99999999999999999999999999999999999"),
    };
    for (const std::string& text : texts) {
        std::string out = "left over";
        BOOST_TEST(!AM_BinaryCodec::decode(&out, text, 64), "accepted " << text);
        BOOST_TEST(out.empty());
    }
    std::string elevenLongs, manyBytes;
    for (int i = 0; i < 11; ++i)
        elevenLongs += "aaaaaaaa:";
    for (int i = 0; i < 27; ++i)
        manyBytes += "ab:";
    BOOST_TEST(!AM_BinaryCodec::decode(nullptr, sealed(elevenLongs + "!A"), 64));
    BOOST_TEST(!AM_BinaryCodec::decode(nullptr, sealed(manyBytes + "!A"), 64));
}

BOOST_AUTO_TEST_CASE(short_tables_and_foreign_characters_are_read) {
    std::string out;
    BOOST_TEST(AM_BinaryCodec::decode(&out, sealed("ae,abacadae!{A 1\r\n2`\xe4q"), 64));
    BOOST_TEST(out == std::string(13, '\4') + "\1\2\3\4");
    // Fewer bytes than announced are no fault: the length tells.
    BOOST_TEST(AM_BinaryCodec::decode(&out, encode("") + "\n", 64));
    BOOST_TEST(out.empty());
}

BOOST_AUTO_TEST_SUITE_END()
