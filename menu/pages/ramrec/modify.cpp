// What the operator does with the selected clip or still. The mainframe tells which moves, splits and joins it refuses.
#include "com/core/database.h"
#include "menu/controls/questions.h"
#include "menu/pages/ramrec/ramrec.h"
#include "menu/runtime/changes.h"

#include <utility>

// --- selection -------------------------------------------------------------------------------------------------------

static struct {
    std::string before, now;
} s_renamed;  // by the operator, last: it is still the same one

// Place and name are kept together, so that follow can tell later whether another image has come
// to this place.
void ChosenImage::choose(int newNumber)
{
    place = newNumber;
    name = images.name(place);
}

int ChosenImage::follow()
{
    const std::string there = images.name(place);
    if (there == name)
        return place;
    // A place that was empty when chosen keeps the selection and takes the name of what arrives
    // there. The same goes for the operator's own rename, which would otherwise look like a
    // different image.
    if (name.empty() || (name == s_renamed.before && there == s_renamed.now)) {
        name = there;
        return place;
    }
    // The image has gone from its place, so it is looked for by name, from the top: of two with
    // the same name the higher number wins. The name is not empty here, so empty places cannot
    // match.
    int found = images.last();
    while (found >= 0 && images.name(found) != name)
        --found;
    choose(found >= 0 ? found : NO_LINE);
    return place;
}

// Differs from every channel, as those are unsigned bytes.
static constexpr int NO_CHANNEL = -1;
// Indexed by areStills: clips first, stills second.
static struct {
    ChosenImage chosen;
    bool isTouched = false;
    int channel = NO_CHANNEL, loaded = NO_LINE;  // since when it is chosen
} s_selections[2]{{ChosenImage(clips)}, {ChosenImage(stills)}};

// The selection also follows from still to still, as the operator steps through them, until he touches one: he may be
// about to delete it, or to record there, while others work with the channel. A clip that is chosen stays anyway.
static ChosenImage& selection(Images images)
{
    const int channel = recorderChannel().co, loaded = images.loaded(recorderChannel().co);
    auto& [chosen, isTouched, channelThen, loadedThen] = s_selections[images.areStills];
    // Remembers the present channel and tells in one step whether it differs from the one at the
    // last call.
    const bool isAnother = std::exchange(channelThen, channel) != channel;
    // The exchange stands first so that the loaded image is remembered even if the rest is
    // skipped. A touched selection stays; an untouched clip gives way only when it can no longer
    // be found.
    const bool hasStepped =
        std::exchange(loadedThen, loaded) != loaded && !isTouched && (images.areStills || chosen.follow() == NO_LINE);
    if (isAnother || hasStepped) {
        isTouched = false;
        // With nothing loaded, loaded is -1: stills then begin at place 0, while clips have no
        // selection.
        chosen.choose(images.areStills ? std::max(loaded, 0) : loaded);
    }
    return chosen;
}

int selected(Images images) { return selection(images).follow(); }
void select(Images images, int number)
{
    // The order matters: selection first takes note of the channel, or the next call would replace
    // the choice by the loaded image. It may also clear isTouched, so that is set afterwards.
    selection(images).choose(number);
    s_selections[images.areStills].isTouched = true;
}

void selectLoaded()
{
    // Only the channel is forgotten. The next call of selection then sees another one, clears
    // isTouched and chooses what is loaded.
    for (auto& selection : s_selections)
        selection.channel = NO_CHANNEL;
}

// --- one of them -----------------------------------------------------------------------------------------------------

bool canBeLoaded(Images images)
{
    const int number = selected(images);
    // A still channel in KEY_ONLY mode can use only stills with a key; having a picture is not
    // enough there.
    const bool onlyKeys = images.areStills && CYMParameter(pairMode(recorderChannel().co)).GetIntValue() == KEY_ONLY;
    return onlyKeys ? images.hasKey(number) : images.has(number);
}

void loadImage(Images images)
{
    toChannel(images.areStills ? CRamRecChannel::LoadStill : CRamRecChannel::LoadClip)
        .put(images.id(selected(images)))
        .Send(TO_MAINFRAME_AND_MACRO);
}

bool confirmsDeletion(Images images, int number)
{
    // The name is read before the question and compared after it, because others may change the
    // place while the dialog is open. If it differs, nothing is deleted although the operator
    // agreed.
    const std::string name = images.name(number);
    return confirm("Do you really want to delete\n" + std::string(images.word()) + " number " +
                   std::to_string(images.shown(number)) + "?") &&
           images.name(number) == name;
}

void deleteImage(Images images)
{
    const int number = selected(images);
    // Built before the question, so the id sent is the one asked about, even if the selection
    // moves meanwhile.
    const CYMCommand command =
        (images.areStills ? toChannel(CRamRecChannel::StillDelete) : toRecorder(CRamRecCommon::ClipDelete))
            .put(images.id(number));
    if (confirmsDeletion(images, number))
        command.Send(TO_MAINFRAME_AND_MACRO);
}

