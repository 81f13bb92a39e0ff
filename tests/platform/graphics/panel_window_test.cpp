// The panel as a person works it, with the mouse alone. The events come in where those of a real mouse do.
#include "platform/electronics/wiring.h"
#include "platform/graphics/panel_picture.h"
#include "platform/graphics/screen.h"
#include "tests/platform/graphics/board.h"

#include <SDL.h>
#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <set>

using electronics::Address;
using electronics::JOYSTICK_X;
using electronics::JOYSTICK_Y;
using electronics::Kind;

// The buttons of the real mouse, which the tests' video driver doesn't have. The windows call this in place of SDL's own.
static std::atomic<Uint32> realButtons = 0;
// Counts how often the windows have asked for the buttons, so that a test can wait until they have
// noticed a change. Atomic, as the windows' thread writes it and the test reads it.
static std::atomic<int> looks = 0;
Uint32 SDL_GetGlobalMouseState(int*, int*)
{
    looks++;
    return realButtons;
}

namespace {

// A window of its own, and a hand on the mouse.
struct Mouse {
    // Laid out from the same front panel as the window's, so that places computed here match what
    // the window shows.
    const panel::Layout layout = panel::layOut(electronics::frontPanel());
    SDL_Window* window = nullptr;

    Mouse()
    {
        // SDL numbers its windows from 1. The graphics screen is 640 wide, so a window of another
        // width is the panel's. It must be open by now; otherwise `window` stays null, which the
        // tests check.
        for (Uint32 id = 1; id < 10 && !window; id++)
            if (SDL_Window* const other = SDL_GetWindowFromID(id); other && sizeOf(other).first != 640)
                window = other;
    }
    static std::pair<int, int> sizeOf(SDL_Window* of)
    {
        int width = 0, height = 0;
        SDL_GetWindowSize(of, &width, &height);
        return {width, height};
    }

    // The middle of a control, or another place along it: 0 is its left or upper end, 1 the other.
    void send(SDL_EventType type, Kind kind, Address address, double across = 0.5, double down = 0.5,
              int clicks = 0) const
    {
        // An address alone isn't enough, since a key and its display can share one.
        const auto control = std::ranges::find_if(
            layout.controls, [=](const panel::Control& each) { return each.kind == kind && each.address == address; });
        ASSERT_NE(control, layout.controls.end());
        // One factor serves both directions. With a layout 1600 wide in a window of 800 it is 0.5,
        // and the middle of a control at 200, 40 wide, comes to (200 + 20) * 0.5 = 110. Values of
        // `across` or `down` outside 0 to 1 give places beside the control: -1 is a whole length
        // before its start.
        const double scale = double(sizeOf(window).first) / layout.width;
        const int x = int((control->box.x + across * control->box.width) * scale);
        const int y = int((control->box.y + down * control->box.height) * scale);
        SDL_Event event{};
        event.type = type;
        // The window's number lies at the same place in motion, wheel and button events, so it can
        // be set before they part.
        event.window.windowID = SDL_GetWindowID(window);
        if (type == SDL_MOUSEMOTION) {
            event.motion.x = x;
            event.motion.y = y;
        } else if (type == SDL_MOUSEWHEEL) {
            // No position goes with it; a motion to the control has to be sent first.
            event.wheel.y = clicks;
        } else {
            event.button.button = SDL_BUTTON_LEFT;
            event.button.x = x;
            event.button.y = y;
        }
        // SDL copies the event and only queues it. What it does shows later, so callers wait with
        // becomes().
        SDL_PushEvent(&event);
    }
    void click(Address key) const
    {
        send(SDL_MOUSEBUTTONDOWN, Kind::key, key);
        send(SDL_MOUSEBUTTONUP, Kind::key, key);
    }
};

// The windows have a thread of their own.
template <class Condition>
bool becomes(Condition condition)
{
    // Gives up after about two seconds. The condition is called many times, and once more at the
    // end, so it must not change anything.
    for (int patience = 0; patience < 2000 && !condition(); patience++)
        SDL_Delay(1);
    return condition();
}

std::string titleOf(const Mouse& mouse) { return SDL_GetWindowTitle(mouse.window); }

}  // namespace

// Of a device type: one of each kind of electronics.
class PanelWindow : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Types, PanelWindow, testing::Values(0, 2, 14));

