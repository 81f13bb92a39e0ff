#include "com/messages/messages.h"
#include "com/system/system.h"
#include "menu/params/choices.h"
#include "menu/params/definitions.h"
#include "menu/params/tally.h"
#include "menu/params/times.h"
#include "tests/menu/pages/panel_menu.h"

namespace {

void setOptions(std::vector<std::pair<int, u8>> options)
{
    std::vector<u8> all(HardwareOptions::COUNT);
    for (const auto& [entry, value] : options)
        all[static_cast<std::size_t>(entry)] = value;
    CVideoObjectMsg msg;
    msg.argumentClass = AC_ANSWER;
    msg.destination = {CD_SYSTEM, 1};
    msg.kw = CSystem::HWOptions;
    msg.bfd.actuate = true;
    msg.data = all;
    CSystem::GetInstance()->ParseMessage(msg);
}

std::string valuesOf(int types)
{
    std::string values;
    Choices list = GetInputList(types);
    for (const CYMPopupElement* element = list.Elements(); element->text; ++element)
        values += std::to_string(element->value) + " ";
    return values;
}

}  // namespace

// Every row of every table can be found, and every list of choices names each value once.
TEST(Params, TablesAreSound)
{
    for (const CYMMOTypeEntry& type : s_moParameterList) {
        ASSERT_FALSE(type.table.empty());
        for (std::size_t row = 0; row < type.table.size(); ++row) {
            const CYMParameterDef& each = type.table[row];
            EXPECT_TRUE(row == 0 || type.table[row - 1].kw < each.kw) << int(each.kw);
            EXPECT_TRUE(each.form != Form::choice || (each.choices && each.choices->text)) << int(each.kw);
            std::set<int> values;
            for (const CYMPopupElement* element = each.choices; element && element->text; ++element) {
                EXPECT_TRUE(values.insert(element->value).second) << element->text;
                EXPECT_LT(element->line, 4);
            }
        }
    }
}

TEST(Params, TallyBits)
{
    onPanel([](PanelMenu&) {
        const auto listOf = [](Choices choices) {
            std::map<std::string, int> bits;
            for (const CYMPopupElement* element = choices.Elements(); element->text; ++element)
                bits[element->text] = element->value;
            return bits;
        };
        auto bits = listOf(GetTallyOutBits(true));
        EXPECT_EQ(bits.size(), 337u);
        const std::pair<const char*, int> some[]{{"Input 33", 40},      {"Input 83", 114},      {"Input 96", 237},
                                                 {"Aux 47", 175},       {"ME2 Key 4 Key", 337}, {"MEh Key 1 Fill", 490},
                                                 {"Ext DSK 3 Key", 79}, {"Mon Aux 20", 119},    {"Mon Aux 48", 459}};
        for (const auto& [name, bit] : some)
            EXPECT_EQ(bits[name], bit) << name;

        setOptions({{HardwareOptions::MF_TYPE, 0x84}, {HardwareOptions::NUM_INPUT, 48}, {38, 0x01}});
        bits = listOf(GetTallyOutBits(false));
        EXPECT_TRUE(bits.contains("M2 A") && bits.contains("Input 48") && bits.contains("Aux 17"));
        EXPECT_FALSE(bits.contains("Input 49") || bits.contains("Aux 18") || bits.contains("PP Utility Bus 1"));
        EXPECT_EQ(listOf(GetTallyInBits(false, true)).size(), 50u);
        setOptions({{HardwareOptions::MF_TYPE, 0x72}});
        EXPECT_FALSE(listOf(GetTallyOutBits(false)).contains("M2 A"));
        EXPECT_EQ(listOf(GetTallyInBits(false, false)).size(), 18u);
        EXPECT_EQ(listOf(GetTallyInBits(true, false))["Aux39"], 49);
    });
}

TEST(Params, TimesOfEffects)
{
    onPanel([](PanelMenu&) {
        struct Row {
            EVideoStandard standard;
            double time;
            const char* text;
        };
        // Which of the two rates holds is read from the standard.
        for (const auto& [standard, time, text] : {Row{VS_625, 306, "1:00*"}, Row{VS_625, -300, "-1:00 "},
                                                   Row{VS_525, 22500, "15:00 "}, Row{VS_525, 700, "2:10 "}}) {
            CMfEnvironment* environment = CDataBase::GetInstance()->GetEntry({CD_MAINFRAME, 1});
            ASSERT_NE(environment, nullptr);
            CVideoObjectMsg msg;
            msg.argumentClass = AC_ANSWER;
            msg.destination = {CD_MAINFRAME, 1};
            msg.kw = 17;
            msg.bfd.actuate = true;
            const std::array<u8, 2> value{static_cast<u8>(standard), 0};
            msg.data = value;
            environment->ParseMessage(msg);
            EXPECT_EQ(formatTLTime(time, true), text);
            const int field = standard == VS_625 ? 6 : 5;
            for (int fields = 0; fields < 100000; fields += 997)
                EXPECT_EQ(convertTC2TLTime(convertTLTime2TC(fields * field + 2)), fields * field);
        }
        EXPECT_EQ(scanTLTime("2:10"), 700);
        EXPECT_EQ(scanTLTime("1:2:10", Until::MINUTES), 18700);
    });
}

TEST(Params, InputsThatCanBeChosen)
{
    onPanel([](PanelMenu&) {
        setOptions(
            {{HardwareOptions::MF_TYPE, 0x80}, {HardwareOptions::NUM_INPUT, 3}, {HardwareOptions::COLBGD_1_8, 5}});
        EXPECT_EQ(valuesOf(INPUTS_PHYSICAL), "1 2 3 ");
        EXPECT_EQ(valuesOf(INPUTS_OR_NONE).substr(0, 21), "-1 1 2 3 0 144 146 24");
        EXPECT_NE(valuesOf(INPUTS_ALL).find(" 192 193 "), std::string::npos);
        EXPECT_STREQ(GetFixedVidInpName(40), "40");
        EXPECT_STREQ(GetFixedVidInpName(217), "cp1");
        setOptions({{HardwareOptions::MF_TYPE, 0x70}, {HardwareOptions::NUM_INPUT, 1}});
        EXPECT_EQ(valuesOf(INPUTS_ALL).find(" 192 193 "), std::string::npos);
        EXPECT_STREQ(GetFixedVidInpName(40), "--");
        EXPECT_STREQ(GetFixedVidInpName(212), "cpp");

        const std::tuple<TVideoInputNumber, const char*, const char*> names[]{
            {{255, 2, 33, 2}, "ME2Fill2", "M2F2"},  {{255, 0, 1, 1}, "P/P Pgm", "PPPG"},
            {{255, 4, 32, 1}, "MEhKey1", "MhK1"},   {{255, 0, 0, 0}, "----", "----"},
            {{255, 255, 255, 255}, "none", "none"}, {{255, 5, 1, 1}, "???", "???"},
            {{255, 1, 2, 1}, "???", "???"},         {{249, 0, 0, 0}, "Shift", "Shift"},
        };
        for (const auto& [number, name, shortName] : names) {
            EXPECT_EQ(GetVideoInputName(number, false), name);
            EXPECT_EQ(GetVideoInputName(number, true), shortName);
        }
    });
}
