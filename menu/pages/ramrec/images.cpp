// The clips and stills of the recorder. An SD mainframe tells of them in tables, an HD mainframe in one list.
#include "com/core/database.h"
#include "com/core/text.h"
#include "com/core/video_standard.h"
#include "com/settings/mainframe_environment.h"
#include "menu/pages/ramrec/ramrec.h"

namespace {

// Keeps the lower 13 bits, so an entry of 0x2005 means 5 frames and the longest length is 8191.
constexpr u16 FRAMES = 0x1FFF;  // of the length of a clip in the tables

// Looked up anew at each call and possibly null. The methods below either check it themselves or
// call has first, which is false without a recorder.
const CRamRecCommon* recorder() { return CDataBase::GetInstance()->GetEntry(CRamRecCommon::ADDRESS); }

// Null if the database has no such channel; otherwise it points into the record of the channel and
// is not a copy.
const TRamRecChannel* stateOf(u8 channel)
{
    const CRamRecChannel* const found = CDataBase::GetInstance()->GetEntry({CD_RECORDER, channel});
    return found ? &found->record<TRamRecChannel>() : nullptr;
}

}  // namespace

// --- numbers ---------------------------------------------------------------------------------------------------------

int Images::count() const
{
    // A clip on an SD mainframe has no id 0, so one entry of the table is not counted: the numbers
    // run from 0 to CLIPS - 2 and the ids from 1 to CLIPS - 1.
    return isHDMainframe() ? 2400 : areStills ? TRamRecTables::STILLS : TRamRecTables::CLIPS - 1;
}
// What the operator reads. SD clips count from 1, all others from 0; an HD still is shown without
// the offset that its id has.
int Images::shown(int number) const { return isHDMainframe() || areStills ? number : number + 1; }

// Images are numbered from 0 in the menus, while the mainframe uses ids. This offset is the whole
// difference, and id and number both apply it, so they stay each other's inverse.
static int firstId(bool areStills)
{
    return isHDMainframe() ? (areStills ? CRamRecCommonYhd::FIRST_STILL : 0) : (areStills ? 0 : 1);
}
u16 Images::id(int number) const { return static_cast<u16>(number + firstId(areStills)); }
// Gives -1 for an id outside the range of this kind: on an SD mainframe clip id 0 becomes -1 and
// id 1 becomes 0.
int Images::number(int id) const
{
    const int number = id - firstId(areStills);
    return number >= 0 && number < count() ? number : -1;
}

// --- what is there ---------------------------------------------------------------------------------------------------

bool Images::has(int number) const
{
    const CRamRecCommon* const common = recorder();
    // The range is checked before any table is read, so callers may pass -1 for "none".
    if (!common || number < 0 || number >= count())
        return false;
    // An SD still counts as present when it has a name, an SD clip when it has a length, even if
    // its name is empty.
    return isHDMainframe() ? common->GetClipList().FindClip(id(number))
           : areStills     ? !common->GetStillName(number).empty()
                           : (common->tables().clipLengths[id(number)] & FRAMES) != 0;
}

int Images::last() const
{
    const CRamRecCommon* const common = recorder();
    int number = count() - 1;
    // The list only shortens the walk below, so its answer must not lie under the last image. One
    // that is too high does no harm, as has refuses it.
    if (common && isHDMainframe())
        number = areStills ? common->GetClipList().GetLastStillID() : common->GetClipList().GetLastClipID();
    // Ends at -1 if there is nothing, which gives clipsInUse a count of 0.
    while (number >= 0 && !has(number))
        --number;
    return number;
}

bool Images::has(std::string_view wanted) const
{
    const CRamRecCommon* const common = recorder();
    if (common && isHDMainframe())
        return common->GetClipList().FindName(wanted, areStills ? CRamRecCommonYhd::STILLS : CRamRecCommonYhd::CLIPS);
    // The SD tables are searched one by one. Since name cuts at LONGEST_NAME, a longer wanted name
    // is not found here.
    for (int number = 0; number < count(); ++number)
        if (has(number) && name(number) == wanted)
            return true;
    return false;
}

std::string Images::name(int number) const
{
    // This also guards the calls of recorder() below, which are not checked for null again.
    if (!has(number))
        return "";
    const std::string_view name = isHDMainframe() ? recorder()->GetClipList().GetNameClip(id(number))
                                  : areStills     ? recorder()->GetStillName(number)
                                                  : terminatedIn(recorder()->tables().clips[id(number)].name);
    return std::string(name.substr(0, LONGEST_NAME));
}

int Images::length(int number) const
{
    if (!has(number))
        return 0;
    return areStills         ? 1
           : isHDMainframe() ? recorder()->GetClipList().GetLengthOfClip(id(number))
                             : recorder()->tables().clipLengths[id(number)] & FRAMES;
}

