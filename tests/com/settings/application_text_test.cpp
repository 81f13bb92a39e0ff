// The application's file: what is written can be read back, and whatever else stands there does no harm.

#include "com/core/text.h"
#include "com/settings/application_text.h"
#include "tests/com/core/all_objects.h"
#include "tests/com/core/board_test.h"

#include <algorithm>
#include <random>

namespace {

class SettingsReader : public CParser {
public:
    explicit SettingsReader(TAppSet& to) : settings(to) {}

    void read(std::string_view text)
    {
        for (std::size_t end = 0; !text.empty(); text.remove_prefix(end)) {
            end = std::min(text.find('\n'), text.size() - 1) + 1;
            ParseLine(text.substr(0, end));
        }
    }

private:
    TextSection DetectSectionKey(std::string_view name) override { return applicationSection(name, settings); }

    TAppSet& settings;
};

class ApplicationTextTest : public BoardTest {
protected:
    static TAppSet read(std::string_view text)
    {
        TAppSet settings{};
        SettingsReader(settings).read(text);
        return settings;
    }
    static bool same(const TAppSet& one, const TAppSet& other) { return std::memcmp(&one, &other, sizeof one) == 0; }
};

// Whatever a record holds, its text gives one that stays the same for good.
TEST_F(ApplicationTextTest, ReadsBackWhatItWrites)
{
    run([] {
        std::minstd_rand chance(7);
        for (int i = 0; i < 20; ++i) {
            TAppSet settings;
            for (u8& byte : std::span(reinterpret_cast<u8*>(&settings), sizeof settings))
                byte = static_cast<u8>(i % 2 == 0 ? chance() >> 8 : chance() >> 8 & 1);  // all values, or sound ones
            for (Stored<float>& edge : settings.productionCrop)
                edge = static_cast<float>(chance() % 20000) / 1000 - 10;
            const TAppSet first = read(applicationText(settings, 0));
            const std::string text = applicationText(first, 0);
            EXPECT_TRUE(same(read(text), first)) << "round " << i;
            for (std::string_view left = text; !left.empty(); left.remove_prefix(left.find('\n') + 1))
                ASSERT_LE(left.find("\r\n"), 157u) << left.substr(0, 160);
        }
    });
}

// Mainframes of all ages read it.
TEST_F(ApplicationTextTest, LooksAsItAlwaysDid)
{
    static constexpr const char* PIECES[] = {
        "\r\n[Location]\r\nName = \"Tom's\"\r\nPath = \"\"\r\nServerIP = \"10.1.2.3\"\r\nReportIP = \"0.0.0.0\"\r\n\r\n"
        "[Resources]\r\n\r\n[GlobalSettings]\r\nGpiEnable = 0\r\n",
        "AkaAutoColor = \"Green\";        (\"Blue\", \"Green\")\r\n"
        "AkaAlignMode = \"Default\";   (\"Default\", \"AlignMode1\")\r\nAuxEnable = 0\r\n"
        "VIntervalBlackHD = \"0x0 0xff\" ;Bit0-> AUX1...AUX20, PP_Pgm, PP_Pvw, PP_Cln, ME1_Pgm...ME3_Cln <- Bit31, "
        "Bit32-> AUX21...AUX38\r\nDskOptionEnable = 0\r\n",
        "VideoStore_VKLevel = 400\r\n\r\n[Dve1]\r\n\r\nEffectIdent1 = \"\"\r\nEffectAssign1 = 0\r\nReverse1 = 0\r\n"
        "Start1 = \"00:00:00:00\"\r\nEnd1 = \"00:00:00:00\"\r\n\r\nEffectIdent2",
        "End99 = \"00:00:00:00\"\r\n\r\nAuxBusMap = 0,0,",
        "KeyBusCoupled = 0\r\n\r\n[MiscPP]\r\nOperationMode = 0\r\n",
        "PvwAssignment = 0,1\r\n[MiscME1]\r\n",
        "PvwAssignment = 0,1\r\n\r\n[InputBlack]\r\nThe4CharId = \"\"\r\nThe8CharId = \"\"\r\nCoupledKey = "
        "0\r\n\r\n[Input01]",
        "RealInput = 0\r\n\r\n[InputVSTORE1]\r\n",
        "CoupledKey = 0\r\n\r\n\r\n\r\n[Gpi1]\r\nName = \"\"\r\nFunction = 0\r\nCommand = \" 0  0  0 ",
        " 0\"\r\n\r\n[AUX1]\r\nAuxCoupled = \"00 00 00 00\"\r\n",
        "CenterCrossVPos = 0\r\n\r\n\r\n\r\n[Gpo1]\r\nName = \"\"\r\nEvent = \"19 18 02 0001 0200\"\r\n",
        "0000\"\r\n\r\n\r\n[Tally_System0]\r\nTallyIndex = 0,4194304,0,0,0,0\r\n",
        "\r\n\r\n\r\n[ProductionCrop]\r\nCrop4To3Left= \"-4.180000\"\r\n",
        "\r\n\r\n\r\n[VtrCtl1]\r\nWorkingFolder = \"\"\r\n",
    };
    run([] {
        TAppSet settings{};
        CAppSettings::ClearAppSettings(settings, CAppSettings::CONTENT);
        storeText(settings.name, "Tom\"s");
        settings.serverAddress = 0x0302010A;
        settings.akaAutoColor = 1;
        settings.vIntervalBlackHD[1] = 255;
        settings.gpo[0].trigger = {{CD_TALLY, 2}, 0x19, 0, 1, 0x200};
        settings.productionCrop[0] = -4.18F;
        const std::string text = applicationText(settings, 0);
        EXPECT_EQ(std::ranges::count(text, '['), 406);
        std::size_t place = 0;
        for (const char* piece : PIECES) {
            const auto found = text.find(piece, place);
            ASSERT_NE(found, text.npos) << piece << "\nbehind\n" << text.substr(place, 300);
            place = found;
        }
        EXPECT_TRUE(text.ends_with("[VtrCtl4]\r\nWorkingFolder = \"\"\r\n\r\n"));
    });
}

// A file that ends too early is taken as far as it goes.
TEST_F(ApplicationTextTest, TakesWhatArrivedOfAFile)
{
    run([] {
        TAppSet settings;
        std::ranges::fill(std::span(reinterpret_cast<u8*>(&settings), sizeof settings), u8{1});
        const std::string text = applicationText(settings, 0);
        for (std::size_t length = 0; length < text.size(); length += 211) {
            const auto whole = text.rfind('\n', length) + 1;
            const TAppSet cut = read(std::string_view(text).substr(0, length));
            const TAppSet lines = read(std::string_view(text).substr(0, whole));
            const auto* const one = reinterpret_cast<const u8*>(&cut);
            const auto* const other = reinterpret_cast<const u8*>(&lines);
            int differences = 0;
            for (std::size_t i = 0; i < sizeof cut; ++i)
                differences += one[i] != other[i];
            ASSERT_LE(differences, 48) << "more than the last line changed at " << length;
        }
    });
}

TEST_F(ApplicationTextTest, TakesOnlyWhatALineMayHold)
{
    struct Case {
        std::string text;
        std::function<long(const TAppSet&)> value;
        long expected;
        std::string report = "";
    };
    const auto effect = [](const TAppSet& s) -> const effectInfoType& { return s.dve[1].effects[2]; };
    const auto global = [](std::string_view line) { return "[GlobalSettings]\r\n" + std::string(line); };
    const Case cases[] = {
        {global("HalfMeCoupledTo = 3"), [](auto& s) { return s.halfMeCoupledTo; }, 3},
        {global("HalfMeCoupledTo=256"), [](auto& s) { return s.halfMeCoupledTo; }, 0, "byte parameter out of range"},
        {global("ColorLimit = 010 ; octal"), [](auto& s) { return s.colorLimit; }, 8},
        {global("ColorLimit = 4096"), [](auto& s) { return s.colorLimit; }, 0, "unsigned 12bit parameter out of range"},
        {global("GpiEnable = \"1\""), [](auto& s) { return s.gpiEnable; }, 0, "bool parameter expected"},
        {global("GpiEnabled = 1"), [](auto& s) { return s.gpiEnable; }, 0, "illegal entry key name"},
        {"GpiEnable = 1", [](auto& s) { return s.gpiEnable; }, 0, "illegal entry key name"},
        {global("AkaAutoColor = \"green\""), [](auto& s) { return s.akaAutoColor; }, 1},
        {global("AkaAutoColor = \"Red\""), [](auto& s) { return s.akaAutoColor; }, 0},
        {global("AkaAutoColor = 1"), [](auto& s) { return s.akaAutoColor; }, 0, "illegal type, string expected"},
        {global("VIntervalBlackHD = \"0x12 ff\""), [](auto& s) { return s.vIntervalBlackHD[1]; }, 255},
        {"[Dve2]\nEffectIdent3 = \"ABCDEFGHIJKLMN\"", [=](auto& s) { return effect(s).identifier[0]; }, 11},
        {"[Dve2]\nStart3 = \"10:20\"", [=](auto& s) { return effect(s).start.minutes + effect(s).start.fields; }, 20},
        {"[Dve1]\nEffectAssign3 = 255", [](auto& s) { return s.dve[0].effects[2].assignment; }, 255},
        {"[Dve1]\nEffectAssign3 = 300", [](auto& s) { return s.dve[0].effects[2].assignment; }, 0},
        {"[Dve2]\nEffectAssign3 = 300", [=](auto& s) { return effect(s).assignment; }, 0, "byte parameter"},
        {"[Dve2]\nReverse3 = 2", [=](auto& s) { return effect(s).reverse; }, 0, "bool parameter out of range"},
        {"[Dve2]\nEffectAssign100 = 5", [=](auto& s) { return effect(s).assignment; }, 0},
        {"[Dve1]\nAuxBusMap = 1-3,\n 9 - 7, 5",
         [](auto& s) { return s.dve[0].auxBusMap[4] * 10 + s.dve[0].auxBusMap[6]; }, 85},
        {"[Dve1]\nAuxBusMap = 0-2000000000", [](auto& s) { return s.dve[0].auxBusMap[47]; }, 47},
        {"[Gpi2]\nCommand = \"1 2 3\"", [](auto& s) { return s.gpi[1].command[2] + s.gpi[1].command[3]; }, 3},
        {"[Gpi2]\nCommand = \"1 100\"", [](auto& s) { return s.gpi[1].command[0]; }, 0},
        {"[Gpo3]\nEvent = \"19 21 05\"", [](auto& s) { return s.gpo[2].trigger.source.word(); }, 0x521},
        {"[Gpo3]\nState = \"\"", [](auto& s) { return s.gpo[2].represented.source.word(); }, 0xFFFF},
        {"[Tally_System4]\nTallyIndex = 1,2,3,4,5,6,7,8", [](auto& s) { return s.tally[4].indexes[5]; }, 6},
        {"[Tally_System4]\nTallyIndex = 1-2000000000", [](auto& s) { return s.tally[4].indexes[5]; }, 6},
        {"[ProductionCrop]\nCrop4To3Left = \"left\"", [](auto& s) { return s.productionCrop[0] * 1000; }, 0},
        {"[ProductionCrop]\nCrop4To3Left = \"-3.5\"", [](auto& s) { return s.productionCrop[0] * 1000; }, -3500},
        {"[Location]\nServerIP = \"10.1.2.3\"", [](auto& s) { return s.serverAddress; }, 0x0302010A},
        {"[Location]\nServerIP = \"10.1.2.300\"", [](auto& s) { return s.serverAddress; }, 0},
        {"[Resources]\nMe = 0-4", [](auto&) { return 0; }, 0, "resource not in [PP,ME1-ME4]"},
        {"[InputVR03]\nRealInput = 7", [](auto& s) { return s.inputs[142].realInput; }, 7},
        {"[InputWhite]\nRealInput = 7", [](auto& s) { return s.inputs[161].realInput; }, 0, "illegal entry key name"},
        {"[Nothing]\nName = \"A\"", [](auto& s) { return s.name[0]; }, 0, "illegal section key name"},
        {"[Location]\nName = \"A;,B\" ; comment", [](auto& s) { return s.name[0]; }, 4},
        {"[Location]\nName = \"A", [](auto& s) { return s.name[0]; }, 0},
        {"[Location]\nName = \"" + std::string(109, 'A') + '"', [](auto& s) { return s.name[1]; }, 'A'},
        {"[Location]\nName = \"" + std::string(110, 'A') + '"', [](auto& s) { return s.name[1]; }, 0,
         "String too long"},
        {"[Location]\nName = \"" + std::string(110, 'A'), [](auto& s) { return s.name[1]; }, 0, "String too long"},
        {global("ColorLimit = " + std::string(21, '0')), [](auto& s) { return s.colorLimit; }, 0, "Integer too long"},
    };
    run([&] {
        public_sparserError = 1;
        for (const Case& one : cases) {
            takeConsole();
            EXPECT_EQ(one.value(read(one.text)), one.expected) << one.text;
            const std::string report = takeConsole();
            EXPECT_TRUE(one.report.empty() ? report.find("rror, ") == report.npos
                                           : report.find(one.report) != report.npos)
                << one.text << "\n"
                << report;
        }
        public_sparserError = 0;
    });
}

TEST_F(ApplicationTextTest, ListsTheObjectsOfTheApplication)
{
    run([] {
        CDataBase& database = *CDataBase::GetInstance();
        const auto add = [&](u8 cd, int first, int last, int step, unsigned application) {
            for (int co = first; co <= last; co += step)
                database.Register({cd, static_cast<u8>(co)}, "X", new CMFMisc, application);
        };
        add(CD_ME2, 1, 3, 1, 0);
        add(CD_PP, 1, 1, 1, 0);
        add(CD_AUX_BUS, 1, 3, 1, 0);
        add(CD_AUX_BUS, 5, 5, 1, 0);
        add(CD_AUX_BUS, 7, 9, 1, 0);
        add(CD_AUX_BUS, 20, 20, 1, 1);
        add(CD_INPUT, 1, 79, 2, 0);
        database.EndRegister();
        const std::string text = applicationText({}, 0);
        const auto from = text.find("[Resources]");
        EXPECT_EQ(text.substr(from, text.find("[GlobalSettings]") - from),
                  "[Resources]\r\nMe = 0,2\r\nAux = 1-3,5,7-9\r\n"
                  "VideoInput = 1,3,5,7,9,11,13,15,17,19,21,23,25,27,29,31,33,35,\r\n"
                  "   37,39,41,43,45,47,49,51,53,55,57,59,61,63,65,67,69,71,73,75,\r\n   77,79\r\n\r\n");
        CDataBase::DeleteInstance();
    });
}

}  // namespace
