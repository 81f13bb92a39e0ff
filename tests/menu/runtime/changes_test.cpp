#include "menu/runtime/changes.h"

#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "menu/runtime/menu.h"
#include "tests/menu/pages/panel_menu.h"

extern int msgenable;
void mtrace(u8 cd, u8 co, u8 kw);
void mtrace_off();
void mtrigger(u8 cd, u8 co, u8 kw);

namespace {

constexpr TCmdDestObj KEYER{CD_PP, 32};

struct Listener : CYMSubscriber {
    explicit Listener(std::vector<unsigned> newKeys) : keys(std::move(newKeys))
    {
        for (const unsigned key : keys)
            CYMMsgDispatcher::GetInstance()->subscribe(this, key);
    }
    ~Listener() override
    {
        for (const unsigned key : keys)
            CYMMsgDispatcher::GetInstance()->unsubscribe(this, key);
    }
    void receiveAd(EPublisherType, unsigned key) override
    {
        heard += key == CYMMsgDispatcher::ANY_CHANGE ? "any " : std::to_string(key & 0xFF) + " ";
    }
    std::string take() { return std::exchange(heard, ""); }

    const std::vector<unsigned> keys;
    std::string heard;
};

}  // namespace

TEST(Changes, ReachWhoAskedForThem)
{
    onPanel([](PanelMenu& menu) {
        constexpr auto key = CYMMsgDispatcher::key;
        Listener listener({key(KEYER, 0), key(KEYER, 5), key(KEYER, 12),
                           key(PanelObject::ADDRESS, PanelObject::RightClick), CYMMsgDispatcher::ANY_CHANGE});
        const auto trigger = [&](u8 kw) {
            mtrigger(KEYER.cd, KEYER.co, kw);
            settle(menu.application);
            return listener.take();
        };
        EXPECT_EQ(trigger(5), "5 0 any ");
        EXPECT_EQ(trigger(7), "0 any ");
        EXPECT_EQ(trigger(0), "5 12 0 any ") << "the whole state";

        // Several changes between two looks count as one.
        PanelMenu::feedBack(KEYER, 12, {1});
        PanelMenu::feedBack(KEYER, 12, {0});
        msgenable = 0;
        settle(menu.application);
        EXPECT_EQ(listener.take(), "");
        semBRightMouseClick = semBCreate(SEM_Q_PRIORITY, SEM_FULL);
        settle(menu.application);
        EXPECT_EQ(listener.take(), std::to_string(PanelObject::RightClick) + " any ");
        msgenable = 1;
        settle(menu.application);
        EXPECT_EQ(listener.take(), "12 0 any ");

        Printed console;
        mtrace(0xFF, KEYER.co, 5);
        trigger(5);
        trigger(7);
        EXPECT_EQ(console.take(), "message 00 20 05\n");
        mtrace_off();
        trigger(5);
        EXPECT_EQ(console.take(), "");
    });
}
