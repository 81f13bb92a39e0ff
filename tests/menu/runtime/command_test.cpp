#include "menu/runtime/command.h"

#include "tests/menu/pages/panel_menu.h"

#include <gtest/gtest.h>

namespace {

constexpr TCmdDestObj KEYER{CD_ME1, 0x21};

CYMCommand of(std::vector<u8> data)
{
    CYMCommand command(AC_SET_ABSOLUTE, KEYER, 0x45);
    for (const u8 byte : data)
        command.put(byte);
    return command;
}

}  // namespace

TEST(Command, ThereAndBack)
{
    for (const int length : {0, 27, 28, 500}) {
        const CYMCommand command = of(std::vector<u8>(static_cast<std::size_t>(length), 7));
        const std::vector<u8> raw = command.GetRawCommand();
        EXPECT_EQ(raw.size(), static_cast<std::size_t>(length) + (length > 27 ? 6 : 4));
        EXPECT_EQ(CYMCommand(raw), command);
    }
    CYMCommand one = of({1, 2, 3, 4}), other = of({1, 2, 8, 9});
    EXPECT_FALSE(one == other);
    one.SetVarParmStart(2);
    EXPECT_EQ(one, other);
    EXPECT_EQ(CYMCommand(one.GetRawCommand(9)), of({1, 2, 9, 4}));
}

TEST(Command, GoesToAGangAndTakesTheAuxSectionAlong)
{
    onPanel([](PanelMenu& menu) {
        of({4}).SendToGang(0x20, 5, TO_MAINFRAME);
        EXPECT_EQ(menu.sent(), "1/20.45(1) 04 | 1/22.45(1) 04");
        of({6}).Send(TO_MAINFRAME);
        EXPECT_EQ(menu.sent(), "1/21.45(1) 06 | 21/1.21(1) 07 01 61 00 00");
    });
}

TEST(Changes, ReachTheirSubscribers)
{
    struct Ear : CYMSubscriber {
        void receiveAd(EPublisherType, unsigned key) override { heard.push_back(key); }
        std::vector<unsigned> heard;
    };
    onPanel([](PanelMenu& menu) {
        CYMMsgDispatcher& changes = *CYMMsgDispatcher::GetInstance();
        const TCmdDestObj object{CD_APPLICATION, 0};
        const unsigned keys[]{changes.key(object, 0x26), changes.key(object, 0), CYMMsgDispatcher::ANY_CHANGE};
        Ear ear;
        for (const unsigned key : keys)
            changes.subscribe(&ear, key);
        menu.report(object, 0x26, {1});
        EXPECT_EQ(ear.heard, std::vector(std::begin(keys), std::end(keys)));
        ear.heard.clear();
        menu.report(object, 0x28, {1});
        EXPECT_EQ(ear.heard, (std::vector{keys[1], keys[2]}));
        ear.heard.clear();
        changes.receiveMsg(object, 0);
        EXPECT_EQ(ear.heard, (std::vector{keys[0], keys[1]}));
        for (const unsigned key : keys)
            changes.unsubscribe(&ear, key);
    });
}
