// The serial tally: where its boxes are, and which source lights which lamp.
#include "com/tally/tally.h"
#include "com/core/shared_numbers.h"
#include "com/settings/mainframe_environment.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"
#include "menu/params/choices.h"
#include "menu/params/tally.h"
#include "menu/runtime/command.h"

namespace {

constexpr const char* s_colours[]{"Red", "Green", "Yellow"};
constexpr Behaviour nameOfColour{
    .show = [](Look& cell, const Control& control) { cell.text = s_colours[control.line]; }};

// --- boxes: three for each colour ---

constexpr int BOXES = 3;
constexpr Lines boxes{
    .count = [] { return int{CTally::COLOURS}; },
    .at = [](int row) { return Line{.value = row, .index = row * BOXES}; },
};
constexpr Behaviour address{.show = [](Look& cell, const Control& control) {
    if (CYMParameter(control.parm).GetIntValue() == 0)
        cell.text = "n/i";
}};
constexpr Control box(int number, CTally::Kw kw)
{
    return text({static_cast<s16>(number * 100 - 6), 0, 100}, "", "Enter new address (0 for not installed)",
                {.type = MOT_TALLY, .kw = kw, .index = static_cast<u16>(number - 1)})
        .as(address);
}

constexpr CYMPopupElement s_popupAddrModif[]{
    {"Box 1", "Box 1", 0, 1}, {"Box 2", "Box 2", 0, 2}, {"Box 3", "Box 3", 0, 3}, {}};

// --- bits: each has a source for each colour ---

using Environment = CMfEnvironment;

struct OutputBits {
    static constexpr int BITS = 120;
    static constexpr Environment::Kw assign = Environment::SerialTallyOutAssign,
                                     all = Environment::SerialTallyOutAssignAll,
                                     active = Environment::SerialTallyOutAssignActive;
    static constexpr const char* title = "Output Assign";
    static Choices sources() { return GetTallyOutBits(false); }
    static std::string nameOf(int bit)
    {
        constexpr int BOX = 40;
        return std::to_string(bit + 1) + " (box " + std::to_string(bit / BOX + 1) + "/" +
               std::to_string(bit % BOX + 1) + ")";
    }
};
struct InputBits {
    static constexpr int BITS = 40;
    static constexpr Environment::Kw assign = Environment::SerialTallyInAssign,
                                     all = Environment::SerialTallyInAssignAll,
                                     active = Environment::SerialTallyInAssignActive;
    static constexpr const char* title = "Input Assign";
    static Choices sources() { return GetTallyInBits(false, true); }
    static std::string nameOf(int bit) { return std::to_string(bit + 1); }
};

template <class Way>
constexpr Lines bits{.count = [] { return Way::BITS; }, .at = [](int row) { return Line{.value = row, .index = row}; }};
template <class Way>
constexpr Behaviour nameOfBit{
    .show = [](Look& cell, const Control& control) { cell.text = Way::nameOf(control.line); }};
template <class Way>
constexpr Behaviour selectsSource{.press = [](const Control& control) {
    const CYMParameter source(control.parm);
    if (const auto chosen = pick("Select Source", Way::sources(), source.GetIntValue()))
        source.SetIntValue(*chosen);
}};
template <class Way>
constexpr Control source(s16 x, s16 width, int number)
{
    return list({x, 0, width}, "", "",
                {.type = MOT_MFENV, .kw = Way::assign, .index = static_cast<u16>(number * Way::BITS)})
        .as(selectsSource<Way>);
}

// What is done with all sources of a colour.
struct Change {
    enum Kind { DEFAULT, NONE, COPY } kind;
    u8 colour;
    u8 from = 0;
};
// clang-format off
constexpr Change s_changes[]{
    {Change::DEFAULT, CTally::RED}, {Change::NONE, CTally::RED}, {Change::DEFAULT, CTally::GREEN},
    {Change::NONE, CTally::GREEN}, {Change::DEFAULT, CTally::YELLOW}, {Change::NONE, CTally::YELLOW},
    {Change::COPY, CTally::GREEN, CTally::RED}, {Change::COPY, CTally::YELLOW, CTally::RED},
    {Change::COPY, CTally::RED, CTally::GREEN}, {Change::COPY, CTally::YELLOW, CTally::GREEN},
    {Change::COPY, CTally::RED, CTally::YELLOW}, {Change::COPY, CTally::GREEN, CTally::YELLOW},
};
// clang-format on
// clang-format off
constexpr CYMPopupElement s_popupCopyReset[]{
    {"Reset\nRed\nto default", "", 0, 0}, {"Reset\nRed\nto all none", "", 0, 1},
    {"Reset\nGreen\nto default", "", 0, 2}, {"Reset\nGreen\nto all none", "", 0, 3},
    {"Reset\nYellow\nto default", "", 0, 4}, {"Reset\nYellow\nto all none", "", 0, 5},
    {"Copy\nRed\nto Green", "", 1, 6}, {"Copy\nRed\nto Yellow", "", 1, 7}, {"Copy\nGreen\nto Red", "", 1, 8},
    {"Copy\nGreen\nto Yellow", "", 1, 9}, {"Copy\nYellow\nto Red", "", 1, 10}, {"Copy\nYellow\nto Green", "", 1, 11}, {},
};
// clang-format on

template <class Way>
void change(const Control&, int number)
{
    const auto [kind, colour, from] = s_changes[number];
    const CYMParameter first({MOT_MFENV, Way::assign});
    if (!first)
        return;
    CYMCommand command(AC_SET_ABSOLUTE, first.GetAddress(), Way::all);
    command.put(colour).put(static_cast<u16>(kind == Change::DEFAULT ? 0 : Way::BITS));
    for (int bit = 0; bit < Way::BITS && kind != Change::DEFAULT; ++bit) {
        const auto index = static_cast<u16>(from * Way::BITS + bit);
        const int source = kind == Change::NONE
                               ? NO_TALLY
                               : CYMParameter({.type = MOT_MFENV, .kw = Way::assign, .index = index}).GetIntValue();
        command.put(static_cast<u16>(source));
    }
    command.Send(TO_MAINFRAME_AND_MACRO);
}
template <class Way>
constexpr Behaviour changesColours{.choose = change<Way>};

// clang-format off
#define GROUP(name, port, boxesKw, knob)                                                                  \
    label({10, 0, 120}, name).left(), label({10, 20, 90}, "Port"), label({282, 0, 90}, "Address"),        \
    label({112, 20, 90}, "Color").left(), label({206, 20, 80}, "Box 1").left(),                           \
    label({306, 20, 80}, "Box 2").left(), label({406, 20, 80}, "Box 3").left(),                           \
    popup({10, 40}, "Select Port", {MOT_TALLY, port}),                                                    \
    {table({110, 40, 400, 96}, boxes).turnedBy(knob), {                                                   \
        label({0, 0, 94}, "").as(nameOfColour), box(1, boxesKw), box(2, boxesKw), box(3, boxesKw)}},            \
    modify({520, 40}, "Modify", "Modify address of...", s_popupAddrModif)

constexpr Page CYMSubmenuInstallTallySetup{
    .place = {0, 0, 640, 400},
    .title = "Setup",
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            popup({10, 4}, "Select Tally System").of(s_popupTallyDel).as(worksOn<Last::TALLY>),
        }},
        {frame({10, 115, 620, 140}, ""), {GROUP("Standalone", CTally::ControllerPort, CTally::TallyBoxes, 0)}},
        {frame({10, 260, 620, 140}, ""), {GROUP("Control System", CTally::TributaryPort, CTally::SimulatedTallyBoxes, 1)}},
    },
};
#undef GROUP

