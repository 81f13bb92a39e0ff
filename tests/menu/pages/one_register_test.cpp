// Several operators work with one effects memory: at a keypad, at the touch screen, and at another panel. Whoever does
// what, keypad, touch screen and picture name the same register at each moment, and a register changes only when
// somebody stores it. With SEED=n they do other things.
#include "com/memory/memory.h"
#include "com/model/crossbar.h"
#include "menu/pages/memory/timeline.h"
#include "menu/params/worked_on.h"
#include "panel/areas/keypad/register_entry.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/memories.h"
#include "platform/electronics/front_panel.h"
#include "tests/menu/pages/running_menu.h"
#include "tests/setting.h"

#include <map>
#include <random>
#include <set>

namespace {

using M = CMemo;
constexpr TCmdDestObj MEMORY = M::MASTER, CROSSBAR{CD_PP, CCrossbar::INSTANCE};
constexpr EArgClass SET = AC_SET_ABSOLUTE, EVENT = AC_EVENT;
constexpr u8 SNAPSHOTS = 5, SEQUENCE = 6;  // registers from 1 on
constexpr u8 DISCARD = 3;                  // in place of a mode
enum PadKey { ENTER = 11, STORE = 12, UNDO = 22, CUT = 23, AUTO = 24 };

class OneRegister : public RunningMenu {
protected:
    // What an operator does with a register, or with whatever runs.
    struct Action {
        const char* name;
        void (OneRegister::*act)(u8 number);
    };
    static const Action ACTIONS[];

    void cutAtKeypad(u8 number) { type({0, number, CUT}); }
    void dissolveAtKeypad(u8 number) { type({0, number, AUTO}); }
    void pressCut(u8) { type({CUT}); }
    void pressAuto(u8) { type({AUTO}); }
    void undoAtKeypad(u8) { type({UNDO}); }
    void undoElsewhere(u8) { say(EVENT, M::Undo, {}); }
    void stopElsewhere(u8) { say(EVENT, M::Operation, {M::STOP}); }
    void recallElsewhere(u8 number) { say(EVENT, M::RecallSnapshot, {number, 0xFE, 0xFF}); }
    void preselectElsewhere(u8 number) { say(SET, M::Select, {M::PRESET, number}); }
    void dissolveElsewhere(u8 number)
    {
        preselectElsewhere(number);
        say(EVENT, M::Operation, {M::AUTO});
    }
    void cutAtTouchScreen(u8 number)
    {
        hand::touch(" " + std::to_string(number));
        hand::touch(hand::sees("Cut") ? "Cut" : hand::sees("Pause") ? "Pause" : "Resume");
    }
    void dissolveAtTouchScreen(u8 number)
    {
        hand::touch(" " + std::to_string(number));
        hand::touch(hand::sees("Auto") ? "Auto" : "Abort");
    }

    void storeAtKeypad(u8 number)
    {
        if (!stands())
            return;
        showNewPicture();
        type({STORE});
        if (below(2) == 0)
            type({0, number});
        stored = registerEntry(MEMORY)->current();
        type({ENTER});
        names[lastPicture] = {stored};
    }
    void storeElsewhere(u8 number)
    {
        if (stands())
            showNewPicture();
        if (!memory().isDissolving())
            names[picture()].insert(stored = number);
        say(EVENT, M::StoreSnapshot, {number, 0xFE, 0xFF, 0});
    }

    void copyElsewhere(u8 number)
    {
        stored = 1 + below(SNAPSHOTS);
        for (auto& [one, itsNames] : names)
            if (itsNames.contains(number))
                itsNames.insert(stored);
        say(EVENT, M::Copy, {number, static_cast<u8>(stored)});
    }

    void moveLever(u8)
    {
        constexpr int END = 0x7FFF, STEPS = 12;
        const int panel = below(2), from = levers[panel];
        const int to = below(3) == 0 ? below(END) : from < END / 2 ? END : 0;
        for (int step = 1; step <= STEPS; ++step) {
            const int position = levers[panel] = from + (to - from) * step / STEPS;
            say(SET, M::TBar, {static_cast<u8>(position), static_cast<u8>(position >> 8)}, MEMORY, 1 + panel);
            watch(1);
        }
    }

    void changeHowItRuns(u8)
    {
        constexpr M::Kw SWITCHES[] = {M::AutoRun, M::EffectDissolve, M::Reverse, M::FlipFlop, M::StopNextKFrame};
        say(SET, SWITCHES[below(std::size(SWITCHES))], {static_cast<u8>(below(2))});
        say(SET, M::AutoTime, {static_cast<u8>(below(40)), 0});
    }

    // The cursor shows the keyframe that it comes to.
    void editElsewhere(u8) { editAndLeaveBy(below(3) == 0 ? DISCARD : u8{M::STOP}); }
    void editAndLeaveBy(u8 mode)
    {
        preselectElsewhere(SEQUENCE);
        say(SET, M::Operation, {M::EDIT});
        for (int keyframe = 0; keyframe < 2; ++keyframe) {
            showNewPicture();
            say(EVENT, M::SequenceObject, {1, 0, INSERT_STEP, KEYFRAME, static_cast<u8>(below(30)), 0, 0, 0, 0, 0});
            names[lastPicture] = {SEQUENCE};
            say(SET, M::CursorIndex, {1, 0});
            watch(10);
        }
        stored = SEQUENCE;
        say(SET, M::Operation, {mode});
    }

    // --- what can be seen of it ---

