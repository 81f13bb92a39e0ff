// For every class of the model: whatever arrives, a check finds nothing to repair afterwards. It finds functions that
// store what they shouldn't, rows whose fields overlap, and traces whose text doesn't fit their values.

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/messages/message_box.h"
#include "com/network/attach.h"
#include "tests/com/core/all_objects.h"
#include "tests/com/core/board_test.h"

#include <algorithm>
#include <random>
#include <set>
#include <typeindex>

namespace {

// The operational record without what each check may change: values that start anew, bits that say nothing.
std::vector<u8> lastingValues(const CVideoObject& object)
{
    const auto live = object.record(State::operational);
    std::vector<u8> lasting(live.begin(), live.end());
    for (int kw = 0; kw <= object.GetLastKeyword(); ++kw) {
        const Keyword* const row = object.row(static_cast<u8>(kw));
        if (row == nullptr || row->field.state != State::operational || row->rule.kind == Rule::text)
            continue;
        if (row->rule.kind == Rule::parts)
            continue;
        const int kept = (row->special.manner & resets) != 0 ? 0 : row->rule.keptBits;
        for (int i = 0; i < row->field.count * row->field.size; ++i)
            lasting[row->field.offset + i / row->field.size * row->field.distance + i % row->field.size] &=
                static_cast<u8>(kept >> i % row->field.size * 8);
    }
    return lasting;
}

TEST_F(BoardTest, WhateverArrivesNothingMustBeRepaired)
{
    run([&] {
        createSemaphores();
        operationPhase = OP_NORMAL;
        CMsgBox::CreateInstance();
        CInitPhase::CreateInstance();
        createAllObjects();

        constexpr u32 ALL_TRACES = 13;
        std::mt19937 chance(1);
        std::set<std::type_index> classes;
        const auto tryAll = [&](CVideoObject& object, int rounds) {
            ASSERT_EQ(wrongValues(object), "") << object.GetName() << ": defaults";
            for (int round = 0; round < rounds; ++round) {
                std::vector<u8> data(chance() % 12);
                std::ranges::generate(data, [&] { return chance() % 3 == 0 ? chance() : chance() % 4; });
                CVideoObjectMsg msg;
                msg.argumentClass = static_cast<EArgClass>(chance() % 8);
                msg.destination = object.GetCmdDestObj();
                msg.kw = static_cast<u8>(chance() % std::max(object.GetLastKeyword(), 1) + 1);
                msg.bfd.actuate = msg.bfd.fromSocket = true;
                msg.bfd.drive = msg.argumentClass != AC_READ;
                msg.bfd.feedback = !msg.bfd.drive;
                msg.data = data;
                const int kw = msg.kw;
                object.SetDebugLevel(round % 50 == 0 ? ALL_TRACES : 0);
                object.ParseMessage(msg);
                object.SetDebugLevel(0);
                msg.data = data;
                if (mayNeedRepair(object, msg))
                    wrongValues(object);

                const std::vector<u8> before = lastingValues(object);
                ASSERT_TRUE(wrongValues(object).empty() && lastingValues(object) == before)
                    << object.GetName() << ", round " << round << ": keyword " << kw << ", class "
                    << int{msg.argumentClass} << ", data " << testing::PrintToString(data);
            }
        };
        for (const MainframeType type : {ANY_MAINFRAME, NORVEX_SD_MAINFRAME, NORVEX_HD_MAINFRAME}) {
            attachTo(type);
            CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& object) {
                const bool writesFiles = object.GetCmdDestObj() == TCmdDestObj{CD_SYSTEM, 1};
                setDefaults(object);
                tryAll(object, !classes.insert(typeid(object)).second ? 30 : writesFiles ? 700 : 7000);
                taskDelay(1);  // what the messages have started goes on
            });
            classes.clear();
        }
        taskDelay(10000);  // what the messages have started comes to its end
        CDataBase::DeleteInstance();
    });
}

// Memories and state files may hold anything. Before it is checked it is already shown and answered, and a check leaves
// nothing for a second one.
TEST_F(BoardTest, ARecordOfAnyContentsIsRepaired)
{
    run([&] {
        createSemaphores();
        operationPhase = OP_NORMAL;
        createAllObjects();
        std::mt19937 chance(1);
        std::set<std::type_index> classes;
        CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& object) {
            if (object.record(State::operational).empty())
                return;
            const bool isFirst = classes.insert(typeid(object)).second;
            for (int round = 0; round < (isFirst ? 100 : 8); ++round) {
                std::vector<u8> stored(round % 4 == 0 ? chance() % 300 : object.record(State::operational).size());
                std::ranges::generate(stored, [&] { return round % 2 == 0 ? chance() : chance() % 3; });
                object.RecallExtra(stored);
                for (int kw = 0; kw <= object.GetLastKeyword(); ++kw) {
                    object.answers(static_cast<u8>(kw));
                    CVideoObjectMsg drive;
                    drive.destination = object.GetCmdDestObj();
                    drive.kw = static_cast<u8>(kw);
                    drive.bfd.drive = true;
                    object.ParseMessage(drive);
                }
                if (isFirst && round < 4)
                    object.OnShowState();

                // What an older record lacks is missing again next time.
                const bool isWhole = stored.size() >= object.record(State::operational).size();
                object.CheckExtra(stored, false);
                ASSERT_TRUE(!isWhole || (object.CheckExtra(stored, false) & 1) == 0)
                    << object.GetName() << ", round " << round;
                object.RecallExtra(stored);
                object.CheckExtra(false);
                ASSERT_EQ(object.CheckExtra(false) & 1, 0u) << object.GetName() << ", round " << round;
            }
        });
        CDataBase::DeleteInstance();
    });
}

}  // namespace
