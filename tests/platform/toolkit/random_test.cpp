// Touches at random on windows whose handlers add, move, hide, take out and delete each other, open dialogs and run
// timers. Whatever happens, the menu comes to rest, nothing is left behind, and no memory is touched that is gone.
#include "tests/platform/toolkit/menu.h"

#include "platform/toolkit/table.h"
#include "tests/setting.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <random>

namespace {

// Every choice comes from one seeded generator, so a seed repeats a run only while the draws keep
// their number and order. Objects hold a reference to this and count themselves in alive, so it
// must outlive them all; the destructor then finds whether any was left behind.
class Chaos {
public:
    explicit Chaos(unsigned seed) : chance(seed) {}
    ~Chaos() { EXPECT_EQ(alive, 0); }

    // Queues a press, up to two moves and usually a release, and serves none of it; the caller's
    // passes or the dialog's loop do that. Opening windows below 60 objects makes up for what the
    // handlers delete.
    void touch()
    {
        if (alive < 60)
            open();
        const int x = any(640), y = any(480);
        post(x, y, 1, 1);
        for (int moves = any(3); moves > 0; --moves)
            post(any(640), any(480), 1, 0);
        if (any(20) > 0)  // else the next press comes without a release
            post(any(2) ? x : any(640), any(2) ? y : any(480), 0, 1);
    }

private:
    // Counts itself, and sometimes acts on what the toolkit tells it.
    template <class Base>
    class Restless : public Base {
    public:
        template <class... Arguments>
        Restless(Chaos& in, Arguments&&... arguments) : Base(std::forward<Arguments>(arguments)...), chaos(in)
        {
            ++chaos.alive;
        }
        ~Restless() override { --chaos.alive; }
        ZafEventType Event(const ZafEventStruct& event) override
        {
            Chaos& in = chaos;
            // act() may delete this very object. From there on only the locals and the event are
            // used, and the base class is called only if the reference still holds.
            const ZafReference<> self(this);
            if (event.type == S_LOST_FOCUS && in.any(2))
                return Base::Event(ZafEventStruct(S_CLOSE));
            if ((event.type == S_PAINT || event.type == S_DESTROY || event.type == S_CREATE) && in.any(40) == 0)
                in.act();
            return self ? Base::Event(event) : event.type;
        }

    private:
        Chaos& chaos;
    };

    // Gives 0 to below - 1; below must be greater than zero.
    int any(int below) { return static_cast<int>(chance() % static_cast<unsigned>(below)); }

    // Picks among the references and drops those whose object is gone. It gives up after five dead
    // ones, so null does not mean that nothing is alive.
    ZafWindowObject* anything()
    {
        for (int tries = 0; tries < 5 && !known.empty(); ++tries) {
            const auto place = static_cast<std::size_t>(any(static_cast<int>(known.size())));
            if (ZafWindowObject* object = known[place].get())
                return object;
            known.erase(known.begin() + static_cast<std::ptrdiff_t>(place));
        }
        return nullptr;
    }

    ZafWindowObject* make()
    {
        const int left = any(400), top = any(300), width = 20 + any(300), height = 20 + any(300);
        ZafWindowObject* made;
        if (any(3) == 0) {
            made = new Restless<ZafGroup>(*this, left, top, width, height, any(2) ? "Title" : "");
        } else {
            auto* key = new Restless<ZafButton>(*this, left, top, width, height, new ZafStringData("Key"), nullptr);
            key->SetAutoRepeatSelection(any(5) == 0);
            key->SetSelectOnDownClick(any(5) == 0);
            key->SetSendMessageWhenSelected(any(2));
            // One key in eight posts S_CLOSE when selected, the others a number from 10000 to
            // 10099.
            key->SetValue(any(8) ? 10000 + any(100) : long{S_CLOSE});
            key->SetUserFunction([this](ZafWindowObject*, ZafEventStruct&, long) {
                act();
                return 0L;
            });
            made = key;
        }
        known.emplace_back(made);
        return made;
    }

