// The transport of a media player, or of a gang of them.
#include "menu/controls/questions.h"
#include "menu/pages/machines/players.h"
#include "menu/pages/pages.h"
#include "menu/widgets/dialog.h"

namespace {

using Kw = CVqVtrDev::Kw;
using enum CVqVtrDev::Part;
using enum CVqVtrDev::Lever;

constexpr Parm state(CVqVtrDev::Part part) { return player(Kw::TransportState, part); }

// --- what is shown ---------------------------------------------------------------------------------------------------

constexpr Behaviour whileConnected{.show = [](Look& look, const Control& control) {
    look.disabled |= !isConnected();
    if (control.kind == Kind::label && !isConnected())
        look.text.clear();
}};

// It isn't seen before it lights.
constexpr Behaviour warns{.show = [](Look& lamp, const Control&) {
    lamp.lit &= isConnected();
    if (!lamp.lit)
        lamp.text.clear();
}};

bool hasClips() { return CYMParameter(player(Kw::IsFileHandling)).GetBoolValue(); }
constexpr Behaviour ofClips{.show = [](Look& label, const Control&) {
    if (!hasClips())
        label.text.clear();
}};
constexpr Behaviour clipName{.show = [](Look& label, const Control&) {
    label.lit = !isConnected();
    if (label.lit)
        label.text = "(not connected)";
    else if (!hasClips())
        label.text.clear();
}};

// What the players have loaded that run together.
std::string clipsNow()
{
    const Parm loaded = player(Kw::ActiveFilename);
    std::string all = CYMParameter(loaded).GetTextValue();
    for (const u8 instance : playersTogether())
        if (instance != 0)
            all += '\n' + CYMParameter({.type = loaded.type, .kw = loaded.kw, .co = instance}).GetTextValue();
    return all;
}

// --- motion ----------------------------------------------------------------------------------------------------------

constexpr Behaviour moves{.show = whileConnected.show, .choose = chooseForPlayers, .type = chooseForPlayers};

constexpr Behaviour asksFirst{
    .show =
        [](Look& button, const Control&) {
            button.disabled |= !isConnected() || CYMParameter(state(RECORD_INHIBIT)).GetBoolValue();
        },
    .press =
        [](const Control& control) {
            constexpr const char* QUESTION = "Do you really want to start recording?";
            if (confirm(QUESTION))
                chooseForPlayers(control, control.number);
        },
};

// Only its knob turns it: no number says where a jog goes.
constexpr Behaviour onlyTurns{.show = whileConnected.show, .press = [](const Control&) {}};

constexpr Control motion(Bounds place, const char* text, TapeMotion number)
{
    return choice(place, text, number, player(Kw::TapeMotion)).as(moves);
}

// --- positions -------------------------------------------------------------------------------------------------------

enum Modification { GO_TO_TIME, SET_IN, SET_OUT, GO_TO_IN, GO_TO_OUT };
enum Target : u8 { TO_IN, TO_OUT, TO_TIME };

void goTo(Target mark) { sendToPlayers(toPlayer(Kw::Goto).put(u8{mark})); }
void askWhereToGo()
{
    askTime("Go to time code", 0,
            [](double time) { sendToPlayers(toPlayer(Kw::Goto).put(u8{TO_TIME}).put(static_cast<u32>(time))); });
}
void askMark(const char* title, u8 kw)
{
    enum : u8 { IS_SET = 1 };
    const auto now = static_cast<unsigned>(CYMParameter(state(POSITION)).GetIntValue());
    askTime(title, now, [kw](double time) { sendToPlayers(toPlayer(kw).put(u8{IS_SET}).put(static_cast<u32>(time))); });
}

constexpr CYMPopupElement s_popupModify[]{
    {"Go to\ntimecode", "Go to TC", 0, GO_TO_TIME}, {"Go to\nMark In", "Go to MI", 0, GO_TO_IN},
    {"Go to\nMark Out", "Go to MO", 0, GO_TO_OUT},  {"Set\nMark In", "Mark In", 1, SET_IN},
    {"Set\nMark Out", "Mark Out", 1, SET_OUT},      {},
};
constexpr Behaviour modifies{
    .show = whileConnected.show,
    .choose =
        [](const Control&, int chosen) {
            switch (static_cast<Modification>(chosen)) {
            case GO_TO_TIME:
                return askWhereToGo();
            case SET_IN:
                return askMark("Set Mark In", Kw::InMark);
            case SET_OUT:
                return askMark("Set Mark Out", Kw::OutMark);
            case GO_TO_IN:
                return goTo(TO_IN);
            case GO_TO_OUT:
                return goTo(TO_OUT);
            }
        },
};

}  // namespace

// clang-format off
const Page CYMenuMPPlay{
    .id = MID_MP_CLIPS_PLAY,
    .base = &CYMenuMPBase,
    .title = "Clips Play",
    .about = clipsNow,
    .gang = playersTogether,
    .opened = showGang,
    .led = showGang,
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {own<CYMMPDelegateButton>({10, 4})}},
        {frame({10, 115, 250, 195}, ""), {
            label({15, 10, 100, 25}, "Clip name").left().as(ofClips),
            label({125, 10, 120}, player(Kw::ActiveFilename)).left().as(clipName),
            label({15, 35, 100, 30}, "Timecode").left(),
            label({125, 32, 120}, state(POSITION)).left().large().as(whileConnected),
            label({15, 60, 100, 25}, "In").left(),
            label({125, 60, 120}, player(Kw::InMark)).left().as(whileConnected),
            label({15, 85, 100, 25}, "Out").left(),
            label({125, 85, 120}, player(Kw::OutMark)).left().as(whileConnected),
            lamp({125, 115, 120}, "Record Inhibit", state(RECORD_INHIBIT)).left().as(warns),
            lamp({125, 135, 120}, "EOT", state(END_OF_TAPE)).left().as(warns),
            lamp({125, 155, 120}, "Local", state(LOCAL)).left().as(warns),
            lamp({125, 175, 120, 19}, "Cass. Out", state(CASSETTE_OUT)).left().as(warns),
            actions({15, 120}, "Modify", s_popupModify).as(modifies),
        }},
        {frame({440, 82, 198, 76}, ""), {
            motion({10, 3}, "Var", TAPE_VARIABLE),
            digipot(0, "Variable", player(Kw::TransportTBar, PLAYS)).as(moves),
        }},
        {frame({440, 162, 198, 76}, ""), {
            motion({10, 3}, "Shuttle", TAPE_SHUTTLE),
            digipot(1, "Shuttle", player(Kw::TransportTBar, WINDS)).as(moves),
        }},
        {frame({440, 242, 198, 76}, ""), {
            motion({10, 3}, "Jog", TAPE_JOG),
            digipot(2, "Jog", player(Kw::TrackBall)).as(onlyTurns),
        }},
        motion({5, 325}, "<<", TAPE_REWIND),
        motion({95, 325}, "<", TAPE_REVERSE),
        motion({185, 325}, "Step -", TAPE_STEP_REVERSE),
        motion({275, 325}, "Still", TAPE_STILL),
        motion({365, 325}, "Step +", TAPE_STEP_FORWARD),
        motion({455, 325}, ">", TAPE_PLAY),
        motion({545, 325}, ">>", TAPE_FORWARD),
        motion({275, 255}, "Stop", TAPE_STOP),
        choice({275, 175}, "Record", TAPE_RECORD, player(Kw::TapeMotion)).as(asksFirst),
        toggle({275, 95}, "Auto\nCue", player(Kw::AutoCue)).as(whileConnected),
    },
};
// clang-format on
