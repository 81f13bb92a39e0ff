// A thread of the host runs the windows of touch screen and keys. It takes finished pictures and sends what the mouse
// does as packets of the hardware; no task ever waits for it.
#include "platform/graphics/window.h"

#include "platform/board/outside.h"
#include "platform/graphics/graphics.h"
#include "platform/graphics/panel_window.h"
#include "platform/graphics/screen.h"
#include "platform/kernel/host.h"

#include <SDL.h>
#include <atomic>
#include <cstdlib>
#include <future>
#include <numeric>

namespace {

// Three pictures: the menu fills one, the window shows one, and the newest finished one lies between. Both sides only
// exchange theirs for that one, so neither waits for the other.
class Handover {
public:
    void put(const ugl_bitmap& picture)
    {
        pictures[filled] = picture.pixels;
        filled = between.exchange(filled | NEW, std::memory_order_acq_rel) & ~NEW;
    }
    // The newest picture, null when it was taken before.
    const std::vector<u16>* take()
    {
        if (!(between.load(std::memory_order_relaxed) & NEW))
            return nullptr;
        shown = between.exchange(shown, std::memory_order_acq_rel) & ~NEW;
        return &pictures[shown];
    }

private:
    static constexpr unsigned NEW = 4;
    std::array<std::vector<u16>, 3> pictures;
    std::atomic<unsigned> between = 1;
    unsigned filled = 0, shown = 2;
};

using screen::HEIGHT;
using screen::WIDTH;

// Where both windows stand, and how much they are enlarged.
struct Places {
    SDL_Point screen, keys;
    int screenScale;
    double keysScale;
};

// The touch screen stands in the upper right corner, the keys in the lower left one: side by side or one above the
// other where there is room. Panels with neighbouring addresses, which their titles tell, stand a step apart; the first
// one stands in the corners themselves, so that its windows hide as little as possible of each other.
Places placesOn(const SDL_DisplayMode& desktop, std::string_view title)
{
    constexpr int FRAME = 36, STEP = 30, STEPS = 8;
    constexpr double LEGIBLE = 0.85;
    const panel::Layout layout = panel::layOut(electronics::frontPanel());
    const auto fitting = [&](int width) {
        return std::min(double(width) / layout.width, double(desktop.h - 2 * FRAME) / layout.height);
    };
    const double beside = fitting(desktop.w - WIDTH);
    const double keysScale = beside >= LEGIBLE ? std::min(beside, 2.0) : std::min(fitting(desktop.w), 1.0);
    const int keysWidth = int(layout.width * keysScale), keysHeight = int(layout.height * keysScale);
    const int scale = std::clamp(std::min((desktop.w - keysWidth) / WIDTH, (desktop.h - 2 * FRAME) / HEIGHT), 1, 2);

    // Both move towards the middle, but not over each other. Where they must overlap, the touch screen stays at the top,
    // so that the keys leave it in sight when they come to the front.
    const auto sum = [](std::string_view text) { return std::accumulate(text.begin(), text.end(), 0u); };
    const int apart = int((sum(title) - sum("Panel 127.0.0.2")) % STEPS) * STEP;
    const auto within = [=](int room) { return room < 0 ? apart : std::min(apart, room / 2); };
    const int between = desktop.w - keysWidth - WIDTH * scale, aside = within(between);
    const int above = desktop.h - keysHeight - HEIGHT * scale - 3 * FRAME;
    const int up = between < 0 ? within(above) : apart, down = between < 0 && above < 0 ? 0 : up;
    return {.screen = {std::max(0, desktop.w - WIDTH * scale - aside), FRAME + down},
            .keys = {std::clamp(aside, 0, std::max(0, desktop.w - keysWidth)),
                     std::max(FRAME, desktop.h - keysHeight - FRAME - up)},
            .screenScale = scale,
            .keysScale = keysScale};
}

struct Window {
    Handover pictures;
    std::atomic<bool> ended = false;
    std::thread thread;

    bool create(const char* title);
    void destroy();
    void run();
    void serve(const SDL_Event& event);
    void followButton();
    void letGo();

