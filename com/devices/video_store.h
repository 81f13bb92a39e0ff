// The two stores for stills. Each plays on three channels, and its common object knows its stills.

#pragma once

#include "com/devices/transport.h"
#include "com/messages/video_object.h"
#include "com/settings/application_record.h"

struct TVideoStoreCommon {
    static constexpr State state = State::operational;
    u8 videoKeyMode[2], reserved[2];
};
// Lies in the object itself, not in a shared record: 500 stills of 32 bytes, four numbers and the
// name to write make 16040 bytes.
struct TVideoStoreStills {
    static constexpr State state = State::own;
    static constexpr int COUNT = 500;
    struct TStill {
        u8 name[28], options, reserved[3];  // the name ends with a zero; more may follow it
    };
    TStill stills[COUNT];

    // What was asked for last.
    Stored<u16> deleteStill, readStill, writeId, renameStill;
    u8 writeName[32];
};
// 28 bytes of name, one of options and three reserved. The rows for the names step by this size,
// so a change would shift each name after the first.
static_assert(sizeof(TVideoStoreStills::TStill) == 32);

class CVideoStoreCommon : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        PixTransferWriteStill = 3, PixTransferReadStill = 4, StillInfos = 5, StillInfo = 6, StillDelete = 7,
        RenameStill = 8, SetVideoKeyRelation = 9, SetVideoKeyMode1 = 10, SetVideoKeyMode2 = 11,
    };
    // clang-format on
    static constexpr u8 FIRST_INSTANCE = 0x20;
    CVideoStoreCommon();

    // Writes through this span go straight into live, past the keywords and their ranges.
    std::span<TVideoStoreStills::TStill> stills() { return live.stills; }
    std::string_view GetStillName(int number) const;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    int settingsIndex() const override { return 0; }  // they share their settings
    void setWritten(CVideoObjectMsg& msg, const Keyword&);
    void takeStills(CVideoObjectMsg& msg, const Keyword&);

    // Starts as zeros, so no still has a name at first. The constructor passes its address to
    // bind, so it must stay where it is.
    TVideoStoreStills live{};
};

struct TVideoStoreChannel {
    static constexpr State state = State::operational;
    TVtrCtlOperational transport;
    u8 reserved1[2];
    TVideoInputNumber source;
    u8 readOutStill, readOutPlay, reserved2[4];
    Stored<u16> activeClip, activeStill;
    u8 recordLength[4];
};
// The transport takes 88 bytes, and with the source and the reserved bytes activeClip falls on 100
// and activeStill on 102.
static_assert(sizeof(TVideoStoreChannel) == 108 && offsetof(TVideoStoreChannel, activeStill) == 102);

// Both bases are needed: the transport's steps get a CMessageTarget and find CVqVtrDev by
// dynamic_cast, and do nothing if that fails. CVideoObject comes first, so it is already built
// when *this is passed on as the owner.
class CVideoStoreChannel : public CVideoObject, public CVqVtrDev {
public:
    enum Kw : u8 { Source = 1, ReadOutStill = 2, ReadOutPlay = 3, LoadStill = 16 };  // and those of the transport
    CVideoStoreChannel() : CVideoObject(keywords()), CVqVtrDev(*this, TRANSPORT(TVideoStoreChannel, transport)) {}

    bool Init(TCmdDestObj newAddress) override;
    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void forgetClip(CVideoObjectMsg&, const Keyword&);
};
