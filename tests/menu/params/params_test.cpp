/*
 * Checks how the menu's parameters turn the values of objects into text and choices, and changes
 * into messages. Apart from the check of the tables, the tests run inside onPanel(): they put
 * values into objects by feedBack(), tell() or direct writing, then read them through CYMParameter
 * or the list functions. PanelMenu::sent() hands over what was sent since it was last asked, so it
 * is called once to empty it and again to compare. Objects are found by address in the one
 * CDataBase; Device and Channel, with keyword tables of their own, are registered there before
 * parameters are made for them.
 */
#include "com/devices/machine_port.h"
#include "com/effects/channel.h"
#include "com/effects/master.h"
#include "com/memory/memory.h"
#include "com/messages/messages.h"
#include "com/model/async_detector.h"
#include "com/model/bus_correction.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/model/me_settings.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/system/system.h"
#include "menu/params/choices.h"
#include "menu/params/definitions.h"
#include "menu/params/tally.h"
#include "menu/params/times.h"
#include "menu/runtime/command.h"
#include "panel/settings/application.h"
#include "tests/com/messages/tell.h"
#include "tests/menu/pages/panel_menu.h"

namespace {

void setOptions(std::vector<std::pair<int, u8>> options)
{
    // The whole table is told, with 0 for what isn't named, so a call replaces the options of the
    // one before and doesn't add to them. An entry has to be below COUNT, as it is the index.
    std::vector<u8> all(HardwareOptions::COUNT);
    for (const auto& [entry, value] : options)
        all[static_cast<std::size_t>(entry)] = value;
    tell(*CSystem::GetInstance(), CSystem::HWOptions, all);
}

std::string valuesOf(int types)
{
    // A blank follows each number, so that a search for " 192 193 " can't hit part of a longer
    // number.
    std::string values;
    Choices list = GetInputList(types);
    for (const CYMPopupElement* element = list.Elements(); element->text; ++element)
        values += std::to_string(element->value) + " ";
    return values;
}

}  // namespace

// Every list of choices names each value once.
TEST(Params, TablesAreSound)
{
    const auto check = [](const Definitions& table) {
        // A failed ASSERT leaves just this lambda; the other tables are still checked.
        ASSERT_FALSE(table.empty());
        for (const CYMParameterDef& each : table) {
            std::set<int> values;
            for (const CYMPopupElement* element = each.choices; element && element->text; ++element) {
                EXPECT_TRUE(values.insert(element->value).second) << element->text;
                EXPECT_LT(element->line, 4);
            }
            // A definition of form choice needs a fixed list that isn't empty, or a handling that
            // supplies the choices.
            EXPECT_TRUE(each.form != Form::choice || !values.empty() || (each.handling && each.handling->choices));
        }
    };
    for (const CYMMOTypeEntry& type : s_moParameterList) {
        check(type.table);
        // Empty parts are passed over, since check() takes an empty table for a failure.
        for (const CYMParameterDef& each : type.table)
            each.parts.empty() ? void() : check(each.parts);
    }
}

// Keywords that no object has yet: matte sources of other mainframes' keyers, and how a memory runs as a machine.
constexpr Parm s_unknown[]{{MOT_KEY, 110}, {MOT_KEY, 111}, {MOT_EMEM, 65}};
// A choice of these is more than its value: the position that another keyword sets, and a page with choices of its own.
constexpr Parm s_wider[]{{MOT_WIPE, CWipe::PositionCouple}, {MOT_TECHAN, CTECommonVidObj::ShadowCropState}};

