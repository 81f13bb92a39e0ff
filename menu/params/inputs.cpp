#include "menu/params/inputs.h"

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/model/input.h"
#include "com/system/system.h"

#include <algorithm>

namespace {

constexpr const char* meNames[]{"P/P", "ME1", "ME2", "ME3", "MEh"};
constexpr const char* shortMeNames[]{"PP", "M1", "M2", "M3", "Mh"};
constexpr std::size_t LONGEST_NAME = 15;

}  // namespace

// --- names ---

std::string GetVideoInputName(u8 input, bool shortIdent)
{
    constexpr u8 SHIFT = 249, SHIFT_3 = 250;
    if (input == SHIFT || input == SHIFT_3)
        return input == SHIFT ? "Shift" : "Shift-3";
    const CVideoInput* const object = CDataBase::GetInstance()->GetEntry({CD_INPUT, input});
    if (!object)
        return "???";
    return std::string(shortIdent ? object->GetIdent() : object->GetLongIdent()).substr(0, LONGEST_NAME);
}

std::string GetVideoInputName(TVideoInputNumber number, bool shortForm)
{
    if (!number.isExtended())
        return GetVideoInputName(number.input);
    const auto all = [&](u8 value) { return number.me == value && number.source == value && number.signal == value; };
    if (all(0) || all(0xFF))
        return all(0) ? "----" : "none";
    const bool isBus = number.source == 1, isKey = number.source >= 32 && number.source <= 35;
    const bool isSecond = number.signal == 2;
    if (number.me >= std::size(meNames) || !(isBus || isKey) || !(isSecond || number.signal == 1))
        return "???";
    const std::string me = shortForm ? shortMeNames[number.me] : meNames[number.me];
    if (isBus)
        return me + (shortForm ? isSecond ? "PS" : "PG" : isSecond ? " Pst" : " Pgm");
    return me + (shortForm ? isSecond ? "F" : "K" : isSecond ? "Fill" : "Key") + std::to_string(number.source - 31);
}

const char* GetFixedVidInpName(u8 number)
{
    struct Row {
        u8 first, last;
        bool isHD, isSD;
        const char* names[8];
    };
    // clang-format off
    static constexpr Row rows[]{
        {  0,   0, true,  true,  {"c0"}},
        {137, 140, true,  true,  {"r0", "r1", "r2", "r3"}},
        {141, 142, true,  false, {"r4", "r5"}},
        {144, 146, true,  true,  {"c1", "c2", "c3"}},
        {152, 153, true,  false, {"cm", "ct"}},
        {160, 161, true,  true,  {"m0", "m1"}},
        {162, 164, true,  false, {"m2", "m3", "mh"}},
        {176, 177, true,  true,  {"p0", "p1"}},
        {178, 180, true,  false, {"p2", "p3", "ph"}},
        {192, 199, true,  false, {"px1", "px2", "1x1", "1x2", "2x1", "2x2", "3x1", "3x2"}},
        {208, 209, true,  true,  {"fp", "f1"}},
        {210, 212, true,  false, {"f2", "f3", "fh"}},
        {212, 212, false, true,  {"cpp"}},
        {215, 215, false, true,  {"cp1"}},
        {216, 220, true,  false, {"cpp", "cp1", "cp2", "cp3", "cph"}},
        {224, 231, true,  true,  {"v0", "v1", "v2", "v3", "v4", "v5", "v6", "v7"}},
        {232, 239, true,  true,  {"v8", "v9", "vA", "vB", "vC", "vD", "vE", "vF"}},
        {240, 240, true,  true,  {"c4"}},
        {241, 242, true,  false, {"fk1", "fk2"}},
        {249, 250, true,  true,  {"  ", "  "}},
        {255, 255, true,  true,  {"  "}},
    };
    // clang-format on
    static const auto numbers = [] {
        std::array<std::string, 97> all;
        for (std::size_t input = 0; input < all.size(); ++input)
            all[input] = std::to_string(input);
        return all;
    }();
    const bool isHD = CSystem::GetInstance()->IsNorvexVO_DI();
    if (number >= 1 && number <= (isHD ? 96 : 32))
        return numbers[number].c_str();
    for (const Row& row : rows)
        if (number >= row.first && number <= row.last && (isHD ? row.isHD : row.isSD))
            return row.names[number - row.first];
    return "--";
}

// --- choices ---

Choices::Choices(const CYMPopupElement* constant)
{
    for (; constant && constant->text; ++constant)
        Add(constant->text, constant->shortText ? constant->shortText : "", constant->value, constant->line);
}

