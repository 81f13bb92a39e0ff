// All clips and stills of the HD mainframe's recorder, in the order of their numbers. A page may copy the list and go
// on with its copy while a new list comes in.

#pragma once

#include "com/core/types.h"

#include <map>
#include <optional>
#include <string_view>

// One as the mainframe tells it.
struct TClip {
    static constexpr s32 KEY = 2;  // the key code of the half that is the key of the clip before

    u8 name[32];  // may fill its field, and then has no zero at its end
    Stored<s32> id, keyCode, standard, length, playPositioner, markIn, markOut, loop;
    Stored<s16> bounce;
    u8 audioInGroup, audioMuteGroup;  // a bit for each group
    Stored<s32> playMode;
    struct TArea {
        Stored<s32> startX, endX, startY, endY;
    };
    TArea recordArea, playArea;
    Stored<s32> playOffsetX, playOffsetY;
};
static_assert(sizeof(TClip) == 112);

class CRamRecCommonYhd {
public:
    static constexpr s32 FIRST_STILL = 0x8000;
    struct Entry {
        TClip clip;
        std::optional<TClip> key;  // of a clip that was recorded with its key
    };

    void AddClip(const TClip& clip);  // a key goes to the clip that it belongs to
    void ClearAllClips() { clips.clear(); }

    const Entry* GetClip(s32 id) const;  // null: there is none
    std::string_view GetNameClip(s32 id) const;
    s32 GetLengthOfClip(s32 id) const;
    bool FindClip(s32 id) const { return clips.contains(id); }
    enum Range : s32 { CLIPS = 0, STILLS = FIRST_STILL };
    bool FindName(std::string_view name, Range among, s32 except = -1) const;
    s32 GetLastClipID() const;                                            // 0: there is none
    s32 GetLastStillID() const;                                           // without FIRST_STILL
    int NumberOfClips() const { return static_cast<int>(clips.size()); }  // and stills
    const std::map<s32, Entry>& all() const { return clips; }
    void OnShowState() const;

private:
    std::map<s32, Entry> clips;
};
