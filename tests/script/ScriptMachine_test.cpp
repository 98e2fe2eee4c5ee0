/*
 * Feeds script texts to AM_ScriptMachine and judges them by the log, by the values left in
 * FakeKeyWords, or by what the machine itself still knows. Most cases go through logOf(), which
 * runs the sections on a new machine and lets it end before the log is taken; check() then looks
 * for one expected line and errorsOf() picks out the first error. A machine's functions and
 * variables end with it, but key words handed in by a test outlive it, so their values carry over
 * from one run to the next.
 */
#include "script/ScriptMachine.h"

#include "support/CapturedLog.h"
#include "support/FakeKeyWords.h"

#include <boost/test/unit_test.hpp>

#include <span>

namespace {

/// Runs the sections as those of one text; the log also holds the variables as they are at its end.
std::string logOf(std::initializer_list<std::string_view> sections, KeyWordMan& keyWords) {
    CapturedLog log;
    {
        // The inner block makes the machine end before take(), since the final values of the
        // variables are logged at its end.
        AM_ScriptMachine machine(keyWords);
        for (const std::string_view section : sections)
            machine.run(section, 1);
    }
    return log.take();
}

std::string logOf(std::initializer_list<std::string_view> sections) {
    FakeKeyWords keyWords;
    return logOf(sections, keyWords);
}

bool contains(const std::string& text, const std::string& part) {
    return text.find(part) != std::string::npos;
}

std::string errorsOf(const std::string& log) {
    const size_t begin = log.find("Error in Line");
    return begin == std::string::npos ? "" : log.substr(begin, log.find('\n', begin) - begin);
}

struct Case {
    const char* source;
    const char* result; // a line of the log
};

void check(std::span<const Case> cases) {
    for (const Case& row : cases) {
        const std::string log = logOf({row.source});
        // The line breaks on both sides make it a whole line; without them "x = 1" would also be
        // found in "x = 10".
        BOOST_TEST(contains(log, std::string("\n") + row.result + "\n"),
                   row.source << " should give " << row.result << "; " << errorsOf(log));
    }
}

} // namespace

BOOST_AUTO_TEST_SUITE(Script)

