// The master of an M/E's transform effects. An effect lies in one of 100 registers and moves the M/E's channels and
// global objects from keyframe to keyframe. The mainframe keeps the effects, edits and runs them; the panel knows what
// is in the registers, which one is recalled, and how it runs and is edited.

#pragma once

#include "com/messages/video_object.h"

struct TEffectMaster {
    static constexpr State state = State::operational;
    u8 mEffectNumber, autoRun, reserved[14];
};
static_assert(sizeof(TEffectMaster) == 16);

// What is known of a register without its keyframes. The mainframe sends it as it lies here, in a message or in a file.
struct CTEMasterRegHdr {
    static constexpr u32 kTE_EFF_FileVerCurrent = 70328;

    Stored<u32> version = kTE_EFF_FileVerCurrent;
    u8 reserved1[2] = {};
    Stored<u16> mRegNum = u16{100}, mEnables = u16{0xFF};
    Stored<u16> keyframes;
    Stored<float> reserved2 = 300.0f;
    Stored<u16> local[2];  // of whoever keeps the header
    u8 mName[32] = {'-'};  // which stands for an empty register
    u8 playbackMode = 0, lock = 0, mUsePriorities = 1, savedHoldmarkMode = 0;

    void take(const CTEMasterRegHdr& other);  // all but the version
    bool isEmpty() const { return mName[0] == '-' && mName[1] == 0; }
};
static_assert(sizeof(CTEMasterRegHdr) == 56 && offsetof(CTEMasterRegHdr, mRegNum) == 6 &&
              offsetof(CTEMasterRegHdr, mName) == 20 && offsetof(CTEMasterRegHdr, playbackMode) == 52);

// As an effect is edited and runs. A bit of the masks stands for a channel, and four higher for its global object.
// Times are in ticks of 1/300 s.
struct TEffectEditing {
    static constexpr State state = State::own;
    static constexpr int LEVELS = 9, REGISTERS = 103;  // the last three belong to the mainframe

    u8 editMode = 0, constantDuration = 0, holdmarkMode = 0, tapeMotion = 0;
    Stored<u16> enableMask = u16{0xFF}, delegateMask = u16{0xFF}, gangEditMask;
    u8 effectOfChannel[4] = {100, 100, 100, 100};
    Stored<float> effectDuration, keyframeDuration, editCursorTime;
    Stored<float> positions[LEVELS];  // of the master, the channels and the global objects
    CTEMasterRegHdr registers[REGISTERS];
};

class CTEMaster : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        RecallRegister = 1, Run = 2, Stop = 3, ControlRun = 4, Reverse = 5, Rewind = 6, FastForward = 7, AutoRun = 9,
        Store = 16, Save = 17, StartUpLoad = 18, Load = 19, RestoreToDefault = 20, DeleteEffect = 21, InsertBefore = 23,
        InsertAfter = 24, EffectDuration = 25, ConstantDuration = 26, StartTime = 27, Modify = 28, DeleteKeyframe = 29,
        EffectCutCopyPasteSwap = 30, KeyframeCutCopyPaste = 31, KeyframeDuration = 33, SetPause = 34,
        InsertUserWait = 35, EditMode = 37, GangEditMask = 38, Enable = 39, Delegate = 40, Lock = 41,
        UsePriorities = 42, PlaybackMode = 43, EnableByEffect = 44, SavedHoldmarkMode = 46, EditCursorTime = 48,
        GoToKeyframe = 49, EffectPositions = 50, ChannelEffects = 57, EffectName = 58, EffectInfo = 60,
        HoldmarkMode = 62, TapeMotion = 65,
    };
    // What `EffectCutCopyPasteSwap` takes, also together.
    enum EditStep : u8 { EDIT_COPY = 1, EDIT_CUT = 2, EDIT_PASTE = 4, EDIT_SWAP = 8, EDIT_UNDO = 16 };
    enum Motion : u8 {
        STOP = 0, PLAY = 1, REVERSE_PLAY = 2, FAST_FORWARD = 3, REWIND = 4, STILL = 5, SHUTTLE = 6, JOG = 7,
        VARIABLE = 8, RECORD = 9, PAUSE = 10, PLAY_TIMECODE = 11, PLAY_FADER_A = 12, PLAY_FADER_R = 13,
        STEP_FORWARD = 14, STEP_REVERSE = 15,
    };
    // clang-format on
    static constexpr u8 INSTANCE = 0xA0;  // in an M/E
    static constexpr int EFFECTS = 100;   // that the operator can reach

    CTEMaster();

    const TEffectEditing& editing() const { return own; }
    const CTEMasterRegHdr& effect(int number) const;  // that of register 0 where there is none
    const CTEMasterRegHdr& recalledEffect() const { return effect(record<TEffectMaster>().mEffectNumber); }

    // The headers of all effects, one after the other.
    std::span<const u8> headers() const;
    void takeHeaders(std::span<const u8> headers);  // the whole ones

    int SaveExtra(std::span<u8>) const override { return 0; }
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void takePositions(CVideoObjectMsg& msg, const Keyword&);
    void answerPositions(CVideoObjectMsg& msg, const Keyword&);
    void limitDuration(CVideoObjectMsg& msg, const Keyword&);
    void takeName(CVideoObjectMsg& msg, const Keyword& row);
    void takeHeader(CVideoObjectMsg& msg, const Keyword&);
    void checkHeaders();

    TEffectEditing own;
};
