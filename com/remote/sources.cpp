#include "com/remote/sources.h"

#include "com/core/database.h"
#include "com/messages/keywords.h"
#include "platform/io/io.h"

u32 sourceOn(TCmdDestObj object, u8 kw)
{
    const CMessageTarget* const target = CDataBase::GetInstance()->GetEntryMsgTarget(object);
    return target != nullptr ? static_cast<u32>(target->value(kw)) : 0;
}

void printSources(const char* title, u8 cd, u8 firstCo, int count, u8 kw)
{
    io::printf("%s", title);
    for (int i = 0; i < count; ++i)
        io::printf("%d ", static_cast<int>(sourceOn({cd, static_cast<u8>(firstCo + i)}, kw) & 0xFF));
}

void printSourcesOfMes(int busesOfEach)
{
    io::printf("\nbus crosspoints:");
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me) {
        io::printf("\nME%d: ", me);
        for (int bus = 0; bus < busesOfEach; ++bus)
            io::printf("%d ", static_cast<int>(sourceOn({me, BUSES_OF_ME[bus].co}, BUSES_OF_ME[bus].kw) & 0xFF));
    }
}
