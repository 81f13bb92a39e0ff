/*
 * Builds warning dialogs, sends them and takes them apart again where they arrive. Execute passes
 * a dialog to CWarningTarget, which hands it back as a raw message. The test reads that message
 * field by field in the order of its layout, so each read depends on those before it. The target
 * is registered first, because commands to self find it by its address; the last part switches the
 * dialog state on and off with such commands.
 */
#include "com/messages/warning_dialog.h"

#include "com/core/database.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/network/addresses.h"
#include "tests/com/core/board_test.h"

namespace {

class WarningDialogs : public BoardTest {};

TEST_F(WarningDialogs, ReachTheMenuWithTheirChoices)
{
    run([&] {
        createSemaphores();
        CWarningTarget& target = *CWarningTarget::GetInstance();
        CDataBase::GetInstance()->Register({CD_SYSTEM, 2}, "WARNTRGT", &target);
        CDataBase::GetInstance()->EndRegister();
        operationPhase = OP_NORMAL;
        const u32 me = CIPAddress::GetInstance()->MyAddress();

        CWarningDialog dialog;
        // A whole command in itself: class 1 with three bytes after the first. The dialog carries
        // these four bytes as they are, without a length.
        const std::array<u8, 4> retry{1 << 5 | 3, 0x30, 1, 7};
        // sent counts Cancel too, so one choice gives 2. Five choices fill the dialog: Cancel is
        // left out and a sixth choice is refused.
        struct {
            int choices;
            CWarningDialog::Cancel cancel;
            u8 sent;
        } const cases[] = {{0, CWarningDialog::NO_CANCEL, 0},
                           {1, CWarningDialog::WITH_CANCEL, 2},
                           {5, CWarningDialog::WITH_CANCEL, 5}};
        for (const auto& row : cases) {
            // 256 letters are one more than a length byte can count. The text arrives empty, and
            // the fields after it stay in step.
            dialog.New(1, "WARNING!", "DVE-Selection", std::string(256, 'x'));
            for (int i = 0; i < row.choices; ++i)
                EXPECT_TRUE(dialog.AddChoice("retry", "to store", retry, row.cancel));
            if (row.choices == 5) {
                EXPECT_FALSE(dialog.AddChoice("", "", retry));
            }
            dialog.Execute(me);

            auto message = target.GetLastWarnDlgMsg();
            CVideoObjectMsg msg;
            ASSERT_TRUE(takeMessage(message, msg));
            Reader reader(msg.data);
            EXPECT_EQ(reader.take<u8>(), 1);
            EXPECT_EQ(reader.takeText(), "WARNING!");
            EXPECT_EQ(reader.takeText(), "DVE-Selection");
            EXPECT_EQ(reader.takeText(), "");
            EXPECT_EQ(reader.take<u32>(), me);
            EXPECT_EQ(reader.take<u8>(), row.sent);
            for (int i = 0; i < row.choices; ++i) {
                EXPECT_EQ(reader.takeText(), "retry");
                EXPECT_EQ(reader.takeText(), "to store");
                EXPECT_EQ(std::memcmp(reader.takeBytes(4).data(), retry.data(), 4), 0);
            }
            if (row.sent > row.choices) {
                EXPECT_EQ(reader.takeText(), "Cancel");
            }
        }

        EXPECT_FALSE(CWarningDialog::IsDialogOn());
        // Carried out before Send returns, so the state can be read at once.
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, {CD_SYSTEM, 2}, CWarningTarget::WarningDialogOn, u8{1});
        EXPECT_TRUE(CWarningDialog::IsDialogOn());
        CCommandSender().Send(TO_SELF, AC_EVENT, {CD_SYSTEM, 2}, CWarningTarget::WarningDialogOn, u8{0});
        EXPECT_FALSE(CWarningDialog::IsDialogOn()) << "as the menu does";
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, {CD_SYSTEM, 2}, 4);
        EXPECT_NE(contents("/ramdisk/error.log").find("Keyword not supported"), std::string::npos);
    });
}

}  // namespace
