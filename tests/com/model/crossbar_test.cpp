/*
 * Sends hold commands to one crossbar and checks which hold flags they set: those for its own M/E
 * and for the master memory count, those for another M/E don't.
 */
#include "com/core/database.h"
#include "com/model/crossbar.h"
#include "tests/com/core/board_test.h"
#include "tests/com/messages/tell.h"

namespace {

TEST_F(BoardTest, AMemoryLeavesAHeldBusAlone)
{
    run([&] {
        CDataBase& database = *CDataBase::GetInstance();
        CCrossbar& crossbar = *new CCrossbar;
        database.Register({CD_ME2, 1}, "CRSBAR_2", &crossbar);
        database.InitAllObjects();

        const TCrossbar& record = crossbar.record<TCrossbar>();
        const auto hold = [&](u8 kw, const std::vector<u8>& data) { tell(crossbar, kw, data, AC_ANSWER); };
        hold(CCrossbar::MemoPgmHold, {CD_ME2, 14, 1});
        hold(CCrossbar::MemoPstHold, {CD_MASTER_MEMORY, 3, 5});
        hold(CCrossbar::MemoPstHold, {CD_ME1, 14, 1});  // another M/E's memory
        // Both flags in one number: 1 means only the first is held, 2 only the second.
        EXPECT_EQ(record.programHold[0] + 2 * record.programHold[1], 1);
        EXPECT_EQ(record.presetHold[0] + 2 * record.presetHold[1], 2);
        CDataBase::DeleteInstance();
    });
}

}  // namespace