    peer::Memory memory() const { return {*mainframe, MEMORY}; }
    bool stands() const { return memory().state().operationMode == M::STOP; }
    Number picture() const { return mainframe->unit(CROSSBAR).value(CCrossbar::SetProgram); }

    // Each has a source of its own on the programme bus, so that it tells the registers that it may be.
    void showNewPicture()
    {
        names[++lastPicture] = {memory().state().pgmRegisterIndex};
        say(SET, CCrossbar::SetProgram, {lastPicture, 0, 0, 0}, CROSSBAR);
    }

    void watch(int ticks)
    {
        for (; ticks > 0 && !HasFailure(); --ticks) {
            taskDelay(1);
            const CMemo* const own = CDataBase::GetInstance()->GetEntry(MEMORY);
            const int program = own->record<TMemoState>().pgmRegisterIndex;
            EXPECT_EQ(drawnSequence().number, program) << "the touch screen, after" << done;
            EXPECT_EQ(registerEntry(MEMORY)->current(), program) << "the keypad, after" << done;
            EXPECT_TRUE(memory().isDissolving() || names[picture()].contains(program))
                << "picture " << picture() << " isn't " << program << ", after" << done;
        }
    }

    // The pictures that each can bring.
    std::vector<std::vector<peer::Bytes>> registers() const
    {
        std::vector<std::vector<peer::Bytes>> all;
        for (std::size_t number = 0; number < REGISTERS; ++number) {
            peer::Register one = *memory().at(number);
            all.push_back({one.contents[CROSSBAR]});
            for (peer::SequenceStep& step : one.sequence)
                all.back().push_back(step.contents[CROSSBAR]);
        }
        return all;
    }

    // --- hands ---

    int below(std::size_t limit) { return static_cast<int>(chance() % limit); }

    static void type(std::initializer_list<int> keys)
    {
        for (const int key : keys)
            for (const bool isDown : {true, false}) {
                electronics::frontPanel().key(static_cast<electronics::Address>(0x0300 + key), isDown);
                taskDelay(10);
            }
    }

    // As it comes from another panel.
    void say(EArgClass argumentClass, u8 kw, std::vector<u8> data, TCmdDestObj object = MEMORY, u32 panel = 2)
    {
        mainframe->after(1, [=, this, data = std::move(data)] {
            CVideoObjectMsg msg;
            msg.destination = object;
            msg.kw = kw;
            msg.argumentClass = argumentClass;
            msg.sender = panel;
            msg.data = data;
            peer::obey(*mainframe, msg);
        });
        taskDelay(2);
    }

    peer::Mainframe* mainframe = nullptr;
    std::mt19937 chance;
    std::string done;                       // for a failure
    std::map<Number, std::set<int>> names;  // of the pictures
    u8 lastPicture = 0;
    int stored = -1;     // the register that may have changed
    int levers[2] = {};  // of two panels
};

// clang-format off
const OneRegister::Action OneRegister::ACTIONS[] = {
    {"cut at the keypad",            &OneRegister::cutAtKeypad},
    {"dissolve at the keypad",       &OneRegister::dissolveAtKeypad},
    {"press Cut",                    &OneRegister::pressCut},
    {"press Auto",                   &OneRegister::pressAuto},
    {"undo at the keypad",           &OneRegister::undoAtKeypad},
    {"undo elsewhere",               &OneRegister::undoElsewhere},
    {"stop elsewhere",               &OneRegister::stopElsewhere},
    {"recall elsewhere",             &OneRegister::recallElsewhere},
    {"preselect elsewhere",          &OneRegister::preselectElsewhere},
    {"dissolve elsewhere",           &OneRegister::dissolveElsewhere},
    {"cut at the touch screen",      &OneRegister::cutAtTouchScreen},
    {"dissolve at the touch screen", &OneRegister::dissolveAtTouchScreen},
    {"store at the keypad",          &OneRegister::storeAtKeypad},
    {"store elsewhere",              &OneRegister::storeElsewhere},
    {"copy elsewhere",               &OneRegister::copyElsewhere},
    {"move a lever",                 &OneRegister::moveLever},
    {"change how it runs",           &OneRegister::changeHowItRuns},
    {"edit elsewhere",               &OneRegister::editElsewhere},
};
// clang-format on

}  // namespace

TEST_F(OneRegister, IsNamedByAll)
{
    for (const unsigned seed : seedsOf(3)) {
        SCOPED_TRACE("SEED=" + std::to_string(seed) + " repeats it");
        operate([&](peer::Mainframe& itsMainframe) {
            mainframe = &itsMainframe;
            chance.seed(seed);
            workOn(Last::MEMORY, MASTER_MEMORY);
            open(MID_EMEM_SAVE_RECALL);
            for (u8 number = 1; number <= SNAPSHOTS; ++number)
                storeElsewhere(number);
            editAndLeaveBy(M::STOP);
            for (int round = 0; round < 60 && !HasFailure(); ++round) {
                const auto before = registers();
                const auto& [name, act] = ACTIONS[below(std::size(ACTIONS))];
                const u8 number = static_cast<u8>(1 + below(SEQUENCE));
                done += "\n" + std::string(name) + ' ' + std::to_string(number);
                stored = -1;
                (this->*act)(number);
                watch(below(3) == 0 ? 300 : 20);
                done +=
                    ": " + std::to_string(memory().state().pgmRegisterIndex) + ", picture " + std::to_string(picture());
                const auto after = registers();
                for (int i = 0; i < REGISTERS; ++i)
                    EXPECT_TRUE(i == stored || before[i] == after[i])
                        << "register " << i << " has changed, after" << done;
            }
        });
    }
}
