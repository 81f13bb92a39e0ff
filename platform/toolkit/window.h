// What the menus are made of: objects with a place, a look and an event function, and the windows that hold them.
//
// Coordinates of an object start at its client area: behind its border, below its title. Its children are placed in
// them, events reach it in them, and the two Convert functions speak them.
#pragma once

#include "platform/toolkit/data.h"
#include "platform/toolkit/types.h"

#include <functional>

class ZafDisplay;
class ZafEventManager;
class ZafWindow;
class ZafWindowManager;

// Base of every widget. Setters answer the value now in force.
class ZafWindowObject : public ZafElement {
public:
    // The one application's; null without.
    static ZafWindowManager* windowManager;
    static ZafEventManager* eventManager;
    static ZafDisplay* display;

    // The place counts from the parent's client area.
    ZafWindowObject(int left, int top, int width, int height);
    ZafWindowObject(const ZafWindowObject& other);
    ZafWindowObject& operator=(const ZafWindowObject&) = delete;
    ~ZafWindowObject() override;
    virtual ZafWindowObject* Duplicate();

    // --- where it is ---

    // Null for a window on the screen.
    ZafWindowObject* Parent() const { return m_parent; }
    // The outermost window, also before it is shown; an object without parent is its own root.
    ZafWindowObject* RootObject();
    ZafWindowObject* Next() const { return static_cast<ZafWindowObject*>(ZafElement::Next()); }
    ZafWindowObject* Previous() const { return static_cast<ZafWindowObject*>(ZafElement::Previous()); }

    const ZafRegionStruct& Region() const { return m_region; }
    virtual void SetRegion(const ZafRegionStruct& region);
    // From the object's coordinates to the screen's. The strip of a titled group counts only once it is on the screen.
    ZafPositionStruct ConvertToScreenPosition(const ZafPositionStruct& position) const;
    ZafPositionStruct ConvertToObjectPosition(const ZafPositionStruct& screen) const;
    // The part of the screen that it fills, title included, as far as its parents let it show; empty when hidden.
    ZafRegionStruct VisibleRegion() const;

    // On the screen: its window has been added to the manager, hidden or not.
    bool OnScreen() const { return m_stage != OFF; }

    // --- events ---

    // Serves what concerns every object and answers S_UNKNOWN to all else. Overrides handle theirs and pass on the
    // rest. May be called directly.
    virtual ZafEventType Event(const ZafEventStruct& event);
    // E_MOUSE becomes L_MOVE to L_END_SELECT, every other type is answered as it is.
    static ZafEventType LogicalEvent(const ZafEventStruct& event);
    // Every pointer event comes down this way: a window hands it to the child it hits, an object to its own Event.
    virtual ZafEventType DispatchMouseEvent(const ZafEventStruct& event);
    // Is a touch at this place meant for the object, and not for what lies below it? In the coordinates of its parent.
    virtual bool IsHit(const ZafPositionStruct& position) { return m_region.Contains(position); }
    // The child at this place, null if none.
    virtual ZafWindowObject* FindMouseObject(const ZafPositionStruct& position);
    // A child has got or lost the focus.
    virtual void NotifyFocus(ZafWindowObject* child, bool focus);
    virtual ZafEventType ScrollEvent(const ZafEventStruct& event);

    // At once when no dialog runs above this object's window, else when the handler that opened it has returned to
    // the event loop. Forgotten when the object is destroyed.
    void AfterDialog(std::function<void()> work);

    static void SetInitialDelay(int ms);  // of repeating buttons
    static int InitialDelay();
    static int RepeatDelay();

    // --- state ---

    // For the classes with a text. Copies at once; null counts as "".
    virtual void SetText(const char* text);
    virtual const char* Text() const;
    // What it tells somebody who reads the screen as text.
    struct Words {
        std::string text = {}, value = {};
        bool isPressed = false, isLit = false;  // lit: the text stands out
    };
    virtual Words InWords() const { return {.text = Text() ? Text() : ""}; }
    // Takes no touches. `Disabled` includes the parents.
    virtual bool SetDisabled(bool disabled);
    bool Disabled() const;
    // Hidden: neither drawn nor touched, with all children; calls to it still work.
    virtual bool SetVisible(bool visible);
    bool Visible() const { return m_visible; }
    // An override that does nothing refuses the focus. Before its window is shown: gets the focus with it.
    virtual bool SetFocus(bool focus);
    bool Focus() const;                           // it or something in it has the focus
    virtual bool SetNoncurrent(bool noncurrent);  // takes no focus when pressed

