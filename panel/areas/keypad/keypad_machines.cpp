// The keypad as a transport: for the channels of the recorder, with its stills by number, and for the media players.

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/devices/ram_recorder.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "platform/kernel/printed.h"

using Pad = CExtraGroup;
using Channel = CRamRecChannel;

// --- transport keys --------------------------------------------------------------------------------------------------

static void drive(const Pad& keypad, TCmdDestObj machine, int digit)
{
    static constexpr TapeMotion KEYS[] = {TAPE_SHUTTLE, TAPE_STEP_REVERSE, TAPE_VARIABLE, TAPE_STEP_FORWARD,
                                          TAPE_REVERSE, TAPE_STILL,        TAPE_PLAY,     TAPE_REWIND,
                                          TAPE_STOP,    TAPE_FORWARD};
    const int now = valueOf(machine, CVqVtrDev::TapeMotion);
    const bool isStepping = keypad.isHeldWithTouch(5) || keypad.isHeldWithTouch(8);
    TapeMotion how = KEYS[digit];
    if (digit == 1 || digit == 3) {
        if (now == TAPE_SHUTTLE || now == TAPE_VARIABLE)
            return sendToGang(machine, command(AC_INCREMENT, CVqVtrDev::TransportTBar).by(TO_MAINFRAME), digit - 2);
        if (now != TAPE_STILL)
            return;
    } else if (how == TAPE_REVERSE && isStepping) {
        how = TAPE_STEP_REVERSE;
    } else if (how == TAPE_PLAY) {
        how = keypad.isHeldWithTouch(Pad::STORE) ? TAPE_RECORD : isStepping ? TAPE_STEP_FORWARD : TAPE_PLAY;
    }
    moveTape(machine, how);
}

static Lamp transportLamp(TCmdDestObj machine, int key)
{
    static constexpr int KEYS[] = {8, 6, 4, 9, 7, 5, 0, -1, 2, 6};  // by motion
    const auto now = static_cast<std::size_t>(valueOf(machine, CVqVtrDev::TapeMotion));
    return Lamp((now < std::size(KEYS) && KEYS[now] == key) || (now == TAPE_RECORD && key == Pad::STORE));
}

static const char* transportName(int digit)
{
    static constexpr const char* KEYS[] = {"SHUTTLE", "STEP REV", "VAR", "STEP FWD", "REV PLAY",
                                           "STILL",   "PLAY",     "REW", "STOP",     "FAST FWD"};
    return KEYS[digit];
}

static std::string stateLine(const std::string& name, TCmdDestObj machine)
{
    static constexpr const char* STATES[] = {"Stopped ", "Play    ", "Play Rev", "Still   ", "Fast Fwd", "Rewind  ",
                                             "Sht Stop", "Sht Fwd ", "Sht Rev ", "Jog Stop", "Jog Fwd ", "Jog Rev ",
                                             "Var Stop", "Var Fwd ", "Var Rev ", "Record  "};
    const CVqVtrDev* const transport = transportOf(machine);
    const auto state = transport != nullptr ? std::size_t{transport->GetCurrentTMCStatus()} : std::size(STATES);
    return name + ' ' + (state < std::size(STATES) ? STATES[state] : "");
}

static std::string statusLine(TCmdDestObj machine)
{
    const CVqVtrDev* const transport = transportOf(machine);
    return transport != nullptr ? transport->statusText() : "";
}

// --- media players ---------------------------------------------------------------------------------------------------

static constexpr int PLAYERS = 4;

static TCmdDestObj playerOf(const Pad& keypad) { return {CD_RECORDER, static_cast<u8>(1 + keypad.player)}; }

static void pressPlayerDigit(Pad& keypad, const Touch& touch)
{
    if (!keypad.isHeldWithTouch(Pad::PLAYERS_KEY))
        drive(keypad, playerOf(keypad), touch.index);
    else if (Range(1, PLAYERS).has(touch.index))
        keypad.player = static_cast<u8>(touch.index - 1);
}

static void goToPlayerTime(Pad& keypad, const Touch&) { keypad.SetTimecode(playerOf(keypad), Pad::GO_TO); }

static Lamp playerLamp(const Pad& keypad, const Place& place)
{
    constexpr int STILL_KEY = 5;
    return place.number == STILL_KEY ? Dark : transportLamp(playerOf(keypad), place.number);
}

static std::string playerLine(const Pad& keypad, int number)
{
    return number == 0 ? stateLine("MP " + std::to_string(keypad.player + 1), playerOf(keypad))
                       : statusLine(playerOf(keypad));
}

