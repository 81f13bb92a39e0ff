// The effects of the internal DVE. The mainframe holds them; the panel knows their names and lengths, which one each
// channel runs, and which channels work together: their architecture.

#pragma once

#include "com/messages/video_object.h"

#include <deque>
#include <string>

// How a line takes part, which is what an effect has for a channel. Lines that run together are the bits of a group.
struct TDVxArchitecture {
    u8 group = 0, input = 2, output = 1, global = 0;
};

struct CDVxEffect {
    static constexpr int LINES = 5, CHANNEL_LINES = 4;  // the last one is that of the global channel
    struct Line {
        TDVxArchitecture architecture;
        u32 frames = 1;
    };

    std::array<Line, LINES> lines;
    std::string name;
    u8 playbackMode = 0;

    bool IsChannelUsed(int line) const;
    void show(int number) const;
};

struct TDVxCommon {
    static constexpr State state = State::operational;
    u8 lastPlay, lastEdit, charGenSize, reserved, outputCrossbar[8];
};
static_assert(sizeof(TDVxCommon) == 12);

class CDVxCommon : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        LoadPlay = 1, LoadEdit = 2, SaveEffect = 3, EffectIdent = 4, ReloadWorkBuffer = 5, SaveWorkBuffer = 6,
        DeleteEffect = 7, CopyEffect = 8, MoveEffect = 9, SwapEffects = 10, CharGenSize = 13, SlaveMask = 14,
        OutputCrossbar = 15, ArchitectureGroup = 16, ArchitectureInput = 17, ArchitectureOutput = 18,
        ArchitectureGlobal = 19, EffectInfo = 21, CurrentEffects = 22, PlaybackMode = 24, DeleteProtect = 47,
    };
    // clang-format on
    static constexpr TCmdDestObj ADDRESS{CD_DVE, 0x20};
    static constexpr u8 WORK_BUFFER = 120, EFFECTS = 121;

    CDVxCommon();

    const CDVxEffect& effect(int number) const
    {
        return effects.at(number >= 0 && number < EFFECTS ? static_cast<u8>(number) : 0);
    }
    u8 GetCurrentEffect(int channel) const
    {
        return channel >= 0 && channel < CDVxEffect::LINES ? own.current[channel] : 0;
    }
    std::string GetArchitectureGroupName(int channel) const;  // "Triple   +Global"

    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    using CVideoObject::RecallExtra;
    bool OnShowState() override;

private:
    struct Own {
        static constexpr State state = State::own;
        u8 current[CDVxEffect::LINES] = {};
        Stored<u16> slaveMask;
    };

    static const KeywordTable& keywords();
    void setName(CVideoObjectMsg& msg, const Keyword&);
    void setCrossbar(CVideoObjectMsg& msg, const Keyword&);
    void setGroups(CVideoObjectMsg& msg, const Keyword&);
    void setInputs(CVideoObjectMsg& msg, const Keyword&);
    template <u8 TDVxArchitecture::*part>
    void setOthers(CVideoObjectMsg& msg, const Keyword&);
    void takeEffectInfo(CVideoObjectMsg& msg, const Keyword&);
    void takeCurrent(CVideoObjectMsg& msg, const Keyword&);
    void setPlaybackMode(CVideoObjectMsg& msg, const Keyword&);
    void useWorkBuffer();

    Own own;
    std::array<CDVxEffect, EFFECTS> effects;
    std::deque<CShellObject> shown;                       // "DVXEFFECT_000" and so on
    std::array<TDVxArchitecture, CDVxEffect::LINES> now;  // of the channels
};
