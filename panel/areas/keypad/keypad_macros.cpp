// The keypad chooses one of the panel's macros by its number, plays it, records it or deletes it. In a bank the digits
// play the ten macros of that bank at once.

#include "panel/areas/keypad/keypad.h"
#include "panel/memory/macro_object.h"
#include "panel/memory/macros.h"
#include "platform/io/io.h"
#include "platform/kernel/printed.h"

#include <algorithm>

using Pad = CExtraGroup;
using Macros = CExtraGroup::Macros;

static CMaKEMemo& recorder() { return *CMaKEMemo::GetInstance(); }
static bool isUsed(int number) { return recorder().GetMacroSize(number - 1) != 0; }

void CExtraGroup::showMacro(int macro)
{
    for (CExtraGroup* const keypad : all()) {
        keypad->macros.number = static_cast<u8>(macro + 1);
        if (recorder().IsRecordOn())
            keypad->macros.question = Macros::NONE;
    }
}

// --- keys ------------------------------------------------------------------------------------------------------------

// Goes on to the next macro that is there, or to the next free one: in the bank or among all, and round once.
static bool choose(Macros& macros, bool isThere, bool isInBank)
{
    const int bank = macros.number / 10;
    const int first = isInBank ? std::max(bank * 10, 1) : 1;
    const int last = isInBank ? std::min(bank * 10 + 9, CMaKEMemo::MACROS) : CMaKEMemo::MACROS;
    for (int rounds = 0;;) {
        if (++macros.number > last) {
            macros.number = static_cast<u8>(first);
            if (++rounds == 2)
                return false;
        }
        if (isUsed(macros.number) == isThere)
            return true;
    }
}
static bool GotoNextUsedMacro(Macros& macros) { return choose(macros, true, macros.isBankMode); }
static void GotoNextFreeMacro(Macros& macros) { choose(macros, false, false); }

static void CmdFunc_Digit(Pad& keypad, const Touch& touch)
{
    Macros& macros = keypad.macros;
    if (recorder().IsRecordOn() || macros.question == Macros::DELETE)
        return;
    if (macros.question == Macros::NONE && keypad.isHeldWithTouch(Pad::BANK)) {
        macros.number = static_cast<u8>(touch.index * 10 + macros.number % 10);
        macros.isBankMode = true;
        GotoNextUsedMacro(macros);
        return;
    }
    const int number = (macros.isBankMode ? macros.number / 10 : macros.number % 10) * 10 + touch.index;
    if (number < 1 || number > CMaKEMemo::MACROS)
        return;
    macros.number = static_cast<u8>(number);
    if (macros.question == Macros::NONE && macros.isBankMode)
        recorder().Play(number - 1);
}

static void CmdFunc_Store(Pad& keypad, const Touch&)
{
    if (recorder().IsRecordOn())
        recorder().Play(recorder().GetRecordButtonNo());
    else
        keypad.macros.question = keypad.macros.question == Macros::RECORD ? Macros::NONE : Macros::RECORD;
}

static void CmdFunc_Bank(Pad& keypad, const Touch&) { keypad.macros.isBankMode = !keypad.macros.isBankMode; }

static void CmdFunc_Clear(Pad& keypad, const Touch&)
{
    Macros& macros = keypad.macros;
    if (recorder().IsRecordOn())
        return;
    if (macros.question == Macros::RECORD)
        GotoNextFreeMacro(macros);
    else
        macros.question = macros.question == Macros::NONE ? Macros::DELETE : Macros::NONE;
}

static void CmdFunc_Enter(Pad& keypad, const Touch&)
{
    Macros& macros = keypad.macros;
    if (recorder().IsRecordOn())
        return;
    switch (std::exchange(macros.question, Macros::NONE)) {
    case Macros::NONE:
        if (GotoNextUsedMacro(macros) && macros.isBankMode)
            recorder().Play(macros.number - 1);
        return;
    case Macros::RECORD:
        return send(set(CMpMaKEMemo::Record, macros.number, 1).to(CMpMaKEMemo::ADDRESS).by(TO_SELF), 1);
    case Macros::DELETE:
        return send(set(CMpMaKEMemo::Delete, macros.number).to(CMpMaKEMemo::ADDRESS).by(TO_SELF), 1);
    }
}

static void CmdFunc_Cut(Pad& keypad, const Touch&)
{
    if (!recorder().IsRecordOn() && keypad.macros.question == Macros::NONE)
        recorder().Play(keypad.macros.number - 1);
}

// --- lamps and lines -------------------------------------------------------------------------------------------------

static Lamp storeLamp(const Pad& keypad, const Place&)
{
    return recorder().IsRecordOn() ? Fast : Lamp(keypad.macros.question == Macros::RECORD);
}
static Lamp bankLamp(const Pad& keypad, const Place&) { return Lamp(keypad.macros.isBankMode); }
static Lamp clearLamp(const Pad& keypad, const Place&) { return Lamp(keypad.macros.question == Macros::DELETE); }
static Lamp playLamp(const Place&) { return recorder().GetPlayButtonNo() != CMaKEMemo::NONE ? Slow : Dark; }

static std::string macroLine(const Pad& keypad, int number)
{
    const Macros& macros = keypad.macros;
    if (number == 1)
        return std::string(recorder().GetMaKEMemoName(macros.number - 1));
    const char* const format = recorder().IsRecordOn()             ? "Recording %02d"
                               : macros.question == Macros::DELETE ? "Delete? %02d"
                               : macros.question == Macros::RECORD ? macros.isBankMode ? "Record?B%02d" : "Record? %02d"
                               : macros.isBankMode                 ? "Macro B%02d"
                                                                   : "Macro %02d";
    return printed(format, macros.number);
}

// A key may play another macro meanwhile, which the keypad then shows. The digits of a bank are about its ten.
static std::string askedAbout(const Pad& keypad)
{
    const auto& [question, number, isBankMode] = keypad.macros;
    return question != Macros::NONE ? printed("%d of %d bytes", number, recorder().GetMacroSize(number - 1))
           : isBankMode             ? printed("bank %d", number / 10)
                                    : "";
}
static void endQuestion(Pad& keypad) { keypad.macros.question = Macros::NONE; }

static void showState(int row)
{
    enum { STATUS, RECORD, RECORDING, DELETE };
    const auto question = Pad::GetInstance(row)->macros.question;
    io::printf("CExtraMake\nmode = %d\n", recorder().IsRecordOn()      ? RECORDING
                                          : question == Macros::RECORD ? RECORD
                                          : question == Macros::DELETE ? DELETE
                                                                       : STATUS);
}

KeypadMode macroMode()
{
    static CShellObject atShell("EXTRAMAKE", showState);
    // clang-format off
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, 9},     DIGITS,  calls<CmdFunc_Digit>},
        {Pad::CLEAR, "CLEAR", calls<CmdFunc_Clear>, lit<clearLamp>},
        {Pad::ENTER, "ENTER", calls<CmdFunc_Enter>},
        {Pad::STORE, "STORE", calls<CmdFunc_Store>, lit<storeLamp>},
        {Pad::BANK,  "BANK",  calls<CmdFunc_Bank>,  lit<bankLamp>},
        {Pad::CUT,   "PLAY",  calls<CmdFunc_Cut>,   lit<playLamp>},
    });
    // clang-format on
    return {.keys = keys, .line = macroLine, .entry = plainEntry<askedAbout, endQuestion>, .colour = {0, 32, 0}};
}
