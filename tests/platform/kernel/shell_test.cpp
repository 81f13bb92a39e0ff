/*
 * Hands text lines to shellCall and compares the status, the answer text and the arguments that
 * reached a registered function. testCall leaves its arguments in a shared string, which is
 * cleared before each line. The second test loads a library that has its own greet and checks that
 * the name then leads to the newer function, and that symbols are found by name and by value.
 */
#include "tests/platform/kernel/run.h"

#include "platform/kernel/command.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

namespace {

std::string called;
// Narrower than int so that an assignment is cut: 0x10007 is stored, and answered, as 7.
s16 testLevel = -2;
bool testFlag = false;

int testCall(const char* text, int number, u8 small, bool flag)
{
    // Shows the values after conversion to the parameter types, so 0x1ff for small is recorded as
    // 255.
    called =
        std::string(text) + "," + std::to_string(number) + "," + std::to_string(small) + "," + std::to_string(flag);
    return number;
}
SHELL_COMMAND(testCall);
// Goes through testCall, so both leave the same kind of record. The difference lies in missing
// arguments: testCall gets zeros for them, while testNeeds, which has a usage text, is refused.
int testNeeds(const char* text, int number, u8 small, bool flag) { return testCall(text, number, small, flag); }
SHELL_COMMAND(testNeeds);
SHELL_USAGE(testNeeds, "testNeeds TEXT,NUMBER,SMALL,FLAG");
SHELL_COMMAND_AS(
    "testName", +[] { return "a text"; });
SHELL_VARIABLE(testLevel);
SHELL_VARIABLE(testFlag);

int greet(int number) { return number; }
SHELL_COMMAND(greet);

}  // namespace

TEST(KernelShell, CarriesOutALine)
{
    struct Case {
        const char* line;
        int result;
        const char* answer;
        const char* called;
    };
    // The order matters, since the lines share testLevel: it must be read as -2 before a later
    // line assigns 7. In the third line 'O' becomes the flag 1 and the fifth argument, 5, is
    // dropped.
    const Case cases[] = {
        {"testCall", OK, "0 (0x0)", ",0,0,0"},  // a text is never null
        {"testCall \"CRSBAR_0\",3,9", OK, "3 (0x3)", "CRSBAR_0,3,9,0"},
        {"  testCall ( \"a, \\\"b\\\"\" , -3, 0x1ff, 'O', 5 ) ", OK, "-3 (0xfffffffd)", "a, \"b\",-3,255,1"},
        {"testCall 0, testLevel", OK, "-2 (0xfffffffe)", ",-2,0,0"},
        {"testCall 5", ERROR, "", ""},  // no address of a text
        {"testCall \"open", ERROR, "", ""},
        {"testCall 0 1", ERROR, "", ""},
        {"testCall 0, unknown", ERROR, "", ""},
        {"testNeeds \"a\",1,2,0", OK, "1 (0x1)", "a,1,2,0"},
        {"testNeeds", ERROR, "", ""},
        {"testNeeds \"a\",1,2", ERROR, "", ""},
        {"testNeeds \"a\",\"1\",2,0", ERROR, "", ""},
        {"unknown 1", ERROR, "", ""},
        {"testName", OK, "a text", ""},
        {"testLevel", OK, "-2 (0xfffffffe)", ""},
        {"testLevel = 0x10007", OK, "7 (0x7)", ""},
        {"testFlag=1", OK, "1 (0x1)", ""},
        {"testLevel = ", ERROR, "", ""},
        {"# testCall", OK, "", ""},
        {"", OK, "", ""},
        {"tt tShell", OK, "", ""},
        {"ts nobody", ERROR, "", ""},
    };
    simulate([&] {
        for (const Case& one : cases) {
            // An empty record then proves that a refused line never reached the function.
            called.clear();
            std::string answer;
            EXPECT_EQ(shellCall(one.line, &answer), one.result) << one.line;
            EXPECT_EQ(answer, one.answer) << one.line;
            EXPECT_EQ(called, one.called) << one.line;
        }
        EXPECT_EQ(commandCall("testCall", {0, 3}), OK);
        EXPECT_EQ(called, ",3,0,0");
        // A variable answers to shellCall only, not to commandCall.
        EXPECT_EQ(commandCall("testLevel"), ERROR);
        called.clear();
        std::string id;
        EXPECT_EQ(shellCall("sp testCall \"later\"", &id), OK);
        EXPECT_EQ(called, "");
        // atoi stops at the first character that is no digit, so an answer such as "12 (0xc)"
        // gives 12.
        const int task = std::atoi(id.c_str());
        EXPECT_EQ(shellCall(("ts " + std::to_string(task)).c_str()), OK);
        // Gives the spawned task its chance to run; the record stays empty because the task is
        // suspended.
        kernel::settle();
        EXPECT_EQ(called, "");
        EXPECT_EQ(shellCall((std::string("tr ") + taskName(task)).c_str()), OK);
        kernel::settle();
        EXPECT_EQ(called, "later,0,0,0");
    });
}

TEST(KernelShell, TheNewestModuleWins)
{
    kernel::serve({.hostPath = [](const char* path) { return std::string(path); }});
    simulate([] {
        Dl_info platform;
        ASSERT_NE(dladdr(reinterpret_cast<void*>(&shellCall), &platform), 0);
        const std::string library = platform.dli_fname;
        // The library is expected in the folder of the one that holds shellCall. Without a slash,
        // rfind gives npos, npos + 1 wraps to 0, and the bare file name is left.
        const std::string path = library.substr(0, library.rfind('/') + 1) + "libgreeting.so";

        std::string answer;
        shellCall("greet 1", &answer);
        EXPECT_EQ(answer, "1 (0x1)");
        EXPECT_EQ(moduleFindByName("libgreeting.so"), nullptr);
        EXPECT_EQ(ld(0, 0, "/nowhere/libgreeting.so"), nullptr);
        const MODULE_ID module = ld(0, 0, path.c_str());
        ASSERT_NE(module, nullptr);
        // Loading the same path again gives the module that is already there.
        EXPECT_EQ(ld(0, 0, path.c_str()), module);
        EXPECT_EQ(moduleFindByName("libgreeting.so"), module);
        shellCall("greet 1", &answer);
        EXPECT_EQ(answer, "101 (0x65)");

        void* found = nullptr;
        for (const auto& [name, result] : {std::pair("exportedGreeting", 42), std::pair("exportedGreeting__Fv", 42),
                                           std::pair("plainGreeting__Fv", 43)}) {
            // Must stop here on failure, because the next line calls through the pointer.
            ASSERT_EQ(symFindByName(sysSymTbl, name, &found, nullptr), OK) << name;
            EXPECT_EQ(reinterpret_cast<int (*)()>(found)(), result);
        }
        EXPECT_EQ(symFindByName(sysSymTbl, "testLevel", &found, nullptr), OK);
        EXPECT_EQ(found, &testLevel);
        EXPECT_EQ(symFindByName(sysSymTbl, "noSuchName", &found, nullptr), ERROR);

        char name[32];
        EXPECT_EQ(symFindByValue(statSymTbl, ENETUNREACH, name, nullptr, nullptr), OK);
        EXPECT_STREQ(name, "ENETUNREACH");
        EXPECT_EQ(symFindByValue(statSymTbl, 0x12345, name, nullptr, nullptr), ERROR);
        // The buffer still held ENETUNREACH, so a failed search has to empty it.
        EXPECT_STREQ(name, "");
    });
}
