#include "com/system/selftest.h"

#include "com/core/tasks.h"
#include "com/messages/message_box.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

static CSoftwareSelftest* instance = nullptr;

CSoftwareSelftest::CSoftwareSelftest()
{
    if (instance == nullptr)
        instance = this;
    else
        io::printf("\nOnly one instance of CSoftwareTest allowed !!!\n");
}

CSoftwareSelftest::~CSoftwareSelftest()
{
    if (instance == this)
        instance = nullptr;
}

void CSoftwareSelftest::DeleteInstance() { delete instance; }

void CSoftwareSelftest::Start()
{
    static constexpr u8 MESSAGES[] = {
        0x24, CD_PP, 0x20, 0x01, 0x04,        // key mode
        0x24, CD_PP, 0x20, 0x02, 0x10,        // fill source
        0x24, CD_PP, 0x20, 0x03, 0x15,        // key source
        0x24, CD_PP, 0x20, 0x04, 0x02,        // coupled mode
        0x24, CD_PP, 0x20, 0x05, 0x01,        // foreground fade
        0xC5, CD_PP, 0x20, 0x08, 0x10, 0x02,  // border opacity, a step
        0x24, CD_PP, 0x20, 0x06, 0x01,        // border on
    };
    if (instance == nullptr) {
        io::printf("\nNo instance from CSoftwareSelftest exists !!!\n");
        return;
    }
    const ModelLock model;
    CMsgBox::GetInstance()->RecvMsgFromIntern(MESSAGES);
}
SHELL_COMMAND_AS("Selftest", &CSoftwareSelftest::Start);