static void leadToPlayer(Pad& keypad)
{
    const TCmdDestObj player = playerOf(keypad);
    CAutoDelegation::DelegateToYMenu({player.cd, player.co, MID_MEDIA_PLAYER});
    CAutoDelegation::DelegateToSidepanel(player, SidePanelMenu::TAPE);
}

static void nextPlayer(Pad& keypad) { keypad.player = static_cast<u8>((keypad.player + 1) % PLAYERS); }

// With the mode's own key held, digits choose the player.
static std::string playerKeyName(const Pad& keypad, const Place& place)
{
    if (!keypad.IsButtonPressed(Pad::PLAYERS_KEY))
        return transportName(place.index);
    return Range(1, PLAYERS).has(place.index) ? std::to_string(place.index) : "";
}

KeypadMode playerMode()
{
    static CShellObject atShell("EXTRAMP", [](int) { io::printf("CExtraMP\nmode = 0\n"); });
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, 9}, names<playerKeyName>, calls<pressPlayerDigit>, lit<playerLamp>},
        {Pad::STORE, "REC", lit<playerLamp>},
        {Pad::EDIT, "GO TO", calls<goToPlayerTime>},
    });
    return {.keys = keys, .line = playerLine, .leadMenus = leadToPlayer, .again = nextPlayer, .colour = {0, 0, 32}};
}

// --- the recorder's channels -----------------------------------------------------------------------------------------

static TCmdDestObj channelOf(const Pad& keypad)
{
    return {CD_RECORDER, static_cast<u8>(Channel::FIRST_INSTANCE + keypad.stills.channel)};
}

static const CRamRecCommon* recorder() { return CDataBase::GetInstance()->GetEntry(CRamRecCommon::ADDRESS); }

// The second one of a pair that records fill and key together.
static bool isCoupledToPrevious(int channel)
{
    constexpr u8 TOGETHER = 1;
    return channel % 2 == 1 && recorder() != nullptr &&
           recorder()->GetKeyMode(static_cast<u8>(Channel::FIRST_INSTANCE + channel)) == TOGETHER;
}

static void setChannelGang(int channel, bool on)
{
    panelState().SetGangMode(CMachineControlGroup::FIRST_CHANNEL + channel, on);
}
static bool isChannelGanged(int channel)
{
    return panelState().IsGangMode(CMachineControlGroup::FIRST_CHANNEL + channel);
}

// The gang may be one that another keypad has made, or this one before a restart.
static bool worksOnChannel(const Pad& keypad, int channel)
{
    const int now = keypad.stills.channel;
    return channel == now || (isChannelGanged(now) && isChannelGanged(channel));
}

// A still is stored from the channel that the line has shown.
static void take(Pad& keypad, int channel)
{
    auto& [what, now, still] = keypad.stills;
    if (what == Pad::Stills::STORE && now != channel)
        what = Pad::Stills::STATUS;
    now = static_cast<u8>(channel);
}

// With the mode's own key held, digits choose the channel; those that are held together are ganged.
static void chooseChannel(Pad& keypad, int digit)
{
    if (!Range(1, Channel::COUNT).has(digit))
        return;
    int held = 0, chosen = digit - 1;
    for (int key = 1; key <= Channel::COUNT; ++key)
        held += keypad.isHeldWithTouch(key);
    for (int machine = 0; held > 1 && machine < CMachineControlGroup::MACHINES; ++machine)
        panelState().SetGangMode(machine, false);
    for (int channel = 0; channel < Channel::COUNT; ++channel)
        setChannelGang(channel, held > 1 && keypad.isHeldWithTouch(channel + 1) && !isCoupledToPrevious(channel));
    if (held > 1 && isCoupledToPrevious(chosen))
        --chosen;
    take(keypad, chosen);
}

static void nextChannel(Pad& keypad)
{
    const int now = keypad.stills.channel;
    if (isChannelGanged(now))
        return;
    int next = now + 1;
    next += isCoupledToPrevious(next);
    take(keypad, next < Channel::COUNT ? next : 0);
}

static void leadToChannel(Pad& keypad)
{
    const TCmdDestObj channel = channelOf(keypad);
    CAutoDelegation::DelegateToYMenu({channel.cd, channel.co, MID_RAM_RECORDER});
    CAutoDelegation::DelegateToSidepanel(channel, SidePanelMenu::RAM_RECORDER);
}

