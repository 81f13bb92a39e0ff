// The mainframe's recorder: six channels that share a memory of clips and stills. What is in the memory, how its
// channels belong together, and what is asked of it as a whole, the common object knows. The SD mainframe tells of its
// clips and stills in tables with places for 251 clips and 100 stills, the HD mainframe in a list.

#pragma once

#include "com/core/timecode.h"
#include "com/devices/clip_list.h"
#include "com/devices/ram_recorder_channel.h"

struct TRamRecCommon {
    static constexpr State state = State::operational;
    u8 outputCrossbar[8];
    u8 architectureGroup[6];  // for each channel, a bit for each one that runs with it
    u8 pixTransferChannel;
    u8 videoKeyMode[3];  // of each pair of channels
    u8 reserved[2];
};
struct TRamRecCommonEnvironment {
    static constexpr State state = State::environment;
    u8 ipAddress[4];
};

// The tables as the mainframe stores them.
struct TImage {
    u8 name[32], version, date[7], remark[80];
    Stored<u32> mode;
    u8 options, reserved[19];
    Stored<u32> loop;
};
struct TStill {
    TImage image;
    u8 reserved1[4], isKey, reserved2[3];
};
struct TRamRecTables {
    static constexpr State state = State::own;
    static constexpr int CLIPS = 252, STILLS = 100;
    static constexpr u16 NONE = 0xFFFF;
    struct TVirtualStill {
        Stored<u16> still, key;  // places in the table of stills
    };
    TVirtualStill virtualStills[STILLS];  // by the numbers that the operator knows
    TImage clips[CLIPS];
    Stored<u16> clipLengths[256];  // only the lower 13 bits
    TStill stills[STILLS];

    // What was asked for last.
    Stored<u16> deleteClip, readClip, renameClip, renameStill, images[2], clipLength, writeId;
    u8 clipName[32], stillName[32], deleteSection;
    TBinaryTime::Bcd freeMemory;
};
static_assert(sizeof(TRamRecCommon) == 20 && sizeof(TImage) == 148 && sizeof(TStill) == 156);
static_assert(sizeof(TRamRecTables) < 0x10000);

class CRamRecCommon : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        FreeMemory = 2, PixTransferWriteStill = 3, PixTransferReadStill = 4, PixTransferWriteClip = 5,
        PixTransferReadClip = 6, StillInfos = 7, StillInfo = 8, ClipInfos = 9, ClipInfo = 10, ClipDelete = 12,
        PixFrames = 13, PixTransferChannel = 14, OutputCrossbar = 15, ArchitectureGroup = 16, IpAddr = 17,
        RenameClip = 18, RenameStill = 19, SetRemarkClip = 20, SetRemarkStill = 21, RelatedStillTable = 22,
        SetVideoKeyMode1 = 23, SetVideoKeyMode2 = 24, GetListYhd = 26, MoveImage = 27, DeleteSection = 28,
        JoinSplitKey = 29, SetVideoKeyMode3 = 30,
    };
    // clang-format on
    enum Section : u8 { CLIPS_SECTION = 1, STILLS_SECTION = 2 };  // for `DeleteSection`
    static constexpr TCmdDestObj ADDRESS{CD_RECORDER, 0x20};
    CRamRecCommon();

    const CRamRecCommonYhd& GetClipList() const { return clipList; }
    TRamRecTables& tables() { return live; }
    const TRamRecTables& tables() const { return live; }
    std::string_view GetStillName(int number) const;  // empty: there is none
    u16 GetKeyHWStill(int number) const;              // TRamRecTables::NONE: it has no key
    u8 GetKeyMode(u8 channel) const;                  // given by its instance code

    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    using CVideoObject::RecallExtra;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void takeFreeMemory(CVideoObjectMsg& msg, const Keyword&);
    void setWrittenStill(CVideoObjectMsg& msg, const Keyword&);
    void setWrittenClip(CVideoObjectMsg& msg, const Keyword&);
    void takeStills(CVideoObjectMsg& msg, const Keyword& row);
    void takeClips(CVideoObjectMsg& msg, const Keyword& row);
    void tracePixFrames(CVideoObjectMsg& msg, const Keyword&);
    void setCrossbar(CVideoObjectMsg& msg, const Keyword&);
    void setGroups(CVideoObjectMsg& msg, const Keyword&);
    void checkGroups(CVideoObjectMsg& msg, const Keyword&);
    void setIpAddress(CVideoObjectMsg& msg, const Keyword&);
    void takeVirtualStills(CVideoObjectMsg& msg, const Keyword&);
    void takeList(CVideoObjectMsg& msg, const Keyword&);
    void setImages(CVideoObjectMsg& msg, const Keyword& row);

    TRamRecTables live{};
    CRamRecCommonYhd clipList;
};
