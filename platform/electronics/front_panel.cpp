/*
 * Keeps the state that hands change and the record of what the software has read of it, apart from
 * how a certain panel's registers look. Hands reach keys, faders and digipots by address; the
 * derived panels fetch keys and faders by input number, which also updates the record, and
 * comparing the two tells whether a change is still unread. Changes of keys, positions, turns and
 * names raise one counter, so an observer need only compare numbers. The free functions choose the
 * panel for a model, lead a fader step by step, and hold the one panel of the board.
 */
#include "platform/electronics/front_panel.h"

#include "platform/board/sys.h"
#include "platform/electronics/fitted_panel.h"

#include <algorithm>

namespace electronics {

// Turns the wiring's list round, from input to address into address to input. Unused inputs drop
// out, and an address that is listed twice keeps its last input.
static std::map<Address, int> inputsOf(const std::vector<Address>& wires)
{
    std::map<Address, int> result;
    for (std::size_t input = 0; input < wires.size(); input++)
        if (wires[input] != NO_CONTROL)
            result[wires[input]] = int(input);
    return result;
}

// The wiring is kept by reference and must outlive the panel. Keys are counted in whole words of
// 16, so their list has to be a multiple of 16 long. The sizes of the second copies rely on the
// first ones being declared before them.
FittedPanel::FittedPanel(const Wiring& newWiring)
    : wiring(newWiring),
      keys(inputsOf(newWiring.keys)),
      digipots(inputsOf(newWiring.digipots)),
      faders(inputsOf(newWiring.faders)),
      keyWords(newWiring.keys.size() / 16),
      readWords(keyWords.size()),
      positions(newWiring.faders.size()),
      readPositions(positions.size()),
      turns(newWiring.digipots.size())
{
    // A 1 is a key that is up. Left at 0, all keys would seem to be held.
    for (auto* const words : {&keyWords, &readWords})
        for (auto& word : *words)
            word = 0xFFFF;
    // The read positions stay at 0, but that counts as unread only once the software has read some
    // fader.
    for (const auto& [address, input] : faders)
        positions[input] = isJoystick(address) ? FADER_MIDDLE : 0;
}

FittedPanel::~FittedPanel()
{
    // The bus must not keep a pointer to a panel that is gone.
    for (const auto& [first, last] : ranges)
        bus::attach(first, last, nullptr);
}

void FittedPanel::attach(u32 first, u32 last)
{
    bus::attach(first, last, this);
    ranges.emplace_back(first, last);
}

bool FittedPanel::key(Address address, bool down)
{
    const auto found = keys.find(address);
    if (found == keys.end())
        return false;
    // Input 37, for example, is bit 5 of word 2.
    const u16 bit = u16(1 << found->second % 16);
    auto& word = keyWords[found->second / 16];
    // Both calls return the word as it was before, so looking and changing are one step even while
    // another thread works on a neighbouring key in the same word.
    const bool wasUp = (down ? word.fetch_and(u16(~bit)) : word.fetch_or(bit)) & bit;
    // Only a real change counts: pressing a key that was up, or releasing one that was down.
    changeCount += wasUp == down;
    return true;
}

bool FittedPanel::isHeld(Address address) const
{
    const auto found = keys.find(address);
    return found != keys.end() && !(keyWords[found->second / 16] >> found->second % 16 & 1);
}

u16 FittedPanel::readKeys(int word, u16 wires)
{
    const u16 now = keyWords[word];
    // Only the wires asked for are recorded. With a record of 0xFFFF, keys at 0xFEFE and wires
    // 0x00FF it becomes 0xFFFE: bit 0 is read, bit 8 still waits.
    readWords[word] = u16((readWords[word] & ~wires) | (now & wires));
    areKeysRead = true;
    return now;
}

u16 FittedPanel::readFader(int input)
{
    areFadersRead = true;
    // One load serves both the record and the answer, so they agree even when a hand moves the
    // fader meanwhile.
    return readPositions[input] = positions[input].load();
}

// Until the software has read any key, or any fader, nothing of that kind is unread, so nobody
// waits for software that does not look. Digipots have no second copy; the derived panel says
// whether clicks are left.
bool FittedPanel::isUnread(Kind kind, Address address) const
{
    const Inputs& inputs = kind == Kind::key ? keys : kind == Kind::digipot ? digipots : faders;
    const auto found = inputs.find(address);
    if (found == inputs.end())
        return false;
    const int input = found->second;
    if (kind == Kind::key)
        return areKeysRead && ((keyWords[input / 16] ^ readWords[input / 16]) >> input % 16 & 1);
    return kind == Kind::digipot ? isMoving(input) : areFadersRead && positions[input] != readPositions[input];
}

bool FittedPanel::turn(Address address, int clicks)
{
    const auto found = digipots.find(address);
    if (found == digipots.end())
        return false;
    turnDigipot(found->second, clicks);
    show(turns[found->second], turns[found->second] + clicks);
    return true;
}

int FittedPanel::turned(Address address) const
{
    const auto found = digipots.find(address);
    return found != digipots.end() ? int(turns[found->second]) : 0;
}

bool FittedPanel::move(Address address, int position)
{
    const auto found = faders.find(address);
    // The clamp also makes the value fit its 16 bits: 5000 is stored as 4095, and the call still
    // succeeds.
    if (found != faders.end())
        show(positions[found->second], u16(std::clamp(position, 0, FADER_END)));
    return found != faders.end();
}

int FittedPanel::position(Address address) const
{
    const auto found = faders.find(address);
    return found != faders.end() ? int(positions[found->second]) : 0;
}

void FittedPanel::setName(Kind kind, Address address, std::string_view name)
{
    const std::lock_guard lock(namesGuard);
    // A section gets its 256 names when the first is set. Sections from 0x80 on make at() throw.
    auto& ofSection = names.at(std::size_t(kind)).at(address >> 8);
    if (ofSection.empty())
        ofSection.resize(0x100);
    std::string& now = ofSection[address & 0xFF];
    if (now == name)
        return;
    now = name;
    ++changeCount;
}

std::string FittedPanel::name(Kind kind, Address address) const
{
    // The lock is held until the copy is made, since setName() may change the string at any time.
    const std::lock_guard lock(namesGuard);
    const auto& ofSection = names.at(std::size_t(kind)).at(address >> 8);
    return ofSection.empty() ? "" : ofSection[address & 0xFF];
}

std::vector<Address> FittedPanel::fitted(Kind kind) const
{
    const auto addresses = [](const Inputs& inputs) {
        std::vector<Address> result;
        for (const auto& [address, input] : inputs)
            result.push_back(address);
        return result;
    };
    switch (kind) {
    case Kind::key:
        return addresses(keys);
    case Kind::digipot:
        return addresses(digipots);
    case Kind::fader:
        return addresses(faders);
    case Kind::display:
        return wiring.displays.fitted();
    default:
        return wiring.lamps.fitted();
    }
}

std::unique_ptr<FrontPanel> makeFrontPanel(int model, int dil)
{
    const Wiring& wires = wiring(model, dil);
    return wires.panel.variant == Variant::belvane ? makeSwitchPanel(wires) : makeShiftPanel(wires);
}

bool lead(FrontPanel& panel, Address fader, int position)
{
    // This is 255, so a whole way takes at least 17 steps.
    constexpr int STEP = FADER_END / 16;
    if (panel.isUnread(Kind::fader, fader))
        return false;
    const int now = panel.position(fader);
    // From 0 to 600 the calls move to 255, 510 and 600, and the fourth finds it there and answers
    // true. A goal outside 0 to FADER_END is never reached, because move() clamps.
    panel.move(fader, isJoystick(fader) ? position : std::clamp(position, now - STEP, now + STEP));
    return now == position;
}

std::string sectionName(const FrontPanel& panel, int section)
{
    static const std::map<int, const char*> NAMES{{BUSES, "bus rows"},
                                                  {TRANSITION, "transition"},
                                                  {KEYER, "keyers"},
                                                  {KEYPAD, "keypad"},
                                                  {DSK, "downstream keyers"},
                                                  {AUX, "aux buses"},
                                                  {MACHINES, "machines"},
                                                  {FADE_TO_BLACK, "fade to black"},
                                                  {MATTE, "matte"},
                                                  {POSITIONER, "positioner"},
                                                  {WIPE, "wipe"},
                                                  {MASK, "mask"},
                                                  {DIAGNOSIS, "diagnosis"},
                                                  {DELEGATION, "M/E delegation"},
                                                  {MENU, "menu panel"},
                                                  {ON_AIR_STRIPS, "on-air strips"}};
    // Section 0x21 looks up its own name at 0x2100, but its kind as 0x01, "transition".
    const std::string me = panel.name(Kind::section, Address(section << 8));
    const auto found = NAMES.find(withoutRow(section));
    return (me.empty() ? "" : me + ", ") + (found != NAMES.end() ? found->second : "");
}

FrontPanel& frontPanel()
{
    // Released and never deleted, so it stays on the bus until the program ends.
    static FrontPanel* const panel = makeFrontPanel(modelOf(sysDeviceTypeGet()), sysDilSwitchGet()).release();
    return *panel;
}

}  // namespace electronics

int GetButtonState(int first, int second, int third)
{
    return first == 1 && second == 2 && third == 1 &&
           electronics::frontPanel().isHeld(electronics::addressOf(electronics::MENU, 1));
}