    void open()
    {
        auto* window = new Restless<ZafWindow>(*this, any(300), any(200), 340, 280);
        known.emplace_back(window);
        for (int children = 2 + any(6); children > 0; --children)
            window->Add(make());
        ZafWindowObject::windowManager->Add(window);
    }

    // Does one random thing to one random object, often from inside an event of that same object.
    // Adding can lead back here through S_CREATE, so the limit of 200 objects is what keeps the
    // nesting finite.
    void act()
    {
        ZafWindowManager& windows = *ZafWindowObject::windowManager;
        ZafWindowObject* object = anything();
        auto* window = dynamic_cast<ZafWindow*>(object);
        const bool modal = windows.ModalDialog();
        // What a dialog runs above may not be deleted: its handlers still need it.
        const auto gone = [&](ZafWindowObject& removed) {
            if (modal)
                return removed.SetVisible(false), void();
            // Half of the children are taken out first; the rest are deleted where they stand, so
            // both ways get used.
            if (removed.Parent() && any(2))
                static_cast<ZafWindow*>(removed.Parent())->Subtract(&removed);
            delete &removed;
        };
        switch (object ? any(12) : 0) {
        case 0:
            if (alive < 200)
                open();
            break;
        case 1:
            if (window && alive < 200)
                window->Add(make(), window->First());
            break;
        case 2:
        case 3:
            gone(*object);
            break;
        case 4:
            object->SetVisible(any(2));
            break;
        case 5:
            object->SetDisabled(any(2));
            break;
        case 6:
            // Left and top stay below 300 and 200, right and bottom start there, so the region is
            // never inside out.
            object->SetRegion({any(300), any(200), 300 + any(300), 200 + any(200)});
            break;
        case 7:
            object->SetFocus(any(2));
            break;
        case 8:
            object->SetText("Other");
            object->Event(ZafEventStruct(S_REDISPLAY));
            break;
        case 9:
            object->Event(ZafEventStruct(S_CLOSE));
            break;
        case 10:
            if (depth < 3 && alive < 200)
                ask();
            break;
        case 11:
            object->AfterDialog([this] { act(); });
            break;
        default:
            break;
        }
    }

    // Runs a dialog from the stack and returns when it ends, so the objects whose handlers called
    // this must still be there afterwards. The depth limit in act() bounds how many can wait on
    // each other.
    void ask()
    {
        ++depth;
        Restless<ZafDialogWindow> dialog(*this, any(200), any(200), 300, 200);
        auto* answer = new ZafButton(0, 0, 100, 100, nullptr, nullptr);
        answer->SetValue(S_DLG_OK);
        answer->SetSendMessageWhenSelected(true);
        dialog.Add(answer);
        // 5 to 14 of the 20 steps are touches, which leaves at least six that cancel, so the
        // dialog does not depend on a lucky hit on its button. The steps use patience by
        // reference, and acts goes before it.
        int patience = 5 + any(10);
        Operator acts(std::vector<std::function<void()>>(20, [&] {
            if (patience-- > 0)
                touch();
            else
                post(S_DLG_CANCEL);
        }));
        dialog.Control();
        --depth;
    }

    std::mt19937 chance;
    std::vector<ZafReference<>> known;
    int alive = 0, depth = 0;
};

}  // namespace

TEST(Random, TouchesOnWindowsThatComeAndGo)
{
    for (const unsigned seed : seedsOf(setting("RUNS", 20u))) {
        SCOPED_TRACE("SEED=" + std::to_string(seed) + " repeats this run");
        Chaos chaos(seed);
        play([&](ZafApplication& application) {
            for (int touches = 0; touches < 500; ++touches) {
                chaos.touch();
                // Every fifth touch lets 30 ticks go by, so that what depends on time gets its
                // turn; the others settle without waiting.
                if (touches % 5)
                    settle();
                else
                    pass(30);
            }
            // Asks for the last window anew each time, because handlers may open or delete others
            // while one is leaving.
            while (ZafWindowObject* window = application.windowManager->Last())
                delete application.windowManager->Subtract(window);
            settle();
        });
    }
}
