// What holds for every section of every panel, whatever its keys do. A new section joins by existing.

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/messages/video_object.h"
#include "panel/areas/on_air.h"
#include "panel/areas/section.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

#include <random>

namespace {

class AllSections : public PanelStory, public testing::WithParamInterface<int> {
protected:
    AllSections() : PanelStory(GetParam()) {}

    static void forEach(const std::function<void(CControlAreaGroup&)>& function)
    {
        for (unsigned id = 0; id < 0x60; ++id)
            if (auto* const section = dynamic_cast<CControlAreaGroup*>(panelRouter().GetGroupFromLogAddr(id << 8)))
                function(*section);
    }
};
INSTANTIATE_TEST_SUITE_P(On, AllSections, testing::Values(16, 17, 20, 28, 26, 30, 31));

// Does what a command asks for, as its object would hold it then. False: there is nothing to hold.
bool obey(const Command& command)
{
    CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(command.destination);
    const Keyword* const row = object != nullptr ? object->row(command.kw) : nullptr;
    if (command.how != AC_SET_ABSOLUTE || row == nullptr || row->field.size == 0)
        return false;
    const bool hasIndex = row->field.count > 1;
    Number value = command.toggles ? 1 : 0;
    for (std::size_t i = hasIndex; !command.toggles && i < command.size && i - hasIndex < row->field.size; ++i)
        value |= Number{command.data[i]} << 8 * (i - hasIndex);
    if (row->rule.kind == Rule::input && isSpecialInput(static_cast<u8>(value)))
        return false;
    object->store(row->field, hasIndex ? command.data[0] : 0, value);
    return true;
}

// What the switcher may report at any time: whatever is on or off in its M/Es.
struct Report {
    TCmdDestObj object;
    u8 kw;
};
std::vector<Report> reports()
{
    std::vector<Report> all;
    for (int cd = CD_PP; cd <= CD_HALF_ME; ++cd)
        for (int co = 0; co <= 0xFF; ++co) {
            const TCmdDestObj address{static_cast<u8>(cd), static_cast<u8>(co)};
            const CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(address);
            for (int kw = 1; object != nullptr && kw <= object->GetLastKeyword(); ++kw) {
                const Keyword* const row = object->row(static_cast<u8>(kw));
                if (row != nullptr && row->rule.kind == Rule::onOff && row->field.size == 1 && row->field.count == 1)
                    all.push_back({address, static_cast<u8>(kw)});
            }
        }
    return all;
}

}  // namespace

// Once the mainframe has done what a key asks for, its lamp is lit: each key, and each function of a programmable one, in
// each delegation.
TEST_P(AllSections, LightEachKeyOnceItIsDone)
{
    work([](peer::Mainframe&) {
        int keys = 0;
        forEach([&](const CControlAreaGroup& section) {
            for (int delegation = 0; delegation < section.GetNumDelegations(); ++delegation)
                for (int key = 0; key < 2 * FUNCTIONS; ++key)
                    if (obey(section.command(key, delegation))) {
                        EXPECT_EQ(section.GetLamp(key, delegation), Lit)
                            << section.GetName() << " key 0x" << std::hex << key << " in delegation " << std::dec
                            << delegation;
                        ++keys;
                    }
        });
        EXPECT_GT(keys, 100);
    });
}

// With SEED=n only this one. Whatever is touched and reported in whatever order, and whatever option is switched
// meanwhile: once the mainframe has answered, the panel shows what a look at everything anew shows as well.
TEST_P(AllSections, ShowTheSameWhenEverythingIsDrawnAnew)
{
    const char* const only = std::getenv("SEED");
    const unsigned first = only != nullptr ? unsigned(std::atoi(only)) : 1, last = only != nullptr ? first : 2;
    for (unsigned seed = first; seed <= last; ++seed) {
        SCOPED_TRACE("SEED=" + std::to_string(seed) + " repeats it");
        work([&](peer::Mainframe& mainframe) {
            std::mt19937 chance(seed);
            const auto keys = frontPanel().fitted(electronics::Kind::key);
            const auto lamps = frontPanel().fitted(electronics::Kind::lamp);
            const auto displays = frontPanel().fitted(electronics::Kind::display);
            const auto all = [&] {
                std::string shown;
                for (const Address lamp : lamps)
                    shown += panelLamps().GetLamp(lamp) > Lit ? '~' : isLit(lamp) ? '*' : '.';
                for (const Address display : displays)
                    shown += text(display) + '|';
                return shown;
            };
            const auto digipots = frontPanel().fitted(electronics::Kind::digipot);
            const auto faders = frontPanel().fitted(electronics::Kind::fader);
            const auto values = reports();
            const auto any = [&](const auto& list) { return list[chance() % list.size()]; };
            onAirSource(CD_PP, 1).isOnAir = true;
            std::vector<Address> held;
            for (int touches = 0; touches < 300; ++touches) {
                if (chance() % 4 == 0) {
                    const Report report = any(values);
                    mainframe.set(report.object, report.kw, static_cast<u8>(chance() % 2));
                }
                if (touches == 150)
                    board::set("dil", std::to_string(JOYSTICK | EXTENDED_AUX | ON_AIR_STRIPS));
                if (chance() % 8 == 0 && !digipots.empty())
                    frontPanel().turn(any(digipots), static_cast<int>(chance() % 9) - 4);
                if (chance() % 8 == 0 && !faders.empty())
                    frontPanel().move(any(faders), static_cast<int>(chance() % 4096));
                if (held.size() > 2 || (chance() % 2 != 0 && !held.empty())) {
                    frontPanel().key(held.back(), false);
                    held.pop_back();
                } else if (const Address key = any(keys); !frontPanel().isHeld(key)) {
                    frontPanel().key(key, true);
                    held.push_back(key);
                }
                taskDelay(int(chance() % 12));
            }
            for (const Address key : held)
                frontPanel().key(key, false);
            taskDelay(600);  // the panel looks at its options every 2.5 s
            const std::string before = all();
            panelRouter().DriveControlAreaGroups();
            look();
            EXPECT_EQ(all(), before);
        });
    }
}
