// The plain controls: button, label, text box, picture. Each shows shared data (data.h), which it gives back when it
// gets other data or goes.
#pragma once

#include "platform/toolkit/window.h"

class ZafRepeater;

// Pressed while the finger is down and inside, selected at the release inside. A selection first calls the user
// function, then posts the value to the parent, whichever is set.
class ZafButton : public ZafWindowObject {
public:
    // Gets the object, the event and L_SELECT.
    using UserFunction = std::function<long(ZafWindowObject*, ZafEventStruct&, long code)>;

    ZafButton(int left, int top, int width, int height, ZafStringData* text, ZafBitmapData* bitmap, int type = 0);
    ZafButton(const ZafButton& other);
    ~ZafButton() override;
    ZafWindowObject* Duplicate() override;

    long SetValue(long value) { return m_value = value; }
    long Value() const { return m_value; }
    bool SetSendMessageWhenSelected(bool send) { return m_send = send; }
    void SetUserFunction(UserFunction function) { m_function = std::move(function); }

    // Selected at the press, again after the initial delay and then at every repeat delay while the finger is inside.
    bool SetAutoRepeatSelection(bool repeat) { return m_repeats = repeat; }
    // Selected at the press and not at the release.
    bool SetSelectOnDownClick(bool down) { return m_onDown = down; }

    bool Depressed() const;  // finger down and inside
    int ButtonType() const { return m_type; }
    int HotKeyIndex() const { return -1; }

    void SetText(const char* text) override;
    const char* Text() const override;
    ZafStringData* StringData() const { return m_text; }
    void SetStringData(ZafStringData* text);
    void SetBitmapData(ZafBitmapData* bitmap);
    ZafBitmapData* BitmapData() const { return m_bitmap; }
    ZafHzJustify SetHzJustify(ZafHzJustify justify);
    ZafVtJustify SetVtJustify(ZafVtJustify justify);
    ZafHzJustify HzJustify() const { return m_horizontal; }
    ZafVtJustify VtJustify() const { return m_vertical; }

    // Moves both areas into the region, sizes kept: centred, or at the left edge with hzLeft; with both, the bitmap
    // stands above the text at that distance.
    void ComputeDrawRegions(const ZafRegionStruct& region, ZafRegionStruct& bitmap, ZafRegionStruct& text, int spacing);

    ZafEventType Event(const ZafEventStruct& event) override;
    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;

private:
    void SetInside(bool inside);
    void Select(const ZafEventStruct& event);

    ZafStringData* m_text = nullptr;
    ZafBitmapData* m_bitmap = nullptr;
    UserFunction m_function;
    std::unique_ptr<ZafRepeater> m_timer;  // while an auto-repeat button is held
    long m_value = 0;
    int m_type;
    ZafHzJustify m_horizontal = hzCenter;
    ZafVtJustify m_vertical = vtCenter;
    bool m_send = false, m_repeats = false, m_onDown = false;
    bool m_inside = false;     // of the touch that began here
    bool m_atRelease = false;  // that touch has selected nothing yet
};

// One line of text, 23 pixels high, in a table record as high as that. Presses go to the parent.
class ZafPrompt : public ZafWindowObject {
public:
    ZafPrompt(int left, int top, int width, const char* text);
    ZafPrompt(const ZafPrompt& other);
    ~ZafPrompt() override;
    ZafWindowObject* Duplicate() override;

    void SetText(const char* text) override;
    const char* Text() const override;
    ZafStringData* StringData() const { return m_text; }
    ZafHzJustify SetHzJustify(ZafHzJustify justify);
    ZafVtJustify SetVtJustify(ZafVtJustify justify);
    ZafHzJustify HzJustify() const { return m_horizontal; }
    ZafVtJustify VtJustify() const { return m_vertical; }

    ZafEventType ClassDraw(const ZafEventStruct& event, ZafEventType code) override;

private:
    ZafStringData* m_text = nullptr;
    ZafHzJustify m_horizontal = hzLeft;
    ZafVtJustify m_vertical = vtCenter;
};

// A text box: lines end at line feeds, long ones break at blanks. A scroll bar added to it scrolls by lines.
class ZafText : public ZafWindow {
public:
    ZafText(int left, int top, int width, int height, const char* text, int maxLength);
    ~ZafText() override;

    ZafWindowObject* Add(ZafWindowObject* child, ZafWindowObject* position = nullptr) override;
    void SetText(const char* text) override;
    const char* Text() const override;
    signed char SetFont(signed char font);

    ZafEventType Event(const ZafEventStruct& event) override;
    ZafEventType ScrollEvent(const ZafEventStruct& event) override;
    ZafEventType ClassDraw(const ZafEventStruct& event, ZafEventType code) override;

private:
    void Changed();
    void ScrollTo(long line);
    std::vector<std::string> Lines() const;
    int LineHeight() const;
    ZafPaletteStruct TextPalette() const;
    ZafRegionStruct TextArea() const;

    ZafStringData* m_text = nullptr;
    signed char m_font = 0;
    long m_top = 0;  // first line shown
};

class ZafBitmap : public ZafWindowObject {
public:
    ZafBitmap(int left, int top, int width, int height, ZafBitmapData* bitmap = nullptr);
    ZafBitmap(const ZafBitmap& other);
    ~ZafBitmap() override;
    ZafWindowObject* Duplicate() override;

    void SetBitmapData(ZafBitmapData* bitmap);
    ZafBitmapData* BitmapData() const { return m_bitmap; }

    ZafEventType ClassDraw(const ZafEventStruct& event, ZafEventType code) override;

private:
    ZafBitmapData* m_bitmap = nullptr;
};
