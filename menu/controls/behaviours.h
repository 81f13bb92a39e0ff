// What many pages say of a row.
#pragma once

#include "menu/controls/page.h"
#include "menu/params/inputs.h"
#include "menu/params/worked_on.h"

#include <algorithm>
#include <optional>

// Has the operator choose from a list. Nothing when he cancels, or somebody goes on to another object meanwhile.
std::optional<int> pick(const std::string& title, Choices offered, std::optional<int> selected = {});
// The same from the lines of a table, which lies at {10, 58, 600, 306} in its dialog and lives on.
std::optional<int> pickLine(const std::string& title, const Item& table, int selected);

void showWorkedOn(Look& look, const Control& control, Last kind);

// Chooses which object is worked on: a popup or table, or one button for each object. Their values are instance codes.
template <Last kind>
inline constexpr Behaviour worksOn{
    .show = [](Look& look, const Control& control) { showWorkedOn(look, control, kind); },
    .choose = [](const Control&, int object) { delegate(kind, static_cast<u8>(object)); },
};

// A toggle between two values that are not off and on.
template <int off, int on>
inline constexpr Behaviour between{
    .show = [](Look& look, const Control& control) { look.pressed = CYMParameter(control.parm).GetIntValue() == on; },
    .press =
        [](const Control& control) {
            const CYMParameter parameter(control.parm);
            parameter.SetIntValue(parameter.GetIntValue() == on ? off : on);
        },
};

// Of tables with a line for each input, or for each aux bus.
extern const Lines inputLines, auxBusLines;
extern const Behaviour inputName, inputNumber;  // its own name, and the one that it has for good
// The operator goes on to the first of these inputs, unless he works on one of them.
void workOnOneOf(const Choices& inputs);

template <std::size_t size>
struct Literal {
    char text[size];
    constexpr Literal(const char (&literal)[size]) { std::copy_n(literal, size, text); }
};
// A name with the number of the line at its end: "Aux 7".
template <Literal before>
inline constexpr Behaviour numbered{
    .show = [](Look& cell, const Control& control) { cell.text = before.text + std::to_string(control.line); },
};
// A cell that is switched.
extern const Behaviour yesOrNo;

// An event button that shows a value and steps on to the next one.
extern const Behaviour stepsOn;

// The wipe generator that a source of patterns, masks or washes stands for; 0 for any other source.
u8 wipeOf(int source);
// A tab for such a source, with the picture of the generator's pattern: its page works on that wipe.
extern const Behaviour opensWipe;

void openPage(int page);
// A button of a page that another one has opened: leads back there.
extern const Behaviour returns;
// A toggle between two pages that show the same in two ways, on the one where it is on or off.
template <int other, bool isOn>
inline constexpr Behaviour opensOther{
    .show = [](Look& look, const Control&) { look.pressed = isOn; },
    .press = [](const Control&) { openPage(other); },
};
bool isSubpage();  // has another page opened the one that is shown?
bool isOwnPage();

// For what the half M/E doesn't have.
extern const Behaviour notOnMEh;

// Copies the settings of the mainframe's or the panel's installation to the stick or back: of an event with one of the
// two keywords for that.
extern const Behaviour copiesEnvironment;

// The USB stick, for settings that people carry from one panel to another.
namespace stick {
bool isPlugged();
bool mayOverwrite(const std::string& file);  // asks the operator
}  // namespace stick
