// A channel of the mainframe's recorder. It records a part of the picture, and plays a part of what it has recorded.

#pragma once

#include "com/core/video_standard.h"
#include "com/devices/transport.h"
#include "com/messages/video_object.h"

struct TRamRecChannel {
    static constexpr State state = State::operational;
    using Timecode = TBinaryTime::Bcd;
    TVtrCtlOperational transport;
    u8 bounce, holdPosition;
    TVideoInputNumber source;
    u8 readOutStill, readOutPlay, playMode, playPositioner;
    Stored<u16> playLoopCount;
    Timecode playOffset;
    Stored<s16> recordEnd[2], recordStart[2], playStart[2];  // X and Y; an end is the first one outside
    Stored<u16> activeClip, activeStill;
    Timecode recordLength;
    Stored<s16> playEnd[2], playOutOffset[2];
    u8 breakOutPreselect, staticKey;
    u8 audioRecordEnable, audioPlayMute;  // a bit for each group
    u8 audioGroupAssignment[4], isAudioAssigned, isAudioOffsetNegative, reserved[2];
    Timecode audioRecordLength, audioPlayOffset;
};
static_assert(sizeof(TRamRecChannel) == 152 && offsetof(TRamRecChannel, recordEnd) == 104 &&
              offsetof(TRamRecChannel, playEnd) == 124 && offsetof(TRamRecChannel, audioRecordLength) == 144);

class CRamRecChannel : public CVideoObject, public CVqVtrDev {
public:
    // clang-format off
    enum Kw : u8 {  // and those of the transport
        Source = 1, ReadOutStill = 2, ReadOutPlay = 3, PlayMode = 4, PlayOffset = 5, PlayLoopCount = 6, RecordClip = 7,
        ActiveAreaRecEndX = 8, ActiveAreaRecEndY = 9, ActiveAreaRecordPosX = 10, ActiveAreaRecordPosY = 11,
        ActiveAreaPlayOutPosX = 12, ActiveAreaPlayOutPosY = 13, RecordLen = 14, LoadClip = 15, LoadStill = 16,
        RecordStill = 17, StillDelete = 18, FreeNumOfFields = 19, ActiveAreaPlayEndX = 20, ActiveAreaPlayEndY = 21,
        PlayPositioner = 22, HoldPosition = 23, SavePlayPosition = 24, PlayOutPositionX = 25, PlayOutPositionY = 26,
        SetRecordDefault = 27, SetPlayDefault = 28, Bounce = 29, BreakOutPreSelect = 30, BreakOut = 31, StaticKey = 32,
        AudioRecordEnable = 33, AudioPlayMute = 34, AudioPlayGroupAssign = 35, AudioGroupAssignEnable = 36,
        AudioRecordLen = 37, AudioPlayOffset = 38,
    };
    // clang-format on
    static constexpr u8 FIRST_INSTANCE = 0x10, COUNT = 6;
    CRamRecChannel();

    bool showsStill() const;  // not a clip
    int GetMaxRecordLen() const { return TBinaryTime::of(changing.maxRecordLength).Fields(); }

    Limits limits(const Keyword& row, int number) const override;
    bool Init(TCmdDestObj newAddress) override;
    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

private:
    struct TChanging {  // what no memory keeps
        static constexpr State state = State::own;
        TRamRecChannel::Timecode maxRecordLength;
        u8 breakOut;
    };
    struct Axis;

    static const KeywordTable& keywords();
    void setTime(CVideoObjectMsg& msg, const Keyword& row);
    void checkTime(CVideoObjectMsg& msg, const Keyword& row);
    void followLength(CVideoObjectMsg&, const Keyword&);
    void takeMaxRecordLength(CVideoObjectMsg& msg, const Keyword& row);
    void settleArea(CVideoObjectMsg&, const Keyword& row);
    void checkArea(CVideoObjectMsg& msg, const Keyword& row);
    void breakOut(CVideoObjectMsg& msg, const Keyword&);
    void checkPreselect(CVideoObjectMsg& msg, const Keyword& row);
    void setAudioGroup(CVideoObjectMsg& msg, const Keyword& row);
    void checkAudioGroups(CVideoObjectMsg& msg, const Keyword& row);
    void assignAudio(CVideoObjectMsg& msg, const Keyword&);
    void setAudioOffset(CVideoObjectMsg& msg, const Keyword& row);
    void checkAudioOffset(CVideoObjectMsg& msg, const Keyword& row);
    void answerAudioOffset(CVideoObjectMsg& msg, const Keyword&);

    Axis axisOf(int axis) const;
    void set(Stored<s16>& value, int next, u8 kw);
    void takeStandard(Arg, Arg, Arg);

    TChanging changing{};
    Arg presentStandard = 0;  // none is known yet
};