BOOST_AUTO_TEST_CASE(expressions) {
    // Two whole numbers divide as such, so 1 / 2 gives 0, and dividing by zero gives 0. Numbers in
    // expressions pass through a float, which can't hold 16777217, hence 16777216 even when read
    // from an int; += on an int counts exactly. In the row with 11.50, sqrt(-4) adds 0, min and
    // max give 2 * 5, and abs adds 1.5.
    const Case cases[] = {
        {"float x = 1 / 2;", "x = 0.00"},
        {"float x = 1.0 / 2;", "x = 0.50"},
        {"float x = 2 + 3 * 4 - 6 / 3;", "x = 12.00"},
        {"float x = (2 + 3) * 4;", "x = 20.00"},
        {"float x = 10.0 - 4 - 3;", "x = 3.00"},
        {"float x = -2.0 * -3.0;", "x = 6.00"},
        {"float x = - - 4.0;", "x = 4.00"},
        {"int x = 2.9;", "x = 2"},
        {"int x = -2.9;", "x = -2"},
        {"int x = 1 << 4 >> 1;", "x = 8"},
        {"int x = 3 < 4 == 1;", "x = 1"},
        {"int x = 5 / 0;", "x = 0"},
        {"int x = -2147483647 - 1; x /= -1;", "x = -2147483648"},
        {"int x = 1 << 30; x += x; x -= 1;", "x = 2147483647"},
        {"int x = 1.0e;", "x = 1"}, // no exponents
        {"float x = .5 + 1.f;", "x = 1.50"},
        {"int x = 16777217;", "x = 16777216"},
        {"int x = 16777216; x += 1;", "x = 16777217"},
        {"int a = 16777216; a += 1; int x = a;", "x = 16777216"},
        {"float x = 0.0; x = !x;", "x = 0.00"},
        {"float x = 3.0; x = !x;", "x = 1.00"},
        {"int x = 0; x = !x;", "x = 1"},
        {"int x = !5;", "x = 0"},
        {"int x = 7; x += 1.9;", "x = 8"},
        {"float a, x; a = 5; x = a++ * 2;", "x = 10.00"},
        {"float a, x = 5; a = x++ * 2;", "x = 6.00"},
        {"float x, a = 5; x = -a++;", "x = -5.00"},
        {"float a, x = 5; a = -x++;", "x = 6.00"},
        {"float x, a = 5; x = ++a * 2;", "x = 12.00"},
        {"float b, x, c = 3; x = b = c;", "x = 3.00"},
        {"float a; float x = 2; float c = 3; a = x = c;", "x = 2.00"}, // the ones between keep their values
        {"float x, b = 2; x = b = b += 5;", "x = 7.00"},
        {"float a, x = 2;", "x = 2.00"},
        {"float x = clamp(3, 1);", "x = 1.00"},
        {"float x = clamp(-3, 1);", "x = -1.00"},
        {"float x = clamp(0.5, -1);", "x = 1.00"},
        {"float x = sqrt(-4) + min(2, 3) * max(4, 5) + abs(-1.5);", "x = 11.50"},
        {"float x = rand(3, 3);", "x = 3.00"},
        {"float x = pow(2, 10) + pow2(3) + log2(8) + log10(100) + ln(1);", "x = 1037.00"},
        {"float x = sin(0.5) * sin(0.5) + cos(0.5) * cos(0.5) + tan(0) + atan(0) + tanh(0);", "x = 1.00"},
        {"float x = paramTest(1.5, 2, 3.5, 4, 5, 6.5);", "paramTest( 1.50, 2, 3.50, 4, 5, 6.50 )"},
        {"float x = max(min(7, 9), max(1, 2)) - max(3, max(2, 1));", "x = 4.00"},
        {"const float x = 1; // float x = 2;\n /* ?> */ x = 3;", "x = 3.00"},
        {"float x = 1; x = 2 ?> x = 3;", "x = 1.00"},
        {"float x = 1; x = 2", "x = 1.00"},
        {"float x = 1 % 2 \xE4;", "x = 2.00"}, // unknown characters are passed over
        {"float x = 1; float x;", "x = 1.00"},
    };
    // A statement takes effect with its semicolon: x = 2 followed by ?> or by the end of the text
    // leaves x at 1. A ?> inside a comment doesn't end the section.
    check(cases);
}

BOOST_AUTO_TEST_CASE(statements) {
    // A condition loses its fraction, so 0.5 is false and 1.5 is true. Variables and array
    // elements without a value start at 0. Indices outside an array are harmless: writing to t[5],
    // t[-1] and t[4] is ignored and reading them gives 0, which leaves the 4 of t[3]. In a chain
    // only the outermost target is set: t[i] = u[0] = 5 leaves u[0] at 0.
    const Case cases[] = {
        {"float x; if (0.5) x = 1;", "x = 0.00"}, // conditions are whole numbers
        {"float x; if (1.5) x = 1; else x = 2;", "x = 1.00"},
        {"float x; if (0) x = 1; else x = 2;", "x = 2.00"},
        {"float x; if (0) x = 1; else if (0) x = 2; else { x = 3; }", "x = 3.00"},
        {"float x; if (1) if (0) x = 1; x += 5;", "x = 5.00"},
        {"float x; if (0) if (1) x = 1; x += 5;", "x = 5.00"},
        {"float a, x; if (a) x = 1; a = a; else x = 3;", "x = 3.00"}, // nothing has touched the condition
        {"float x; if ( (1)) x = 4;", "x = 4.00"},
        {"int x; for (int i = 0; i < 10; i += 1) x += i;", "x = 45"},
        {"int x; for (int i = 0; i < 10; i++) if (i == 4) break; else x = i; x += 100;", "x = 103"},
        {"int x; for (int i = 0; i < 3; i++) for (int k = 0; k < 5; k++) { if (k == 2) break; x++; }", "x = 6"},
        {"int x; for (;;) { x++; if (x > 6) break; }", "x = 7"},
        {"int x; for (int i = 0; i < 2; i++) x++; for (int i = 0; i < 3; i++) x++;", "x = 5"},
        {"float t[3] = { 1, 2 }; float x = t[0] + t[1] * 10 + t[2];", "x = 21.00"},
        {"int t[3] = { 1.9, 2, 3 }; int x = t[t[0]] * 10 + t[0];", "x = 21"},
        {"float t[3]; t[1] = 4; t[2] = t[1]++; float x = t[1] * 10 + t[2];", "x = 54.00"},
        {"float t[4] = {1, 2, 3, 4}; t[5] = 9; t[-1] = 9; t[4] = 9; float x = t[5] + t[-1] + t[4] + t[3];", "x = 4.00"},
        {"float t[2]; float u[2]; int i = 1; t[i] = u[0] = 5; float x = t[1] * 10 + t[0] + u[0];", "x = 50.00"},
        {"float t[2] = { 1, 2 };", "t[  1 ] = 2.00"},
        {"{ int a = 1; } float a = 3; float x = a;", "x = 3.00"}, // the name was free again
        {"int x = 1; if (x) { x = 5;", "x = 5"},                  // cut off by the end of the text
        {"int x = 1; if (x", "x = 1"},
        {"int x = 1; for (x = 5; x < 7; x", "x = 1"},
    };
    // A text that ends too early still runs its finished statements, even in an open block, but an
    // open head runs nothing: the for doesn't even get to x = 5.
    check(cases);
}