void renameImage(Images images) { renameImage(images, selected(images)); }
void renameImage(Images images, int number)
{
    const std::string present = images.name(number);
    const auto rename = [=](const char* name) {
        // Noted before the command goes out, so that follow recognizes the new name once it
        // appears in the database.
        s_renamed = {present, name};
        toRecorder(images.areStills ? CRamRecCommon::RenameStill : CRamRecCommon::RenameClip)
            .put(images.id(number))
            .appendString(name)
            .Send(TO_MAINFRAME_AND_MACRO);
    };
    // The last lambda tells whether the place still carries the name that the question was about.
    // Both lambdas copy what they use, as they may outlive this call.
    if (images.has(number))
        askText(images.areStills ? "Enter new still name" : "Enter new clip name", present, LONGEST_NAME, rename,
                [=] { return images.name(number) == present; });
}

// --- modify / delete -------------------------------------------------------------------------------------------------

namespace {

// The values are those of the entries in the two lists below and arrive in modify as the choice;
// -1 in Operation stands for none of them.
enum Change { DELETE, DELETE_ALL, MOVE, MOVE_TO_OTHERS, SPLIT, JOIN, SAVE };

// What the mainframe has been asked for.
struct Operation {
    Images images = clips;
    int change = -1;  // none
    u16 source = 0, target = 0;
    std::string name = {};  // of the source

    // Also tells takeMoved which answer belongs to the request. An empty operation gives MoveImage
    // too, so change has to be checked separately.
    u8 kw() const { return change == SPLIT || change == JOIN ? CRamRecCommon::JoinSplitKey : CRamRecCommon::MoveImage; }
};
Operation s_asked;

void send(const Operation& operation, bool overwrites)
{
    // Compares with the name read before the dialogs, so a slot that was refilled meanwhile is
    // left alone.
    if (operation.images.name(operation.images.number(operation.source)) != operation.name)
        return;  // another one has its number by now
    CYMCommand command = toRecorder(operation.kw());
    // Only the join and split command begins with this byte, 1 for a split and 0 for a join.
    // Source, target and the overwrite byte follow in both commands.
    if (operation.kw() == CRamRecCommon::JoinSplitKey)
        command.put(static_cast<u8>(operation.change == SPLIT));
    // Replaces any earlier request; one that is still unanswered is no longer recognized.
    s_asked = operation;
    command.put(operation.source).put(operation.target).put(static_cast<u8>(overwrites)).Send(TO_MAINFRAME_AND_MACRO);
}

// To another place, which the operator chooses until he finds one or gives up.
void move(Images images, int number, int change)
{
    const char* const title = change == SPLIT  ? "Select slot for key"
                              : change == JOIN ? "Select key to join with"
                                               : "Select new slot";
    const std::string name = images.name(number);
    // Only MOVE_TO_OTHERS looks for a place among the other kind; the source keeps its own kind in
    // the operation.
    const Images to = change == MOVE_TO_OTHERS ? Images{!images.areStills} : images;
    for (;;) {
        // A plain move starts at the image's own slot, the others at the first place.
        const std::optional<int> place = pickImage(title, to, change == MOVE ? number : 0);
        if (!place)
            return;
        const Operation operation{images, change, images.id(number), to.id(*place), name};
        // Only a split or join onto itself is caught here; a move to its own slot is sent like any
        // other.
        if (operation.kw() != CRamRecCommon::JoinSplitKey || operation.source != operation.target)
            return send(operation, false);
        const char* const refusal = change == SPLIT ? "Cannot split to same slot.\nPlease select a different slot"
                                                    : "Cannot join with itself.\nPlease select a different slot";
        if (!confirm(refusal))
            return;
    }
}

void modify(Images images, int change)
{
    switch (change) {
    case DELETE:
        return deleteImage(images);
    case DELETE_ALL: {
        if (confirm("Do you really want to delete\nALL " + std::string(images.word()) + "s?"))
            toRecorder(CRamRecCommon::DeleteSection)
                .put(images.areStills ? CRamRecCommon::STILLS_SECTION : CRamRecCommon::CLIPS_SECTION)
                .Send(TO_MAINFRAME_AND_MACRO);
        return;
    }
    case SAVE:
        // Concerns the channel and not the selected image, which is why the images play no part.
        return CYMCommand(AC_EVENT, recorderChannel(), CRamRecChannel::SavePlayPosition).Send(TO_MAINFRAME_AND_MACRO);
    default:
        return move(images, selected(images), change);
    }
}

void withhold(Look& button, Images images)
{
    const int number = selected(images);
    const bool isThere = images.has(number), hasKey = images.hasKey(number);
    // A clip moves to the stills only with exactly one frame, so one of 25 is withheld; a still
    // has length 1 and passes. Split needs a key and join needs none. DELETE_ALL and SAVE are not
    // listed and stay on offer.
    const std::pair<Change, bool> possible[]{
        {DELETE, canBeLoaded(images)},
        {MOVE, isThere},
        {MOVE_TO_OTHERS, isThere && images.length(number) == 1},
        {SPLIT, isThere && hasKey},
        {JOIN, isThere && !hasKey},
    };
    for (const auto& [change, isPossible] : possible)
        if (!isPossible)
            button.withheld.push_back(change);
}

// clang-format off
constexpr CYMPopupElement s_popupDeleteClips[]{
    {"Delete\nClip", "Delete\nClip", 0, DELETE}, {"Delete\nall Clips", "Delete\nall Clips", 0, DELETE_ALL},
    {"Move to...", "Move to...", 1, MOVE}, {"Move to Stills", "Move to Stills", 1, MOVE_TO_OTHERS},
    {"Split\nVid/Key", "Split\nVid/Key", 2, SPLIT}, {"Join\nVid/Key", "Join\nVid/Key", 2, JOIN},
    {"Save\nmeta data", "Save\nmeta data", 3, SAVE}, {},
};
constexpr CYMPopupElement s_popupDeleteStills[]{
    {"Delete\nStill", "Delete\nStill", 0, DELETE}, {"Delete\nall Stills", "Delete\nall Stills", 0, DELETE_ALL},
    {"Move to...", "Move to...", 1, MOVE}, {"Move to Clips", "Move to Clips", 1, MOVE_TO_OTHERS},
    {"Split\nVid/Key", "Split\nVid/Key", 2, SPLIT}, {"Join\nVid/Key", "Join\nVid/Key", 2, JOIN},
    {"Save\nmeta data", "Save\nmeta data", 3, SAVE}, {},
};
// clang-format on

// All but the meta data are those of the selected one, whatever is loaded meanwhile.
template <const Images& images>
constexpr Behaviour modifies{
    .show = [](Look& button, const Control&) { withhold(button, images); },
    .press =
        [](const Control& touched) {
            // What is loaded is noted when the button is pressed. Saving is dropped if that
            // differs once the choice is made, since it would go to another image; the other
            // changes run regardless.
            const auto carryOut = [loaded = loadedTogether()](double change) {
                if (static_cast<int>(change) != SAVE || loadedTogether() == loaded)
                    modify(images, static_cast<int>(change));
            };
            const CYMPopupElement* const offered = images.areStills ? s_popupDeleteStills : s_popupDeleteClips;
            askChoice(touched,
                      {.title = touched.title, .choices = Choices(offered), .withheld = lookOf(touched).withheld},
                      carryOut);
        },
};

}  // namespace

