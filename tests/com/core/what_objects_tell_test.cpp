// What each class tells the engineer: how it refuses a keyword that it doesn't know, and what it traces when it is asked.

#include "tests/com/core/all_objects.h"
#include "tests/com/core/board_test.h"

namespace {

class WhatObjectsTell : public BoardTest {
protected:
    // Runs the body with one set of all objects. What they print while they are created is thrown
    // away first, so that the body sees its own output alone, and the database is deleted before
    // the run ends.
    void runObjects(const std::function<void()>& body)
    {
        run([&] {
            createAllObjects();
            takeConsole();
            body();
            CDataBase::DeleteInstance();
        });
    }
    static CVideoObject& at(TCmdDestObj address)
    {
        CVideoObject* const found = CDataBase::GetInstance()->GetEntryVideoObject(address);
        EXPECT_NE(found, nullptr) << address.word();
        return *found;
    }
    // Returns what was added to the log since the last call, by keeping the old size while storing
    // the new one. It relies on a log that only grows: substr throws if the file has become
    // shorter than the remembered size.
    std::string takeNewLog()
    {
        const std::string whole = contents("/ramdisk/error.log");
        return whole.substr(std::exchange(logged, whole.size()));
    }

private:
    // Bytes of the log that were already handed out. Each test has its own fixture and starts from
    // 0.
    std::size_t logged = 0;
};

TEST_F(WhatObjectsTell, WhenTheyRefuseAKeyword)
{
    // What an object answers to keyword 0xFF: the text expected in an error entry, the end of the
    // log, and the exact output on the console. With both error and line null, the log must stay
    // empty.
    const struct {
        TCmdDestObj address;
        const char *error, *line, *console;  // the error is an entry of its own; null: there is none
    } cases[] = {
        {{CD_AUX_BUS, 0x91}, nullptr, "Keyword not supported EABus0 \n  ...CD=0x10 CO=0x91 KW=0xff\n", ""},
        {{CD_ME1, 3}, "Keyword not supported", "    MASKBUS1 \n  ...CD=0x1 CO=0x3 KW=0xff\n", ""},
        {{CD_ME1, 0x20}, "Keyword not supported", "    ...ME1_KEY1 \n  ...CD=0x1 CO=0x20 KW=0xff\n", ""},
        {{CD_ME1, 0x40}, "illegal keyword", "Keyword not supported MEMISC_1 \n  ...CD=0x1 CO=0x40 KW=0xff\n", ""},
        {{CD_ME1, 14}, "memo - keyword not supported\n", "    01 0e: kw ff not supported.\n", ""},
        {{CD_MAINFRAME, 1},
         "   SYSTEM_ERROR",
         nullptr,
         "Keyword not supported MF_ENVIR \n  ...CD=0x22 CO=0x1 KW=0xff\n"},
        {{CD_INPUT, 1}, nullptr, nullptr, ""},
        {CSystem::ADDRESS, nullptr, nullptr, ""},
    };
    runObjects([&] {
        for (const auto& [address, error, line, onConsole] : cases) {
            // Both outputs are emptied before the message, or the words of the object before would
            // be counted for this one.
            takeNewLog();
            takeConsole();
            CVideoObject& object = at(address);
            tell(object, 0xFF, {1});
            const std::string log = takeNewLog();
            EXPECT_EQ(log.find("SysError") != log.npos, error != nullptr) << object.GetName() << log;
            EXPECT_TRUE(error == nullptr || log.find(error) != log.npos) << object.GetName() << log;
            // Where an error is expected but no line, the end of the log is left open, since the
            // entry itself was checked above.
            EXPECT_TRUE(line != nullptr ? log.ends_with(line) : error != nullptr || log.empty())
                << object.GetName() << log;
            EXPECT_EQ(takeConsole(), onConsole) << object.GetName();
        }
    });
}

TEST_F(WhatObjectsTell, WhenTheyAreTraced)
{
    constexpr u32 STEPS = 0x10, CALLS = 0x1000;
    // The text must appear from fromLevel on, if the mask has the bit given here. Data of two
    // bytes come with the low one first: 0x34, 0x02 is traced as 0234.
    const struct {
        TCmdDestObj address;
        u32 fromLevel, mask;
        u8 kw;
        std::vector<u8> data;
        const char* text;
    } cases[] = {
        {{CD_ME1, 3}, 3, STEPS, 2, {0x34, 0x02}, "MaskCLIP   = 0234\n"},
        {{CD_ME1, 3}, 3, STEPS, 2, {0xFF, 0x7F}, "MaskCLIP   = 0fff\n"},  // as it was limited
        {{CD_COLOR_BACKGROUND, 1}, 1, STEPS, 102, {0xFF, 0xFF}, "CColorBackground : hue1=0xffff\n"},
        {{CD_PBUS, 1}, 1, STEPS, 4, {2, 3, 0x81}, "\ntestTrig: 2 3 81 pos 2\n"},
        {{CD_PBUS, 1}, 1, STEPS, 7, {1, 2, 3, 4, 5, 6}, "\ntestSendReg: 1 2 3 4 5 6 \n"},  // for the mainframe alone
        {{CD_TALLY, 0}, 5, CALLS, 4, {0}, "void CTally::ParseMessage (CVideoObjectMsg &)\n"},
        {{CD_TALLY, 0}, 10, STEPS, 2, {1, 0}, "   -color = 1\n"},
        {{CD_ME1, 0xA0}, 2, STEPS, 2, {3}, ":actuate 3"},
        {{CD_DVE, 0x10}, 2, STEPS, 96, {1, 0}, "CDVxChannel::ParseMessage() : co=0x10 kw=0x60\n"},  // it isn't edited
    };
    runObjects([&] {
        for (const auto& [address, fromLevel, mask, kw, data, text] : cases) {
            CVideoObject& object = at(address);
            // Sends the message at the given level and mask and returns what was printed. The
            // level goes back to 0 afterwards, and the console is emptied just before sending, so
            // nothing but this message is caught.
            const auto traced = [&](u32 level, u32 itsMask) {
                object.SetDebugLevel(level);
                object.SetDebug(itsMask);
                takeConsole();
                tell(object, kw, data);
                object.SetDebugLevel(0);
                return takeConsole();
            };
            EXPECT_EQ(traced(fromLevel, mask), text) << object.GetName();
            // The lowest fromLevel is 1, so the subtraction ends at 0 and doesn't wrap round in
            // the unsigned type.
            EXPECT_EQ(traced(fromLevel - 1, mask), "") << object.GetName();
            // All other bits are set here, which shows that it is the mask that keeps the object
            // silent, at a level that would be enough.
            EXPECT_EQ(traced(fromLevel, ~(STEPS | CALLS)), "") << object.GetName();
        }
    });
}

}  // namespace
