/*
 * Shows the panel's picture in an SDL window and turns the mouse into key presses, digipot turns
 * and fader moves. serve() takes the events, which isMeant() should have passed, as it needs an
 * open window. Much of the effect comes later: refresh(), called again and again, lifts clicked
 * keys, leads levers to where they are wanted and shows a new picture. Mouse places are turned
 * into layout pixels by the picture's scale, so picture, scale and texture change together in
 * fit().
 */
#include "platform/graphics/panel_window.h"

#include <SDL.h>
#include <algorithm>
#include <utility>

using electronics::FADER_END;
using electronics::JOYSTICK_X;
using electronics::JOYSTICK_Y;
using electronics::JOYSTICK_Z;
using electronics::Kind;

namespace panel {

// The panel's software looks at the keys now and then, so the quickest click lasts as long as a finger would. Nobody
// sees more pictures than these.
constexpr u32 FINGER_MS = 60, PICTURE_MS = 30;

void Window::open(const char* title, int left, int top, double scale)
{
    name = title;
    // This one only gives the window its size; fit() makes another for the size that the window
    // really got.
    picture = std::make_unique<Picture>(panel, scale);
    const int width = cairo_image_surface_get_width(picture->surface());
    const int height = cairo_image_surface_get_height(picture->surface());
    window = SDL_CreateWindow(title, left, top, width, height, SDL_WINDOW_RESIZABLE);
    renderer = window ? SDL_CreateRenderer(window, -1, 0) : nullptr;
    // A window without a renderer is closed again, so a window that is set can also be drawn on.
    if (!renderer)
        close();
    else
        fit();
}

void Window::close()
{
    // Held keys are lifted at once, without waiting for FINGER_MS, since refresh() does nothing
    // once the window is gone.
    letGoOfAll();
    wanted.clear();
    SDL_DestroyTexture(texture);
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
    texture = nullptr;
    renderer = nullptr;
    window = nullptr;
    picture.reset();
}

// The panel is drawn anew at the window's size, so its print stays sharp.
void Window::fit()
{
    int width = 0, height = 0;
    SDL_GetWindowSize(window, &width, &height);
    const Layout& layout = picture->layout();
    // The smaller ratio lets the whole panel fit: a layout of 1000 by 500 in a window of 1500 by
    // 600 gets 1.2. Where 0.3 is still too large, only a part is seen.
    const double scale = std::max(0.3, std::min(double(width) / layout.width, double(height) / layout.height));
    // It points into the layout of the old picture, which goes away with the next line.
    named = nullptr;
    picture = std::make_unique<Picture>(panel, scale);
    SDL_DestroyTexture(texture);
    // Like cairo's RGB24, this format has 32 bits for a pixel in the same order, so refresh() can
    // hand over the rows as they are.
    texture = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_RGB888, SDL_TEXTUREACCESS_STREAMING,
                                cairo_image_surface_get_width(picture->surface()),
                                cairo_image_surface_get_height(picture->surface()));
    isStale = true;
}

bool Window::isMeant(const SDL_Event& event) const
{
    const bool isOfWindow = event.type == SDL_WINDOWEVENT || event.type == SDL_MOUSEMOTION ||
                            event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP ||
                            event.type == SDL_MOUSEWHEEL;
    return window && isOfWindow && event.window.windowID == SDL_GetWindowID(window);  // at the same place in all
}

void Window::serve(const SDL_Event& event)
{
    const auto moveTo = [&](int column, int line) {
        x = int(column / picture->scale());
        y = int(line / picture->scale());
        showTitle();
    };
    switch (event.type) {
    case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_CLOSE)
            return close();
        if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED)
            fit();
        // A window that was covered, for instance, must be filled again though the panel has not
        // changed.
        isStale = true;
        break;
    case SDL_MOUSEMOTION:
        moveTo(event.motion.x, event.motion.y);
        drag();
        break;
    case SDL_MOUSEBUTTONDOWN:
        moveTo(event.button.x, event.button.y);
        if (const Control* const control = picture->layout().at(x, y);
            control && event.button.button == SDL_BUTTON_LEFT)
            press(*control);
        break;
    case SDL_MOUSEBUTTONUP:
        if (event.button.button == SDL_BUTTON_LEFT)
            letGo();
        break;
    case SDL_MOUSEWHEEL:
        if (const Control* const control = picture->layout().at(x, y); control && control->kind == Kind::digipot)
            panel.turn(control->address, event.wheel.y);
        break;
    }
}

