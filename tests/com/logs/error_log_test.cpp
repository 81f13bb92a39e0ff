/*
 * Drives the error log on a test panel and compares, character by character, what reaches the log
 * file, its backup and the console. Entries begin with the time, so texts pass through
 * withoutTimes before they are compared. The console is emptied by each look at it, so a test must
 * take it after one step to judge the next by itself. Further tests cover what belongs to the log:
 * breaks set from the shell, the report on the last start, debug output and errors made on
 * purpose.
 */
#include "com/logs/error_log.h"

#include "platform/kernel/shell.h"
#include "tests/com/core/board_test.h"

#include <cstring>
#include <regex>

namespace {

constexpr char LOG[] = "/ramdisk/error.log";
constexpr char BACKUP[] = "/ramdisk/error.bak";

// Times differ from run to run.
std::string withoutTimes(const std::string& text)
{
    // Matches a time only at the start of a line and keeps the line break, so the form of an entry
    // can still be checked.
    static const std::regex time(R"(\n\d\d-\d\d-\d{4}  \d\d:\d\d:\d\d)");
    return std::regex_replace(text, time, "\n@");
}

class ErrorLog : public BoardTest {};

TEST_F(ErrorLog, WritesEachKindOfEntryInItsForm)
{
    run([&] {
        CErrorBox* const log = CErrorBox::GetInstance();
        // Of the path only the file's name is kept, whichever slash it has. The text that
        // WriteToLogFile adds next is indented by four blanks and gets no time.
        log->SystemError("../../com//crossbar.cpp", 12, "Cut", "no input %d\n", 7);
        log->WriteToLogFile("of %s\n", "PP");
        // The answer is the condition itself, so callers can go on with it; one that holds writes
        // nothing.
        EXPECT_FALSE(asserted(false, "pcCrossbar != NULL", "Cut", "com\\crossbar.cpp", 13));
        EXPECT_TRUE(asserted(true, "never"));
        EXPECT_EQ(withoutTimes(contents(LOG)), "\n@ created.\n"
                                               "\n@ SysError in crossbar.cpp line 12 in Cut():\n   no input 7\n"
                                               "    of PP\n"
                                               "\n@ Assert : crossbar.cpp:13 Cut() \"pcCrossbar != NULL\".");
        // The shift binds before the and: this looks at bit 7.
        EXPECT_TRUE(sysErrorBitsGet() & 1 << 7);
        EXPECT_EQ(takeConsole(), "");

        // Short output is one sign for each error, however long its text. Full output has the
        // whole entry, but without the time and the indent of the file.
        log->SetOutputMode(CErrorBox::OUT_SHORT);
        SYSTEM_ERROR("%s", std::string(150, 'x').c_str());
        EXPECT_EQ(takeConsole(), "@");
        log->SetOutputMode(CErrorBox::OUT_FULL);
        log->SystemError("a.cpp", 1, "f", "text\n");
        EXPECT_EQ(takeConsole(), "\n SysError in a.cpp line 1 in f():\ntext\n");
    });
}

TEST_F(ErrorLog, BecomesItsOwnBackupWhenItIsFull)
{
    run([&] {
        CErrorBox log(100, "/ramdisk/small.log", "/ramdisk/small.bak");
        // 31 + 61 = 92 characters, and 8 more make exactly 100, which still fits. The next single
        // character would make 101, so the full file becomes the backup and a new one begins with
        // its head.
        log.Write("%s", std::string(61, 'a').c_str());  // the head of a new file has 31 characters
        log.Write("%s", "12345678");
        EXPECT_EQ(contents("/ramdisk/small.log").size(), 100u);
        EXPECT_EQ(contents("/ramdisk/small.bak"), "");
        log.Write("b");
        EXPECT_EQ(contents("/ramdisk/small.bak").size(), 100u);
        EXPECT_EQ(withoutTimes(contents("/ramdisk/small.log")), "\n@ created.\nb");
    });
}

TEST_F(ErrorLog, ReportsTextsThatAreTooLongAndCutsThem)
{
    run([&] {
        CErrorBox::GetInstance()->SystemError("a.cpp", 1, "f", "%s", std::string(250, 'x').c_str());
        // The report names a line of the log's own source, which moves when that is edited, so the
        // numbers are taken out.
        const std::string text = std::regex_replace(withoutTimes(contents(LOG)), std::regex("line \\d+"), "line");
        // The overflow is noticed after the head of the entry is written, so its report stands
        // between that head and the text, of which 200 of 250 characters are left.
        EXPECT_EQ(text, "\n@ created.\n\n@ SysError in a.cpp line in f():\n   "
                        "\n@ SysError in errorbox line in VWrite():\n   buffer overflow"
                        "    used buffer = 250\n" +
                            std::string(200, 'x'));
    });
}

TEST_F(ErrorLog, KeepsTheEntriesOfSeveralTasksApart)
{
    run([&] {
        // Makes the log before the writers start, so its own head doesn't fall among their
        // entries.
        CErrorBox::GetInstance();
        // A socket is a point of change: others run while the network log is being written.
        netLog = [](const char*) { taskDelay(1); };
        const auto writer = [](Arg name) {
            for (int i = 0; i < 20; ++i)
                CErrorBox::GetInstance()->WriteToLogFile("%c%c\n", static_cast<char>(name), static_cast<char>(name));
        };
        for (const char name : {'a', 'b', 'c'})
            taskSpawn("writer", 100 + name, 0, 5000, +writer, Arg{name});
        taskDelay(1000);
        netLog = nullptr;
        const std::string text = contents(LOG);
        // Each text is preceded by four blanks. Eight in a row would mean that a second writer
        // began before the first had written its text.
        EXPECT_FALSE(std::regex_search(text, std::regex("        "))) << text;
        // Two line ends from the head of the file and one from each of 3 * 20 entries: none is
        // lost.
        EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 2 + 60);

        // Who must go on doesn't wait for a writer that hangs.
        const int hanging = taskSpawn(
            "hanging", 100, 0, 5000, +[] {
                // Holds the log while it lives, and the task stops before it can let go.
                const CErrorBox::Entry entry(*CErrorBox::GetInstance());
                taskSuspend(0);
            });
        CErrorBox::SetPatience(2);
        const auto start = tickGet();
        CErrorBox::GetInstance()->WriteTime();
        EXPECT_LE(tickGet() - start, 4u);
        // After its patience of 2 ticks the writer goes on without the lock, and the entry is
        // written all the same.
        EXPECT_GT(contents(LOG).size(), text.size());
        taskResume(hanging);
    });
}

