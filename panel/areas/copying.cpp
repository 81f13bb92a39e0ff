#include "panel/areas/copying.h"

#include "com/memory/memory.h"
#include "com/system/mainframe_misc.h"
#include "panel/areas/section.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"

#include <algorithm>

static bool isMemory(TCmdDestObj object)
{
    return object.cd == CD_MASTER_MEMORY || (object.cd <= CD_HALF_ME && object.co == CMemo::INSTANCE);
}

static void trace(const CopyEnd& source, const CopyEnd& target)
{
    const TCmdDestObj from = source.object, to = target.object;
    const CPanelSection* const section = panelRouter().GetGroupFromLogAddr(target.key);
    if (section == nullptr)
        return;
    section->traceFrom(1, "copy object : (cd=0x%-2.2x co=0x%-2.2x) ==> (cd=0x%-2.2x co=0x%-2.2x)\n", from.cd, from.co,
                       to.cd, to.co);
    if (isMemory(from) && isMemory(to) && source.memoryRegister != CopyEnd::ALL)
        section->traceFrom(1, "copy current memo reg %d ==> %d\n", source.memoryRegister, target.memoryRegister);
}

static void copy(const CopyEnd& source, const CopyEnd& target)
{
    constexpr u8 NONE = 0xFF;
    const TCmdDestObj from = source.object, to = target.object;
    const auto isThere = [](TCmdDestObj object) { return object.cd != NONE && object.co != NONE; };
    if (panelState().personal->fastCopyEnabled == 0 || !isThere(from) || !isThere(to))  // a key may have no keyer
        return;
    trace(source, target);
    if (from.co == CopyEnd::WHOLE_ME && to.co == CopyEnd::WHOLE_ME)
        send(event(CMFMisc::TransferME, 0, from.cd, to.cd).to(CMFMisc::ADDRESS), 1);
    else if (isMemory(from) && isMemory(to))
        send(event(CMemo::CopyRegFromTo, 0, target.memoryRegister, source.memoryRegister, from.cd, from.co, 2, 0)
                 .to(to)
                 .by(TO_MAINFRAME),
             1);
    else
        send(event(CMFMisc::TransferObject, 0, from.cd, from.co, to.cd, to.co).to(CMFMisc::ADDRESS), 1);
    Beep(200);
}

std::optional<CopyEnd> onlyHeld(std::span<const CopyEnd> keys)
{
    const auto isHeld = [](const CopyEnd& each) { return panelRouter().IsButtonPressed(each.key); };
    const auto found = std::ranges::find_if(keys, isHeld);
    return std::ranges::count_if(keys, isHeld) == 1 ? std::optional(*found) : std::nullopt;
}

bool CopyVideoObject(const CopyEnd& source, const CopyEnd& target)
{
    if (panelState().personal->fastCopyEnabled == 0)
        return false;
    panelRouter().whenHeld({source.key, target.key}, [=] { copy(source, target); });
    return true;
}
