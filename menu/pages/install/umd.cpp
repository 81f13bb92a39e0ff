// The displays under the monitors: of the mainframe, and of the panel itself.
#include "com/core/shared_numbers.h"
#include "com/remote/monitor_displays.h"
#include "menu/controls/behaviours.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/home/home.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"
#include "menu/params/choices.h"

#include <cstring>

namespace {

constexpr int UMDS = 32, FIELDS = 3, NOT_INSTALLED = 0xFF, CONSTANT = 254;

// value counts the displays from 1 and comes back as control.line, while index counts them from 0.
constexpr Lines displays{
    .count = [] { return UMDS; },
    .at = [](int row) { return Line{.value = row + 1, .index = row}; },
};

constexpr Behaviour address{.show = [](Look& cell, const Control& control) {
    if (CYMParameter(control.parm).GetIntValue() == NOT_INSTALLED)
        cell.text = "n/i";
}};

// --- what a field shows: the operator chooses a group, then one of it ---

struct Group {
    const char* name;
    const char* texts;  // how those of its functions begin
};
// clang-format off
constexpr Group s_dfnLevel1[]{
    {"none", "None"}, {"Input", "Input "}, {"PP", "PP "}, {"ME1", "ME1 "}, {"ME2", "ME2 "}, {"ME3", "ME3 "},
    {"MEh", "MEh "}, {"Aux", "Aux "}, {"Ext DVE", "DVE"}, {"VTR", "VTR "}, {"Ext DSK", "Ext. DSK"},
    {"Cleanfeed", "Cleanfeed"}, {"constant String", "Const. String"},
};
// clang-format on

bool isIn(const Group& group, const CYMPopupElement& function)
{
    // Compares only the length of the prefix, so "Input 3" belongs to "Input ". A blank at the end
    // of the prefix counts: "ME1 " doesn't take in "ME10".
    return std::strncmp(function.text, group.texts, std::strlen(group.texts)) == 0;
}

// Walks s_popupAssign up to the entry without a text, and keeps its order. selectFunction reads
// the first choice of the result, so each group needs at least one function in that table.
Choices functionsOf(const Group& group)
{
    Choices functions;
    for (const CYMPopupElement* each = s_popupAssign; each->text; ++each)
        if (isIn(group, *each))
            functions.Add(each->text, each->text, each->value);
    return functions;
}

// The value of each choice is its place in s_dfnLevel1, by which selectFunction finds the group
// again.
Choices groups()
{
    Choices all;
    for (int number = 0; const Group& each : s_dfnLevel1)
        all.Add(each.name, each.name, number++);
    return all;
}

// Searches group by group for an entry with this value, so the earlier group wins if two of them
// match. The result is empty when none does.
std::optional<int> groupOf(int function)
{
    for (int number = 0; const Group& group : s_dfnLevel1) {
        for (const CYMPopupElement* each = s_popupAssign; each->text; ++each)
            if (each->value == function && isIn(group, *each))
                return number;
        ++number;
    }
    return {};
}

// Each display has three fields.
template <u16 field>
Parm assignmentOf(const Control& control)
{
    // Three assignments in a row belong to each display: field 2 of display 5 has the index 4 * 3
    // + 2 = 14, and the last field of display 32 has 95.
    Parm parm = control.parm;
    parm.index = static_cast<u16>((control.line - 1) * FIELDS + field);
    return parm;
}
// The text has the same index as the assignment, under another keyword. The argument is a copy, so
// the caller's Parm still means the function.
Parm textOf(Parm assignment)
{
    assignment.kw = CUmd::String;
    return assignment;
}

constexpr Behaviour constantText{.name = [](const Control& control, const char* text) {
    // control.parm is the one made by textOf, so going back to Assign at the same index finds the
    // function of the field. It is set here and not in selectFunction, so the field keeps its old
    // function until a text arrives.
    Parm assignment = control.parm;
    assignment.kw = CUmd::Assign;
    CYMParameter(assignment).SetIntValue(CONSTANT);
    CYMParameter(control.parm).SetTextValue(text);
}};

// Asks for the group and then for the function within it; without an answer to either question the
// assignment stays as it was. A group of one function is assigned without the second question, and
// CONSTANT leads to the entry of a text instead.
void selectFunction(Parm assignment)
{
    const CYMParameter function(assignment);
    const auto group = pick("Select function", groups(), groupOf(function.GetIntValue()));
    if (!group)
        return;
    Choices functions = functionsOf(s_dfnLevel1[*group]);
    const int first = functions.begin()->value;
    if (first == CONSTANT) {
        if (CYMMOMenu* const page = CYMenuHome::GetInstance()->GetPage())
            page->Type(text({}, "", "Enter constant string", textOf(assignment)).as(constantText));
    } else if (functions.size() == 1) {
        function.SetIntValue(first);
    } else if (const auto chosen = pick("Select function", functions, function.GetIntValue())) {
        function.SetIntValue(*chosen);
    }
}

// The three lists of a row carry the same Parm, {type, CUmd::Assign}, and only field tells them
// apart. Showing and pressing both go through assignmentOf, so they reach the same entry.
template <u16 field>
constexpr Behaviour functionOf{
    .show =
        [](Look& cell, const Control& control) {
            const Parm assignment = assignmentOf<field>(control);
            const CYMParameter function(assignment);
            cell.text = function.GetIntValue() == CONSTANT ? '"' + CYMParameter(textOf(assignment)).GetTextValue() + '"'
                                                           : function.GetTextValue();
        },
    .press = [](const Control& control) { selectFunction(assignmentOf<field>(control)); },
};

// clang-format off
template <EMOType type>
constexpr Page CYMSubmenuInstallUMDSetup{
    .place = {0, 40, 640, 360},
    .title = "Setup",
    .controls = {
        {frame({40, 40, 110, 100}, "Port"), {popup({10, 4}, "Select Port", {type, CUmd::Port})}},
        {frame({160, 40, 110, 100}, "Tally Mode"), {popup({10, 4}, "Select Tally Mode", {type, CUmd::TallyMode})}},
        toggle({280, 65}, "OnAir Display", {type, CUmd::EnableTally}),
        event({380, 65}, "Reset", {type, CUmd::ResetAssign}),
    },
};

// The headings stand 12 to the right of the x of their cells, 122 for 110, since the table itself
// begins at 10. The numbers 1 to 4 of the modify buttons match the cells of a row counted from 0,
// so a new column in between shifts both.
template <EMOType type>
constexpr Page CYMSubmenuInstallUMDDisplays{
    .place = {0, 40, 640, 360},
    .title = "Displays",
    .controls = {
        {frame({10, 2, 620, 355}, ""), {
            {table({10, 33, 600, 246}, displays), {
                label({0, 0, 50}, "").as(numbered<"">),
                text({50, 0, 60}, "", "Enter new address (FF for not installed)", {type, CUmd::Addr}).as(address),
                list({110, 0, 140}, "", "", {type, CUmd::Assign}).as(functionOf<0>),
                list({250, 0, 140}, "", "", {type, CUmd::Assign}).as(functionOf<1>),
                list({390, 0, 140}, "", "", {type, CUmd::Assign}).as(functionOf<2>),
            }},
            label({12, 10, 48}, "UMD").left(),
            label({62, 10, 58}, "Addr").left(),
            label({122, 10, 130}, "Display 1").left(),
            label({262, 10, 130}, "Display 2").left(),
            label({402, 10, 130}, "Display 3").left(),
            modify({22, 282}, "Modify\nAddress", 1),
            modify({122, 282}, "Modify\nDisplay 1", 2),
            modify({262, 282}, "Modify\nDisplay 2", 3),
            modify({402, 282}, "Modify\nDisplay 3", 4),
        }},
    },
};

}  // namespace

const Page CYMenuInstallUMD{
    .id = MID_INSTALL_UMD,
    .base = &CYMenuInstallBase,
    .title = "UMD",
    .controls = {
        subpage({450, 405}, "Setup", 0).opens(CYMSubmenuInstallUMDSetup<MOT_UMD>),
        subpage({540, 405}, "Displays", 1).opens(CYMSubmenuInstallUMDDisplays<MOT_UMD>),
    },
};

const Page CYMenuInstallPanelUMD{
    .id = MID_INSTALL_PANEL_UMD,
    .base = &CYMenuInstallBase,
    .twin = &CYMenuInstallUMD,
    .title = "UMD",
    .controls = {
        subpage({450, 405}, "Setup", 0).opens(CYMSubmenuInstallUMDSetup<MOT_UMD_LOCAL>),
        subpage({540, 405}, "Displays", 1).opens(CYMSubmenuInstallUMDDisplays<MOT_UMD_LOCAL>),
    },
};
