/*
 * Collects clips and stills that arrive one record at a time and joins a clip with its key under
 * their common number. AddClip does the joining; names and lengths are then read from the clip's
 * half of an entry. Stills share the map with clips but have numbers from FIRST_STILL on, so the
 * order of the map tells where one range ends and the other begins.
 */
#include "com/devices/clip_list.h"

#include "com/core/text.h"
#include "platform/io/io.h"

#include <algorithm>
#include <cstring>

static std::string_view nameOf(const TClip& clip) { return terminatedIn(clip.name); }

// The sound is that of the clip, never that of its key.
static TClip withoutSound(TClip key)
{
    // The key is a copy, so the caller's record keeps its sound groups.
    key.audioInGroup = key.audioMuteGroup = 0;
    return key;
}

// The halves of a clip with a key may lie in two blocks, and blocks may come late, in another order or twice.
void CRamRecCommonYhd::AddClip(const TClip& clip)
{
    const bool isKey = clip.keyCode == TClip::KEY;
    const auto found = clips.find(clip.id);
    if (found == clips.end()) {
        // A key that comes into an empty list is dropped. Into any other list, a key without its
        // clip is stored in the clip's place and waits there for the other half.
        if (!isKey || !clips.empty())
            clips.emplace(clip.id, Entry{clip, {}});
        return;
    }
    Entry& entry = found->second;
    const bool isKeyAlone = entry.clip.keyCode == TClip::KEY;
    // A repeated clip ends here and so keeps the key it already has.
    if (std::memcmp(&entry.clip, &clip, sizeof clip) == 0)
        return;
    if (!isKey && !isKeyAlone)
        io::printf("Got a clip with an identical ID %#x name %.*s\n", clip.id + 0u,
                   static_cast<int>(nameOf(clip).size()), nameOf(clip).data());
    // A clip that finds a key alone moves it to the key's place; the new entry is built from the
    // old one before that is overwritten. A clip that replaces a different clip drops that one's
    // key.
    if (isKey && isKeyAlone)
        entry.clip = clip;
    else if (isKey)
        entry.key = withoutSound(clip);
    else
        entry = {clip, isKeyAlone ? std::optional(withoutSound(entry.clip)) : std::nullopt};
}

const CRamRecCommonYhd::Entry* CRamRecCommonYhd::GetClip(s32 id) const
{
    const auto found = clips.find(id);
    return found != clips.end() ? &found->second : nullptr;
}

std::string_view CRamRecCommonYhd::GetNameClip(s32 id) const
{
    const Entry* const entry = GetClip(id);
    return entry != nullptr ? nameOf(entry->clip) : std::string_view();
}

s32 CRamRecCommonYhd::GetLengthOfClip(s32 id) const
{
    const Entry* const entry = GetClip(id);
    return entry != nullptr ? s32{entry->clip.length} : 0;
}

bool CRamRecCommonYhd::FindName(std::string_view name, Range among, s32 except) const
{
    // An entry counts when its side of FIRST_STILL agrees with the range asked for: 0x8003 is
    // looked at for STILLS alone.
    return std::ranges::any_of(clips, [&](const auto& each) {
        const auto& [id, entry] = each;
        return (id >= FIRST_STILL) == (among == STILLS) && id != except && nameOf(entry.clip) == name;
    });
}

s32 CRamRecCommonYhd::GetLastClipID() const
{
    // With 3, 7 and 0x8001 the bound is 0x8001 and the one before it is 7. If the bound is the
    // first entry, or the list is empty, there is no clip.
    const auto still = clips.lower_bound(FIRST_STILL);
    return still != clips.begin() ? std::prev(still)->first : 0;
}

s32 CRamRecCommonYhd::GetLastStillID() const
{
    const s32 last = clips.empty() ? 0 : clips.rbegin()->first;
    // 0x8005 gives 5. A still numbered 0x8000 gives 0, as does a list without stills.
    return last >= FIRST_STILL ? last - FIRST_STILL : 0;
}

// What a clip has in common with its key isn't told again for that.
static void print(const TClip& c, bool isKey)
{
    const auto area = [](const char* name, const TClip::TArea& a, const char* end) {
        io::printf("        --- %sSX %#x ---- %sEX %#x ---- %sSY %#x ---- %sEY %#x%s", name, a.startX + 0u, name,
                   a.endX + 0u, name, a.startY + 0u, name, a.endY + 0u, end);
    };
    const std::string_view name = nameOf(c);
    // The precision bounds the name, which may have no zero at its end.
    io::printf("Name %.*s --- id %#x ---- ", static_cast<int>(name.size()), name.data(), c.id + 0u);
    if (!isKey)
        io::printf("kCode %#x ---- ", c.keyCode + 0u);
    io::printf(
        "clipLen %#x ---- standard %#x  ---- playPos %#x \n        --- MarkIn %#x ---- MarkOut %#x ---- Loop %#x "
        "---- Bounce %#x ---- AudioInGroups %#x ---- ",
        c.length + 0u, c.standard + 0u, c.playPositioner + 0u, c.markIn + 0u, c.markOut + 0u, c.loop + 0u,
        c.bounce + 0u, c.audioInGroup + 0u);
    if (!isKey)
        io::printf("AudioMuteGroup %#x ---- ", c.audioMuteGroup + 0u);
    io::printf("PlayMode %#x  \n", c.playMode + 0u);
    area("Rec", c.recordArea, "  \n");
    area("Ply", c.playArea, " \n");
    io::printf("        --- PlyOX %#x  ---- PlyOY %#x ******** \n%s", c.playOffsetX + 0u, c.playOffsetY + 0u,
               isKey ? "" : "\n");
}

void CRamRecCommonYhd::OnShowState() const
{
    if (clips.empty())
        io::printf("******** RamRecList (HD) is empty ******** \n");
    else
        io::printf("\n******** RamRecList (HD) ******** \n");
    for (int number = 0; const auto& [id, entry] : clips) {
        io::printf("clip %d: ", number);
        print(entry.clip, false);
        if (entry.key) {
            io::printf("##################### Key section #####################\n");
            io::printf("clip %d: ", number);
            print(*entry.key, true);
            io::printf("##################### end Key section #################\n\n");
        }
        ++number;
    }
}