const Behaviour modifiesClips = modifies<clips>, modifiesStills = modifies<stills>;

// --- what the mainframe answers --------------------------------------------------------------------------------------

ZafEventType askToOverwrite()
{
    return ask(CYMDialog::DLG_YES_NO_CANCEL, "This slot is already occupied.\nDo you want to overwrite it?");
}

// In place of one of the two ids. No picture has such a high one.
enum : u16 { HAS_KEY = 0xFFFB, TOO_LONG = 0xFFFD, NAME_EXISTS, OCCUPIED };

// Takes the answer to the last request. A refusal leads to a question, a message or a new choice
// of slot; after a success no branch fits and nothing is shown.
void takeMoved()
{
    const CRamRecCommon* const recorder = CDataBase::GetInstance()->GetEntry(CRamRecCommon::ADDRESS);
    const u8 kw = CYMMsgDispatcher::GetInstance()->LastChange().kw;
    if (!recorder || s_asked.change < 0 || s_asked.kw() != kw)
        return;
    const u16 source = recorder->tables().images[0], target = recorder->tables().images[1];
    // A refusal replaces one of the two ids, so a single match is enough: for 5 to 9, the answer 5
    // and 0xFFFF is ours, 7 and 8 is not.
    if (source != s_asked.source && target != s_asked.target)
        return;  // another panel has asked
    // The codes lie above every id, so the larger value is the code if there is one: 5 and 0xFFFF
    // give OCCUPIED.
    const u16 refusal = std::max(source, target);
    // Cleared before the dialogs, because send stores a new request in it; clearing later would
    // wipe that one out.
    const Operation asked = std::exchange(s_asked, {});
    const std::string own = asked.images.word(), other = Images{!asked.images.areStills}.word();
    const auto again = [&] { move(asked.images, asked.images.number(asked.source), asked.change); };
    const auto orElse = [&](const std::string& message) {
        if (confirm(message + "\nPlease select a different slot"))
            again();
    };
    if (asked.change == JOIN) {
        if (refusal == OCCUPIED)
            orElse("Cannot join with empty slot.");
        else if (refusal == HAS_KEY)
            orElse("Cannot join with a video/key " + own + ".");
    } else if (refusal == OCCUPIED) {
        // Yes repeats the same request with the overwrite byte set, no lets the operator choose
        // another slot, and cancel ends it.
        const ZafEventType answer = askToOverwrite();
        if (answer == S_DLG_YES)
            send(asked, true);
        else if (answer == S_DLG_NO)
            again();
    } else if (refusal == NAME_EXISTS && asked.change != SPLIT) {
        tell("A " + other + " with this name already exists.\nPlease rename the " + own + " before moving it.");
    } else if (refusal == TOO_LONG && asked.change != SPLIT && !asked.images.areStills) {
        tell("This clip has more than one frame\nand can therefore not be moved to Stills.");
    }
}
