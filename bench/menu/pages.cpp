// A page that the operator uses: the key mode page of a chroma key has 55 controls. From a value that the switcher
// reports to the text on the screen, and what a change of something else costs.
#include "menu/pages/pages.h"
#include "bench/menu/menu.h"
#include "com/core/database.h"
#include "com/devices/machine_port.h"
#include "com/devices/ram_recorder.h"
#include "com/effects/timelines.h"
#include "com/messages/message_box.h"
#include "com/model/keyer.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/memory/sequence.h"
#include "menu/params/worked_on.h"
#include "menu/widgets/table.h"
#include "panel/state/panel_state.h"
#include "platform/graphics/screen.h"
#include "platform/kernel/host.h"
#include "tests/com/core/all_objects.h"
#include "tests/com/messages/tell.h"

namespace {

constexpr TCmdDestObj KEY{CD_PP, 32}, PLAYER{CD_RECORDER, 1}, MEMORY{CD_ME1, CMemo::INSTANCE};

// Hands the bytes to the object with this address, as if the switcher had reported them, with no
// datagram or dispatcher between. The overload below does so for KEY.
void report(TCmdDestObj object, u8 kw, const std::vector<u8>& value)
{
    tell(*CDataBase::GetInstance()->GetEntryMsgTarget(object), kw, value);
}
void report(u8 kw, std::vector<u8> value) { report(KEY, kw, std::move(value)); }

// The reported mode decides which page this is. If the title is another one, the benchmark is
// skipped with an error and the loop makes no rounds, so that no time of a wrong page is taken for
// this one. Each round builds, paints and destroys a page, and the time covers all three.
void openKeyModePage(benchmark::State& state)
{
    report(CKey::KeyModeDisplay, {0x10});
    if (titleOf(CYMenuEditKeyMode) != "PP Key 1 - Mode - Chroma Key")
        state.SkipWithError("another page");
    for (auto _ : state) {
        CYMMOMenu page(CYMenuEditKeyMode);
        menu->windowManager->Add(&page);
        settle();
    }
}
BENCHMARK(openKeyModePage)->Unit(benchmark::kMicrosecond);

// Opens the page once, outside the measurement, then reports a value for `kw` in each round and
// brings the screen up to date. The caller's choice of `kw` makes the difference between the two
// benchmarks below.
void afterAChange(benchmark::State& state, u8 kw)
{
    report(CKey::KeyModeDisplay, {0x10});
    CYMMOMenu page(CYMenuEditKeyMode);
    menu->windowManager->Add(&page);
    settle();
    u8 value = 0;
    for (auto _ : state) {
        // The byte wraps from 255 to 0, so two rounds in a row never report the same value.
        report(kw, {++value, 1});
        page.updateDisplay();
        settle();
    }
}
void showAReportedValue(benchmark::State& state) { afterAChange(state, CKey::Chroma); }
void lookAfterAnotherChange(benchmark::State& state) { afterAChange(state, CKey::MaskPosH); }
BENCHMARK(showAReportedValue)->Unit(benchmark::kMicrosecond);
BENCHMARK(lookAfterAnotherChange)->Unit(benchmark::kMicrosecond);

// Searches depth first, in the order of the children, and answers the first table or nullptr. The
// test for a table comes first, so a table is answered before anything inside it is looked at.
const CYMTable* tableIn(ZafWindow& window)
{
    for (ZafWindowObject* child = window.First(); child; child = child->Next()) {
        if (const auto* table = dynamic_cast<const CYMTable*>(child))
            return table;
        if (auto* inner = dynamic_cast<ZafWindow*>(child))
            if (const CYMTable* table = tableIn(*inner))
                return table;
    }
    return nullptr;
}

// A long list under a finger. A step may take 5 ms.
void dragThrough(const Page& list, int x, int first, benchmark::State& state)
{
    CYMMOMenu page(list);
    menu->windowManager->Add(&page);
    settle();
    // The page that is handed in must contain a table.
    const CYMTable& rows = *tableIn(page);
    const auto drag = [x](int y) {
        screen::touch(x, y);
        kernel::settle();  // until the touch has arrived
        settle();
    };
    int y = first;
    // The finger goes down before the loop, so the rounds measure only its moves.
    drag(y);
    bool hasMoved = false;
    for (auto _ : state) {
        // The finger goes down the screen by 7 pixels a round and jumps back once it is 60 or more
        // below the start. From 200 it passes 207, 214 and so on to 263, then returns to 200: ten
        // rounds, of which the last moves 63 pixels at once.
        drag(y = y >= first + 60 ? first : y + 7);
        hasMoved |= rows.TopOffset() > 0;
    }
    // A list that ignores the finger would give very good times, so it must have left its top at
    // least once.
    if (!hasMoved)
        state.SkipWithError("the list stands still");
    // The lift has to arrive while the page is still there, so that the next benchmark doesn't
    // begin with a finger on the screen.
    screen::lift();
    kernel::settle();
    settle();
}

// The 2,400 clips of a player, and those of the recorder.
void dragThroughClips(benchmark::State& state)
{
    report(PLAYER, CVqVtrDev::GetAllFileID, {0});
    for (int clip = 0; clip < 2400; ++clip) {
        // It is 1 for clips 0 to 2398 and 0 for the last one, 2399.
        const u8 isMoreToCome = clip < 2399;
        // Gives one decimal digit as a character. For clip 1234, digit(100) is '0' + 12 % 10,
        // which is '2'. All names have four digits, so clip 37 is called 0037.
        const auto digit = [clip](int power) { return static_cast<u8>('0' + clip / power % 10); };
        report(PLAYER, CVqVtrDev::FileID,
               {1, isMoreToCome, 4, digit(1000), digit(100), digit(10), digit(1), 0, 1, 0x30, 0});
    }
    dragThrough(CYMenuMPClips, 580, 200, state);
}
void dragThroughClipsOfTheRecorder(benchmark::State& state)
{
    attachTo(NORVEX_HD_MAINFRAME);
    for (u16 number = 0; number < 2400; ++number) {
        // The members lie in the order of the message and are sent as they are in memory, so their
        // order and types must stay. Each message is a block with a single clip, and the block has
        // the same number as the clip.
        struct {
            Stored<u16> block;
            Stored<s32> count = 1;
            TClip clip{};
        } one;
        one.block = number;
        one.clip.id = number;
        one.clip.length = 250;
        one.clip.name[0] = 'C';
        const auto* const bytes = reinterpret_cast<const u8*>(&one);
        report(CRamRecCommon::ADDRESS, CRamRecCommon::GetListYhd, {bytes, bytes + sizeof one});
    }
    dragThrough(CYMenuEditRamRecClipSelect, 580, 200, state);
}
BENCHMARK(dragThroughClips)->Unit(benchmark::kMicrosecond);
BENCHMARK(dragThroughClipsOfTheRecorder)->Unit(benchmark::kMicrosecond);

// As many steps as a memory has, of all types that are drawn.
void fillMemory()
{
    constexpr int STEPS = 4095;
    // Reports one step: its index, a zero byte and what putStep writes. Only the written part of
    // the 64 bytes is sent. Transitions and holds last 25, all other types 0.
    const auto tell = [](int index, StepType type) {
        SequenceStep step{};
        step.seqObjType = type;
        step.duration = u32{isTransition(type) || type == HOLD_STEP ? 25u : 0u};
        std::array<u8, 64> bytes;
        Writer data(bytes);
        data.put(static_cast<u16>(index));
        data.put(u8{0});
        putStep(data, step);
        report(MEMORY, CMemo::SequenceObject, {data.written().begin(), data.written().end()});
    };
    constexpr StepType CYCLE[]{KEYFRAME, LINEAR_STEP, KEYFRAME, LOOP_BEGIN, GPO_STEP, MACRO_STEP, HOLD_STEP, LOOP_END};
    workOn(Last::ME, MEMORY.cd);
    workOn(Last::MEMORY, MEMORY.co);
    tell(0, START_STEP);
    // Indices 1 to 4094 take their type from the cycle of eight, so step 1 is a LINEAR_STEP and
    // step 8 a KEYFRAME again. With the start at 0 and the end at 4095 there are 4,096 steps.
    for (int index = 1; index < STEPS; ++index)
        tell(index, CYCLE[index % std::size(CYCLE)]);
    tell(STEPS, END_STEP);
}
void dragThroughSteps(benchmark::State& state)
{
    fillMemory();
    dragThrough(CYMenuEditEMemShowText, 487, 150, state);
}
BENCHMARK(dragThroughSteps)->Unit(benchmark::kMicrosecond);

// The cursor goes on, and all of them are drawn anew.
void drawSteps(benchmark::State& state)
{
    fillMemory();
    CYMMOMenu page(CYMenuEditEMemShowTimeline);
    menu->windowManager->Add(&page);
    settle();
    u8 second = 0;
    for (auto _ : state) {
        // Runs through 1 to 9 and back to 0, so the cursor has another time in each round and
        // there is something to draw.
        second = (second + 1) % 10;
        report(MEMORY, CMemo::CursorTime, {0, 0, second, 0});
        page.updateDisplay();
        settle();
    }
}
BENCHMARK(drawSteps)->Unit(benchmark::kMicrosecond);

// An effect with as many keyframes on each line as a message holds, wholly in view: 5 ms at most.
void scrollTimeline(benchmark::State& state)
{
    // 30 bytes are set aside for the header, and doubles of 8 bytes fill the rest. The longest
    // header below has 18 bytes: two of one byte, four of two and a double.
    constexpr s16 KEYFRAMES = (CMsgBox::MOST_FEEDBACK - 30) / sizeof(double);
    // The type of each header argument decides how many bytes are written, which is why the
    // callers spell out u8 and s16. The keyframes follow at 0, 300, 600 and so on.
    const auto tell = [](u8 kw, auto... header) {
        std::vector<u8> data(CMsgBox::MOST_FEEDBACK);
        Writer line(data);
        (line.put(header), ...);
        for (int i = 0; i < KEYFRAMES; ++i)
            line.put(i * 300.0);
        report(CTimelinesVidObj::ADDRESS, kw, {line.written().begin(), line.written().end()});
    };
    for (u8 level = 0; level < CTimelinesVidObj::LEVELS; ++level)
        tell(CTimelinesVidObj::TimelineDataView, level, u8{CD_PP}, u16{0}, s16{0}, s16{0}, KEYFRAMES, 0.0);
    tell(CTimelinesVidObj::ProjectedKFLine, u8{CD_PP}, static_cast<u16>(KEYFRAMES));
    CYMMOMenu page(CYMenuEditTETimelinePopup);
    menu->windowManager->Add(&page);
    settle();
    float offset = 0;
    for (auto _ : state) {
        // The offset changes between 30 and 0, so no round finds the timeline where it already
        // was.
        panelState().now.dpmOffset = offset = offset == 0 ? 30.0F : 0.0F;
        page.updateDisplay();
        settle();
    }
}
BENCHMARK(scrollTimeline)->Unit(benchmark::kMicrosecond);

}  // namespace