    // --- look ---

    void SetTextColor(u8 color, u8 mono = ZAF_MONO_NULL);
    u8 TextColor() const { return m_textColor; }
    void SetBackgroundColor(u8 color, u8 mono = ZAF_MONO_NULL);
    u8 BackgroundColor() const { return m_backgroundColor; }

    // Called by painting with S_REDISPLAY. Answers the code. The children draw themselves afterwards.
    virtual ZafEventType Draw(const ZafEventStruct& event, ZafEventType code);
    // Background colour, and a border if bordered.
    virtual ZafEventType ClassDraw(const ZafEventStruct& event, ZafEventType code);
    virtual ZafEventType DrawBackground(ZafRegionStruct& region, ZafEventType code);
    // Takes the border off the region.
    virtual ZafEventType DrawBorder(ZafRegionStruct& region, ZafEventType code);
    virtual ZafEventType DrawFocus(ZafRegionStruct& region, ZafEventType code);

    // Until EndDraw the display draws in the coordinates of the answered region: (0, 0, width - 1, height - 1) of the
    // object, border included, of a titled group the part below its title. Clipped to what is visible of the object.
    // Pairs nest. Outside a painting it draws at once, and the windows above are painted again.
    ZafRegionStruct BeginDraw();
    void EndDraw();

    int PaletteState() const;  // ZafPaletteState bits
    // The class's palette with the object's own colours.
    ZafPaletteStruct Palette(int type, int state);
    virtual ZafPaletteStruct MapClassPalette(int type, int state);

    // 2 pixels inside the region; the client area is what remains.
    virtual bool SetBordered(bool bordered);
    bool Bordered() const { return m_bordered; }

    // --- support objects: scroll bars, which lie above the children and in no list of them ---

    virtual bool SetSupportObject(bool support);
    bool SupportObject() const { return m_support; }
    // 0 keeps the region; with 2 the object takes its parent's MaxRegion at S_SIZE.
    void SetRegionType(int type) { m_regionType = type; }
    // What a child may fill: the whole client area.
    virtual ZafRegionStruct MaxRegion(ZafWindowObject* object, int vertical = 0, int horizontal = 0);

    // S_CLOSE destroys a window that is destroyable.
    virtual bool SetDestroyable(bool value) { return m_isDestroyable = value; }
    bool Destroyable() const { return m_isDestroyable; }

protected:
    // Corner of the client area within the region.
    virtual ZafPositionStruct ClientOrigin() const;
    // Notes the object's place as damaged. Does nothing while the object draws itself: a text that its own drawing
    // shortens must not ask for the next painting.
    void Redraw();
    // As BeginDraw, from this corner of the whole object on.
    ZafRegionStruct BeginDraw(const ZafPositionStruct& corner);

private:
    friend class ZafWindow;
    friend class ZafWindowManager;
    friend class ZafReferenceBase;

    // An object comes to the screen in these steps and never overtakes its parent.
    enum Stage : u8 { OFF, CREATED, SIZED, READY };
    void Enter(Stage stage);
    void Step(Stage stage);
    void Leave();

    ZafEventType TakePointer(const ZafEventStruct& event);
    ZafRegionStruct ScreenRegion() const;  // border and title included
    ZafRegionStruct ClientOnScreen() const;

    static u64 s_made;
    const u64 m_number;                                // the higher, the later it was made
    mutable std::shared_ptr<ZafWindowObject*> m_life;  // shared with the references; null from the end on
    ZafWindow* m_asWindow = nullptr;                   // this, while it has children
    ZafWindowObject* m_parent = nullptr;
    ZafRegionStruct m_region;
    int m_regionType = 0;
    bool m_isDestroyable = true;
    Stage m_stage = OFF;
    bool m_wasPainted = false;  // has had S_PAINT since S_CREATE
    bool m_wantsFocus = false;  // asked for it before it had a window on the screen
    bool m_visible = true, m_disabled = false, m_noncurrent = false, m_bordered = false, m_support = false;
    u8 m_textColor = ZAF_CLR_BLACK, m_backgroundColor = ZAF_CLR_WHITE;
};