void Choices::Add(std::string text, std::string shortText, int value, int line)
{
    m_choices.push_back({std::move(text), std::move(shortText), value, line});
}

const CYMPopupElement* Choices::Elements()
{
    m_elements.clear();
    for (const Choice& each : m_choices)
        m_elements.push_back({each.text.c_str(), each.shortText.c_str(), each.line, each.value});
    m_elements.push_back({});
    return m_elements.data();
}

std::string Choices::TextOf(int value) const
{
    const auto found = std::ranges::find(m_choices, value, &Choice::value);
    return found != m_choices.end() ? found->text : "";
}

namespace {

using Options = HardwareOptions;
enum Test : u8 { ALWAYS, COUNT, BIT };
enum Mainframe : u8 { ANY, SD, HD };

// Inputs in a row: the second one needs twice the threshold's bit, or one more of the count.
struct Offered {
    u8 first, last;
    u8 types;
    Mainframe mainframe = ANY;
    Test test = ALWAYS;
    u8 option = 0, threshold = 0;
};
// clang-format off
constexpr Offered s_inputList[]{
    {  1,  96, 0x17, ANY, COUNT, Options::NUM_INPUT,      1},
    {  0,   0, 0x12},
    {144, 146, 0x13, ANY, BIT,   Options::COLBGD_1_8,     1},
    {152, 152, 0x13, ANY, BIT,   Options::COLBGD_ME,      1},
    {153, 153, 0x13, ANY, BIT,   Options::COLBGD_1_8,     0x80},
    {240, 240, 0x12},
    {137, 142, 0x13, ANY, BIT,   Options::RAMREC_CHANNEL, 1},
    // the signals of each M/E: main, clean feed, utilities, preview
    {160, 160, 0x13}, {208, 208, 0x13}, {192, 193, 0x13, HD}, {176, 176, 0x13}, {212, 212, 0x13, SD}, {216, 216, 0x13, HD},
    {161, 161, 0x13}, {209, 209, 0x13}, {194, 195, 0x13, HD}, {177, 177, 0x13}, {215, 215, 0x13, SD}, {217, 217, 0x13, HD},
    {162, 162, 0x13}, {210, 210, 0x13}, {196, 197, 0x13, HD}, {178, 178, 0x13}, {218, 218, 0x13, SD}, {218, 218, 0x13, HD},
    {163, 163, 0x13}, {198, 199, 0x13, HD}, {211, 211, 0x13}, {179, 179, 0x13}, {221, 221, 0x13, SD}, {219, 219, 0x13, HD},
    {164, 164, 0x13, HD}, {212, 212, 0x13, HD}, {180, 180, 0x13, HD}, {220, 220, 0x13, HD},
    {241, 242, 0x03},
    {224, 239, 0x03},
};
// clang-format on

bool isFitted(const Offered& row, int place, const CSystem& system)
{
    const bool isHere = row.mainframe == ANY || (row.mainframe == HD ? system.IsNorvexVO_DI() : system.IsNorvexMF_SD());
    const u8 option = system.GetSOVecIdx(row.option);
    return isHere && (row.test == ALWAYS ||
                      (row.test == COUNT ? option >= row.threshold + place : (option & row.threshold << place) != 0));
}

}  // namespace

Choices GetInputList(int types)
{
    Choices list;
    const CSystem* system = CSystem::GetInstance();
    const auto add = [&list](TVideoInputNumber number) {
        const std::string name = GetVideoInputName(number);
        list.Add(name, name, static_cast<int>(number.number()));
    };
    if (types == INPUTS_EVERYTHING || types & INPUTS_NONE)
        add({0xFF, 0xFF, 0xFF, 0xFF});
    for (const Offered& row : s_inputList)
        for (int place = 0; place <= row.last - row.first; ++place)
            if ((types == INPUTS_EVERYTHING || types & row.types) && isFitted(row, place, *system))
                add({static_cast<u8>(row.first + place), 0, 0, 0});
    return list;
}

Choices GetRegisterList(TCmdDestObj memory)
{
    Choices list;
    const CMemo* const names = CDataBase::GetInstance()->GetEntry(memory);
    for (int number = 0; number < REGISTERS; ++number) {
        const TRegisterListEntry entry = names ? names->registerAt(number) : TRegisterListEntry{};
        const bool isEmpty = entry.registerType == EMPTY_REGISTER;
        const std::string_view name = isEmpty ? "" : nameOf(entry), shortName = isEmpty ? "" : shortNameOf(entry);
        char text[32];
        std::snprintf(text, sizeof text, "Register %02d : %.*s", number, static_cast<int>(name.size()), name.data());
        list.Add(text, std::string(shortName), number);
    }
    return list;
}
