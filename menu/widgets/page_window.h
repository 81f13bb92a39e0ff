#pragma once

#include "menu/widgets/button.h"
#include "menu/widgets/host.h"

struct ugl_bitmap;

// Base of all pages, and of keyboard and keypads: continues the menus' background, and has a title if it fills the
// screen.
class CYMWindowBase : public ZafWindow {
public:
    // The whole screen, with a title.
    CYMWindowBase();
    CYMWindowBase(int left, int top, int width, int height);

    virtual const char* GetDlgTitle() = 0;
    // Shows what GetDlgTitle answers now.
    void UpdateDlgTitle();
    bool IsTitle(const ZafWindowObject& object) const;
    // Looks again whether there are warnings.
    void UpdateWarning();

    ZafEventType Event(const ZafEventStruct& event) override;
    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;

    // Copies what was drawn to the screen, with the pointer when a mouse is used. To be called in every pass of the
    // event loop.
    static void UpdateGraphics();
    // What the screen shows, without the pointer; null before the first UpdateGraphics.
    static ugl_bitmap* m_bmpBuffer;

private:
    class CYMDlgTitleButton;
    CYMDlgTitleButton* m_title = nullptr;
};
