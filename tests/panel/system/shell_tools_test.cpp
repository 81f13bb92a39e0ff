// What an engineer types to look into a running panel.

#include "com/core/database.h"
#include "com/model/crossbar.h"
#include "com/system/diagnosis.h"
#include "tests/panel/running_panel.h"

namespace {

struct ShellTools : RunningPanel {
    // Returns what a command prints, not its value. Taking the console first drops what was
    // printed before, so the answer belongs to this line alone.
    std::string say(const std::string& line)
    {
        std::string answer;
        takeConsole();
        EXPECT_EQ(shellCall(line.c_str(), &answer), OK) << line;
        return takeConsole();
    }
    // Returns the value of a command instead of its output. An answer without a number reads as 0
    // too.
    int ask(const std::string& line)
    {
        std::string answer;
        shellCall(line.c_str(), &answer);
        return std::atoi(answer.c_str());
    }
};

TEST_F(ShellTools, FindObjectsAndShowThem)
{
    live([&](peer::Mainframe& mainframe) {
        // The filter looks for a part of the name and ignores case: "crsbar" finds CRSBAR_1.
        const std::string all = say("ShO"), crossbars = say("ShowObjects \"crsbar\"");
        EXPECT_NE(all.find("CRSBAR_1"), all.npos);
        EXPECT_EQ(all.find("no objects"), all.npos);
        EXPECT_EQ(crossbars.find("PP_KEY1"), crossbars.npos);
        // Cuts out the line with the number of objects and what follows it, so that two listings
        // of different length can be compared.
        const auto count = [](const std::string& text) {
            return text.substr(text.rfind('\n', text.find(" objects count")));
        };
        EXPECT_EQ(count(all), count(crossbars)) << "all are counted";
        EXPECT_EQ(say("ShowObjects \"rrsbar_1\"").find("CRSBAR_1"), std::string::npos);

        // The mainframe's message needs a few ticks to reach the panel's model before it can be
        // shown.
        mainframe.set({CD_ME1, 1}, CCrossbar::SetProgram, TVideoInputNumber(5));
        taskDelay(5);
        EXPECT_NE(say("ShowState \"crsbar_1\"").find("Program: 00000005"), std::string::npos);
        EXPECT_EQ(say("ShM 0"), "\nObject not known !\n");
        EXPECT_EQ(say("ShowMenu \"CRSBAR_1\""), "\nOnShowMenu() not implemented for this object !\n");

        EXPECT_EQ(ask("DebugOn \"nobody\""), -1);
        // Level 3 and selector 9: the call answers 0 for a known name, where the unknown one gave
        // -1.
        EXPECT_EQ(ask("Debug \"CRSBAR_1\", 3, 9"), 0);
        CCrossbar* const crossbar = CDataBase::GetInstance()->GetEntry({CD_ME1, 1});
        EXPECT_EQ(crossbar->GetDebugLevel(), 3u);
        EXPECT_FALSE(crossbar->traces(0xFFFF, 3)) << "selector 9 shows nothing";

        // 79 and 65 are the character codes of the letters O and A. Any other type, such as 88,
        // prints the usage and clears nothing.
        EXPECT_EQ(say("ClearState 88, 1"), "ClearState <KwType>  // 79 = Operational, 65 = Application\n");
        EXPECT_NE(say("ClearState 79, 1").find("Clear Operational CRSBAR_1\n"), std::string::npos);
        EXPECT_EQ(crossbar->value(CCrossbar::SetProgram), 0);
    });
}

// Without their values they would take away the mainframe, the inputs on the keys, or what the operator likes.
TEST_F(ShellTools, SetNothingWhenTheyAreTypedAlone)
{
    live([&](peer::Mainframe&) {
        for (const char* typedAlone : {"SConnMF", "SetAssignment", "CPPersonalSettingsSet", "CPStaticSettingsSet"})
            EXPECT_EQ(shellCall(typedAlone), ERROR) << typedAlone;
    });
}

TEST_F(ShellTools, TestMemoryAndNetwork)
{
    live([&](peer::Mainframe& mainframe) {
        // The shell takes numbers, so the address of this array is typed as one. Three bytes hold
        // no whole word and leave it untouched; 28 bytes are seven words, so words[6] is written
        // and words[7] behind them stays 0.
        u32 words[8] = {};
        EXPECT_EQ(say("MemTest " + std::to_string(reinterpret_cast<Arg>(words)) + ", 3"),
                  "bit test ... passed.\naddress test ... passed.\n");
        EXPECT_EQ(words[0], 0u) << "there was no whole word";
        say("MemTest " + std::to_string(reinterpret_cast<Arg>(words)) + ", 28");
        EXPECT_EQ(words[6], 22u);
        EXPECT_EQ(words[7], 0u);

        // StopLanTest answers whether a test was running: 0 here, 1 after the start below.
        EXPECT_EQ(ask("StopLanTest"), 0);
        const std::string shown = say("StartLanTest");
        taskDelay(15);
        const std::string sent = mainframe.takeCommands();
        // The message begins with its length, low byte first: 45 02 is the 0x0245 that the console
        // reports.
        EXPECT_TRUE(sent.starts_with("set DIAGNOSIS_MF 11 = 45 02 54 68 69 73 ")) << sent;
        EXPECT_NE(takeConsole().find(" send 0245 Bytes\n This text is sent"), std::string::npos);
        say("s_LanTestDebug=1");
        // The length includes its own two bytes, so a message asked to have 1 byte still goes out
        // with 2.
        say("s_SendLanTestLength=1");
        taskDelay(15);
        EXPECT_EQ(mainframe.takeCommands(), "set DIAGNOSIS_MF 11 = 02 00\n");
        EXPECT_EQ(takeConsole(), " 0002.");
        EXPECT_EQ(ask("StopLanTest"), 1);
        // This waits longer than the 15 ticks in which a message arrived before, so a test that
        // still ran would be noticed.
        taskDelay(20);
        EXPECT_EQ(mainframe.takeCommands(), "");
    });
}

}  // namespace
