// One effects memory of the mainframe: its registers, how they run, and the sequence that is edited.

#pragma once

#include "com/memory/memory.h"
#include "peers/mainframe/levers.h"
#include "peers/mainframe/whole_objects.h"

#include <optional>

namespace peer {

struct SequenceStep {
    TSequenceObjectTriggerCmdName step{};
    Contents contents;   // of a keyframe
    Bytes command = {};  // of a step that sends one
};
using Sequence = std::vector<SequenceStep>;

struct Register {
    TRegisterListEntry entry{};
    Contents contents;
    Sequence sequence;
};

// What a memory does from the moment at which a register is named on program until it stands again.
struct MemoryRun {
    int count = 0;                // so that what is due later notices that it was stopped
    std::optional<u8> left = {};  // while a register dissolves: the one whose picture is still on air
    int led = 0;                  // how far a lever has brought it

    // Of a sequence.
    bool isBackwards = false;
    std::size_t step = 0, next = 0;
    u32 passed = 0, toCome = 0;  // frames of the step
    u32 rounds = 0;              // that its loop has made
};

struct MemoryContents {
    std::array<Register, REGISTERS> registers;
    struct {
        u8 number;
        Contents contents;
    } beforeRecall{};
    MemoryRun run;
    std::optional<Sequence> edited;
    Sequence beforeEdit;
    std::array<std::optional<SequenceStep>, 8> clipboards;
};

std::string registerList(const Mainframe& mainframe);  // of all memories, as panels fetch it

class Memory {
public:
    static constexpr TCmdDestObj FIRST{CD_PP, CMemo::INSTANCE}, LAST{CD_HALF_ME, CMemo::INSTANCE},
        MASTER = CMemo::MASTER;

    Memory(Mainframe& newMainframe, TCmdDestObj newObject);

    TMemoState& state() const { return mainframe.unit(object).record<TMemoState>(); }

    // --- registers ---

    Register* at(std::size_t number) { return number < REGISTERS ? &own.registers[number] : nullptr; }
    void select(u8 side, u8 number);
    void store(u8 number);
    void recall(u8 number);
    void undo();
    bool copy(u8 number, const Register& source);  // false: it is protected
    void tell(std::size_t number);
    void countSpace();

    // --- how it runs ---

    enum Direction : bool { FORWARDS, BACKWARDS };
    Direction direction() const { return state().reverse != 0 ? BACKWARDS : FORWARDS; }

    bool stands() const;  // though the lever may be half way
    bool isDissolving() const { return own.run.left.has_value(); }
    void stop();
    void settle();  // when its record or its registers have been replaced
    void dissolve();
    void run(Direction direction);  // what is on preset
    void moveLever(Lever& lever, int position);
    void pause();
    void goOn();  // after a wait
    void contactClosed(u8 gpi);

    // --- what its registers touch ---

    // What they don't touch of the switcher is neither stored nor recalled. Of an object that they touch, a recall may
    // leave a crosspoint alone.
    bool touches(TCmdDestObj other) const;
    bool touches(TCmdDestObj other, u8 kw) const;
    void define(TCmdDestObj wanted, bool isIncluded);
    void tellMembers();

    // --- the sequence that is edited: sequences.cpp ---

    void edit();
    enum Edit : bool { isDropped, isKept };
    void endEdit(Edit edit);
    bool isEditing() const { return own.edited.has_value(); }
    void undoEdit();
    void change(const SequenceStep& sent, u8 operation, u8 clipboard);
    void changeTransition(std::size_t place, const TSequenceObjectTriggerCmdName& step);
    struct ForAll {  // 0xFF and 0xFFFF: as it is
        Stored<u16> transitionTime, holdTime, first, last;
        u8 transitionType;
    };
    void changeAll(TCmdDestObj of, const ForAll& change);
    void tellSteps(std::size_t first, std::size_t count);
    void moveCursor(int index);
    void goTo(int step);  // as an operator does: transitions are passed
    void view();          // the frame at the cursor, while view is on
    void tellLength();

private:
    enum Reason : u8 { NO_REASON, UNTIL_USER, UNTIL_CONTACT = 3, PAUSED, UNTIL_TIME, UNTIL_TIMECODE, AT_KEYFRAME = 8 };

    void setMode(u8 mode, u8 motion = TAPE_STOP);
    void name(u8 number);
    void beginRun(u8 number, u8 mode, u8 motion = TAPE_STOP);
    void lead(int progress, bool goesUp);
    void interrupt();  // what runs
    void take(u8 number, u8 before);
    void arrive();
    std::span<TMemoState::Member> members() const;
    void begin();
    bool countSections();
    void takeDefinition(const Contents& stored);
    Contents now() const;
    Contents recalled(const Contents& stored) const;
    void bring(const Contents& wanted, u8 before);
    void count(int left);
    void advance(int run, int left);

    const Sequence& shown() const;  // what is edited, or else what is on program
    void tellTime(u8 kw, u32 frames);
    void tellLoop();
    void setCursor(int index);
    void start(u8 number, u8 mode, Direction direction);
    void play(std::size_t step);
    void stay();
    std::size_t after(std::size_t step) const { return own.run.isBackwards ? step - 1 : step + 1; }
    std::size_t afterLoop(std::size_t step);
    u32 timeNow() const;
    void end();
    void show(const SequenceStep& frame);
    void showAt(u32 frames);
    void wait(u8 reason, const TSequenceObject& until = {});
    void waitForTime(const TSequenceObject& until);
    void trigger(u8 port);
    void tellSequence();
    void arrange();

    Mainframe& mainframe;
    const TCmdDestObj object;
    MemoryContents& own;
};

}  // namespace peer
