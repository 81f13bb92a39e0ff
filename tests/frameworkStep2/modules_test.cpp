// Protocol modules: what they say of themselves, which one is loaded, and that one built long ago still works.
#include "frameworkStep2/information.h"
#include "frameworkStep2/timecode.h"
#include "tests/frameworkStep2/services.h"
#include "tests/places.h"

#include <fstream>

namespace {

// Checks how protocol modules are described, chosen and loaded, and beside them the timecode and
// the console. The fixture lays module files into the folders of the board before the services
// start and read the information blocks in them. A panel then opens a protocol by the name in such
// a block, and the test follows data through the module to the cable and back. Faulty files are
// put beside good ones, and what is printed must name them.
class ProtocolModules : public RemoteServices {
protected:
    // Without an overwrite option copy_file throws if the target exists, so a name can be used
    // once in a folder. The number after the dot is the version by which files are compared.
    void put(const std::string& from, const char* in, const std::string& file) const
    {
        fs::create_directories(path(in));
        fs::copy_file(fs::path(PROTOCOL_MODULES) / from, path(in) / file);
    }
    void install() override
    {
        RemoteServices::install();
        put("test/echo", "appli", "echo.1");
        put("test/plain", "drv", "plain.2");
    }
};

}  // namespace

TEST(ProtocolModuleInformation, IsFoundAnywhereInAFile)
{
    const std::string marker = "37re37tr91221cs6#";
    // Joins the fields of a block with bars and ends it with a semicolon, so that a case can be
    // compared as one text.
    const auto told = [](const std::string& file) {
        std::string all;
        for (const ModuleInformation& block : readInformation(file))
            all += block.configuration + '|' + block.application + '|' + block.cep + '|' + block.version + '|' +
                   block.creation + '|' + block.driverCep + ';';
        return all;
    };
    // A block runs from the marker to an ampersand or a double #, and missing fields stay empty.
    // Text after the sixth field does no harm, but an exclamation mark within a field, a missing
    // end or a field of 200 characters drops the block; 199 are allowed. A dropped block must not
    // hide the one after it.
    const std::vector<std::pair<std::string, std::string>> cases{
        {marker + "/a/b#app#/app#1.0#1 May 2004#&", "/a/b|app|/app|1.0|1 May 2004|;"},
        {marker + "a#b#c#d#e#f#&" + marker + "g#h#&", "a|b|c|d|e|f;g|h||||;"},
        {marker + "a#b#c#d#e#f#!?\1 rest#x&#&" + marker + "g#&", "a|b|c|d|e|f;g|||||;"},
        {marker + "a#b##" + marker + "g#&", "a|b||||;"},
        {"37re" + marker + "a#&", "a|||||;"},
        {marker + "a#b!#c#&" + marker + "g#&", "g|||||;"},
        {marker + "&" + marker + "#b#&", "|b||||;"},
        {marker + "a#b#c", ""},
        {marker + std::string(200, 'a') + "#&" + marker + std::string(199, 'a') + "#&",
         std::string(199, 'a') + "|||||;"},
        {"", ""},
    };
    for (const auto& [file, wanted] : cases)
        EXPECT_EQ(told(file), wanted) << file;
}

TEST_F(ProtocolModules, OneThatWasBuiltLongAgoStillWorks)
{
    liveWithServices([](PanelEnd& panel) {
        board::Cable& cable = board::serial(1);
        ASSERT_EQ(panel.open(2, "/test/echo", {1}), 0);
        panel.sendData(2, "?");
        EXPECT_EQ(panel.nextData(2, 100), "ARNrWSCTGFEUDd idle");
        EXPECT_TRUE(panel.activate(2));
        panel.sendData(2, "?");
        EXPECT_EQ(panel.nextData(2, 100), "ARNrWSCTGFEUDdad active");
        panel.sendData(2, "to the device");
        taskDelay(20);
        EXPECT_EQ(cable.take(), "to the device");
        cable.send("x");
        EXPECT_EQ(panel.nextData(2, 20), "port x");
        cable.sendBreak();
        EXPECT_EQ(panel.nextData(2, 20), "port break");
        // Nothing more is sent on the cable: the port reports by itself that it is alive again,
        // hence the longer wait.
        EXPECT_EQ(panel.nextData(2, 500), "port alive");
        EXPECT_TRUE(panel.terminate(2));
    });
}