// --- stills ----------------------------------------------------------------------------------------------------------

// The SD mainframe has a hundred places for stills. The others have more, and give clips and stills numbers of one kind.
static constexpr int STILL = 0x8000, LAST_SD_STILL = 99, LAST_HD_STILL = 2400;

static bool isSD() { return CSystem::GetInstance()->IsNorvexMF_SD(); }
static bool isHD() { return CSystem::GetInstance()->IsNorvexVO_DI(); }

static int loadedOn(TCmdDestObj channel) { return valueOf(channel, Channel::LoadStill) & 0xFFFF; }

static int stillNow(const Pad& keypad)
{
    const bool isPlain = isSD() || keypad.stills.what == Pad::Stills::TRANSPORT;
    const int still = (loadedOn(channelOf(keypad)) + (isPlain ? 0 : STILL)) & 0xFFFF;
    return (isSD() && still > LAST_SD_STILL) || (isHD() && still > LAST_HD_STILL) ? 0 : still;
}

static Command withStill(u8 kw, int still)
{
    return set(kw, Stored<u16>(static_cast<u16>(still + (isSD() ? 0 : STILL))));
}

static std::string nameOf(int still, std::size_t length)
{
    return recorder() != nullptr ? std::string(recorder()->GetStillName(still).substr(0, length)) : "";
}

static int typed(int number, int digit)
{
    if (isSD())
        return number % 10 * 10 + digit;
    const int next = number % 1000 * 10 + digit;
    return next < LAST_HD_STILL ? next : next % 1000;
}

static int nextNamed(int still)
{
    const int last = isSD() ? LAST_SD_STILL : LAST_HD_STILL;
    if ((!isSD() && !isHD()) || still > last)
        return still;
    for (int next = still == last ? 0 : still + 1; next != still; next = next == last ? 0 : next + 1)
        if (!nameOf(next, 1).empty())
            return next;
    return still;
}

// --- the recorder's keys ---------------------------------------------------------------------------------------------

using What = Pad::Stills::What;

static void ask(Pad& keypad, What what)
{
    keypad.stills.what = what;
    keypad.stills.still = static_cast<u16>(stillNow(keypad));
}

static void pressDigit(Pad& keypad, const Touch& touch)
{
    auto& [what, channel, still] = keypad.stills;
    if (keypad.isHeldWithTouch(Pad::RECORDER_KEY))
        return chooseChannel(keypad, touch.index);
    if (what == What::TRANSPORT)
        return drive(keypad, channelOf(keypad), touch.index);
    still = static_cast<u16>(what == What::STATUS ? touch.index : typed(still, touch.index));
    if (what == What::STATUS)
        what = What::RECALL;
}

static void pressStore(Pad& keypad, const Touch&)
{
    if (const What what = keypad.stills.what; what == What::STATUS || what == What::STORE)
        ask(keypad, what == What::STATUS ? What::STORE : What::STATUS);
}
static void pressBank(Pad& keypad, const Touch&)
{
    ask(keypad, keypad.stills.what == What::TRANSPORT ? What::STATUS : What::TRANSPORT);
}
static void pressClear(Pad& keypad, const Touch&)
{
    const What what = keypad.stills.what;
    if (what == What::STATUS)
        ask(keypad, What::DELETE);
    else if (what == What::RECALL || what == What::DELETE)
        ask(keypad, What::STATUS);
}

static void pressEnter(Pad& keypad, const Touch&)
{
    auto& [what, channel, still] = keypad.stills;
    switch (what) {
    case What::STATUS:
        ask(keypad, What::RECALL);
        [[fallthrough]];
    case What::RECALL:
        still = static_cast<u16>(nextNamed(still));
        return;
    case What::STORE:
        sendToGang(channelOf(keypad), withStill(Channel::RecordStill, still).by(TO_MAINFRAME));
        what = What::STATUS;
        return;
    case What::DELETE:
        send(withStill(Channel::StillDelete, still).to(channelOf(keypad)), 1);
        return ask(keypad, What::STATUS);
    case What::TRANSPORT:
        return;
    }
}

static void pressCut(Pad& keypad, const Touch&)
{
    if (keypad.stills.what != What::RECALL)
        return;
    sendToGang(channelOf(keypad), withStill(Channel::LoadStill, keypad.stills.still).by(TO_MAINFRAME));
    keypad.stills.what = What::STATUS;
}

static void goToChannelTime(Pad& keypad, const Touch&) { keypad.SetTimecode(channelOf(keypad), Pad::GO_TO); }

