#include "com/logs/error_log.h"
#include "com/logs/trace.h"
#include "com/messages/command.h"
#include "com/messages/numbering.h"
#include "tests/com/core/board_test.h"

namespace {

CVideoObjectMsg parse(std::span<const u8> bytes)
{
    CVideoObjectMsg msg;
    EXPECT_TRUE(takeMessage(bytes, msg));
    return msg;
}

class Trace : public BoardTest {};

TEST_F(Trace, FilterTakesWhatItsWordsSay)
{
    // SET ABSOLUTE to {00, 10}, keyword 20, data 15
    const std::array<u8, 5> bytes{1 << 5 | 4, 0x00, 0x10, 0x20, 0x15};
    struct {
        const char* filter;
        bool isIn;
        const char* printed;
    } const cases[] = {
        {"", true, ""},
        {"* 00 10|11 >1F", true, ""},
        {"01 * * 20 15 00", true, ""},  // behind the message there are zeros
        {"03", false, ""},
        {"* * * * >10&<20", true, ""},
        {"* * * * >15&<20", false, ""},
        {"* * * * !15|15", true, ""},
        {"* * * * 00&15|15", true, ""},  // from left to right
        {"* 1g", false, "Error in '1g' at pos 1. unexpected symbol\n           ^\n"},
        {"10|11|12|13", false, "Error in '10|11|12|13' at pos 10. to many rules\n                    ^\n"},
        {"1=0", false, "Error in '1=0' at pos 1. unexpected symbol\n           ^\n"},
        {"01 01 01 01 01", false, "parse error: to many expressions!"},
        {"* * * * * * * * * * * * * * * * * * * * *", false, "parse error: to many (*) expressions!"},
    };
    run([&] {
        for (const auto& row : cases) {
            CCmdFilter filter;
            const bool isParsed = filter.Parse(row.filter);
            EXPECT_EQ(isParsed, *row.printed == 0) << row.filter;
            EXPECT_EQ(isParsed && filter.IsInFilter(parse(bytes)), row.isIn) << row.filter;
            EXPECT_EQ(takeConsole(), row.printed);
        }
    });
}

TEST_F(Trace, KeepsTheLastHundredMessages)
{
    run([&] {
        TCmdTrace record{};
        record.actIndex = 120;  // damaged
        CCmdTrace trace;
        trace.bind(State::operational, {reinterpret_cast<u8*>(&record), sizeof record});
        CVideoObjectMsg check;
        check.bfd.check = true;
        trace.ParseMessage(check);
        EXPECT_EQ(check.returnValue, CHK_OK);
        EXPECT_EQ(record.actIndex, 0);

        const auto handle = [](std::initializer_list<u8> bytes) {
            CCmdTrace::HookMessage(parse({bytes.begin(), bytes.size()}));
        };
        handle({3 << 5 | 3, 0, 1, 0xEE});  // not started yet
        trace.StartTrace();
        for (u8 i = 0; i < 101; ++i)
            handle({3 << 5 | 3, 0, 1, i});
        EXPECT_EQ(record.logCount, 101u);
        trace.PrintBuffer(io::standard(1));
        const std::string printed = takeConsole();
        EXPECT_NE(printed.find("time argc AC [CW CW] CD CO KW data\n   0  "), std::string::npos);
        EXPECT_NE(printed.find(" rd 63 00 01 01 \n   1  "), std::string::npos);
        EXPECT_NE(printed.find(" rd 63 00 01 64 \n="), std::string::npos);

        trace.ClearState();
        std::array<u8, 40> longOne{7 << 5 | 31, 37, 0, 0, 1, 2};
        CCmdTrace::HookMessage(parse(longOne));
        handle({1 << 5 | 4, 0x30, 1, 19, 'x'});  // a password
        trace.SetFilter("03");
        handle({1 << 5 | 3, 0, 1, 2});
        EXPECT_EQ(record.logCount, 1u);
        EXPECT_EQ(record.cmdCount, 2u);
        trace.PrintBuffer(io::standard(1));
        EXPECT_NE(takeConsole().find(" ev FF 25 00 00 01 02 00 00 00 00 00 00 00 00 00 00 00 00 00 00 ....\n"),
                  std::string::npos);
    });
}

TEST_F(Trace, ComposerSendsWholeMessagesOnly)
{
    run([&] {
        CCommandComposer composer;
        struct {
            std::size_t data, length;
            u8 first;
        } const cases[] = {{0, 4, 1 << 5 | 3}, {27, 31, 1 << 5 | 30}, {28, 34, 1 << 5 | 31}, {1372, 1378, 1 << 5 | 31}};
        for (const auto& [data, length, first] : cases) {
            composer.New(AC_SET_ABSOLUTE, {0, 1}, 2);
            EXPECT_TRUE(composer.Append(std::span<const u8>(std::vector<u8>(data))));
            ASSERT_EQ(composer.Complete().size(), length);
            EXPECT_EQ(composer.Complete()[0], first);
            EXPECT_EQ(parse(composer.Complete()).data.size(), data);
        }
        EXPECT_EQ(sysErrorBitsGet() & 1 << 7, 0u);
        EXPECT_FALSE(composer.Append(u8{0}));
        EXPECT_TRUE(composer.Complete().empty()) << "a message without one of its values is another message";
        EXPECT_NE(sysErrorBitsGet() & 1 << 7, 0u);
    });
}

TEST_F(Trace, NumberingFindsWhatIsMissing)
{
    struct {
        std::vector<u32> numbers;
        u32 lost;
        int reports;
    } const cases[] = {
        {{1, 2, 3}, 0, 0},    {{1, 2, 5}, 2, 1},         {{1, 2, 40}, 0, 0},  {{10, 11, 3, 4}, 0, 0},
        {{1, 4, 4, 5}, 0, 1}, {{1, 3, 4, 6, 21}, 16, 3}, {{~0u, 0, 1}, 0, 0},
    };
    CMessageGenerate generator(0x3521);
    const NumberingCommand& first = generator.GetNextMessage();
    const std::array<u8, 14> expected{0x2D, 0x30, 0x04, 0x0A, 0x21, 0x35, 0, 0, 0, 0, 1, 0, 0, 0};
    EXPECT_EQ(std::memcmp(&first, expected.data(), expected.size()), 0);

    run([&] {
        for (const auto& [numbers, lost, reports] : cases) {
            CMessageCheck check;
            io::remove("/ramdisk/error.log");
            CErrorBox::DeleteInstance();
            for (const u32 number : numbers)
                check.Evaluate(0x02033521, CMessageCheck::EVALUATE, number);
            check.Evaluate(0x99993521, CMessageCheck::SET_STEP, 2);  // no such stream
            check.OnShowState();
            char line[80];
            std::snprintf(line, sizeof line, "   CP_BUTTON_CMD, id=02033521, msgnr=%08x, SumLost=%08x\n",
                          numbers.back(), lost);
            EXPECT_NE(takeConsole().find(line), std::string::npos) << line;
            const std::string log = contents("/ramdisk/error.log");
            int found = 0;
            for (auto at = log.find("Message failed"); at != log.npos; at = log.find("Message failed", at + 1))
                ++found;
            EXPECT_EQ(found, reports);
        }
    });
}

TEST_F(Trace, NumberingRemembersTheMainframeAmongManyStrangers)
{
    run([&] {
        CMessageCheck check;
        for (u32 stranger = 0; stranger < 1000; ++stranger) {
            check.Evaluate(0x02033501, CMessageCheck::EVALUATE, stranger == 0 ? 1 : stranger + 2);
            check.Evaluate(stranger << 16, CMessageCheck::EVALUATE, 1);
            taskDelay(1);
        }
        check.OnShowState();
        const std::string shown = takeConsole();
        EXPECT_NE(shown.find("id=02033501, msgnr=000003e9, SumLost=00000001"), shown.npos);
        EXPECT_LT(shown.size(), 20'000u);
    });
}

}  // namespace
