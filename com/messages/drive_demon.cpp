#include "com/messages/drive_demon.h"

#include "com/core/database.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/messages/keywords.h"

// A keyword at a time: in normal operation nobody waits for an object with much to show.
static void drive(CMessageTarget& target)
{
    CVideoObjectMsg msg;
    msg.bfd.drive = true;
    for (int position = 0; target.DriveDevice(msg, position);)
        if (operationPhase == OP_NORMAL && taskIdSelf() == mainTasks.driveDemon)
            yieldModel(REQUEST_DRIVE_DEMON);
}

void driveMarkedObjects()
{
    const CDataBase* const dataBase = CDataBase::GetInstance();
    int position = 0;
    for (int index = cObjectsToDriveList.TakePos(position); index >= 0; index = cObjectsToDriveList.TakePos(position)) {
        if (CMessageTarget* const target = dataBase->GetEntryWithIndex(index))
            drive(*target);
        yieldModel(REQUEST_DRIVE_DEMON);
    }
}