TEST(Params, EveryValueHasItsPlace)
{
    onPanel([](PanelMenu&) {
        for (std::size_t type = 0; type < MOT_NONE; ++type) {
            const auto& [name, table, current, isLocal] = s_moParameterList[type];
            const CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(current());
            ASSERT_NE(object, nullptr) << type;
            // The keywords without a place are gathered, so that one failure names them together
            // for the object.
            std::string missing;
            for (const CYMParameterDef& each : table) {
                // A keyword beyond the last of the table gets an empty span, so that of() isn't
                // asked past the end.
                const auto rows = each.kw <= object->keywordTable().last ? object->keywordTable().of(each.kw)
                                                                         : std::span<const Keyword>();
                const bool isTold = each.handling && each.handling->get;
                // rows is asked first because rows[0] is read after it. A value has its place if
                // the definition gets it by a function or if the row has bytes for it.
                const bool isThere = !rows.empty() && (isTold || rows[0].place().size != 0);
                const bool isText = each.handling && each.handling->text && !rows.empty();
                const bool isUnknown = std::ranges::any_of(
                    s_unknown, [&](const Parm& parm) { return parm.type == type && parm.kw == each.kw; });
                if (each.form != Form::event && !isThere && !isText && !isUnknown)
                    missing += std::to_string(each.kw) + " ";
                // The counts are compared where the stored field is read directly; with parts or a
                // function of its own, a definition may count differently.
                if (isThere && !isTold && each.count > 1 && each.parts.empty()) {
                    EXPECT_EQ(rows[0].place().count, each.count) << object->GetName() << " " << int(each.kw);
                }
                const bool isWider = std::ranges::any_of(
                    s_wider, [&](const Parm& parm) { return parm.type == type && parm.kw == each.kw; });
                const bool hasLimits = !rows.empty() && rows[0].rule.high > rows[0].rule.low;
                // One fitting row is enough, as a keyword can have several rows with different
                // rules. Where the first row has no range, the choices aren't compared.
                for (const CYMPopupElement* one = each.choices; hasLimits && !isWider && one && one->text; ++one)
                    EXPECT_TRUE(
                        std::ranges::any_of(rows, [&](const Keyword& row) { return row.rule.allows(one->value); }))
                        << object->GetName() << " " << int(each.kw) << " can't be \"" << one->text << '"';
            }
            EXPECT_EQ(missing, "") << object->GetName();
        }
    });
}

