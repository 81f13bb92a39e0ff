// A picture of the panel as it is now. The window, the shell's `picture` and README show the same one.
#pragma once

#include "platform/graphics/panel_layout.h"

#include <cairo.h>
#include <memory>

namespace panel {

class Picture {
public:
    // A scale of 1 is the size of the layout.
    Picture(const electronics::FrontPanel& panel, double scale);

    // Draws what looks different from last time; false when nothing does.
    bool update();

    const Layout& layout() const { return desk; }
    double scale() const { return enlarged; }
    cairo_surface_t* surface() const { return image.get(); }

private:
    // What is seen of a control.
    struct Look {
        electronics::Light light{};
        int lowLight = 0;
        int position = 0, height = 0;  // of a fader or digipot; the second one is the joystick's
        bool isHeld = false;
        std::string text{};

        bool operator==(const Look&) const = default;
    };
    Look lookAt(const Control& control) const;
    std::string nameOn(const Control& control) const;
    void drawBackground();
    void draw(const Control& control, const Look& look);
    void drawOnPlate(const Control& control, const Look& look);

    const electronics::FrontPanel& panel;
    const Layout desk;
    const double enlarged;
    std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> image;
    std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo;
    std::vector<Look> shown;
    unsigned changes = 0;
};

}  // namespace panel
