/*
 * Runs a scene as a task on a simulated kernel and gives it the means to act on the menu. play()
 * builds the application and leaves its address in menu; the input functions queue events, and
 * settle() makes passes until one finds nothing to do. Everything below play() therefore needs a
 * scene that is running.
 */
#include "tests/platform/toolkit/menu.h"

#include "platform/board/outside.h"
#include "platform/graphics/config.h"
#include "platform/kernel/host.h"

#include <cstring>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

ZafApplication* menu = nullptr;

struct Board {
    // mkdtemp writes the real name over the X's in folder's own buffer, which is how the
    // destructor knows what to remove.
    Board() { board::start(mkdtemp(folder.data())); }
    ~Board() { std::filesystem::remove_all(folder); }

    std::string folder = (std::filesystem::temp_directory_path() / "menuXXXXXX").string();
};

}  // namespace

void play(const std::function<void(ZafApplication&)>& scene)
{
    static const Board board;  // one for the process
    const int result = kernel::run({.simulated = true}, [&] {
        ZafApplication application;
        EXPECT_EQ(application.Error(), 0);
        menu = &application;
        ps2ts_cal.minX = ps2ts_cal.minY = 50;  // what the board's touch screen sends at its edges
        ps2ts_cal.maxX = ps2ts_cal.maxY = 950;
        scene(application);
        return 0;
    });
    EXPECT_EQ(result, 0);
}

void settle()
{
    // More passes than any scene needs: something keeps the menu busy for ever.
    for (int passes = 0; passes < 1000; ++passes)
        if (!menu->Pass())
            return;
    ADD_FAILURE() << "the menu never comes to rest";
}

// Settles before each tick and once after the last, so pass(1) is settle, delay, settle. With zero
// it only settles.
void pass(int ticks)
{
    while (ticks-- > 0) {
        settle();
        taskDelay(1);
    }
    settle();
}

void post(int x, int y, int buttons, int changed)
{
    ugl_event input{};
    input.type = UGL_POINTER_INPUT;
    input.x = x;
    input.y = y;
    input.buttonState = static_cast<u16>(buttons);
    input.buttonChange = static_cast<u16>(changed);
    ZafEventStruct event(E_MOUSE);
    event.position = {x, y};
    std::memcpy(event.data, &input, sizeof input);
    ZafWindowObject::eventManager->Put(event);
}

void post(ZafEventType type, ZafWindowObject* target)
{
    ZafEventStruct event(type);
    event.target = target;
    ZafWindowObject::eventManager->Put(event);
}

void press(int x, int y)
{
    post(x, y, UGL_LEFT, UGL_LEFT);
    settle();
}

void move(int x, int y)
{
    post(x, y, UGL_LEFT, 0);
    settle();
}

void lift(int x, int y)
{
    post(x, y, 0, UGL_LEFT);
    settle();
}

void tap(int x, int y)
{
    press(x, y);
    lift(x, y);
}

Operator::Operator(std::vector<std::function<void()>> steps) : ZafDevice(D_ON), m_steps(std::move(steps))
{
    ZafWindowObject::eventManager->Add(this);
}

void Operator::Poll()
{
    // The index moves on before the step runs: a step that opens a dialog is polled again from
    // inside itself and must go on with the next step, not repeat its own.
    if (!Done())
        m_steps[m_next++]();
}

// The caller owns the button until it adds it to a window.
ZafButton* button(int left, int top, std::function<void()> selected)
{
    auto* made = new ZafButton(left, top, 90, 70, nullptr, nullptr);
    made->SetUserFunction([selected = std::move(selected)](ZafWindowObject*, ZafEventStruct&, long) {
        selected();
        return 0L;
    });
    return made;
}

ZafButton* button(int left, int top, long value)
{
    auto* made = new ZafButton(left, top, 90, 70, nullptr, nullptr);
    made->SetValue(value);
    made->SetSendMessageWhenSelected(true);
    return made;
}

// The blank in front keeps a code from matching the tail of a longer one: 3 does not find "bar
// 1003". A code given twice would list its lines twice.
Log only(const Log& log, std::initializer_list<ZafEventType> codes)
{
    Log found;
    for (const std::string& line : log)
        for (const ZafEventType code : codes)
            if (line.ends_with(" " + std::to_string(code)))
                found.push_back(line);
    return found;
}
