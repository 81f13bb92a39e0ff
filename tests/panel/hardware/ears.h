// In place of the panel's sections: remembers what they would have been told.

#pragma once

#include "panel/hardware/displays.h"
#include "panel/hardware/section.h"
#include "platform/electronics/front_panel.h"

#include <memory>
#include <ostream>
#include <utility>
#include <vector>

// Hears whatever is touched on the whole panel.
class Ears {
public:
    struct Heard {
        electronics::Kind control;
        electronics::Address address;
        int value;
        bool operator==(const Heard&) const = default;
    };

    Ears()
    {
        for (int id = 0; id < 0x60; ++id)
            sections.push_back(std::make_unique<Section>(*this, static_cast<u8>(id)));
    }
    TDelegation object;  // that all controls work on

    std::string led;  // the sections that were led to an object: "59:1.21.0 "

    std::vector<Heard> take() { return std::exchange(heard, {}); }

private:
    class Section final : public CPanelSection {
    public:
        Section(Ears& newEars, u8 id) : CPanelSection(id), ears(newEars) {}
        void touch(electronics::Kind control, int number, int value, const TDelegation*) override
        {
            ears.heard.push_back({control, static_cast<electronics::Address>(GetGroupID() << 8 | number), value});
        }
        TDelegation worksOn(int) const override { return ears.object; }
        bool SetDelegation(const TDelegation& to) override
        {
            char text[32];
            std::snprintf(text, sizeof text, "%02X:%X.%X.%X ", GetGroupID(), to.cd, to.co, to.keyword);
            ears.led += text;
            return true;
        }
        Lamp GetLamp(int, const TDelegation&) const override { return Dark; }
        Cell ReadDisplay(int, const TDelegation&) const override { return BLANK; }
        void draw() override {}

    private:
        Ears& ears;
    };
    std::vector<Heard> heard;
    std::vector<std::unique_ptr<Section>> sections;
};

inline std::ostream& operator<<(std::ostream& out, const Ears::Heard& heard)
{
    return out << "control " << int(heard.control) << " 0x" << std::hex << heard.address << std::dec << " = "
               << heard.value;
}
