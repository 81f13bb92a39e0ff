// An edit controller knows M/Es, a downstream keyer and aux buses of its own: which of the switcher's they are.
#include "com/devices/editor.h"
#include "com/core/shared_numbers.h"
#include "com/system/system.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"

namespace {

constexpr int MES = 5, DSK = 5;  // lines: the M/Es, the keyer, then the buses from 1 on

Parm mappingOf(int line)
{
    if (line == DSK)
        return {MOT_EDITOR, CVsdCtl::HxlDskMapping};
    if (line < MES)
        return {.type = MOT_EDITOR, .kw = CVsdCtl::MeMapping, .index = static_cast<u16>(line)};
    return {.type = MOT_EDITOR, .kw = CVsdCtl::AuxBusMapping, .index = static_cast<u16>(line - DSK)};
}
std::string nameOf(int line)
{
    return "map " +
           (line < MES    ? nameOfME(static_cast<u8>(line))
            : line == DSK ? std::string("DSK")
                          : "Aux " + std::to_string(line - DSK)) +
           " to";
}

// One more than DSK for the lines up to the keyer, then the buses. With 48 buses that makes 54
// lines, and the last, 53, is Aux 48.
constexpr Lines LINES{
    .count = [] { return DSK + 1 + CSystem::GetInstance()->GetSysOptionMaxAux(); },
    .at = [](int row) { return Line{.value = row}; },
};
constexpr Behaviour name{.show = [](Look& cell, const Control& control) { cell.text = nameOf(control.line); }};
// Goes by the line and not by the cell's own parameter, which is the keyer's in every row of the
// table.
constexpr Behaviour mapping{
    .show = [](Look& cell,
               const Control& control) { cell.text = CYMParameter(mappingOf(control.line)).GetTextValue(); },
    .press =
        [](const Control& control) {
            const CYMParameter mapped(mappingOf(control.line));
            // The choices are the parameter's own texts. A cancelled popup gives no value, and
            // nothing is set.
            if (const auto chosen = pick(nameOf(control.line), Choices(mapped.GetEnumTexts()), mapped.GetIntValue()))
                mapped.SetIntValue(*chosen);
        },
};

// clang-format off
constexpr CYMPopupElement s_popupEditorDel[]{
    {"Editor 1", "Editor 1", 0, 1}, {"Editor 2", "Editor 2", 0, 2}, {"Editor 3", "Editor 3", 0, 3},
    {"Editor 4", "Editor 4", 0, 4}, {},
};
// clang-format on

}  // namespace

// clang-format off
const Page CYMenuConfigEditor{
    .id = MID_CONFIG_EDITOR,
    .base = &CYMenuConfigBase,
    .titleNow = [] { return "Editor " + std::to_string(workedOn(Last::EDITOR)); },
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {popup({10, 4}, "Delegation").of(s_popupEditorDel).as(worksOn<Last::EDITOR>)}},
        {frame({130, 42, 500, 355}, ""), {
            {table({10, 33, 480, 306}, LINES), {
                label({0, 0, 205}, "").as(name),
                label({205, 0, 205}, {MOT_EDITOR, CVsdCtl::HxlDskMapping}).as(mapping),
            }},
            label({12, 10, 90}, "Parameter").left(),
            label({207, 10, 250}, "Setting").left(),
        }},
        modify({20, 120}, "Modify", 1),
    },
};