// What the mainframe has told, how it is shown, and what a choice, a typed number or a touch sends.
TEST(Params, ShownAndSent)
{
    enum Act { CHOOSE, TYPE, SWITCH_ON, TRIGGER, TOGGLE };
    // told is fed back unless it is empty, text must be shown then, number goes to the act, and
    // sent is the expected message in hex: device/object.keyword(action) and the data. For
    // CorrContrast, 00 FC is -1024 and shows as -50.0 %; typing 50 sends the index 03 and then ff
    // 03, which is 1023.
    struct Case {
        Parm parm;
        std::vector<u8> told;
        const char* text;
        Act act;
        double number;
        const char* sent;
    };
    const auto at = [](EMOType type, u8 kw, u16 index, u8 cd = Parm::theLast) {
        return Parm{.type = type, .kw = kw, .index = index, .cd = cd};
    };
    // clang-format off
    const Case cases[]{
        // One of several values, and a trigger, name theirs.
        {at(MOT_BUSCORR, CorrReset, 3), {}, "", TRIGGER, 0, "0/2.6(7) 03"},
        {at(MOT_BUSCORR, CorrContrast, 3), {3, 0, 0xFC}, "-50.0 %", TYPE, 50, "0/2.2(1) 03 ff 03"},
        {at(MOT_BUSCORR, CorrUncalibrate, 3), {3, 2}, "off", CHOOSE, 1, "0/2.7(1) 03 01"},
        // The scale isn't what the object allows.
        {at(MOT_RGBCORR, CRgbBusCorrection::RedWhite, 2), {2, 0xFF, 3}, "100.0 %", TYPE, 100, "0/4.4(1) 02 00 04"},
        {{MOT_WIPE, CWipe::Ratio}, {0, 0}, "0.0 %", TYPE, 0, "0/10.26(1) 00 00"},
        // Only functions change these values.
        {at(MOT_MEMISC, CMeMisc::SetMeOutputConfig, 4), {4, 7}, "Clnfeed\nLayer 2", CHOOSE, 8, "0/40.1e(1) 04 08"},
        {at(MOT_MEMISC, CMeMisc::FlexiKeyAssignment, 13, CD_ME2), {1, 5, 1}, "Follow", CHOOSE, 0, "2/40.24(1) 01 05 00"},
        {at(MOT_MFENV, CMfEnvironment::Timing, 1), {1, 0, 0xFE, 0xFF}, "-2", CHOOSE, 0, "22/1.4(1) 01 00 00"},
        {at(MOT_MFENV, CMfEnvironment::SerialTallyOutAssign, 160), {1, 40, 0, 192, 0}, "PP A", CHOOSE, 256, "22/1.21(1) 01 28 00 00 01"},
        {at(MOT_MFASYNC, CAsyncDetector::AsyncInfo, 1), {2, 0, 1}, "Async", CHOOSE, 0, ""},
        {{MOT_APPSET, CAppSettings::ProductionCrop4To3Left}, {0, 0, 0x80, 0xC0}, "-4.0000", TYPE, -3.5, "23/0.30(1) 00 00 60 c0"},
        {{MOT_TRANSI, CTransi::NextTransBits}, {9, 0, 1}, "65544", SWITCH_ON, 1, "0/8.3(1) 0a 00 01"},
        {{MOT_APPSET, CAppSettings::VIntervalBlackHD}, {}, "", SWITCH_ON, 33, "23/0.2c(1) 00 00 00 00 02 00 00 00 00 00 00 00 02 00 00 00"},
        {at(MOT_CPAPPLI, CMpCpApplication::MEDelEnableMask, 9), {}, "33554431", TOGGLE, 0, "21/4.14(1) ff fd ff 01"},
        {at(MOT_TRANSI, CTransi::CompMiscFuncExt, 0), {10, 12, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, "10", CHOOSE, 12, "0/8.20(1) 00 0a 00 00 00 00 00"},
        {at(MOT_XBAR, CCrossbar::MemoPgmHold, 1), {}, "off", CHOOSE, 1, "0/1.7(1) 1e 00 01"},
        {{MOT_KEY, CKey::AutoAlign}, {1}, "off", CHOOSE, 1, "0/20.50(1) 03"},
        {{MOT_WIPE, CWipe::PositionCouple}, {1}, "off", CHOOSE, 0, "0/10.11(1) 00"},
        {at(MOT_EMEM, CMemo::DefineMemo, 0xFF02), {2, 0xFF, 1}, "on", CHOOSE, 0, "1e/0.8(1) 02 ff 00"},
    };
    // clang-format on
    onPanel([&](PanelMenu& menu) {
        attachTo(NORVEX_HD_MAINFRAME);
        // Bits are changed within the value shown. 09 00 01 shows as 65544, without bit 0, so
        // switching on bit 1 sends 0a 00 01. For the toggle the index is the bit: 33554431 without
        // bit 9 goes as ff fd ff 01.
        for (const auto& [parm, told, text, act, number, sent] : cases) {
            const CYMParameter value(parm);
            ASSERT_TRUE(value) << sent;
            if (!told.empty())
                PanelMenu::feedBack(value.GetAddress(), parm.kw, told);
            EXPECT_EQ(value.GetTextValue(), text) << sent;
            // Takes away what feeding back and reading may have sent, so that the comparison below
            // sees the messages of the act alone.
            menu.sent();
            if (act == TYPE)
                value.SetFloatValue(number);
            else if (act == CHOOSE)
                value.SetIntValue(static_cast<int>(number));
            else if (act == TOGGLE)
                value.SetBoolValue(!value.GetBoolValue());
            else if (act == SWITCH_ON)
                value.SetBit(static_cast<int>(number), true);
            else
                value.Trigger();
            // An empty text means that nothing may be sent, as when a value is chosen for
            // AsyncInfo.
            EXPECT_EQ(menu.sent(), sent);
        }
        const CYMParameter isInverted({MOT_KEY, CKey::KeyInvert});
        PanelMenu::feedBack(isInverted.GetAddress(), CKey::KeyMode, {CKey::MASK_KEY});
        PanelMenu::feedBack(isInverted.GetAddress(), CKey::MaskInvert, {1});
        EXPECT_FALSE(isInverted.GetBoolValue());
        // The parameter is kept and asked again with the same values fed back: the answer follows
        // the mainframe attached at that moment, and here the inversion of the mask counts.
        attachTo(ANY_MAINFRAME);
        EXPECT_TRUE(isInverted.GetBoolValue()) << "the mask is";
    });
}

TEST(Params, TallyBits)
{
    onPanel([](PanelMenu&) {
        // The names are the keys, so size() counts different names, and two bits of one name would
        // show up as a list too short.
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

        // With 48 inputs told, "Input 48" must be there and "Input 49" must not.
        setOptions({{HardwareOptions::MF_TYPE, 0x84}, {HardwareOptions::NUM_INPUT, 48}, {38, 0x01}});
        bits = listOf(GetTallyOutBits(false));
        EXPECT_TRUE(bits.contains("M2 A") && bits.contains("Input 48") && bits.contains("Aux 17"));
        EXPECT_FALSE(bits.contains("Input 49") || bits.contains("Aux 18") || bits.contains("PP Utility Bus 1"));
        EXPECT_EQ(listOf(GetTallyInBits(false, true)).size(), 50u);
        // Telling the type alone sets the number of inputs and the other options back to 0, so the
        // lists below belong to this type without them.
        setOptions({{HardwareOptions::MF_TYPE, 0x72}});
        EXPECT_FALSE(listOf(GetTallyOutBits(false)).contains("M2 A"));
        EXPECT_EQ(listOf(GetTallyInBits(false, false)).size(), 18u);
        EXPECT_EQ(listOf(GetTallyInBits(true, false))["Aux39"], 49);
    });
}

TEST(Params, TimesOfEffects)
{
    onPanel([](PanelMenu&) {
        // A second is 300, so a frame is 12 at VS_625 and 10 at VS_525. 306 is one second and half
        // a frame, marked by the star. 700 is two seconds and 10 frames. 22500 is 75 seconds, of
        // which the text has the 15 beyond the minute.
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
            // The standard has to be told before the time is formatted. The last row leaves VS_525
            // in force, and the conversions after the loop rely on its 60 fields a second.
            tell(*environment, 17, {static_cast<u8>(standard), 0});
            EXPECT_EQ(formatTLTime(time, true), text);
        }
        // 3723 seconds are 1:02:03, and 5 * 59 are 59 fields, with the 2 left over dropped. Field
        // 59 is the second one of frame 29. The result has two decimal digits in a byte: frame 29,
        // second 03 with 0x80 added for the second field, minute 02, hour 01.
        EXPECT_EQ(convertTLTime2TC(300 * 3723 + 5 * 59 + 2), 0x29830201) << "the 59th field after 1:02:03";
        EXPECT_EQ(scanTLTime("2:10"), 700);
        // With minutes the sum is 18000 for one minute, 600 for two seconds and 100 for 10 frames.
        EXPECT_EQ(scanTLTime("1:2:10", Until::MINUTES), 18700);
    });
}