TEST_P(PanelWindow, KeysDigipotsAndLeversFollowTheMouse)
{
    // Must be set before the window opens, as SDL chooses its driver then. With this one no
    // display is needed.
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    onScreen(
        [](ugl_device*, ugl_input_service*) {
            ASSERT_TRUE(screen::open("Panel"));
            electronics::FrontPanel& panel = electronics::frontPanel();
            const Mouse mouse;
            ASSERT_TRUE(mouse.window);
            constexpr Address SOURCE = 0x0010, SHIFT = 0x00EA, LEVER = 0x0100;
            const Address digipot = panel.fitted(Kind::digipot).front();
            const auto isHeld = [&](Address key) { return [&panel, key] { return panel.isHeld(key); }; };

            mouse.click(SOURCE);
            // Press and release were queued together, yet the key has to stay down long enough to
            // be seen.
            EXPECT_TRUE(becomes(isHeld(SOURCE)));
            EXPECT_TRUE(becomes(std::not_fn(isHeld(SOURCE))));
            EXPECT_TRUE(titleOf(mouse).ends_with("0x0010")) << titleOf(mouse);

            // With Shift down, a click leaves the key held until another key is released. The
            // modifier isn't part of the event, so it may be reset only after the click has been
            // served.
            SDL_SetModState(KMOD_LSHIFT);
            mouse.click(SHIFT);
            EXPECT_TRUE(becomes(isHeld(SHIFT)));
            mouse.send(SDL_MOUSEMOTION, Kind::fader, LEVER);  // the click has been served when the next event has
            EXPECT_TRUE(becomes([&] { return titleOf(mouse).ends_with("0x0100"); }));
            SDL_SetModState(KMOD_NONE);
            mouse.send(SDL_MOUSEBUTTONDOWN, Kind::key, SOURCE);
            EXPECT_TRUE(becomes(isHeld(SOURCE)));
            EXPECT_TRUE(panel.isHeld(SHIFT));
            mouse.send(SDL_MOUSEBUTTONUP, Kind::key, SOURCE);
            // Letting go of the ordinary key releases both.
            EXPECT_TRUE(becomes([&] { return !panel.isHeld(SHIFT) && !panel.isHeld(SOURCE); }));

            mouse.send(SDL_MOUSEBUTTONDOWN, Kind::fader, LEVER, 0.5, 0.5);
            // The middle of 0 to 4095, with room for the rounding to whole pixels.
            EXPECT_TRUE(becomes([&] { return std::abs(panel.position(LEVER) - 2048) < 200; })) << panel.position(LEVER);
            mouse.send(SDL_MOUSEMOTION, Kind::fader, LEVER, 0.5, -1);  // beyond its end
            // The lever follows the mouse past its end but stops at its highest value, which is at
            // the top.
            EXPECT_TRUE(becomes([&] { return panel.position(LEVER) == 4095; })) << panel.position(LEVER);
            mouse.send(SDL_MOUSEBUTTONUP, Kind::fader, LEVER, 0.5, -1);

            mouse.send(SDL_MOUSEMOTION, Kind::digipot, digipot);
            mouse.send(SDL_MOUSEWHEEL, Kind::digipot, digipot, 0.5, 0.5, 3);
            EXPECT_TRUE(becomes([&] { return panel.turned(digipot) == 3; })) << panel.turned(digipot);
            const auto faders = panel.fitted(Kind::fader);
            // Not every type has a joystick. One control stands for both axes here: the mouse's
            // column sets X and its line sets Y.
            if (std::ranges::count(faders, JOYSTICK_X)) {
                const auto stands = [&](int column, int line) {
                    return becomes(
                        [&] { return panel.position(JOYSTICK_X) == column && panel.position(JOYSTICK_Y) == line; });
                };
                mouse.send(SDL_MOUSEBUTTONDOWN, Kind::fader, JOYSTICK_X, 0.9, 0.1);
                mouse.send(SDL_MOUSEMOTION, Kind::fader, JOYSTICK_X, 2, -1);
                EXPECT_TRUE(stands(4095, 4095));
                mouse.send(SDL_MOUSEBUTTONUP, Kind::fader, JOYSTICK_X, 2, -1);
                // Let go, the stick returns to the middle of both axes.
                EXPECT_TRUE(stands(2048, 2048));
            }

            mouse.send(SDL_MOUSEBUTTONDOWN, Kind::key, SOURCE);
            EXPECT_TRUE(becomes(isHeld(SOURCE)));
            screen::close();
            EXPECT_FALSE(panel.isHeld(SOURCE)) << "without the window nobody could let it go";
        },
        {"type=" + std::to_string(GetParam())});
}

