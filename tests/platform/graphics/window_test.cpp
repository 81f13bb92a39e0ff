#include "platform/graphics/screen.h"
#include "platform/kernel/kernel.h"
#include "tests/platform/graphics/board.h"

#include <SDL.h>

namespace {

SEM_ID arrived = nullptr;
std::string events;

int write(void*, ugl_event* event, unsigned*)
{
    events += textOf(*event);
    semGive(arrived);
    return 0;
}

void push(SDL_EventType type, int button, int x, int y)
{
    SDL_Event event{};
    event.type = type;
    event.button.button = static_cast<Uint8>(button);  // a motion has its place in the same fields
    event.button.x = x;
    event.button.y = y;
    SDL_PushEvent(&event);
}

}  // namespace

// With a video driver that shows nothing.
TEST(Window, TheMouseIsTheFinger)
{
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    onScreen([](ugl_device*, ugl_input_service* service) {
        arrived = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        ugl_event_handler* handler = nullptr;
        uglEventHandlerGet(service, &handler);
        uglEventCallbackChain(handler, UGL_POINTER_INPUT, 1, write, nullptr);
        ASSERT_TRUE(screen::open("Panel"));
        struct Case {
            SDL_EventType type;
            int button, x, y;
            const char* event;
        };
        for (const Case& each : {Case{SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 100, 200, "100,200:1/1 "},
                                 {SDL_MOUSEMOTION, 0, 639, 479, "639,479:1/0 "},
                                 {SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, 700, -5, "639,479:0/1 "},  // where it was last
                                 {SDL_MOUSEBUTTONDOWN, SDL_BUTTON_RIGHT, 100, 200, "639,479:2/2 "}}) {
            events.clear();
            push(each.type, each.button, each.x, each.y);
            EXPECT_EQ(semTake(arrived, WAIT_FOREVER), OK);
            EXPECT_TRUE(events.starts_with(each.event)) << events;
        }
        screen::close();
    });
}
