// A channel of the internal DVE: four that work on a picture each, and the global one.

#pragma once

#include "com/devices/transport.h"
#include "com/messages/video_object.h"
#include "com/settings/application_record.h"

// The operational state of a channel, with a fixed layout of 152 bytes.
struct TDVxChannel {
    static constexpr State state = State::operational;
    static constexpr int SOURCES = 7;
    TVtrCtlOperational transport;
    // Source fills front[0] alone, SourceExt fills up to six from the start, and SourceFar fills
    // back[0].
    Stored<u32> front[SOURCES], back[SOURCES];
    // Elements of front from frontCount on are leftovers and are not answered.
    u8 frontCount, hasBack, sourceInhibit, reserved1;
    Stored<s16> control;
    u8 reserved2[2];
};
// Seven sources of 4 bytes end at 116, which leaves 88 bytes for the transport; seven more and
// four single bytes lead to 148.
static_assert(sizeof(TDVxChannel) == 152 && offsetof(TDVxChannel, back) == 116 &&
              offsetof(TDVxChannel, control) == 148);

// What a keyframe does to the picture.
struct TDVxFrame {
    u8 reserved1[4];
    Stored<u16> effect;
    u8 reserved3[2];
    Stored<u16> number, count;
    u8 reserved2[36];
    Stored<float> geometry[48];
    u8 transitions[48];
};
// takeFrame copies a frame as raw bytes, so the layout must match the message: 48 bytes of head,
// 192 of geometry and 48 of transitions make 288.
static_assert(sizeof(TDVxFrame) == 288 && offsetof(TDVxFrame, number) == 8 && offsetof(TDVxFrame, geometry) == 48);

// A video object that is its own transport device: the second base works on this object and on the
// transport part of its operational record.
class CDVxChannel : public CVideoObject, public CVqVtrDev {
public:
    // clang-format off
    enum Kw : u8 {  // and those of the transport
        Source = 1, SourceExt = 2, Control = 8, EffectNo = 9, SourceFar = 10, EffectReverse = 14, KeyBusCoupled = 29,
        EditGotoFrame = 96, EditSetFrame = 103, EditGeometricParam = 105, LastEdit = 127, ChannelMode = 128,
        SourceInhibit = 129,
    };
    // clang-format on
    enum Mode : u8 { EDIT = 1, PLAY };
    // The ordinary channels are 0x10 to 0x13; the global one does not follow on directly.
    static constexpr u8 FIRST = 0x10, GLOBAL = 0x18;  // instances
    static constexpr int CHANNELS = 5;

    CDVxChannel();

    // Address 0x12 gives 2 and GLOBAL gives 4. Other addresses are not caught, so the result is an
    // index just for the five real instances.
    int channel() const { return address.co == GLOBAL ? CHANNELS - 1 : address.co - FIRST; }
    // Refers to the live frame, which the next accepted EditSetFrame overwrites.
    const TDVxFrame& currentFrame() const { return own.frame; }

    bool Init(TCmdDestObj newAddress) override;
    void ParseMessage(CVideoObjectMsg& msg) override;
    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    using CVideoObject::RecallExtra;
    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

protected:
    int settingsIndex() const override { return channel(); }

private:
    // Starts in PLAY, so frame edits are dropped until a ChannelMode message says EDIT.
    struct Own {
        static constexpr State state = State::own;
        u8 mode = PLAY;
        TDVxFrame frame{};
    };

    static const KeywordTable& keywords();
    void setOneSource(CVideoObjectMsg& msg, const Keyword&);
    void setSources(CVideoObjectMsg& msg, const Keyword&);
    void checkSources(CVideoObjectMsg& msg, const Keyword&);
    void answerSources(CVideoObjectMsg& msg, const Keyword&);
    void setBack(CVideoObjectMsg&, const Keyword&);
    void setControl(CVideoObjectMsg& msg, const Keyword& row);
    void takeFrame(CVideoObjectMsg& msg, const Keyword&);

    Own own;
};
