// What the panel knows of the effects memories: registers, the objects that they control, and how they run.

#include "com/memory/memory.h"

#include "com/core/text.h"
#include "tests/com/model/model_test.h"

namespace {

using MemoryTest = ModelTest;
constexpr TCmdDestObj ME{CD_ME1, CMemo::INSTANCE}, MASTER{CD_MASTER_MEMORY, 0};

// Builds the answer that describes one register: index, type, four texts each led by its length,
// and four closing bytes. For 13, "Cut" and "Eve" that is 2 + 4 + 5 + 4 + 1 + 4 = 20 bytes.
std::vector<u8> directory(u8 index, u8 type, std::string_view shortName, std::string_view longName)
{
    std::vector<u8> data{index, type};
    for (const std::string_view text : {shortName, std::string_view("Name"), longName, std::string_view()}) {
        data.push_back(static_cast<u8>(text.size()));
        data.insert(data.end(), text.begin(), text.end());
    }
    data.insert(data.end(), {1, 2, 3, 4});
    return data;
}

TEST_F(MemoryTest, TakesWhatAValueMayBe)
{
    using M = CMemo;
    // Each case starts from what the ones before it left, so their order matters. Numbers come low
    // byte first. Tension turns over at its end: 2045 + 10 = 2055, less 4096, is -2041. Of {5, 2}
    // the 5 is refused and the 2 is taken, so each element is judged by itself. The first three
    // bytes of the time are decimal digits: 0x12, 0x34 and 0x56 become 12, 34 and 56, or 0x0C,
    // 0x22 and 0x38.
    const ValueCase cases[] = {
        {ME, M::TransportTBar, SET, {0xFF, 0x7F}, M::TBar, 0x7FFF},
        {ME, M::TBar, SET, {0, 0x80}, M::TBar, 0},
        {ME, M::Tension, SET, {0xFD, 7}, M::Tension, 2045},
        {ME, M::Tension, STEP, {10, 0}, M::Tension, -2041},
        {ME, M::DefineRelocation, SET, {3, 1}, M::DefineRelocation, 3, 0},
        {ME, M::DefineRelocation, SET, {5, 2}, M::DefineRelocation, 3, 0},
        {ME, M::DefineRelocation, SET, {5, 2}, M::DefineRelocation, 2, 1},
        {ME, M::CursorIndex, SET, {0, 0}, M::CursorIndex, 1},
        {ME, M::Space, AC_ANSWER, {1, 0, 0, 0, 2, 0, 0, 0}, M::Space, 2, 1},
        {ME, M::TotalTime, AC_ANSWER, {0x12, 0x34, 0x56, 0x07}, M::TotalTime, 0x0E38220C},
        {ME, M::StopNextKFrame, SET, {1}, M::StopNextKFrame, 1},
        {ME, M::Operation, AC_ANSWER, {M::AUTO}, M::Operation, M::AUTO},
        {ME, M::StopNextKFrame, SET, {0}, M::StopNextKFrame, 1},  // only while it stands still
        {ME, M::View, AC_READ, {0}, M::View, 1},
    };
    runModel([&] {
        const auto& memory = get<CMemo>(ME);
        for (const auto& one : cases) {
            send(one.object, one.kw, one.argumentClass, one.data);
            EXPECT_EQ(memory.value(one.shownBy, one.index), one.after)
                << "keyword " << int{one.kw} << ", data " << testing::PrintToString(one.data);
        }
        EXPECT_EQ(get<CMemo>(ME).CheckExtra(false) & 1, 0u);
        EXPECT_EQ(memory.value(M::Operation), M::STOP);  // nothing runs on after a check
    });
}

TEST_F(MemoryTest, NamesTheRegistersOnProgramAndPreset)
{
    runModel([&] {
        // A reference to the record itself, so it shows what each later message changes.
        const TMemoState& state = get<CMemo>(ME).record<TMemoState>();
        send(ME, CMemo::Dir, AC_ANSWER, directory(7, SNAPSHOT, "Sports", "Evening news"));
        send(ME, CMemo::Dir, AC_ANSWER, directory(12, TIMELINE, "Open", "Evening news"));
        // The first byte chooses the side, 0 for program and 1 for preset, and the second the
        // register. Both are answered, so a change on the wrong side shows too.
        const auto selected = [&](std::vector<u8> data) {
            send(ME, CMemo::Select, SET, data);
            return std::pair(int{state.pgmRegisterIndex}, int{state.prstRegisterIndex});
        };
        EXPECT_EQ(selected({0, 7}), std::pair(7, 0));
        // The record has room for four letters of the short name.
        EXPECT_EQ(textIn(state.program.shortName), "Spor");
        EXPECT_EQ(state.pgmRegisterType, SNAPSHOT);
        // Registers end at 99, and a higher number is brought down to that. A side that doesn't
        // exist and a message without a register change nothing.
        EXPECT_EQ(selected({1, 150}), std::pair(7, 99));
        EXPECT_EQ(selected({2, 3}), std::pair(7, 99));
        EXPECT_EQ(selected({1}), std::pair(7, 99));
        // 0xFF in place of a register means that a name follows, led by its length. Registers 7
        // and 12 both bear this long name, and the lower one is found.
        std::vector<u8> byName{1, 0xFF, 12};
        for (const char letter : std::string_view("Evening news"))
            byName.push_back(static_cast<u8>(letter));
        EXPECT_EQ(selected(byName), std::pair(7, 7));
        byName.back() = 'S';
        EXPECT_EQ(selected(byName), std::pair(7, 7));
        send(ME, CMemo::Dir, AC_ANSWER, directory(13, TIMELINE, "Cut", "Eve"));
        EXPECT_EQ(selected({1, 0xFF, 12, 'E', 'v', 'e'}), std::pair(7, 7));  // a longer name was cut

        // What is shown is renamed at once. Each memory has registers of its own.
        send(ME, CMemo::Dir, AC_ANSWER, directory(7, EMPTY_REGISTER, "", ""));
        // Register 7 is still on program, so its new, empty name must replace "Spor" there without
        // another selection.
        EXPECT_EQ(textIn(state.program.shortName), "");
        // Neither of these two is stored: 100 lies beyond the last register, and the other message
        // ends after its first text.
        send(ME, CMemo::Dir, AC_ANSWER, directory(100, SNAPSHOT, "x", "x"));
        send(ME, CMemo::Dir, AC_ANSWER, {3, SNAPSHOT, 1, 'x'});
        EXPECT_EQ(get<CMemo>(ME).registerAt(3).registerType, EMPTY_REGISTER);
        EXPECT_EQ(get<CMemo>(ME).registerAt(12).registerType, TIMELINE);
        // Both types must be 0: the master has no register 12, though the other memory does, and
        // 100 was refused.
        EXPECT_EQ(get<CMemo>(MASTER).registerAt(12).registerType + get<CMemo>(ME).registerAt(100).registerType, 0);
    });
}

TEST_F(MemoryTest, KnowsTheObjectsThatItControls)
{
    constexpr u8 ALL = 0xFF;
    runModel([&] {
        const TMemoState& state = get<CMemo>(ME).record<TMemoState>();
        // Gives one digit for each object in the list, in its order, and then the groups as a
        // number.
        const auto included = [&](u8 kw, std::vector<u8> data) {
            send(ME, kw, AC_ANSWER, data);
            std::string flags;
            for (int i = 0; i < state.numDefineMemoObjects; ++i)
                flags += state.defineMemo[i].isIncluded != 0 ? '1' : '0';
            return flags + ' ' + std::to_string(state.defineMemoGroups);
        };
        // A count of 5, low byte first, and then three bytes for each object, the last of which
        // says whether it is included. Three of the five get a place in the list.
        EXPECT_EQ(included(CMemo::WholeDefineMemo,
                           {5, 0, 1, 0x20, 0, 1, 1, 0, CD_LOG_OUTMAP, 4, 1, CD_LOG_OUTMAP, 13, 1, 2, 1, 1}),
                  "001 16");
        // The bit 0x80 in the second byte adds to the list, which grows from three to four, where
        // it would otherwise be replaced.
        EXPECT_EQ(included(CMemo::WholeDefineMemo, {1, 0x80, 1, 0x20, 0}), "0010 16");
        // Without the bit 0x80 the count is 0xF9 + 2 * 256 = 761, and the message is dropped
        // before any object is read.
        EXPECT_EQ(included(CMemo::WholeDefineMemo, {0xF9, 0x82}), "0010 16");  // 761 would be too many
        EXPECT_EQ(included(CMemo::DefineMemo, {1, 0x20, 1}), "1010 16");       // the first one of them
        // ALL as the second byte reaches each object of that class and also sets its group: 16 + 2
        // = 18. Excluding everything clears the digits but not the groups, and the half adds 128
        // to make 146.
        EXPECT_EQ(included(CMemo::DefineMemo, {1, ALL, 1}), "1111 18");
        EXPECT_EQ(included(CMemo::DefineMemo, {ALL, ALL, 0}), "0000 18");
        EXPECT_EQ(included(CMemo::DefineMemo, {CD_HALF_ME, ALL, 1}), "0000 146");
        EXPECT_EQ(included(CMemo::DefineMemo, {1}), "0000 146");
    });
}

TEST_F(MemoryTest, WaitsOnlyWhileItRuns)
{
    constexpr u8 UNTIL_GPI = 3;
    runModel([&] {
        const TMemoState& state = get<CMemo>(ME).record<TMemoState>();
        // The answers are whether it waits, for what, and the number of the GPI, which is the
        // sixth byte of the message.
        const auto waits = [&](std::vector<u8> data) {
            send(ME, CMemo::Pause, AC_ANSWER, data);
            return std::vector<int>{state.waitStatus, state.waitForWhat, state.waitGpi};
        };
        // While the memory stands still no wait begins, but the number is kept. Once it runs the
        // wait begins, and 40 is refused as a number, so 0x82 remains. The end of the wait doesn't
        // clear it either.
        EXPECT_EQ(waits({UNTIL_GPI, 0, 0, 0, 0, 0x82}), (std::vector<int>{0, 0, 0x82}));
        send(ME, CMemo::Operation, AC_ANSWER, {CMemo::CUT});
        EXPECT_EQ(waits({UNTIL_GPI, 0, 0, 0, 0, 40}), (std::vector<int>{1, UNTIL_GPI, 0x82}));
        EXPECT_EQ(waits({0}), (std::vector<int>{0, 0, 0x82}));
    });
}

TEST(Steps, NameTheContactsThatTheyClose)
{
    TSequenceObjectTriggerCmdName step{};
    step.seqObjType = GPO_STEP;
    std::string names;
    // The upper four bits choose the kind and the lower four the contact: 0x18 is EGPO8 and 0x86
    // is PGPO6. A question mark stands for a part that isn't known, the contact in 0xC7 and the
    // kind in 0x21.
    for (const u16 port : {0x01, 0x18, 0x41, 0x86, 0xC6, 0xC7, 0x21}) {
        step.objectIdentity = port;
        names += SeqObjTypeName(step) + ' ';
    }
    EXPECT_EQ(names, "GPO 1 EGPO8 TGPI1 PGPO6 TPGI6 TPGI? GPO?1 ");
}

TEST_F(MemoryTest, TheWholeRecordComesWithoutItsObjects)
{
    runModel([&] {
        auto& memory = get<CMemo>(ME);
        TMemoState& state = memory.record<TMemoState>();
        // Set by hand, so the check below can tell that the message left the list of objects
        // alone.
        state.defineMemo[0] = {ME, 1};
        // Four bytes lead the record, the first two of them its length, low byte first: 564 is
        // 0x34 and 2. Places in the record are therefore counted from data[4].
        std::vector<u8> data(4 + 564);
        data[0] = 564 & 0xFF;
        data[1] = 564 >> 8;
        data[4] = 9;             // the register on program
        data[4 + 172 + 16] = 1;  // undo
        // The last byte belongs to the last field of the transport. If the list of objects were
        // counted in the message, it would land elsewhere.
        data.back() = 5;
        send(ME, 0, AC_ANSWER, data);
        EXPECT_EQ(state.pgmRegisterIndex, 9);
        EXPECT_EQ(state.undoEnable, 1);
        EXPECT_EQ(state.transport.reserved2[2], 5);
        EXPECT_EQ(state.defineMemo[0].object, ME);
        // One byte less than the record has: such a recall answers 0 and leaves the state as it
        // was.
        std::vector<u8> stored(sizeof state - 1);
        EXPECT_EQ(memory.RecallExtra(stored), 0);
        EXPECT_EQ(state.pgmRegisterIndex, 9);
    });
}

}  // namespace