BOOST_AUTO_TEST_CASE(functions) {
    // Each call needs its own parameters, or n would be lost in n * f(n - 1). The row with 2.5
    // leaves its loop at a = 6 and expects 6 * 2 = 12: the fraction is dropped before the
    // multiplication, which would otherwise give 15.
    const Case cases[] = {
        {"float f(float a) return a * 2; float x = f(2) + f(f(3));", "x = 16.00"},
        {"float f(float a) return a * 2; float a = 1; float x = (a * 0.5) + f(1.0);", "x = 2.50"},
        {"float f(float a) return a; float x = f(f(1.0)) + f(3.0) * f(f(f(2.0)));", "x = 7.00"},
        {"int f(int n) { if (n < 2) return 1; return n * f(n - 1); } int x = f(10);", "x = 3628800"},
        {"int f(int n) { if (n < 2) return n; return f(n - 1) + f(n - 2); } int x = f(12);", "x = 144"},
        {"int f(int a, float b) { for (;;) { if (a > 5) return a * b; a++; } } int x = f(1, 2.5);", "x = 12"},
        {"int y; int f(int a) { if (a) y = 5; } int x = 3; f(0); x = 4;", "y = 0"},
        {"int y; int f(int a) { if (a) y = 5; else return 2; } f(1); int x = y;", "x = 5"},
        {"int f(int a,\n int b) { return a - b; } int x = f(7, 3);", "x = 4"},
    };
    check(cases);

    // Functions and variables last to the end of the text, and no longer.
    FakeKeyWords keyWords;
    BOOST_TEST(
        contains(logOf({"float f(float a) return a + 1; ?>", "float g(float a) return f(a) * 2; ?>", "float x = g(3);"},
                       keyWords),
                 "\nx = 8.00\n"));
    BOOST_TEST(errorsOf(logOf({"float x = f(1);"}, keyWords)) == "Error in Line 1: Code -63");
    // A function whose code was cut off with the rest of a statement is gone.
    BOOST_TEST(errorsOf(logOf({"for (int f(int a) return a; f(1)", "int x = f(1);"})) == "Error in Line 1: Code -63");
    // Half a function can't be called, and its name is free.
    BOOST_TEST(contains(logOf({"float f(float a) { return a; ) ?>", "float f(float a) { return 5; } float x = f(1);"}),
                        "\nx = 5.00\n"));
}

