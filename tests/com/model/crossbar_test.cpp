#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/model/crossbar.h"
#include "tests/com/core/board_test.h"
#include "tests/com/messages/tell.h"

namespace {

struct Listener : CObject {
    std::vector<std::array<Arg, 3>> heard;
    void hear(Arg me, Arg bus, Arg input) { heard.push_back({me, bus, input}); }
};

// The mainframe says what is on air. Whoever shows it hears of it when the panel is driven, not while the message is
// handled.
TEST_F(BoardTest, ANewSourceReachesTheDisplays)
{
    run([&] {
        CDataBase& database = *CDataBase::GetInstance();
        CCrossbar& crossbar = *new CCrossbar;
        database.Register({CD_ME2, 1}, "CRSBAR_2", &crossbar);
        database.InitAllObjects();
        Listener listener;
        CEventManager& events = *CEventManager::GetInstance(EVENTS_GLOBAL);
        events.DefineEvent(EV_ME_CROSSPOINT);
        events.CallByEvent(EV_ME_CROSSPOINT, {&listener, &Listener::hear});

        const auto send = [&](u8 kw, const std::vector<u8>& data) {
            tell(crossbar, kw, data, AC_ANSWER, Tell::driven);
        };
        send(CCrossbar::SetPreset, {7, 0, 0, 0});
        EXPECT_TRUE(listener.heard.empty());
        CVideoObjectMsg drive;
        drive.bfd.drive = true;
        while (crossbar.DriveDevice(drive, CMessageTarget::goOn)) {
        }
        EXPECT_EQ(listener.heard, (std::vector<std::array<Arg, 3>>{{2, 1, 7}}));
        crossbar.RecallExtra(std::array<u8, 4>{9});  // whoever recalls says so
        EXPECT_EQ(listener.heard.size(), 1u);
        crossbar.DriveState();
        EXPECT_EQ(listener.heard.size(), 3u);

        const TCrossbar& record = crossbar.record<TCrossbar>();
        send(CCrossbar::MemoPgmHold, {CD_ME2, 14, 1});
        send(CCrossbar::MemoPstHold, {CD_MASTER_MEMORY, 3, 5});
        send(CCrossbar::MemoPstHold, {CD_ME1, 14, 1});  // another M/E's memory
        EXPECT_EQ(record.programHold[0] + 2 * record.programHold[1], 1);
        EXPECT_EQ(record.presetHold[0] + 2 * record.presetHold[1], 2);
        CDataBase::DeleteInstance();
    });
}

}  // namespace