// --- the recorder's lamps and lines ----------------------------------------------------------------------------------

static Lamp recorderLamp(const Pad& keypad, const Place& place)
{
    if (keypad.isHeldWithTouch(Pad::RECORDER_KEY) && place.number <= 9)
        return Lamp(Range(1, Channel::COUNT).has(place.number) && worksOnChannel(keypad, place.number - 1));
    return keypad.stills.what == What::TRANSPORT ? transportLamp(channelOf(keypad), place.number) : Dark;
}
static Lamp isAsking(const Pad& keypad, const Place& place) { return Lamp(keypad.stills.what == place.argument); }

static std::string numberOf(int still) { return printed(isSD() ? "%02d" : "%04d", still); }

static std::string loadedLine(const Pad& keypad)
{
    const int channel = keypad.stills.channel + 1, still = stillNow(keypad);
    const int clip = valueOf(channelOf(keypad), Channel::LoadClip) & 0xFFFF;
    if (!isSD() && (loadedOn(channelOf(keypad)) & STILL) == 0)
        return clip == TRamRecTables::NONE ? printed("C%d", channel) : printed("C%d (clip %d)", channel, clip);
    return printed("C%d ", channel) + numberOf(still) + ' ' + nameOf(still, isSD() ? 10 : 8);
}

static std::string recorderLine(const Pad& keypad, int number)
{
    const auto& [what, channel, still] = keypad.stills;
    const bool isFirst = number == 0;
    switch (what) {
    case What::STATUS:
        return isFirst ? loadedLine(keypad) : "";
    case What::RECALL:
        return isFirst ? loadedLine(keypad) : "Rcl " + numberOf(still) + ' ' + nameOf(still, isSD() ? 9 : 7);
    case What::STORE:
        return isFirst ? "STOR? " + numberOf(still) : "";
    case What::DELETE:
        return isFirst ? "CLEAR? " + numberOf(still) : nameOf(still, 16);
    case What::TRANSPORT:
        break;
    }
    return isFirst ? stateLine("CH " + std::to_string(channel + 1), channelOf(keypad)) : statusLine(channelOf(keypad));
}

static std::string recorderKeyName(const Pad& keypad, const Place& place)
{
    if (keypad.IsButtonPressed(Pad::RECORDER_KEY))
        return Range(1, Channel::COUNT).has(place.index) ? std::to_string(place.index) : "";
    return keypad.stills.what == What::TRANSPORT ? transportName(place.index) : std::to_string(place.index);
}

// These keys work with stills alone.
static const char* stillKeyName(const Pad& keypad, const Place& place)
{
    if (keypad.stills.what == What::TRANSPORT)
        return "";
    return place.number == Pad::CLEAR ? "CLEAR" : place.number == Pad::ENTER ? "ENTER" : "CUT";
}
static const char* storeName(const Pad& keypad, const Place&)
{
    return keypad.stills.what == What::TRANSPORT ? "REC" : "STORE";
}

// A still is stored by its number alone: the name of the last one may come while the next one is stored.
static std::string askedAbout(const Pad& keypad)
{
    const auto& [what, channel, still] = keypad.stills;
    return what == What::RECALL || what == What::DELETE ? "still " + nameOf(still, 32) : "";
}
static void endQuestion(Pad& keypad) { keypad.stills.what = What::STATUS; }

KeypadMode recorderMode()
{
    static CShellObject atShell("EXTRARAM",
                                [](int) { io::printf("CExtraRAM\nmode = %d\n", Pad::GetInstance(0)->stills.what); });
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, 9}, names<recorderKeyName>, calls<pressDigit>, lit<recorderLamp>},
        {Pad::CLEAR, names<stillKeyName>, calls<pressClear>, lit<isAsking>, What::DELETE},
        {Pad::ENTER, names<stillKeyName>, calls<pressEnter>},
        {Pad::STORE, names<storeName>, calls<pressStore>, lit<isAsking>, What::STORE},
        {Pad::BANK, "TRANS PORT", calls<pressBank>, lit<isAsking>, What::TRANSPORT},
        {Pad::EDIT, "GO TO", calls<goToChannelTime>},
        {Pad::CUT, names<stillKeyName>, calls<pressCut>},
    });
    return {.keys = keys,
            .line = recorderLine,
            .leadMenus = leadToChannel,
            .again = nextChannel,
            .entry = plainEntry<askedAbout, endQuestion>,
            .colour = {32, 0, 0}};
}
