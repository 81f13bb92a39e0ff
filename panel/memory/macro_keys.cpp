#include "panel/memory/macro_keys.h"

#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/memory/macro_attachments.h"
#include "panel/memory/macro_object.h"
#include "panel/state/panel_state.h"

#include <algorithm>

constexpr unsigned NO_KEY = 0xFFFF;

static bool hasEditKeys() { return panelState().personal->macroEditButtons != 0; }

// --- which keys -----------------------------------------------------------------------------------------------------

namespace {

struct MacroRow {
    unsigned first, last;  // the keys that stand for macros
    std::array<unsigned, 3> deletes;

    bool hasMacro(unsigned key) const { return first <= key && key <= last; }
    bool isDelete(unsigned key) const { return std::ranges::find(deletes, key) != deletes.end(); }
};

// The last keys of a row are for editing, if the operator wants them.
MacroRow keyRow(int row)
{
    const unsigned base = static_cast<unsigned>(row) << 12;
    return {base + 0x80,
            base + (hasEditKeys() ? 0x9C : 0x9F),
            {base + 0xA2, base + 0xBD, hasEditKeys() ? base + 0x9F : NO_KEY}};
}

MacroRow keypad(int row)
{
    const unsigned base = static_cast<unsigned>(row) << 12,
                   macro = electronics::addressOf(electronics::KEYPAD, CExtraGroup::MACROS_KEY, row);
    return {macro, macro, {base + 0xBD, NO_KEY, NO_KEY}};
}

struct Pair {
    unsigned target = 0, other = 0;  // the other key is the macro's, or deletes
    bool deletes = false;
    bool isAfter = false;  // the target was pressed first
    u8 macro = 0;
};

}  // namespace

static TDelegation objectOf(unsigned key) { return panelRouter().worksOn(key); }

static bool playsMacros(int row)
{
    return hasKeyRow(row) && objectOf((static_cast<unsigned>(row) << 12) + 0x9F).address() == CMpMaKEMemo::ADDRESS;
}

// --- which macro -----------------------------------------------------------------------------------------------------

static std::array<u8, 4> onKeypads;  // from 1 on

void noteMacros()
{
    for (const CExtraGroup* const keypad : CExtraGroup::all())
        onKeypads.at(keypad->row) = keypad->macros.number;
}

static bool isOf(electronics::Section section, unsigned key)
{
    return electronics::withoutRow(static_cast<int>(key >> 8)) == section;
}

static int placeInRow(unsigned key) { return static_cast<int>(key & 0x1F); }

static u8 macroOf(unsigned key)
{
    if (isOf(electronics::KEYPAD, key))
        return static_cast<u8>(onKeypads.at(key >> 12) - 1);
    const int page = objectOf(key).level * CXBarPPGroup::macroPageSize();
    return static_cast<u8>(page + CXBarPPGroup::placeOfKey(placeInRow(key)));
}

// --- two seconds later ----------------------------------------------------------------------------------------------

// A key of the row that shifts it stands for no macro.
static bool isShiftKey(unsigned key)
{
    return isOf(electronics::BUSES, key) && CXBarGroup::shiftOf(placeInRow(key)) != 0;
}

static bool change(const Pair& pair)
{
    CMaKEMemoAttachment& attachments = *CMaKEMemoAttachment::GetInstance();
    const TDelegation object = objectOf(pair.target);
    const auto when = pair.isAfter ? CMaKEMemoAttachment::AFTER : CMaKEMemoAttachment::BEFORE;
    if (pair.deletes)
        return attachments.DeleteAttachment(pair.target, object, when);
    return !isShiftKey(pair.other) && attachments.InsertAttachment(pair.target, object, pair.macro, when);
}

static void wait(Pair pair)
{
    pair.macro = macroOf(pair.other);
    panelRouter().whenHeld({pair.target, pair.other}, [pair] {
        constexpr int CONFIRM_MS = 250;
        if (!change(pair))
            return;
        CControlpanelHardware::GetInstance()->Beep(CONFIRM_MS);
        for (const unsigned key : {pair.target, pair.other})
            if (isNorvexPanel())
                panelLamps().Flash(key);
    });
}

static void checkRow(const MacroRow& row, unsigned first, unsigned second)
{
    const auto isOneOf = [=](auto isIt) { return isIt(first) != isIt(second); };
    if (isOneOf([&](unsigned key) { return row.hasMacro(key); }))
        return wait(row.hasMacro(first) ? Pair{second, first, false, false} : Pair{first, second, false, true});
    if (row.isDelete(first) && !row.hasMacro(second))
        wait({second, first, true, false});
    else if (row.isDelete(second) && !row.hasMacro(first))
        wait({first, second, true, true});
}

void checkMacroKeys(unsigned first, unsigned second)
{
    for (int row = 0; row < 4; ++row) {
        if (playsMacros(row))
            checkRow(keyRow(row), first, second);
        checkRow(keypad(row), first, second);
    }
}
