// Names and numbers that come from outside: those of the router's sources, and those that editors use.

#include "com/devices/editor.h"
#include "com/devices/external_dve.h"
#include "com/devices/pbus.h"
#include "com/devices/router.h"
#include "platform/io/io.h"
#include "tests/com/model/model_test.h"

namespace {

using OutsideTest = ModelTest;
constexpr TCmdDestObj ROUTER{CD_ROUTER, 1}, NAMES = CExtAuxBusName::ADDRESS, EDITOR{CD_DISK_RECORDER, 1},
                                            PBUS{CD_PBUS, 1}, DVE{CD_DVE, 1};

// Five bytes for each source of the router, with the first name filled in and the others left
// empty. A name longer than five characters would run into the next source.
std::vector<u8> namesFrom(std::string_view first)
{
    std::vector<u8> data(ROUTER_SOURCES * 5);
    std::ranges::copy(first, data.begin());
    return data;
}

// The operator's names, the router's own for each bus, and other ones for the buses that carry sound.
TEST_F(OutsideTest, ARouterSourceHasANameFromOneOfThreeOrigins)
{
    runModel([] {
        const auto& names = get<CExtAuxBusName>(NAMES);
        // Puts the leading bytes of a message, such as the number of the bus, in front of the
        // names.
        const auto after = [](std::initializer_list<u8> start, const std::vector<u8>& rest) {
            std::vector<u8> data(start);
            data.insert(data.end(), rest.begin(), rest.end());
            return data;
        };
        EXPECT_EQ(names.GetInputName(3, 0), "EX0");
        // The message counts sources from 1 and gives the length before the text, while
        // GetInputName takes the bus and a source counted from 0. Of "Camera" four characters are
        // kept.
        send(NAMES, CExtAuxBusName::Name, SET, {1, 6, 'C', 'a', 'm', 'e', 'r', 'a'});
        EXPECT_EQ(names.GetInputName(3, 0), "Came");
        const std::string saved = section(NAMES);
        EXPECT_NE(saved.find("ExtAuxSourceName1 = \"Came\"\r\n"), saved.npos);
        // Names that were never set are saved as well. The key counts from 1 and the name from 0,
        // hence 96 and "EX95".
        EXPECT_NE(saved.find("ExtAuxSourceName96 = \"EX95\"\r\n"), saved.npos);

        // Bus 0 gets a list without names and bus 3 one with "VTR1", so the two buses differ for
        // the same source.
        send(ROUTER, CExtAuxBus::AuxName, AC_ANSWER, after({0}, namesFrom("")));
        send(ROUTER, CExtAuxBus::AuxName, AC_ANSWER, after({3}, namesFrom("VTR1")));
        send(ROUTER, CExtAuxBus::AuxAudio, AC_ANSWER, after({FIRST_ROUTER_BUS, 0}, namesFrom("Mic")));
        EXPECT_EQ(names.GetInputName(3, 0), "VTR1");
        EXPECT_EQ(names.GetInputName(0, 0), "") << "the router has no name for it";
        // Now that sound is enabled, bus 0 shows the name that came for its sound, where it had an
        // empty one before.
        send(ROUTER, CExtAuxBus::AudioEnable, SET, {1});
        EXPECT_EQ(names.GetInputName(0, 0), "Mic");
        // Sources go from 0 to 95 here, and the one after the last has no name.
        EXPECT_EQ(names.GetInputName(3, 96), "");
        EXPECT_EQ(section(NAMES), saved) << "the operator's names are kept";
        send(ROUTER, CExtAuxBus::LevelCount, AC_ANSWER, {0});
        EXPECT_EQ(names.GetInputName(3, 0), "Came") << "and count again when the router has none for each bus";
    });
}

TEST_F(OutsideTest, ARouterWithoutLevelsHasTheSameNamesOnAllBuses)
{
    runModel([] {
        const auto& names = get<CExtAuxBusName>(NAMES);
        // The name starts at byte 8 of 13, so it can have up to five characters.
        const auto block = [](u8 buses, std::string_view name) {  // of the second source
            std::vector<u8> data{buses, 0, 0, 0, 1, 0, 1, 0, 0, 0, 0, 0, 0};
            std::ranges::copy(name, data.begin() + 8);
            return data;
        };
        // Taken before anything is sent, to compare with at the end.
        const std::string operators = section(NAMES);
        send(ROUTER, CExtAuxBus::AuxNameBlock, AC_ANSWER, block(1, "Cam"));
        EXPECT_EQ(names.GetInputName(0, 1), "Cam");
        EXPECT_EQ(names.GetInputName(0, 2), "EX2") << "the operator's, where the router has none";
        EXPECT_EQ(names.GetInputName(14, 1), "Cam");
        send(NAMES, CExtAuxBusName::Name, SET, {2, 4, 'S', 't', 'u', 'd'});
        EXPECT_EQ(names.GetInputName(14, 1), "Stud") << "who names it last";
        // Gives source 2 its first name back. Without this the section would hold "Stud" at the
        // end and differ from the one kept above.
        send(NAMES, CExtAuxBusName::Name, SET, {2, 3, 'E', 'X', '1'});
        send(ROUTER, CExtAuxBus::AuxNameBlock, AC_ANSWER, block(1, "Cam"));
        // From here on the router has levels, and a block counts for its own bus alone: the next
        // one names bus 1 and leaves "Cam" on bus 0.
        send(ROUTER, CExtAuxBus::LevelCount, AC_ANSWER, {2});
        send(ROUTER, CExtAuxBus::AuxNameBlock, AC_ANSWER, block(2, "Mic"));
        EXPECT_EQ(names.GetInputName(0, 1), "Cam");
        EXPECT_EQ(names.GetInputName(1, 1), "Mic");
        EXPECT_EQ(section(NAMES), operators) << "the operator's names are kept";
    });
}

// The router may start anew, and then has no outputs for a while.
TEST_F(OutsideTest, BusesKeepTheirOutputsWhileTheRouterStarts)
{
    runModel([] {
        send(ROUTER, CExtAuxBus::Output, SET, {2, 50});
        send(ROUTER, CExtAuxBus::OutputCount, AC_ANSWER, {0});
        // A check normally brings a value back into its range. With a count of 0 there is no
        // range, and output 50 must outlive it.
        check(ROUTER, CExtAuxBus::Output);
        EXPECT_EQ(get<CExtAuxBus>(ROUTER).value(CExtAuxBus::Output, 2), 50);
    });
}

TEST_F(OutsideTest, TakeWhatDevicesCan)
{
    runModel([] {
        // The cases build on each other: 40 outputs limit the 50 to 40, and the message for bus
        // 15, which isn't there, leaves bus 2 as it was. A port of 9 is limited to 2 when it is
        // set, but taken as it is when the device answers. Numbers in the editor's mapping count
        // from 1, so 3 is read at index 2, and 49 is beyond the last and changes nothing.
        for (const ValueCase& each : std::initializer_list<ValueCase>{
                 {ROUTER, CExtAuxBus::OutputCount, SET, {40}, CExtAuxBus::OutputCount, 40},
                 {ROUTER, CExtAuxBus::Output, SET, {2, 50}, CExtAuxBus::Output, 40, 2},
                 {ROUTER, CExtAuxBus::Output, SET, {15, 3}, CExtAuxBus::Output, 40, 2},
                 {ROUTER, CExtAuxBus::AudioEnable, SET, {1}, CExtAuxBus::AudioEnable, 1},
                 {ROUTER, CExtAuxBus::AudioEnable, SET, {2}, CExtAuxBus::AudioEnable, 0},
                 {{CD_AUX_BUS, 0x92}, CExtAuxBusCom::SetRouter, SET, {200}, CExtAuxBusCom::SetRouter, 96},
                 {{CD_XBAR, 1}, CXBar::Port, SET, {9}, CXBar::Port, 2},
                 {{CD_XBAR, 1}, CXBar::Port, AC_ANSWER, {9}, CXBar::Port, 9},
                 {EDITOR, CVsdCtl::AuxBusMapping, SET, {3, 7}, CVsdCtl::AuxBusMapping, 7, 2},
                 {EDITOR, CVsdCtl::AuxBusMapping, SET, {49, 7}, CVsdCtl::AuxBusMapping, 48, 47},
                 {PBUS, CExtPBus::Activate, SET, {5, 0, 0, 0}, CExtPBus::Activate, 5}}) {
            send(each.object, each.kw, each.argumentClass, each.data);
            EXPECT_EQ(get<CVideoObject>(each.object).value(each.shownBy, each.index), each.after)
                << int{each.object.cd} << ", keyword " << int{each.kw} << testing::PrintToString(each.data);
        }
        // The 9 that came as an answer is still there. The check puts 0 in its place, not the
        // limit of 2 that setting would give.
        check({CD_XBAR, 1}, CXBar::Port);
        EXPECT_EQ(get<CXBar>({CD_XBAR, 1}).value(CXBar::Port), 0);
        const auto& pbus = get<CExtPBus>(PBUS);
        send(PBUS, CExtPBus::TriggerName, SET, {1, 4, 'F', 'a', 's', 't'});
        send(PBUS, CExtPBus::Machine, SET, {2, 8, 'R', 'e', 'c', 'o', 'r', 'd', 'e', 'r'});
        // Nine characters are one too many, so both names from above must stay. "Recorder" has
        // eight and fits.
        for (const auto& [kw, number] : {std::pair{CExtPBus::TriggerName, 1}, {CExtPBus::Machine, 2}})
            send(PBUS, kw, SET, {u8(number), 9, 'N', 'i', 'n', 'e', ' ', 'l', 'o', 'n', 'g'});
        EXPECT_EQ(pbus.textValue(CExtPBus::Machine, 2), "Recorder");
        // Machine 2, trigger 5, and the name it uses: 1 is the name "Fast" that was set above.
        // 0x93 has a built-in name.
        send(PBUS, CExtPBus::Trigger, SET, {2, 5, 1});
        send(PBUS, CExtPBus::Trigger, SET, {2, 6, 0x93});
        EXPECT_EQ(pbus.triggerName(2, 5), "Fast");
        EXPECT_EQ(pbus.triggerName(2, 6), "Rev Play");

        // A count of three, then four bytes for each input. The first becomes the fill and the
        // other two go to extFill, so extNum is 2.
        send(DVE, CExtDve::ExtFill, SET, {3, 4, 0, 0, 0, 5, 0, 0, 0, 6, 0, 0, 0});
        const TExtDve& dve = get<CExtDve>(DVE).record<TExtDve>();
        EXPECT_EQ(std::tuple(dve.fill.input, dve.extFill[0].input, dve.extFill[1].input, dve.extNum),
                  std::tuple(4, 5, 6, 2));
        // A single fill ends the extended one, and the count of further inputs goes back to 0.
        send(DVE, CExtDve::Fill, SET, {9, 0, 0, 0});
        EXPECT_EQ(dve.extNum, 0);
    });
}

TEST_F(OutsideTest, AnEditorHasNumbersOfItsOwn)
{
    runModel([] {
        auto& editor = get<CVsdCtl>(EDITOR);
        // Looks into the shared map and isn't a copy of it: the values read through it change when
        // the file is loaded below.
        const auto inputs = EditorInputMap::of(EditorInputMap::NATIVE);
        EXPECT_EQ(inputs[9], 9);
        // Two lines count here: 9 becomes 0x90, and 0x10, which is 16, becomes 17. Arrow, colon
        // and a comment at the end are allowed, and the other lines don't make the load fail.
        io::writeWhole("/ramdisk/editor.map",
                       "# sources\nmap 9 -> 0x90\nmap 12\nmapping 1 2\nmap 80 1\nmap 0x10:17 # last\n");
        EXPECT_TRUE(EditorInputMap::load("/ramdisk/editor.map", EditorInputMap::NATIVE));
        // A file that can't be found gives false, and the map loaded before stays in force.
        EXPECT_FALSE(EditorInputMap::load("/ramdisk/none.map", EditorInputMap::NATIVE));
        EXPECT_EQ(inputs[9], 0x90);
        EXPECT_EQ(inputs[16], 17);
        editor.AssignInputMap(EditorInputMap::HXL100, CVsdCtl::markedOnes);
        send(EDITOR, CVsdCtl::InputMappingEnab, SET, {1});
        send(EDITOR, CVsdCtl::AuxPvwMode, SET, {0xFF});
        const std::string saved = section(EDITOR);
        // The saved form differs from line to line: the mode is written in hexadecimal, the inputs
        // in decimal. Input10 is place 9 counted from 1, and 144 is 0x90.
        EXPECT_TRUE(saved.starts_with("MeMap = 0,1,2,3,4\r\n"));
        EXPECT_NE(saved.find("AuxPvwMode = ff\r\n"), saved.npos);
        EXPECT_NE(saved.find("Input10 = 144\r\n"), saved.npos);

        // Returns the same section for whatever heading it is asked about, so that the parsed
        // lines end up in the record below and not in the editor.
        struct Reader : CParser {
            TextSection section;
            TextSection DetectSectionKey(std::string_view) override { return section; }
        } reader;
        TVsdCtlApplication read{};
        // Joins the editor's descriptions of its lines with the bytes of the empty record. It has
        // to be set before the heading is parsed, as that is when the section is asked for.
        reader.section = {editor.applicationLines("appli.ini"), {reinterpret_cast<u8*>(&read), sizeof read}};
        reader.ParseLine("[VSDCTL1]");
        // Hands over one line at a time with its line end. The last line needs one too: without it
        // find returns npos, adding 1 gives 0, and the loop would never end.
        for (std::string_view left = saved; !left.empty(); left.remove_prefix(left.find('\n') + 1))
            reader.ParseLine(left.substr(0, left.find('\n') + 1));
        // Compares all bytes, so a setting that is saved but not read back, or the other way
        // round, shows up here.
        EXPECT_EQ(std::memcmp(&read, &editor.record<TVsdCtlApplication>(), sizeof read), 0);
    });
}

}  // namespace
