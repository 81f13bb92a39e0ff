// The window with the keys. All its calls come from the thread that runs the host's windows.
#pragma once

#include "platform/graphics/panel_picture.h"

#include <map>
#include <optional>
#include <set>

union SDL_Event;
struct SDL_Renderer;
struct SDL_Texture;
struct SDL_Window;

namespace panel {

// A click presses a key and lets it go; with Shift it stays held until the next click without. The wheel turns a
// digipot, and levers and the joystick are dragged. The title says what lies under the mouse.
class Window {
public:
    explicit Window(electronics::FrontPanel& newPanel) : panel(newPanel) {}

    void open(const char* title, int left, int top, double scale);
    void close();
    bool isMeant(const SDL_Event& event) const;
    void serve(const SDL_Event& event);
    // Of what the mouse has taken hold of; keys that were clicked with Shift stay held.
    void letGo();
    void letGoOfAll();
    // To be called again and again: shows what has changed, and lifts fingers. Costs nothing when nothing happens.
    void refresh();

private:
    void fit();
    void press(const Control& control);
    void lift();
    void drag();
    void showTitle();

    electronics::FrontPanel& panel;
    std::string name;
    SDL_Window* window = nullptr;
    SDL_Renderer* renderer = nullptr;
    SDL_Texture* texture = nullptr;
    std::unique_ptr<Picture> picture;
    bool isStale = false;
    u32 drawnMs = 0, pressedMs = 0;

    int x = 0, y = 0;  // of the mouse, in the layout
    std::optional<Control> grabbed;
    std::map<electronics::Address, int> wanted;    // where levers are on their way to
    const Control* named = nullptr;                // in the title
    std::set<electronics::Address> held, lifting;  // keys that stay down, and keys that go up when a finger would
};

}  // namespace panel