BOOST_AUTO_TEST_CASE(refusals) {
    // The exact code is compared, so similar mistakes have to stay distinct: a bare break gives
    // -62, one inside an if but outside a loop -73, and one followed by a number -61.
    const struct {
        const char* source;
        int code;
    } cases[] = {
        {"float x = 1.2.3;", -7},
        {"float x = 1f;", -8},
        {"Osc.1 = 3;", -9},
        {"foo 3;", -10},
        {"float a = 1, b = 2;", -39},
        {"float t[3] = { 1, , 2 };", -41},
        {"float x; ++if (x) x = 1;", -45},
        {"float x; x = if (x) x = 1;", -46},
        {"float t[3] = { 1, 2, 3, 4 };", -53},
        {"float a; if ((a > 1)) a = 1;", -56},
        {"float a; if a a = 1;", -56},
        {"else x = 1;", -58},
        {"float a; if (a) a = 1; sin(1.0); else a = 3;", -58},
        {"int i; for (i = 0; i < 3; i = 100 + 1 + 1 + 1 + 1 + 1 + 1 + 1 + 1 + 1 + 1 + 1 + 1 + 1 + 1 ) i = 1;", -60},
        {"for (;;) { break 1; }", -61},
        {"break;", -62},
        {"float x = foo(1);", -63},
        {"float x = sin(1, 2);", -67},
        {"float x = sin();", -67},
        {"float x = Osc.Nothing;", -68},
        {"float f(float a) return a; float g(float a) return a;", -70},
        {"float f() return 1;", -71},
        {"if (1) break;", -73},
        {"return 1;", -74},
        {"float f(float a) { for (return 1; a; ) a = 1; }", -75},
    };
    for (const auto& row : cases)
        BOOST_TEST(errorsOf(logOf({row.source})) == "Error in Line 1: Code " + std::to_string(row.code), row.source);

    for (const char* source :
         {"float x; int x;", "float a b;", "string s;", "float t[0];", "float t[123456789];", "x = (1;", "}",
          "float x = * 2;", "int x = 1; 5 = x;", "float t[2]; float x = t;", "float t[2]; float x = sin(t);",
          "float sin(float a) return a;", "float f(float a[3]) return 1;", "float x = a.b.c;", "if (1) ?> float x;"})
        BOOST_TEST(!errorsOf(logOf({source})).empty(), source);

    // Nothing of a refused section runs, and reading goes on behind it.
    FakeKeyWords keyWords;
    AM_ScriptMachine machine(keyWords);
    const std::string_view text = "Osc.Level = 9; \n{ float x = 1..2; /* ?> */ \r\n x = 1; ?>#cm=VCC";
    // run() returns the index of the last character it has read, here the > of the closing mark,
    // so the next part begins one further on. The ?> in the comment is passed over although the
    // section was already refused.
    BOOST_TEST(text.substr(machine.run(text, 5) + 1) == "#cm=VCC");
    BOOST_TEST(machine.getLine() == 7);
    BOOST_TEST(machine.getScopeDepth() == 0);
    // 0.5 is the value the fake starts with: the assignment of 9 stands before the mistake and
    // still must not run.
    BOOST_TEST(keyWords.values["Osc.Level"][0] == 0.5f);
    BOOST_TEST(machine.run("\n\n?>abc", 1) == 3);
    BOOST_TEST(machine.getLine() == 3);
    BOOST_TEST(machine.run(std::string_view("x\0y", 3), 1) == 0); // the text ends there
    BOOST_TEST(machine.run("", 1) == -1);
}

BOOST_AUTO_TEST_CASE(scopes) {
    FakeKeyWords keyWords;
    AM_ScriptMachine machine(keyWords);
    // A name declared again in a block goes with the block.
    machine.run("float x = 1; { float x = 2; } ?>", 1);
    // Even the outer x is gone: the second declaration takes over the name, and the end of the
    // block removes it.
    BOOST_TEST(machine.find("x") == nullptr);
    machine.run("float a; { float ab; float c; } ?>", 1);
    BOOST_TEST(machine.find("a"));
    BOOST_TEST(!machine.find("ab"));
    BOOST_TEST(!machine.find("c"));
    // Slots are not given back.
    for (int k = 0; k < 300; ++k)
        machine.run("{ int i; } ?>", 1);
    // The 300 blocks have used up the slots for int although their variables are gone; float and
    // arrays have supplies of their own, as the next checks show.
    BOOST_TEST(!machine.declare("j", AM_Variable::Int, 0));
    BOOST_TEST(machine.declare("k", AM_Variable::Float, 0));
    for (int k = 0; k < 16; ++k)
        BOOST_TEST(machine.declare("t" + std::to_string(k), AM_Variable::Int, 3));
    BOOST_TEST(!machine.declare("u", AM_Variable::Int, 3));
}

