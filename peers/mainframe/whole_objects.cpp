// Whole objects: the mainframe copies them, puts all back to a preset, and takes both back.

#include "peers/mainframe/whole_objects.h"

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/system/mainframe_misc.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/machines.h"
#include "peers/mainframe/memories.h"

#include <utility>

namespace peer {

struct Kept {
    Contents beforeReset, beforeTransfer, operationalPreset;
};

// A memory isn't part of the picture.
static bool isMemory(TCmdDestObj object)
{
    return object.cd == CD_MASTER_MEMORY || (object.cd <= CD_HALF_ME && object.co == CMemo::INSTANCE);
}
static bool isInMes(TCmdDestObj object) { return object.cd <= CD_HALF_ME && !isMemory(object); }

Bytes contentsOf(Mainframe& mainframe, TCmdDestObj object)
{
    const auto record = mainframe.unit(object).record(State::operational);
    return {record.begin(), record.end()};
}

static Contents contentsOfAll(Mainframe& mainframe)
{
    Contents all;
    for (const TCmdDestObj object : mainframe.objects())
        if (!isMemory(object))
            all[object] = contentsOf(mainframe, object);
    return all;
}

static void replace(Mainframe& mainframe, TCmdDestObj object, const Bytes& contents)
{
    Bytes data(sizeof(Stored<u32>) + contents.size());
    Writer writer(data);
    writer.put(static_cast<u32>(contents.size()));
    writer.putBytes(contents);
    CVideoObjectMsg msg;
    msg.argumentClass = AC_SET_ABSOLUTE;
    msg.destination = object;
    msg.data = data;
    if (contents.empty() || contents == contentsOf(mainframe, object))
        return;
    mainframe.carryOut(msg);
    if (Machine::isOne(object))
        Machine(mainframe, object).settle();
    if (isMemory(object))
        Memory(mainframe, object).settle();
    settleTransition(mainframe, object);
}

void replaceAll(Mainframe& mainframe, const Contents& contents)
{
    for (const auto& [object, record] : contents)
        replace(mainframe, object, record);
}

// --- presets -----------------------------------------------------------------------------------------------------

static bool resetAll(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u8 OPERATIONAL = 1;
    auto& [beforeReset, beforeTransfer, operationalPreset] = mainframe.own<Kept>();
    beforeReset = contentsOfAll(mainframe);
    if (!msg.data.empty() && msg.data[0] == OPERATIONAL && !operationalPreset.empty()) {
        replaceAll(mainframe, operationalPreset);
    } else {
        for (const TCmdDestObj object : mainframe.objects())
            if (isInMes(object)) {
                mainframe.unit(object).reset();
                mainframe.tellNews(object);
                settleTransition(mainframe, object);
            }
    }
    return confirm(mainframe, msg);  // from now on it can be taken back
}

static bool undoReset(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    replaceAll(mainframe, std::exchange(mainframe.own<Kept>().beforeReset, {}));
    mainframe.tell(msg.destination, CMFMisc::InvalidateUndoReset, {});
    return true;
}

static bool defineDefault(Mainframe& mainframe, const CVideoObjectMsg&)
{
    mainframe.own<Kept>().operationalPreset = contentsOfAll(mainframe);
    return true;
}

// --- transfers: an option, then where from, then where to ------------------------------------------------------------

static void copy(Mainframe& mainframe, TCmdDestObj from, TCmdDestObj to)
{
    const Bytes source = contentsOf(mainframe, from), target = contentsOf(mainframe, to);
    if (source.size() != target.size())
        return;
    mainframe.own<Kept>().beforeTransfer[to] = target;
    replace(mainframe, to, source);
}

static bool transferMe(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (msg.data.size() < 3)
        return false;
    mainframe.own<Kept>().beforeTransfer.clear();
    const u8 from = msg.data[1], to = msg.data[2];
    for (const TCmdDestObj object : mainframe.objects())
        if (object.cd == from && !isMemory(object) &&
            CDataBase::GetInstance()->GetEntryMsgTarget({to, object.co}) != nullptr)
            copy(mainframe, object, {to, object.co});
    return true;
}

static bool transferObject(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    if (msg.data.size() < 5)
        return false;
    mainframe.own<Kept>().beforeTransfer.clear();
    copy(mainframe, {msg.data[1], msg.data[2]}, {msg.data[3], msg.data[4]});
    return true;
}

static bool undoTransfer(Mainframe& mainframe, const CVideoObjectMsg&)
{
    replaceAll(mainframe, std::exchange(mainframe.own<Kept>().beforeTransfer, {}));
    return true;
}

static constexpr TCmdDestObj misc = CMFMisc::ADDRESS;
static constexpr Behaviour rows[] = {
    {misc, misc, CMFMisc::TransferME, transferMe},     {misc, misc, CMFMisc::TransferObject, transferObject},
    {misc, misc, CMFMisc::UndoTransfer, undoTransfer}, {misc, misc, CMFMisc::Reset, resetAll},
    {misc, misc, CMFMisc::UndoReset, undoReset},       {misc, misc, CMFMisc::DefineDefault, defineDefault},
};
static const Behaviours wholeObjects(rows);

}  // namespace peer
