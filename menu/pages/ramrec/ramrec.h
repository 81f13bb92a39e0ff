// What the pages of the mainframe's recorder share: its clips and stills, its channels, and the tabs at the bottom.
//
// A page has `.base = &CYMenuEditRamRecBase`, a delegation button, and rows of the type MOT_RAMREC: they show the channel
// that is worked on. A page with a gang has `.gang = turnedTogether`, and its rows `.as(toGang)`.
#pragma once

#include "com/devices/ram_recorder.h"
#include "menu/controls/behaviours.h"
#include "menu/controls/gang_button.h"
#include "menu/pages/config/config.h"
#include "menu/runtime/command.h"
#include "menu/widgets/dialog.h"

#include <optional>
#include <string>

// The tabs, and "RAM Recorder - " before the title.
extern const Page CYMenuEditRamRecBase;

// A value of the channel that is worked on, and a command to the recorder as a whole.
constexpr Parm channel(u8 kw, u16 index = 0) { return {.type = MOT_RAMREC, .kw = kw, .index = index}; }
inline CYMCommand toRecorder(u8 kw) { return {AC_SET_ABSOLUTE, CRamRecCommon::ADDRESS, kw}; }

// Answers S_DLG_OK, S_DLG_YES and so on.
inline ZafEventType ask(CYMDialog::EDlgType type, const std::string& question)
{
    return CYMDialog(type, question.c_str()).Control();
}

// --- clips and stills ------------------------------------------------------------------------------------------------

inline constexpr int LONGEST_NAME = 31;

// The operator knows them by their numbers, from 0 on. In commands and records the recorder has ids of its own.
struct Images {
    bool areStills;

    int count() const;  // numbers that there are, free ones too
    int last() const;   // the highest number in use; -1: none is
    bool has(int number) const;
    bool has(std::string_view name) const;

    const char* word() const { return areStills ? "still" : "clip"; }
    std::string name(int number) const;  // at most LONGEST_NAME characters; empty: there is none
    int length(int number) const;        // in frames
    s64 size(int number) const;          // in bytes
    bool hasKey(int number) const;
    u8 audioGroups(int number) const;  // a bit for each

    int shown(int number) const;  // as the operator reads it: the SD mainframe's clips begin with 1
    u16 id(int number) const;
    int number(int id) const;      // the other way round; -1: it is none of these
    int loaded(u8 channel) const;  // a number; -1: none
};
inline constexpr Images clips{false}, stills{true};

// Their tables: {table({10, 33, 480, 306}, clipsInUse).when(isHDMainframe).as(...), clipColumnsHD}. What the channel has
// loaded is green, and a still that it has as key is yellow.
extern const Lines clipsInUse, allStills;
extern const Behaviour clipNumber, clipName, clipLength, clipKey, clipSound, stillNumber, stillName, stillKey;
// clang-format off
inline constexpr Layout clipColumnsHD{
    label({0, 0, 50}, "").as(clipNumber), label({50, 0, 230}, "").as(clipName), label({280, 0, 50}, "").as(clipLength),
    label({330, 0, 55}, "").as(clipKey), picture({385, 0, 20}).as(clipSound),
};
inline constexpr Layout clipColumnsSD{
    label({0, 0, 50}, "").as(clipNumber), label({50, 0, 300}, "").as(clipName), label({350, 0, 55}, "").as(clipLength),
};
inline constexpr Layout stillColumns{
    label({0, 0, 50}, "").as(stillNumber), label({50, 0, 290}, "").as(stillName), label({340, 0, 65}, "").as(stillKey),
};
// clang-format on

// Has the operator choose a number, used or free. Nothing when he cancels.
std::optional<int> pickImage(const char* title, Images images, int selected);

// --- what the operator does with them --------------------------------------------------------------------------------

// One that the operator has chosen. It stays the same when somebody moves it, and it is none when it has gone, also when
// another one has got its number.
class ChosenImage {
public:
    explicit ChosenImage(Images newImages) : images(newImages) {}
    void choose(int newNumber);
    int follow();  // to the number that it has now, which it answers, or NO_LINE

private:
    Images images;
    int place = 0;
    std::string name;  // empty while the place is free
};

// The line of the page's table: a number, or NO_LINE. It begins with what the channel has loaded.
int selected(Images images);
void select(Images images, int number);
void selectLoaded();  // and follow it: the page opens, or the operator steps on from there

void loadImage(Images images);
void renameImage(Images images);  // on the keyboard
void renameImage(Images images, int number);
void deleteImage(Images images);  // if the operator confirms it
bool confirmsDeletion(Images images, int number);
// Another one has the number that the operator has chosen. S_DLG_NO: he wants to choose again.
ZafEventType askToOverwrite();

