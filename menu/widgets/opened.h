// The keyboard or keypad that types for somebody.
#pragma once

#include "platform/toolkit/types.h"

#include <utility>

// Closes it when nobody waits for the answer any longer. A second one closes the first: a button may be touched twice
// before it opens anything.
template <class Window>
class Opened {
public:
    Opened() = default;
    Opened(const Opened&) = delete;
    Opened& operator=(const Opened&) = delete;
    ~Opened() { close(); }

    explicit operator bool() const { return open != nullptr; }
    void set(Window* window)
    {
        if (window && window != open)
            close();
        open = window;
    }

private:
    void close()
    {
        if (Window* const last = std::exchange(open, nullptr)) {
            last->SetClient(nullptr);
            last->Event(S_CLOSE);
        }
    }

    Window* open = nullptr;
};