template <class Way>
constexpr Page CYMSubmenuInstallTallyInOut{
    .place = {0, 0, 640, 400},
    .title = Way::title,
    .controls = {
        {frame({10, 45, 620, 355}, ""), {
            {table({10, 30, 600, 246}, bits<Way>), {
                label({0, 0, 140}, "").as(nameOfBit<Way>),
                source<Way>(140, 130, CTally::RED),
                source<Way>(270, 130, CTally::GREEN),
                source<Way>(400, 125, CTally::YELLOW),
            }},
            label({12, 10, 120}, "Tally Bit").left(),
            label({152, 10, 90}, "Red").left(),
            label({282, 10, 90}, "Green").left(),
            label({412, 10, 90}, "Yellow").left(),
            toggle({10, 280}, "Assign\nActive", {MOT_MFENV, Way::active}),
            modify({150, 280}, "Modify\nRed", 1),
            modify({280, 280}, "Modify\nGreen", 2),
            modify({410, 280}, "Modify\nYellow", 3),
            actions({520, 280}, "Copy /\nReset", s_popupCopyReset).titled("Copy / Reset").as(changesColours<Way>),
        }},
    },
};

}  // namespace

const Page CYMenuInstallTally{
    .id = MID_INSTALL_TALLY,
    .base = &CYMenuInstallBase,
    .title = "Tally",
    .controls = {
        subpage({360, 405}, "Setup", 0).opens(CYMSubmenuInstallTallySetup),
        subpage({450, 405}, "Tally\nOut", 1).opens(CYMSubmenuInstallTallyInOut<OutputBits>),
        subpage({540, 405}, "Tally\nIn", 2).opens(CYMSubmenuInstallTallyInOut<InputBits>),
    },
};
