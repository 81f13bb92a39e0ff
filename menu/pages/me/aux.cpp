#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/devices/external_dve.h"
#include "com/devices/external_keyer.h"
#include "com/model/aux_crosspoint.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/pages.h"

namespace {

constexpr TCmdDestObj KEYER{CD_PP, CExternKey::FIRST_INSTANCE}, DVE{CD_DVE, 1};

// What a device outside the switcher is fed with by an aux bus. The later row counts where a bus has several uses.
struct Use {
    TCmdDestObj first;
    int count;
    u8 kw;
    const char* text;
};
constexpr Use USES[]{
    {DVE, 2, CExtDve::AuxBusKey1, "DVE %d Key Send"},
    {DVE, 2, CExtDve::AuxBusVideo1, "DVE %d Video Send"},
    {KEYER, 3, CExternKey::BgdSource, "Ext DSK %d Bgd Source"},
    {KEYER, 3, CExternKey::AuxBusKey, "Ext DSK %d Key Send"},
    {KEYER, 3, CExternKey::AuxBusFill, "Ext DSK %d Fill Send"},
};

std::string useOf(int bus)
{
    char text[32] = "";
    for (const TCmdDestObj& device : {DVE, KEYER})
        for (int number = 1; number <= 3; ++number)
            for (const auto& [first, count, kw, use] : USES) {
                const TCmdDestObj object{first.cd, static_cast<u8>(first.co + number - 1)};
                const auto target =
                    first == device && number <= count ? CDataBase::GetInstance()->GetEntryMsgTarget(object) : nullptr;
                if (target && target->row(kw) && target->value(kw) == bus)
                    std::snprintf(text, sizeof text, use, number);
            }
    return text;
}

bool isPermanent(u8 bus)
{
    constexpr int NO_INPUT = -1;
    return CYMParameter({MOT_AUX, CAuxCrosspoint::PermanentInput, bus}).GetIntValue() != NO_INPUT;
}

constexpr Lines buses{
    .count = [] { return auxBusLines.count(); },
    .at =
        [](int row) { return Line{.value = row + 1, .co = row + 1, .isGrey = isPermanent(static_cast<u8>(row + 1))}; },
};
constexpr Behaviour unlessPermanent{.show = [](Look& cell, const Control& control) {
    if (!isPermanent(control.parm.co))
        return;
    cell.text += " (perm)";
    cell.disabled = true;
}};
constexpr Behaviour use{.show = [](Look& cell, const Control& control) { cell.text = useOf(control.line); }};

}  // namespace

// clang-format off
const Page CYMenuAux{
    .id = MID_AUX,
    .title = "Aux",
    .controls = {
        {frame({10, 42, 620, 415}, ""), {
            {table({10, 33, 600, 306}, buses), {
                label({0, 0, 90}, "").as(numbered<"Aux ">),
                popup({90, 0, 200}, "Select Input", {MOT_AUX, CAuxCrosspoint::SetAux}).as(unlessPermanent),
                label({290, 0, 250}, "").as(use),
            }},
            label({12, 10, 60}, "Aux bus").left(),
            label({102, 10, 100}, "Input").left(),
            label({302, 10, 100}, "Used as").left(),
            modify({520, 342}, "Modify", 1),
        }},
    },
};