void Window::press(const Control& control)
{
    letGo();
    grabbed = control;
    if (control.kind == Kind::key) {
        // A second click may come before the first was lifted; without this, lift() would end the
        // new press.
        lifting.erase(control.address);
        panel.key(control.address, true);
        pressedMs = SDL_GetTicks();
    }
    drag();
}

void Window::letGo()
{
    if (!grabbed)
        return;
    const Control control = *std::exchange(grabbed, {});
    if (control.kind == Kind::key) {
        held.insert(control.address);
        // With Shift the key stays in held, so several can be down together; the next key let go
        // without Shift takes them all along.
        if (!(SDL_GetModState() & KMOD_SHIFT))
            lifting.merge(std::exchange(held, {}));
    } else if (control.kind == Kind::fader && electronics::isJoystick(control.address)) {
        for (const electronics::Address fader : {JOYSTICK_X, JOYSTICK_Y, JOYSTICK_Z})
            panel.move(fader, electronics::FADER_MIDDLE);
    }
}

void Window::letGoOfAll()
{
    letGo();
    lifting.merge(std::exchange(held, {}));
    lift();
}

void Window::lift()
{
    for (const electronics::Address key : std::exchange(lifting, {}))
        panel.key(key, false);
}

void Window::drag()
{
    if (!grabbed || grabbed->kind != Kind::fader)
        return;
    // The middle of its cap is under the mouse.
    const Box& box = grabbed->box;
    // With a width of 84 and a knob of 20, place 42 gives (42 - 10) / 64, half of FADER_END. The
    // mouse may leave the box while it drags, so the result is clamped.
    const auto part = [](int place, int length, int cap) {
        return std::clamp((place - cap / 2) * FADER_END / (length - cap), 0, FADER_END);
    };
    if (grabbed->address == JOYSTICK_X) {
        panel.move(JOYSTICK_X, part(x - box.x, box.width, STICK));
        panel.move(JOYSTICK_Y, FADER_END - part(y - box.y, box.height, STICK));
    } else if (grabbed->address == JOYSTICK_Z) {
        panel.move(JOYSTICK_Z, part(x - box.x, box.width, CAP));
    } else {
        // A lever is not moved here: refresh() calls lead() for it until that returns true.
        wanted[grabbed->address] = FADER_END - part(y - box.y, box.height, CAP);
    }
}

void Window::showTitle()
{
    const Control* const control = picture->layout().at(x, y);
    if (std::exchange(named, control) != control)
        SDL_SetWindowTitle(window, (control ? name + " - " + describe(*control, panel) : name).c_str());
}

void Window::refresh()
{
    if (!window)
        return;
    const u32 now = SDL_GetTicks();
    // The unsigned difference stays right when the tick count wraps around.
    if (now - pressedMs >= FINGER_MS)
        lift();
    std::erase_if(wanted, [this](const auto& each) { return lead(panel, each.first, each.second); });
    if (now - drawnMs < PICTURE_MS)
        return;
    if (picture->update()) {
        cairo_surface_t* const surface = picture->surface();
        SDL_UpdateTexture(texture, nullptr, cairo_image_surface_get_data(surface),
                          cairo_image_surface_get_stride(surface));
        isStale = true;
    }
    // Without a new picture or a window event, nothing is shown and drawnMs stays as it was.
    if (!std::exchange(isStale, false))
        return;
    const SDL_Rect place{0, 0, cairo_image_surface_get_width(picture->surface()),
                         cairo_image_surface_get_height(picture->surface())};
    drawnMs = now;
    SDL_RenderClear(renderer);
    SDL_RenderCopy(renderer, texture, nullptr, &place);
    SDL_RenderPresent(renderer);
}

}  // namespace panel