// Of the table: {table(...).as(selects<clips>), clipColumnsHD}.
template <const Images& images>
inline constexpr Behaviour selects{
    .show = [](Look& table, const Control&) { table.value = selected(images); },
    .choose = [](const Control&, int number) { select(images, number); },
};
// Of the page, whatever is loaded meanwhile: .about = selectedOne<clips>.
template <const Images& images>
std::string selectedOne()
{
    const int number = selected(images);
    return std::to_string(number) + ' ' + images.name(number);
}
// Of a button, while there is something to do it with: .as(does<loadImage, clips>).
bool canBeLoaded(Images images);
template <void (*act)(Images), const Images& images>
inline constexpr Behaviour does{
    .show = [](Look& button, const Control&) { button.disabled |= !canBeLoaded(images); },
    .press = [](const Control&) { act(images); },
};

// The `list` "Modify / Delete" of the HD mainframe, which also moves, splits and joins. What the mainframe answers comes to
// the page: .receive = {{MOVED, takeMoved}, {JOINED, takeMoved}}.
extern const Behaviour modifiesClips, modifiesStills;
inline constexpr Parm MOVED{MOT_RAMRECCOM, CRamRecCommon::MoveImage},
    JOINED{MOT_RAMRECCOM, CRamRecCommon::JoinSplitKey};
void takeMoved();

// --- channels --------------------------------------------------------------------------------------------------------

// Channels 1 and 2, 3 and 4, 5 and 6 can play a video with its key. Then the first one stands for both.
enum PairMode : u8 { VIDEO, VIDEO_AND_KEY, KEY_ONLY };

TCmdDestObj recorderChannel();                        // the one that is worked on
Parm pairMode(u8 channel);                            // of the pair that it belongs to
bool IsChannelInVKMode(u8 channel);                   // that mode is VIDEO_AND_KEY
bool IsStillMode(u8 channel = recorderChannel().co);  // it shows a still, not a clip

// The channels that do what the operator asks of the one that is shown, a bit each; 0: that one alone.
unsigned GetGang();
void SetGang(unsigned channels);
void CheckGang();  // who shows a still leaves it: when he loads one, and before the others are asked for anything
std::array<u8, 6> turnedTogether();  // its instances, for the digipots
std::string loadedTogether();        // the clip or still on each of them, by number and name

// To each channel of the gang, or to the one that is shown.
void sendToGang(const CYMCommand& command);
inline CYMCommand toChannel(u8 kw) { return {AC_SET_ABSOLUTE, recorderChannel(), kw}; }
// Of any row that changes a value of a channel. A new clip can be recorded on all of them, whatever they show.
extern const Behaviour toGang, toWholeGang;

// --- buttons ---------------------------------------------------------------------------------------------------------

extern const CYMPopupElement s_popupRAMDel[];  // RAM 1 to RAM 6

// Chooses the channel, and which ones work together with it: own<CYMRRDelegateButton>({5, 4}).
class CYMRRDelegateButton : public GangButton {
public:
    CYMRRDelegateButton(const Control& newControl, CYMMOMenu& newPage);
    void update() override;

private:
    unsigned seenGang = 0;
};

// "Modify": offers the rows of a sub-menu, and then what the one can be that is chosen.
//     own<CYMRRModifyPopup>({420, 110}, "Modify").of(names).opens(settings)
// The value of a name is the place of its row there: a popup, bits or a number.
class CYMRRModifyPopup : public CYMPopupButton, public Shown {
public:
    CYMRRModifyPopup(const Control& newControl, CYMMOMenu& newPage);

    void ButtonPressed() override;
    CYMPopupWindow* CreatePopupWindow(int left, int top) override;
    void SetNumValue(int value) override;
    void update() override;

protected:
    void apply(const Look&) override {}

private:
    const Control* setting = nullptr;  // whose values are offered
};
// Of a number that shows where the channel is: sets a mark there, or wherever the operator wants.
template <u8 kw>
inline constexpr Behaviour setsMark{.type = [](const Control& control, double time) {
    Control mark = control;
    mark.parm.kw = kw;
    toGang.type(mark, time);
}};

// Chooses the channel, or both of a pair that isn't in the mode VIDEO.
extern const Behaviour worksOnPair;
constexpr Control pairDelegation(Bounds place) { return popup(place, "Delegation").of(s_popupRAMDel).as(worksOnPair); }
// Shows the mode of the channel's pair, and switches between VIDEO_AND_KEY and VIDEO.
extern const Behaviour switchesPairMode;
constexpr Control pairModeButton(Bounds place) { return choice(place, "", VIDEO_AND_KEY).as(switchesPairMode); }