TEST_F(ProtocolModules, TheNewestOneServesAndBadOnesAreNamed)
{
    put("test/echo", "appli", "echo.9");    // it offers another version than its name says
    put("test/echo", "appli", "broken.1");  // a part of it is missing
    // Cuts off the end but leaves the file present, so that the loader has to notice the missing
    // part.
    fs::resize_file(path("appli") / "broken.1", fs::file_size(path("appli") / "broken.1") - 100);
    std::ofstream(path("appli") / "notes.txt") << "Don't forget the milk.";
    // The description is in order but no code follows, so the file is listed and fails only when
    // it is opened.
    std::ofstream(path("appli") / "text.99") << "37re37tr91221cs6#/test/text#text#/app/text#1#2026#&";
    std::ofstream(path("appli") / "bare") << "37re37tr91221cs6#/test/bare#bare#/app/bare#1#2026#&";
    std::ofstream(path("appli") / "late.1")
        << "37re37tr91221cs6#/test/a#a#/app/a#1#2026##37re37tr91221cs6#/test/b#b#/app/b#1#2026##";
    // A folder whose name looks like that of a module must not disturb the search.
    fs::create_directories(path("appli") / "folder.1");
    liveWithServices([this](PanelEnd& panel) {
        EXPECT_NE(printed.find("/flash/appli/notes.txt is no protocol module"), printed.npos);
        EXPECT_NE(printed.find("/flash/appli/late.1: only 1 of its 2 protocols can be read"), printed.npos);
        EXPECT_EQ(printed.find("devices.1: only"), printed.npos);
        // echo.1 would work, but the higher number is chosen and its failure is final: there is no
        // return to the older file.
        EXPECT_EQ(panel.open(1, "/test/echo", {1}), 5);
        EXPECT_NE(printed.find("file echo.9 failed"), printed.npos);
        EXPECT_EQ(panel.open(1, "/test/text", {1}), 5);
        EXPECT_NE(printed.find("text.99"), printed.npos);
        EXPECT_EQ(panel.open(1, "/test/bare", {1}), 5);
        EXPECT_NE(printed.find("Search BAREStart__Fv in file bare failed"), printed.npos) << "a name needs no number";
        // Clears the text of the start, so that the next message can only come from this
        // StartLoader.
        takePrinted();
        shellCall("StartLoader \"broken.1\"");
        EXPECT_NE(printed.find("broken.1: a part of the file is missing"), printed.npos);
        EXPECT_EQ(panel.open(1, "/satpanel/serial", {1}), 0) << "the others work";
    });
}

TEST(Timecode, KeepsItsFieldsInAllForms)
{
    EXPECT_EQ(CTimecode(1u, 0, 0, 0, 0, 50, 0).fields(), 180000u);
    // Drop frame leaves out two frames, four fields, in each minute but every tenth: 216000 - 54 *
    // 4 = 215784. So minute 1 begins with frame 2, and the next line gets 3600 + 4 - 4 = 3600.
    EXPECT_EQ(CTimecode(1u, 0, 0, 0, 0, 60, 1).fields(), 215784u);
    EXPECT_EQ(CTimecode(0u, 1, 0, 2, 0, 60, 1).fields(), 3600u);
    for (const u8 rate : {u8(50), u8(60)})
        for (const u8 drop : {u8(0), u8(1)})
            for (u32 minute = 0; minute < 24 * 60; minute += 7)
                for (const u8 frame : {u8(2), u8(24)}) {
                    const CTimecode time(minute / 60, u8(minute % 60), 59, frame, 1, rate, drop);
                    u32 hours;
                    u8 minutes, seconds, frames, field;
                    time.getHMS(hours, minutes, seconds, frames, field);
                    ASSERT_EQ(hours * 60 + minutes, minute);
                    ASSERT_TRUE(seconds == 59 && frames == frame && field == 1);
                    u8 sony[4], es[6] = {};
                    time.getSONY(sony);
                    time.getEShigh(es);
                    // Begins with 50 and no drop, and only the rate is passed on below, so the
                    // drop flag has to travel in the packed bytes.
                    CTimecode back(0u, 0, 0, 0, 0, 50, 0);
                    back.putSONY(sony, rate);
                    ASSERT_EQ(back.fields(), time.fields());
                    back.putEShigh(es, rate);
                    ASSERT_EQ(back.fields(), time.fields());
                }
    // The bytes hold decimal digits, and 99 is no hour of a day. The text shows 00 for it, while
    // the packed form wraps it: 99 - 4 * 24 = 3.
    const CTimecode late(u8(0x99), 0x12, 0x34, 0x05, 50, 0);
    char text[12] = "";
    EXPECT_EQ(late.GetText(text, 0x0F) - text, 11);
    EXPECT_STREQ(text, "00:12:34:05");
    u8 sony[4];
    late.getSONY(sony);
    EXPECT_EQ(sony[3], 0x03);
}

TEST_F(RemoteServices, TheConsoleSendsToAnyEndPoint)
{
    liveWithServices([this](PanelEnd&) {
        // The input is laid ready before the console starts. SendMsg(#3) sends the message stored
        // by DefMsg and names no address, yet it must reach the same end point as the one before.
        io::consoleFeed("FindAddr=/srv/cfgmgr;\nSendMsg(10001)=1,2,ff\nDefMsg(3)=1,2;\nSendMsg(#3);\nsing\nQ;\n");
        takePrinted();
        shellCall("StartConsoleMta");
        taskDelay(10);
        const std::string said = takePrinted();
        const std::string sent = "\nConsole Mta sent msg to::0x00:01:0001";
        EXPECT_NE(said.find("\n0x00010001" + sent + sent + "\nI don't know what that is. Try again\n\nQuitting"),
                  said.npos)
            << said;
    });
}
