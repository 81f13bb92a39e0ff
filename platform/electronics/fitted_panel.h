// What all simulated panels share: which control hangs on which input, and what hands have done to it.
#pragma once

#include "platform/board/bus.h"
#include "platform/electronics/wiring.h"

#include <atomic>
#include <map>
#include <mutex>

namespace electronics {

// Hands and eyes come from any thread, while the software reads and writes in its task: whatever both touch is atomic.
class FittedPanel : public FrontPanel, protected bus::Device {
public:
    explicit FittedPanel(const Wiring& newWiring);
    ~FittedPanel() override;

    bool key(Address address, bool down) final;
    bool isHeld(Address address) const final;
    bool turn(Address address, int clicks) final;
    bool move(Address address, int position) final;
    int position(Address address) const final;
    int turned(Address address) const final;
    bool isUnread(Kind kind, Address address) const final;
    std::vector<Address> fitted(Kind kind) const override;
    int placeOf(int section) const final { return wiring.places[section]; }
    void setName(Kind kind, Address address, std::string_view name) final;
    std::string name(Kind kind, Address address) const final;
    unsigned changes() const final { return changeCount; }

protected:
    void attach(u32 first, u32 last);

    u16 readKeys(int word, u16 wires = 0xFFFF);  // the software reads these of 16 inputs; 0 is a pressed key
    u16 readFader(int input);
    virtual void turnDigipot(int input, int clicks) = 0;
    virtual bool isMoving(int /*input*/) const { return false; }
    // Stores what is seen from now on, and counts when that looks different.
    template <class T>
    void show(std::atomic<T>& shown, T now)
    {
        if (shown != now) {
            shown = now;
            ++changeCount;
        }
    }

    const Wiring& wiring;

private:
    using Inputs = std::map<Address, int>;

    const Inputs keys, digipots, faders;
    std::vector<std::atomic<u16>> keyWords, readWords;       // as the keys are, and as the software has read them
    std::vector<std::atomic<u16>> positions, readPositions;  // the same of the faders
    std::atomic<bool> areKeysRead = false, areFadersRead = false;
    std::vector<std::pair<u32, u32>> ranges;
    std::vector<std::atomic<int>> turns;  // of the digipots
    std::atomic<unsigned> changeCount = 0;

    mutable std::mutex namesGuard;  // never held across a kernel call
    std::array<std::array<std::vector<std::string>, 0x80>, int(Kind::section) + 1>
        names;  // by kind, section and number
};

std::unique_ptr<FrontPanel> makeShiftPanel(const Wiring& wiring);   // VQ70 and Plus
std::unique_ptr<FrontPanel> makeSwitchPanel(const Wiring& wiring);  // Belvane

}  // namespace electronics
