#include "peers/mainframe/areas.h"

#include "com/core/video_standard.h"
#include "com/devices/ram_recorder_channel.h"
#include "com/settings/mainframe_environment.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

using Channel = CRamRecChannel;
constexpr TCmdDestObj ENVIRONMENT = CMfEnvironment::ADDRESS, FIRST{CD_RECORDER, Channel::FIRST_INSTANCE},
                      LAST{CD_RECORDER, Channel::FIRST_INSTANCE + Channel::COUNT - 1};

// The last line of an SD picture has a second half.
static std::array<s16, 2> sizeOfPicture(Mainframe& mainframe)
{
    const auto code = static_cast<EVideoStandard>(mainframe.unit(ENVIRONMENT).value(CMfEnvironment::CurrentStandard));
    const VideoStandard* const standard = findVideoStandard(code);
    return standard != nullptr ? std::array{static_cast<s16>(standard->pixels),
                                            static_cast<s16>(standard->lines + VideoStandardIsSD(code))}
                               : std::array<s16, 2>{};
}

static void recordAll(Mainframe& mainframe, TCmdDestObj channel)
{
    TRamRecChannel& state = mainframe.unit(channel).record<TRamRecChannel>();
    const auto size = sizeOfPicture(mainframe);
    for (const std::size_t axis : {0, 1}) {
        state.recordStart[axis] = s16{0};
        state.recordEnd[axis] = size[axis];
    }
    for (const u8 kw : {Channel::ActiveAreaRecordPosX, Channel::ActiveAreaRecordPosY, Channel::ActiveAreaRecEndX,
                        Channel::ActiveAreaRecEndY})
        mainframe.tell(channel, kw);
}

// Nothing can be played but what is recorded.
static void playAll(Mainframe& mainframe, TCmdDestObj channel)
{
    TRamRecChannel& state = mainframe.unit(channel).record<TRamRecChannel>();
    for (const std::size_t axis : {0, 1}) {
        state.playStart[axis] = state.recordStart[axis];
        state.playEnd[axis] = state.recordEnd[axis];
        state.playOutOffset[axis] = s16{0};
    }
    for (const u8 kw : {Channel::ActiveAreaPlayOutPosX, Channel::ActiveAreaPlayOutPosY, Channel::ActiveAreaPlayEndX,
                        Channel::ActiveAreaPlayEndY, Channel::PlayOutPositionX, Channel::PlayOutPositionY})
        mainframe.tell(channel, kw);
}

void showWholePictures(Mainframe& mainframe)
{
    for (const TCmdDestObj channel : mainframe.objects())
        if (channel.cd == FIRST.cd && channel.co >= FIRST.co && channel.co <= LAST.co) {
            recordAll(mainframe, channel);
            playAll(mainframe, channel);
        }
}

template <void (*body)(Mainframe&, TCmdDestObj)>
static bool toDefault(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    body(mainframe, msg.destination);
    return true;
}

static constexpr Behaviour rows[] = {
    {FIRST, LAST, Channel::SetRecordDefault, toDefault<recordAll>},
    {FIRST, LAST, Channel::SetPlayDefault, toDefault<playAll>},
};
static const Behaviours areas(rows);

}  // namespace peer
