#include "panel/state/in_use.h"

#include "com/core/database.h"
#include "com/devices/ram_recorder.h"
#include "com/effects/channel.h"
#include "com/effects/master.h"
#include "com/system/system.h"

#include <bit>

namespace {

s64 valueOf(TCmdDestObj address, u8 kw)
{
    const CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(address);
    return object ? object->value(kw) : 0;
}

// A channel that the M/E's effects don't use gives way to the first one that they do, and so does a global object.
u8 channelInUse(u8 me, u8 channel)
{
    constexpr u8 FIRST = CTEChannelVidObj::FIRST_INSTANCE, CHANNELS = CTEChannelVidObj::COUNT;
    const auto enabled = static_cast<unsigned>(valueOf({me, CTEMaster::INSTANCE}, CTEMaster::Enable));
    const unsigned used = enabled & 0xF, usedByAnyone = (enabled | enabled >> CHANNELS) & 0xF;
    if (channel >= FIRST + CHANNELS)
        return usedByAnyone == 0 ? channel
                                 : static_cast<u8>(CTECommonVidObj::FIRST_GLOBAL + std::countr_zero(usedByAnyone));
    return used == 0 || used >> (channel - FIRST) & 1 ? channel : static_cast<u8>(FIRST + std::countr_zero(used));
}

// The second recorder channel of a pair that has video with its key has no pictures of its own. The SD mainframe pairs
// stills alone: each channel plays its clips.
u8 channelWithPictures(u8 channel)
{
    constexpr u8 modes[]{CRamRecCommon::SetVideoKeyMode1, CRamRecCommon::SetVideoKeyMode2,
                         CRamRecCommon::SetVideoKeyMode3};
    constexpr int VIDEO_AND_KEY = 1;
    const int place = channel - CRamRecChannel::FIRST_INSTANCE;
    if (place % 2 == 0 || valueOf(CRamRecCommon::ADDRESS, modes[place / 2]) != VIDEO_AND_KEY)
        return channel;
    const CRamRecChannel* const second = CDataBase::GetInstance()->GetEntry({CD_RECORDER, channel});
    const bool isPaired = CSystem::GetInstance()->IsNorvexVO_DI() || (second != nullptr && second->showsStill());
    return isPaired ? static_cast<u8>(channel - 1) : channel;
}

}  // namespace

TCmdDestObj inUse(TCmdDestObj object)
{
    const auto [cd, co] = object;
    const auto isOneOf = [co](int first, int count) { return first <= co && co < first + count; };
    const bool isChannel = isOneOf(CTEChannelVidObj::FIRST_INSTANCE, CTEChannelVidObj::COUNT) ||
                           isOneOf(CTECommonVidObj::FIRST_GLOBAL, CTEChannelVidObj::COUNT);
    if (cd <= CD_ME3 && isChannel)
        return {cd, channelInUse(cd, co)};
    if (cd == CD_RECORDER && isOneOf(CRamRecChannel::FIRST_INSTANCE, CRamRecChannel::COUNT))
        return {cd, channelWithPictures(co)};
    return object;
}