// Refers to an object that may be deleted meanwhile: null from then on.
class ZafReferenceBase {
public:
    explicit ZafReferenceBase(const ZafWindowObject* object);
    ZafWindowObject* Object() const { return m_life ? *m_life : nullptr; }

private:
    std::shared_ptr<ZafWindowObject*> m_life;
};

template <class T = ZafWindowObject>
class ZafReference : public ZafReferenceBase {
public:
    ZafReference(T* object = nullptr) : ZafReferenceBase(object) {}
    T* get() const { return static_cast<T*>(Object()); }
    T* operator->() const { return get(); }
    explicit operator bool() const { return Object(); }
};

// Owns its children and draws them above itself, in the order of adding.
class ZafWindow : public ZafWindowObject {
public:
    ZafWindow(int left, int top, int width, int height);
    // Copies the children with Duplicate.
    ZafWindow(const ZafWindow& other);
    ~ZafWindow() override;
    ZafWindowObject* Duplicate() override;

    // At the end or before `position`; visible at once when the window is. One already in it stays where it is.
    // Answers the child.
    virtual ZafWindowObject* Add(ZafWindowObject* child, ZafWindowObject* position = nullptr);
    // Takes it out undeleted and answers it. Null or a stranger: nothing.
    virtual ZafWindowObject* Subtract(ZafWindowObject* child);
    // Deletes all children; support objects stay.
    void Destroy();

    ZafWindowObject* First() const { return static_cast<ZafWindowObject*>(m_children.First()); }
    ZafWindowObject* Last() const { return static_cast<ZafWindowObject*>(m_children.Last()); }
    ZafWindowObject* operator()(int index) const;  // null outside
    int Count() const { return m_children.Count(); }
    ZafWindowObject* SupportFirst() const { return static_cast<ZafWindowObject*>(m_supports.First()); }

    void SetRegion(const ZafRegionStruct& region) override;
    ZafEventType Event(const ZafEventStruct& event) override;
    ZafEventType DispatchMouseEvent(const ZafEventStruct& event) override;
    ZafWindowObject* FindMouseObject(const ZafPositionStruct& position) override;
    void NotifyFocus(ZafWindowObject* child, bool focus) override;
    ZafEventType ScrollEvent(const ZafEventStruct& event) override;

protected:
    ZafList& Children() { return m_children; }

private:
    friend class ZafWindowManager;
    friend class ZafWindowObject;
    // Children first, then support objects, whatever the calls do to them or to this window.
    void ForEach(const std::function<void(ZafWindowObject&)>& call);

    ZafList m_children, m_supports;
    ZafReference<> m_focusChild;  // gets the focus together with the window
};

// A window with a title. With a title that is not empty the client area begins 21 pixels below the top.
class ZafGroup : public ZafWindow {
public:
    ZafGroup(int left, int top, int width, int height, const char* title);
    ZafWindowObject* Duplicate() override;

    void SetText(const char* title) override;
    const char* Text() const override { return m_title.c_str(); }

    // Called before Draw by painting.
    virtual ZafEventType DrawFrame(const ZafEventStruct& event, ZafEventType code);
    // As BeginDraw, for the whole group from (0, 0). Converting its corner to the screen still gives the corner of the
    // client area.
    ZafRegionStruct BeginDrawFrame();

protected:
    ZafPositionStruct ClientOrigin() const override;

private:
    std::string m_title;
};

// Asks the operator something: Control runs the event loop inside the caller's handler until there is an answer.
class ZafDialogWindow : public ZafWindow {
public:
    ZafDialogWindow(int left, int top, int width, int height);

    ZafEventType Event(const ZafEventStruct& event) override;
    // Shows the dialog in front and answers the code that ended it: the first from S_DLG_OK to S_DIALOG_LAST that its
    // Event answers, or S_CLOSE. The dialog stays the caller's.
    virtual ZafEventType Control(unsigned flags = 0);

private:
    friend class ZafWindowManager;
    void End(ZafEventType answer);
    ZafEventType m_answer = 0;  // 0: none yet
    bool m_running = false;
};
