// The touch buttons of all menus: a picture for look and state, a caption that is fitted into it, and if wanted a line
// at the bottom.
#pragma once

#include "menu/widgets/drawing.h"
#include "platform/toolkit/controls.h"

class CYMButtonBase : public ZafButton {
public:
    enum EPressedState { PRESSED_BY_FINGER, PRESSED, RELEASED };

    // Posts its value when it is selected; with 0 it calls ButtonPressed instead.
    CYMButtonBase(int left, int top, int width, int height, ZafStringData* text, long value, ZafBitmapData* bitmap,
                  EFont font);

    // PRESSED and RELEASED show the switcher's state, whatever the finger does. Such a button acts at the press.
    virtual void SetPressedState(EPressedState state);
    // Copied; an empty one takes it away.
    void SetBottomText(const char* text);
    virtual void ButtonPressed() {}
    Words InWords() const override;

    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;
    // What lies behind the button.
    ZafEventType DrawBackground(ZafRegionStruct& region, ZafEventType code) override;

protected:
    // Between picture and caption.
    virtual void DrawChildren(ZafRegionStruct) {}
    virtual ZafBitmapStruct* GetBgdBitmap(bool pressed) = 0;
    // Added to the bottom of the caption's area.
    virtual int GetLabelOffsetBottom() { return 0; }

private:
    static long Callback(ZafWindowObject* object, ZafEventStruct& event, long code);
    void DrawCaption(ZafRegionStruct region);
    bool IsPressed() const;

    EPressedState m_pressedState = PRESSED_BY_FINGER;
    EFont m_font;
    std::string m_bottomText;
};

// The standard button.
class CYMButton : public CYMButtonBase {
public:
    enum EButtonType { TYPE_SWITCH, TYPE_SWITCH_MARKED, TYPE_PLAIN, TYPE_POPUP };
    enum EButtonSize { SIZE_70, SIZE_90 };  // wide; all are 70 high

    CYMButton(int left, int top, ZafStringData* text, long value, ZafBitmapData* bitmap, EButtonType type,
              EButtonSize size, EFont font);
    // Of any size, without text, value and picture.
    CYMButton(int left, int top, int width, int height, EFont font);

protected:
    ZafBitmapStruct* GetBgdBitmap(bool pressed) override;
    int GetLabelOffsetBottom() override { return m_type == TYPE_POPUP ? -10 : 0; }  // leaves the arrow free

private:
    EButtonType m_type;
    EButtonSize m_size;
};
