// Datagrams of messages to all objects. Whatever they hold, the values of the objects stay sound, but for those that only
// a check limits.

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "fuzz/board.h"
#include "tests/com/core/all_objects.h"

static void prepare()
{
    createSemaphores();
    operationPhase = OP_NORMAL;
    createAllObjects();
}

static bool isLeftToACheck(const CVideoObjectMsg& msg)
{
    const CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(msg.destination);
    return msg.kw == 0 || (object != nullptr && mayNeedRepair(*object, msg));
}

static int tryDatagram(const u8* data, std::size_t size)
{
    CVideoObjectMsg msg;
    bool mayBeWrong = false;
    for (std::span<const u8> left(data, size); takeMessage(left, msg);) {
        if (msg.destination == TCmdDestObj{CD_SYSTEM, 1})
            return -1;  // it resets the board when it is told to
        mayBeWrong |= isLeftToACheck(msg);
    }
    CMsgDispatcher::GetInstance()->DispatchMsg({data, size});
    for (std::span<const u8> left(data, size); takeMessage(left, msg);) {
        CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(msg.destination);
        const std::string wrong = object != nullptr ? wrongValues(*object) : "";
        if (wrong.empty() || mayBeWrong)
            continue;
        std::fprintf(stderr, "%s holds wrong values of its keywords%s\n", object->GetName(), wrong.c_str());
        std::abort();
    }
    return 0;
}

int main(int argc, char** argv) { return fuzzOnBoard(argc, argv, prepare, tryDatagram); }