// A key doubles a still but is not counted for a clip. The 64 bits are needed: 700 HD frames make
// 2202009600, more than a 32-bit int holds.
s64 Images::size(int number) const
{
    const s64 frame = VideoStandardIsSD(GetCurrentStandard()) ? 0xA0000 : 0x300000;
    return areStills ? frame * (hasKey(number) ? 2 : 1) : frame * length(number);
}

bool Images::hasKey(int number) const
{
    if (!has(number))
        return false;
    // The clip can be dereferenced because has found it above. An SD clip never has a key here.
    return isHDMainframe() ? recorder()->GetClipList().GetClip(id(number))->key.has_value()
                           : areStills && recorder()->GetKeyHWStill(number) != TRamRecTables::NONE;
}

u8 Images::audioGroups(int number) const
{
    return isHDMainframe() && has(number) ? recorder()->GetClipList().GetClip(id(number))->clip.audioInGroup : u8{0};
}

int Images::loaded(u8 channel) const
{
    const TRamRecChannel* const state = stateOf(channel);
    // A channel that shows the other kind has nothing loaded of this one, although its record
    // still holds an id for it.
    return !state || IsStillMode(channel) != areStills ? -1
                                                       : number(areStills ? state->activeStill : state->activeClip);
}

bool IsStillMode(u8 channel)
{
    const CRamRecChannel* const found = CDataBase::GetInstance()->GetEntry({CD_RECORDER, channel});
    return found && found->showsStill();
}

// --- tables ----------------------------------------------------------------------------------------------------------

const Lines clipsInUse{
    .count = [] { return clips.last() + 1; },
    .at = [](int row) { return Line{.value = row, .isMarked = row == clips.loaded(recorderChannel().co)}; },
};

// On the SD mainframe the second channel of a pair may show the key of the first one.
static bool isKeyOfPair(int still)
{
    // The pair is an even channel and the odd one above it: on 0x10 the still loaded in 0x11 is
    // looked for. On an odd channel nothing is lit.
    const u8 channel = recorderChannel().co;
    return isSDMainframe() && channel % 2 == 0 && IsStillMode(channel) &&
           CYMParameter(pairMode(channel)).GetIntValue() != VIDEO && still == stills.loaded(channel + 1);
}
// Unlike clipsInUse this lists every place, the empty ones too. A still that is both loaded and
// key is marked, not lit.
const Lines allStills{
    .count = [] { return stills.count(); },
    .at =
        [](int row) {
            const bool isLoaded = row == stills.loaded(recorderChannel().co);
            return Line{.value = row, .isMarked = isLoaded, .isLit = !isLoaded && isKeyOfPair(row)};
        },
};

// Makes a column out of a text function. The images are a template argument, so the lambda needs
// no capture; the line of the control is the number of the image.
template <const Images& images, std::string (*text)(const Images&, int number)>
static constexpr Behaviour cell{
    .show = [](Look& look, const Control& control) { look.text = text(images, control.line); }};

static std::string numberOf(const Images& images, int number) { return std::to_string(images.shown(number)); }
static std::string nameOf(const Images& images, int number) { return images.name(number); }
static std::string lengthOf(const Images& images, int number)
{
    // Without this check an empty place would show "0".
    return images.has(number) ? std::to_string(images.length(number)) : "";
}
static std::string keyOf(const Images& images, int number) { return images.hasKey(number) ? "V+K" : ""; }

const Behaviour clipNumber = cell<clips, numberOf>, clipName = cell<clips, nameOf>, clipLength = cell<clips, lengthOf>,
                clipKey = cell<clips, keyOf>, stillNumber = cell<stills, numberOf>, stillName = cell<stills, nameOf>,
                stillKey = cell<stills, keyOf>;
const Behaviour clipSound{.show = [](Look& look, const Control& control) {
    look.picture = clips.audioGroups(control.line) != 0 ? ReadBMPFromFile("audio.bmp", 1) : nullptr;
}};

// --- choosing one ----------------------------------------------------------------------------------------------------

static constexpr Bounds IN_DIALOG{10, 58, 600, 306};
// All places are offered, since an image may be moved to an empty one or beyond the last in use.
static constexpr Lines clipPlaces{[] { return clips.count(); }, [](int row) { return Line{.value = row}; }},
    stillPlaces{[] { return stills.count(); }, [](int row) { return Line{.value = row}; }};
static constexpr Item clipTableHD{table(IN_DIALOG, clipPlaces), clipColumnsHD},
    clipTableSD{table(IN_DIALOG, clipPlaces), clipColumnsSD}, stillTable{table(IN_DIALOG, stillPlaces), stillColumns};

// The result is a number within the given images, not an id, and is empty if the operator chose
// none.
std::optional<int> pickImage(const char* title, Images images, int selected)
{
    return pickLine(title, images.areStills ? stillTable : isHDMainframe() ? clipTableHD : clipTableSD, selected);
}