// The release then belongs to no window, and may not come in at all.
TEST(MouseBesideTheWindows, HoldsNothingOnceItsButtonIsUp)
{
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    onScreen([](ugl_device*, ugl_input_service*) {
        ASSERT_TRUE(screen::open("Panel"));
        electronics::FrontPanel& panel = electronics::frontPanel();
        const Mouse mouse;
        constexpr Address SOURCE = 0x0010, LEVER = 0x0100;
        const auto pushButton = [](bool down) {
            realButtons = down ? SDL_BUTTON_LMASK : 0;
            // Waits for two more looks. The first is sure to see the new state; the second shows
            // that the windows have finished with the first.
            EXPECT_TRUE(becomes([before = looks.load()] { return looks > before + 1; }));
        };

        mouse.send(SDL_MOUSEBUTTONDOWN, Kind::key, SOURCE);
        pushButton(true);
        EXPECT_TRUE(panel.isHeld(SOURCE));
        // No release event is sent here, so the polled state alone has to free the key.
        pushButton(false);
        EXPECT_TRUE(becomes([&] { return !panel.isHeld(SOURCE); }));

        mouse.send(SDL_MOUSEBUTTONDOWN, Kind::fader, LEVER, 0.5, 0.5);
        pushButton(true);
        EXPECT_TRUE(becomes([&] { return std::abs(panel.position(LEVER) - 2048) < 200; })) << panel.position(LEVER);
        pushButton(false);
        // Read once the release has been noticed. The motion that follows goes near the top, so a
        // lever still being dragged would clearly differ.
        const int before = panel.position(LEVER);
        mouse.send(SDL_MOUSEMOTION, Kind::fader, LEVER, 0.5, 0.1);
        pushButton(false);  // the motion has been served
        EXPECT_EQ(panel.position(LEVER), before);
        screen::close();
    });
}

// A window is seldom as large as the panel is drawn, so controls lie between its pixels.
TEST(PanelPicture, KeepsNothingOfWhatAKeyLookedLike)
{
    onBoard([] {
        constexpr Address KEY = 0x0010;
        const auto panel = electronics::makeFrontPanel(16, 0);
        for (const double scale : {0.61, 0.79, 1.25}) {
            panel::Picture picture(*panel, scale);
            // Returns a copy of the whole surface, because the next update() draws over the same
            // memory.
            const auto pixels = [&] {
                picture.update();
                const unsigned char* const first = cairo_image_surface_get_data(picture.surface());
                return std::vector(first, first + cairo_image_surface_get_stride(picture.surface()) *
                                                      cairo_image_surface_get_height(picture.surface()));
            };
            const auto before = pixels();
            panel->key(KEY, true);
            panel->setName(Kind::key, KEY, "ANOTHER NAME");
            // Proves that the change was drawn at all; otherwise the comparison after undoing it
            // would mean nothing.
            EXPECT_TRUE(pixels() != before);
            panel->key(KEY, false);
            panel->setName(Kind::key, KEY, "");
            EXPECT_TRUE(pixels() == before) << scale;
        }
    });
}

// On every model, with and without joystick and extended aux panel.
TEST(PanelLayout, EveryControlHasAPlaceOfItsOwn)
{
    onBoard([] {
        for (const auto& [model, variant, rows, sources, has] : electronics::panelModels())
            for (const int dil : {0x000, 0x080, 0x100, 0x180}) {
                SCOPED_TRACE(testing::Message() << "model " << model << ", switch 0x" << std::hex << dil);
                const auto panel = electronics::makeFrontPanel(model, dil);
                const panel::Layout layout = panel::layOut(*panel);
                std::set<std::pair<Kind, Address>> placed;
                for (const panel::Control& control : layout.controls) {
                    EXPECT_TRUE(placed.emplace(control.kind, control.address).second)
                        << panel::describe(control, *panel);
                    // The middle of a control must lead back to it, which fails where another
                    // covers it. JOYSTICK_Y is excepted, as its place may lead to another control.
                    const panel::Control* const found =
                        layout.at(control.box.x + control.box.width / 2, control.box.y + control.box.height / 2);
                    ASSERT_TRUE(found);
                    EXPECT_TRUE(found == &control || control.address == JOYSTICK_Y) << panel::describe(control, *panel);
                    EXPECT_LT(control.box.right(), layout.width);
                    EXPECT_LT(control.box.bottom(), layout.height);
                }
                // The other direction: nothing that is fitted may be absent from the layout.
                for (const Kind kind : {Kind::key, Kind::display, Kind::digipot, Kind::fader})
                    for (const Address address : panel->fitted(kind))
                        EXPECT_TRUE(placed.contains({kind, address})) << int(kind) << std::hex << ' ' << address;
            }
    });
}