    SDL_Window* window = nullptr;
    SDL_Renderer* renderer = nullptr;
    SDL_Texture* texture = nullptr;
    bool isButtonDown = false, isReleaseLost = false, touched = false;
    int x = 0, y = 0;
    panel::Window keys{electronics::frontPanel()};
};

std::unique_ptr<Window> shown;

// Without a display, SDL draws where nobody sees it. That is for those who ask for it.
bool isDisplayThere()
{
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    return std::getenv("SDL_VIDEODRIVER") || (driver != "offscreen" && driver != "dummy");
}

bool Window::create(const char* title)
{
    if (SDL_Init(SDL_INIT_VIDEO) != 0 || !isDisplayThere())
        return false;
    SDL_SetHint(SDL_HINT_RENDER_SCALE_QUALITY, "nearest");
    // With it, the other window would hear of a drag and its end. The display itself stays with the window that was
    // clicked.
    SDL_SetHint(SDL_HINT_MOUSE_AUTO_CAPTURE, "0");
    // The first click in the other window counts too: an operator's hands change between keys and touch screen.
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    SDL_DisplayMode desktop{};
    SDL_GetDesktopDisplayMode(0, &desktop);
    const Places places = placesOn(desktop, title);
    keys.open(title, places.keys.x, places.keys.y, places.keysScale);
    window = SDL_CreateWindow(title, places.screen.x, places.screen.y, WIDTH * places.screenScale,
                              HEIGHT * places.screenScale, SDL_WINDOW_RESIZABLE);
    renderer = window ? SDL_CreateRenderer(window, -1, 0) : nullptr;
    texture = renderer ? SDL_CreateTexture(renderer, SDL_PIXELFORMAT_RGB565, SDL_TEXTUREACCESS_STREAMING, WIDTH, HEIGHT)
                       : nullptr;
    if (!texture)
        return false;
    screen::outliveDisplay();
    SDL_RenderSetLogicalSize(renderer, WIDTH, HEIGHT);
    SDL_RenderSetIntegerScale(renderer, SDL_TRUE);
    return true;
}

void Window::destroy()
{
    letGo();
    keys.close();
    SDL_DestroyTexture(texture);
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
    SDL_Quit();
}

void Window::run()
{
    while (!ended) {
        SDL_Event event;
        bool redraw = false;
        for (bool any = SDL_WaitEventTimeout(&event, 10); any; any = SDL_PollEvent(&event)) {
            if (keys.isMeant(event)) {
                keys.serve(event);
                continue;
            }
            serve(event);
            redraw |= event.type == SDL_WINDOWEVENT;
        }
        followButton();
        keys.refresh();
        if (const auto* picture = pictures.take()) {
            SDL_UpdateTexture(texture, nullptr, picture->data(), WIDTH * 2);
            redraw = true;
        }
        if (redraw) {
            SDL_RenderClear(renderer);
            SDL_RenderCopy(renderer, texture, nullptr, nullptr);
            SDL_RenderPresent(renderer);
        }
    }
}

// SDL gives the mouse free when a click brings a window to the front. It then never hears that the button goes up beside
// the window, and keeps the next press to itself, since it takes the button for held.
void Window::followButton()
{
    SDL_Event press{.type = SDL_MOUSEBUTTONDOWN};
    press.button.button = SDL_BUTTON_LEFT;
    const bool isHeldForSdl = SDL_GetMouseState(&press.button.x, &press.button.y) & SDL_BUTTON_LMASK;
    const bool wasDown = std::exchange(isButtonDown, SDL_GetGlobalMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK);
    if (wasDown && !isButtonDown)
        letGo();
    if (std::exchange(isReleaseLost, isHeldForSdl && !isButtonDown) && isButtonDown && SDL_GetMouseFocus()) {
        press.button.windowID = SDL_GetWindowID(SDL_GetMouseFocus());
        SDL_PushEvent(&press);
    }
}

void Window::letGo()
{
    keys.letGo();
    if (std::exchange(touched, false))
        board::touch(x, y, false);
}

void Window::serve(const SDL_Event& event)
{
    const auto place = [&](int column, int line) {
        x = std::clamp(column, 0, WIDTH - 1);
        y = std::clamp(line, 0, HEIGHT - 1);
    };
    const bool isClosed = event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_CLOSE;
    if (isClosed) {
        ended = true;
        kernel::stop(0);
    } else if (event.type == SDL_QUIT && !ended) {  // no window was closed
        screen::loseDisplay();
    } else if (event.type == SDL_MOUSEBUTTONDOWN && event.button.button == SDL_BUTTON_LEFT) {
        place(event.button.x, event.button.y);
        touched = true;
        board::touch(x, y, true);
    } else if (event.type == SDL_MOUSEMOTION && touched) {
        place(event.motion.x, event.motion.y);
        board::touch(x, y, true);
    } else if (event.type == SDL_MOUSEBUTTONUP && event.button.button == SDL_BUTTON_LEFT) {
        letGo();
    } else if (event.type == SDL_MOUSEBUTTONDOWN && event.button.button == SDL_BUTTON_RIGHT) {
        screen::rightClick();
    }
}

int touchX = 0, touchY = 0;

}  // namespace

namespace screen {

bool open(const char* title)
{
    close();
    if (isDisplayLost())
        return false;
    auto window = std::make_unique<Window>();
    std::promise<bool> created;
    window->thread = kernel::hostThread([self = window.get(), name = std::string(title), &created] {
        const bool ready = self->create(name.c_str());
        created.set_value(ready);
        try {
            if (ready)
                self->run();
        } catch (...) {  // when the display is lost; nobody could let go any more
            self->letGo();
            self->keys.letGoOfAll();
            throw;
        }
        self->destroy();
    });
    if (!created.get_future().get()) {
        window->thread.join();
        return false;
    }
    shown = std::move(window);
    presentAgain();
    return true;
}

void close()
{
    if (!shown)
        return;
    shown->ended = true;
    shown->thread.join();
    shown.reset();
}

void present(const ugl_bitmap& picture)
{
    if (shown)
        shown->pictures.put(picture);
}

void touch(int x, int y)
{
    touchX = x;
    touchY = y;
    board::touch(x, y, true);
}

void lift() { board::touch(touchX, touchY, false); }

void rightClick()
{
    board::mouse(0, 0, 2);
    board::mouse(0, 0, 0);
}

void tap(int x, int y)
{
    touch(x, y);
    taskDelay(4);
    lift();
    taskDelay(10);
    settle();
}

}  // namespace screen