BOOST_AUTO_TEST_CASE(modules) {
    FakeKeyWords keyWords;
    const auto run = [&](const char* source) { return logOf({source}, keyWords); };
    // With the starting values 0.5 and 2 this gives 0.5 * 4 + 2 = 4.
    run("Osc.Level = Osc.Level * 4 + Osc.Wave;");
    BOOST_TEST(keyWords.values["Osc.Level"][0] == 4.0f);
    run("Osc.Wave += 1.9; Osc.Level++;");
    // 2 + 1.9 is stored as 3, so this module value keeps whole numbers only.
    BOOST_TEST(keyWords.values["Osc.Wave"][0] == 3.0f);
    BOOST_TEST(keyWords.values["Osc.Level"][0] == 5.0f);
    run("for (int i = 0; i < 90; i++) { if (i) Voice[i].Pan = Voice[i].Pan + i; }");
    // All voices share one entry, with the voice as index. Voice 1 started at 10 and voice 3 at
    // 30, and each got its own number added.
    BOOST_TEST(keyWords.values["Voice@.Pan"][1] == 11.0f);
    BOOST_TEST(keyWords.values["Voice@.Pan"][3] == 33.0f);
    BOOST_TEST(contains(run("float x = Osc.mix(1.5, 2) * 2;"), "\nx = 7.00\n"));

    // A script can load a text with scripts of its own.
    AM_ScriptMachine outer(keyWords);
    outer.run("float f(float a) return a * Osc.Level; ?>", 1);
    BOOST_TEST(errorsOf(run("float x = f(1);")) == "Error in Line 1: Code -63");
    outer.run("Osc.Level = f(3);", 1);
    // Osc.Level is still 5 from above, so f(3) gives 15: the run in between has not disturbed the
    // outer machine's function.
    BOOST_TEST(keyWords.values["Osc.Level"][0] == 15.0f);
}

BOOST_AUTO_TEST_CASE(hostileTexts) {
    const auto repeat = [](const char* part, int count) {
        std::string text;
        for (int k = 0; k < count; ++k)
            text += part;
        return text;
    };
    BOOST_TEST(contains(logOf({"int x; for (;;) x++;"}), "stopped machine after 100000 instruction chains\n"));
    // All sections of a text share one limit.
    BOOST_TEST(contains(logOf({"for (;;) ;", "int x = 1;"}), "\nx = 1\n"));
    // Neither endless loops nor refused sections are free: after 400 of either kind the machine no
    // longer runs even a correct section, and Osc.Level keeps its 0.5.
    for (const std::string& section : {std::string("for (;;) ; ?>"), repeat("(", 120) + "; ?>"}) {
        FakeKeyWords keyWords;
        AM_ScriptMachine machine(keyWords);
        for (int k = 0; k < 400; ++k)
            machine.run(section, 1);
        machine.run("Osc.Level = 3; ?>", 1);
        BOOST_TEST(keyWords.values["Osc.Level"][0] == 0.5f);
    }

    // Endless recursion has to end at the same count as a loop, not by overflowing the stack.
    BOOST_TEST(contains(logOf({"int f(int a) return f(a); f(1); int x = 1;"}), "after 100000 instruction chains\n"));
    BOOST_TEST(contains(logOf({"int f(int a) { a++; return f(a) + f(a); } f(1); int x = 1;"}),
                        "after 100000 instruction chains\n"));
    // Nested parentheses and nested ifs share one limit on depth, so reading stops long before
    // 100000 levels.
    BOOST_TEST(errorsOf(logOf({"float x = " + repeat("(", 100000)})) == "Error in Line 1: Code -77");
    BOOST_TEST(errorsOf(logOf({repeat("if (1) ", 100000)})) == "Error in Line 1: Code -77");
    BOOST_TEST(errorsOf(logOf({"float x = " + repeat("1 + ", 200) + "1;"})) == "Error in Line 1: Code -34");
    BOOST_TEST(errorsOf(logOf({"int x = 1; x = 1" + repeat("+ (sin(1))", 70) + ";"})) == "Error in Line 1: Code -36");
    BOOST_TEST(errorsOf(logOf({"int x;" + repeat("x++;", 20000)})) == "Error in Line 1: Code -78");
    // This size passes the reader, unlike the 123456789 among the refusals, and fails when the
    // array is created, so the log has a message instead of a code.
    BOOST_TEST(
        contains(logOf({"float t[99999999];"}), "OUT OF MEMORY ERROR: can't create float array t[ 99999999 ]\n"));
}

BOOST_AUTO_TEST_SUITE_END()