TEST(Params, InputsThatCanBeChosen)
{
    onPanel([](PanelMenu&) {
        setOptions(
            {{HardwareOptions::MF_TYPE, 0x80}, {HardwareOptions::NUM_INPUT, 3}, {HardwareOptions::COLBGD_1_8, 5}});
        EXPECT_EQ(valuesOf(INPUTS_PHYSICAL), "1 2 3 ");
        // The 5 told for COLBGD_1_8 has bits 0 and 2 set, which gives 144 and 146 but not 145. The
        // comparison stops after 21 characters, so the 24 at its end may be the beginning of a
        // longer number.
        EXPECT_EQ(valuesOf(INPUTS_OR_NONE).substr(0, 21), "-1 1 2 3 0 144 146 24");
        EXPECT_NE(valuesOf(INPUTS_ALL).find(" 192 193 "), std::string::npos);
        EXPECT_STREQ(GetFixedVidInpName(40), "40");
        EXPECT_STREQ(GetFixedVidInpName(217), "cp1");
        // The same questions for another type: 192 and 193 are no longer offered, and number 40
        // loses its name.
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

TEST(Params, RegistersHaveNames)
{
    onPanel([](PanelMenu&) {
        constexpr TCmdDestObj MASTER{CD_MASTER_MEMORY, 0};
        // A reference, because the names and the type written through it have to reach the table
        // that the list is made from. The lengths copied below include the closing zero.
        TRegisterListEntry& entry = registersOf(MASTER)[5];
        std::memcpy(entry.normName, "OPEN", 5);
        std::memcpy(entry.shortName, "OPN", 4);
        // The list is made anew at each call, so that it shows the entry as it is now, and the
        // text is put together while the list still exists.
        const auto textOf = [&](int number) {
            Choices registers = GetRegisterList(MASTER);
            const CYMPopupElement& element = registers.Elements()[number];
            return element.text ? std::string(element.text) + "/" + element.shortText : "end";
        };
        EXPECT_EQ(textOf(5), "Register 05 : /") << "nobody uses it";
        entry.registerType = SNAPSHOT;
        EXPECT_EQ(textOf(5), "Register 05 : OPEN/OPN");
        // The registers are 0 to 99; element 100 is the one without text that ends the list.
        EXPECT_EQ(textOf(100), "end");
    });
}

// --- objects that the panel doesn't model yet, as they will be: their definitions work as soon as they have rows ---

namespace {

// The text in type begins with its length, as in {2, 'b', 'x'}, and options holds one bit for each
// option that is on.
struct TDevice {
    static constexpr State state = State::own;
    u8 port, type[16];
    Stored<u32> options;
};
struct TChannel {
    static constexpr State state = State::own;
    Stored<float> shadow[4];
    u8 path[14], light[70], enabled;
};

class Device : public CVideoObject, public CPanelMenuIfc {
public:
    // The body runs after live has its initial values. From then on the object reads these bytes,
    // so a test can change its state by writing to live. A copy would still be bound to the bytes
    // of the first object.
    Device() : CVideoObject(keywords()) { bind(State::own, {reinterpret_cast<u8*>(&live), sizeof live}); }
    std::vector<std::string> GetProtocolList() const override { return {"A", "Bx", "Cyz"}; }
    // The numbers are bit positions in options, which is why they may have gaps: 0x28 in live is
    // bits 3 and 5, "Loud" and "Fine".
    std::vector<Option> GetProtocolOptionInfo() const override { return {{0, "Slow"}, {3, "Loud"}, {5, "Fine"}}; }
    TDevice live{1, {2, 'b', 'x'}, 0x28u};

private:
    // Rows and table are static because the table is handed out by reference and has to outlive
    // the call.
    static const KeywordTable& keywords()
    {
        static constexpr Keyword rows[]{{CVtrCtl::Port, AT(TDevice, port), range(0, 8)},
                                        {CVtrCtl::Type, TEXT(TDevice, type), text()},
                                        {CVtrCtl::SetOption, AT(TDevice, options), range(0, 0xFFFFFFFF)}};
        static constexpr KeywordTable table(records<TDevice>(), rows, CVtrCtl::ClearClipList);
        return table;
    }
};

class Channel : public CVideoObject {
public:
    Channel() : CVideoObject(keywords()) { bind(State::own, {reinterpret_cast<u8*>(&live), sizeof live}); }
    TChannel live{{0.5F, 0.25F, 12.3456F, 0.5F}, {}, {}, 0};

private:
    static const KeywordTable& keywords()
    {
        using Kw = CTECommonVidObj;
        // Path and light are plain bytes to this table; what stands at which offset in them is
        // known to the parameter definitions. The range 0 to 15 leaves four bits for enabled.
        static constexpr Keyword rows[]{
            {CTEMaster::Enable, AT(TChannel, enabled), range(0, 15)},
            {Kw::ShadowOffsetXOffsetYScaleOpac, {.actuate = readOnly, .at = AT(TChannel, shadow)}},
            {Kw::ShadowPath, {.actuate = readOnly, .at = TEXT(TChannel, path)}},
            {Kw::Light1, {.actuate = readOnly, .at = TEXT(TChannel, light)}}};
        static constexpr KeywordTable table(records<TChannel>(), rows, Kw::InterpolationMode);
        return table;
    }
};

template <class Object>
Object& add(TCmdDestObj address)
{
    // The database gets the pointer and nothing here deletes the object; the reference returned
    // lets a test go on writing to live.
    auto* const object = new Object;
    CDataBase::GetInstance()->Register(address, "TRIAL", object);
    CDataBase::GetInstance()->EndRegister();
    // The qualified call runs the Init() of CDataBaseEntry itself, even if a derived class
    // overrides it.
    static_cast<CDataBaseEntry*>(object)->CDataBaseEntry::Init(address);
    return *object;
}

}  // namespace

TEST(Params, FollowTheObjectWorkedOn)
{
    onPanel([](PanelMenu&) {
        // The parameter is made at each call, so that it takes the address which holds now.
        const auto addressOf = [](EMOType type) { return CYMParameter({type, 1}).GetAddress(); };
        workOn(Last::ME, 2);
        EXPECT_EQ(addressOf(MOT_EMEM), (TCmdDestObj{CD_MASTER_MEMORY, 0}));
        // The memory's instance is joined with the ME chosen before, so the address becomes that
        // of ME 2 and no longer the master memory.
        workOn(Last::MEMORY, CMemo::INSTANCE);
        EXPECT_EQ(addressOf(MOT_EMEM), (TCmdDestObj{CD_ME2, CMemo::INSTANCE}));

        // The enabled mask of this object tells which channels can be worked on: bit 0 is 0xA1,
        // bit 2 is 0xA3. While it is still 0, the channel chosen stays.
        Channel& master = add<Channel>({CD_ME2, 0xA0});
        workOn(Last::TRANSFORM_CHANNEL, 0xA1);
        EXPECT_EQ(workedOn(Last::TRANSFORM_CHANNEL), 0xA1);
        // With 0x4 the work moves from 0xA1 to 0xA3. When 0xA1 is enabled again it moves back,
        // unless a command has gone to 0xA3 in between. The round without a command has to come
        // first, as the other one leaves 0xA3 chosen.
        for (const bool isUsed : {false, true}) {
            master.live.enabled = 0x4;
            EXPECT_EQ(workedOn(Last::TRANSFORM_CHANNEL), 0xA3);
            if (isUsed)
                CYMCommand(AC_SET_ABSOLUTE, {CD_ME2, 0xA3}, 1).Send(TO_MAINFRAME);
            master.live.enabled = 0xF;
            EXPECT_EQ(workedOn(Last::TRANSFORM_CHANNEL), isUsed ? 0xA3 : 0xA1) << "who works on it has chosen it";
        }
        master.live.enabled = 0x4;
        // The 0xB addresses follow the same mask: bit 2 turns 0xB1 into 0xB3, not into 0xA3.
        workOn(Last::TRANSFORM_CHANNEL, 0xB1);
        EXPECT_EQ(workedOn(Last::TRANSFORM_CHANNEL), 0xB3) << "that of the same channel";
    });
}

TEST(Params, ADevicePortHasProtocolsAndOptions)
{
    onPanel([](PanelMenu& menu) {
        add<Device>({CD_RECORDER, 1});
        const CYMParameter protocol({MOT_MACHINE, CVtrCtl::Type}), options({MOT_MACHINE, CVtrCtl::SetOption});
        // The object holds "bx" and the list of protocols has "Bx"; the spelling of the list is
        // shown, so the match doesn't depend on capitals.
        EXPECT_EQ(protocol.GetTextValue(), "Bx");
        EXPECT_STREQ(options.GetEnumTexts()[1].text, "Loud");
        EXPECT_TRUE(options.GetBit(3) && options.GetBit(5) && !options.GetBit(0));
        menu.sent();
        protocol.Ask();
        EXPECT_EQ(menu.sent(), "1d/1.22(3) 01");
        protocol.SetIntValue(protocol.GetEnumTexts()[2].value);
        options.SetBit(0, true);
        // The protocol goes out as text, with its length 03 before the letters of "Cyz". The
        // option goes as its bit number 00 and 01 for on, not as the whole mask. A bar separates
        // the two messages.
        EXPECT_EQ(menu.sent(), "1d/1.22(1) 00 01 03 43 79 7a | 1d/1.24(1) 00 01");
    });
}

TEST(Params, AChannelHasVectorsPathsAndLights)
{
    onPanel([](PanelMenu& menu) {
        using Kw = CTECommonVidObj;
        Channel& channel = add<Channel>({CD_PP, 0xA1});
        constexpr float BIAS = -0.75F, HUE = 270, FLARE = 0.25F;
        // Copied byte by byte, because offsets such as 38 and 50 aren't aligned for a float.
        std::memcpy(channel.live.path + 8, &BIAS, sizeof BIAS);
        channel.live.path[12] = 2;
        std::memcpy(channel.live.light + 38, &HUE, sizeof HUE);
        std::memcpy(channel.live.light + 50, &FLARE, sizeof FLARE);
        struct Case {
            u8 kw;
            u16 number;
            const char* text;
            double typed;
            const char* sent;
        };
        // The index leads the data and a float follows, lowest byte first. Number 4 of the shadow
        // is a share shown in percent: 0.5 shows as 50.0 %, and 25 is sent as 0.25, which is 00 00
        // 80 3e. The hue isn't scaled: 120 goes as 00 00 f0 42. The type of a path is a single
        // byte.
        for (const auto& [kw, number, text, typed, sent] :
             {Case{Kw::ShadowOffsetXOffsetYScaleOpac, 1, "0.5000", 0.5, "0/a1.36(1) 01 00 00 00 3f"},
              Case{Kw::ShadowOffsetXOffsetYScaleOpac, 3, "12.346", 2, "0/a1.36(1) 03 00 00 00 40"},
              Case{Kw::ShadowOffsetXOffsetYScaleOpac, 4, "50.0 %", 25, "0/a1.36(1) 04 00 00 80 3e"},
              Case{Kw::ShadowPath, Kw::ALL_AXES + Kw::BIAS, "-0.750", 1, "0/a1.3a(1) 13 00 00 80 3f"},
              Case{Kw::ShadowPath, Kw::TYPE, "Curve", 1, "0/a1.3a(1) 04 01"},
              Case{Kw::Light1, Kw::HUE, "270.0 \260", 120, "0/a1.98(1) 0c 00 00 f0 42"},
              Case{Kw::Light1, Kw::FLARE_INTENSITY, "25.0 %", 50, "0/a1.98(1) 0f 00 00 00 3f"}}) {
            const CYMParameter value({.type = MOT_TECHAN, .kw = kw, .index = number});
            EXPECT_EQ(value.GetTextValue(), text);
            menu.sent();
            value.SetFloatValue(typed);
            EXPECT_EQ(menu.sent(), sent);
        }
        // The shadow's numbers count from 1 to 4, so 0 and 5 make no parameter; neither does 6 for
        // the path.
        for (const auto& [kw, number] : {std::pair{Kw::ShadowPath, 6},
                                         {Kw::ShadowOffsetXOffsetYScaleOpac, 0},
                                         {Kw::ShadowOffsetXOffsetYScaleOpac, 5}})
            EXPECT_FALSE(CYMParameter({.type = MOT_TECHAN, .kw = kw, .index = static_cast<u16>(number)})) << number;
    });
}