TEST_F(ErrorLog, GoesToTheConsoleWithoutAFile)
{
    run([&] {
        CErrorBox log(100, "/nowhere/a.log", "/nowhere/a.bak");
        EXPECT_EQ(takeConsole(), "CErrorBox::OpenLogFile => Can not create logfile!!\n");
        EXPECT_EQ(log.GetFileDescriptor(), ERROR);
        log.Write("lost\n");
        EXPECT_EQ(takeConsole(), "(CErrorBox error) lost\n");
    });
}

TEST_F(ErrorLog, BreaksWhereTheShellSaysSo)
{
    struct {
        const char* command;
        bool breaks;
    } const cases[] = {
        {"ErrorBoxBreakSet \"\",0", true},
        {"ErrorBoxBreakSet \"MIXER\",0", true},
        {"ErrorBoxBreakSet \"mixer\",5", true},
        {"ErrorBoxBreakSet \"mixer\",6", false},
        {"ErrorBoxBreakSet \"crossbar\",0", false},
        {"ErrorBoxBreakDelete", false},
        {"ErrorBoxBreakSet \"\",5", true},
        {"ErrorBoxBreakSet", false},
        {"ErrorBoxBreakSet \"0123456789012345678901234567890123456789x\",0", false},
    };
    run([&] {
        for (const auto& [command, breaks] : cases) {
            std::string answer;
            shellCall(command, &answer);
            takeConsole();
            CErrorBox::GetInstance()->SystemError("com/core/mixer.cpp", 5, "f", "\n");
            EXPECT_EQ(takeConsole(), breaks ? "ErrorBoxBreak()\n" : "") << command;
        }
    });
}

TEST_F(ErrorLog, ShowsWhereTheLastStartStopped)
{
    run([&] {
        std::memset(pBufferedSRAMStart, 0, 128);
        std::strcpy(pBufferedSRAMStart + 8, "Create tasks\n\x80garbage");
        const auto start = tickGet();
        DebugStartupInfo(0);
        EXPECT_EQ(tickGet() - start, 60u);
        EXPECT_NE(takeConsole().find("      Normal operation was not reached.\n1: Create tasks\n2: \n3: \n---"),
                  std::string::npos);
        const u32 complete = 0x1D19FDF7;
        // With this value at offset 4 the last start counts as complete, and the report comes only
        // when it is asked for with 1.
        std::memcpy(pBufferedSRAMStart + 4, &complete, sizeof complete);
        DebugStartupInfo(0);
        EXPECT_EQ(takeConsole(), "");
        DebugStartupInfo(1);
        EXPECT_NE(takeConsole(), "");
    });
}

TEST_F(ErrorLog, SendsDebugOutputWhereItIsAskedTo)
{
    run([&] {
        DebugPrint("console");
        EXPECT_EQ(takeConsole(), "console");
        DebugLog("debug.txt");
        DebugPrint("file %d", 1);
        DebugLog();
        EXPECT_EQ(contents("/ramdisk/debug.txt"), "file 1");
        // A file that can't be opened is reported, and the output goes to the console and isn't
        // lost.
        DebugLog("../flash/boot");
        DebugPrint("!");
        EXPECT_EQ(takeConsole(), "open ../flash/boot fails !\n!");
    });
}

TEST(FakeErrors, FollowTheirPattern)
{
    const auto answers = [](int identifier) {
        std::string text;
        for (int i = 0; i < 10; ++i)
            text += FakeError(identifier) == OK ? '0' : '-';
        return text;
    };
    // Empties the table, on which the count at the end depends.
    InitFakeError();
    // Three calls succeed, then two fail, and so on; identifier 6 fails each time.
    EXPECT_EQ(AddFakeError(5, 0, 2, 3), OK);
    EXPECT_EQ(AddFakeError(6, 1, 0, 0), OK);
    EXPECT_EQ(answers(5), "000--000--");
    EXPECT_EQ(answers(6), "----------");
    EXPECT_EQ(answers(7), "0000000000");
    DelFakeError(6);
    EXPECT_EQ(FakeError(6), OK);
    // Identifier 5 is still there, so these nine fill the table's ten places and the next is
    // refused.
    for (int i = 0; i < 9; ++i)
        EXPECT_EQ(AddFakeError(10 + i, 0, 0, 0), OK);
    EXPECT_EQ(AddFakeError(20, 0, 0, 0), ERROR);
}

}  // namespace
