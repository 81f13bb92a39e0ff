// The running panel and its mainframe.

#include "tests/panel/running_panel.h"

#include "com/model/crossbar.h"
#include "com/core/database.h"

namespace {

TEST_F(RunningPanel, Attaches)
{
    live([&](peer::Mainframe& mainframe) {
        EXPECT_EQ(operationPhase, OP_NORMAL);
        EXPECT_EQ(mainframe.takeCommands(), "");
    });
}

}  // namespace
