// What widgets show and may share: texts, bitmaps and scroll data; and the list whose elements may come and go while
// it is walked.
#pragma once

#include "platform/toolkit/types.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

struct ugl_bitmap;

// --- lists ---

class ZafList;

// Leaves its list when destroyed.
class ZafElement {
public:
    ZafElement() = default;
    ZafElement(const ZafElement&) {}
    ZafElement& operator=(const ZafElement&) { return *this; }
    virtual ~ZafElement();

    ZafElement* Next() const { return m_next; }
    ZafElement* Previous() const { return m_previous; }
    ZafList* List() const { return m_list; }

private:
    friend class ZafList;
    ZafList* m_list = nullptr;
    ZafElement *m_next = nullptr, *m_previous = nullptr;
};

// Owns its elements, in the order of adding.
class ZafList {
public:
    ZafList() = default;
    ZafList(const ZafList&) = delete;
    ZafList& operator=(const ZafList&) = delete;
    ~ZafList();

    // At the end, or before `position`. An element of this list stays where it is, one of another list leaves that.
    ZafElement* Add(ZafElement* element, ZafElement* position = nullptr);
    // Takes it out undeleted and answers it. Null or a stranger: nothing.
    ZafElement* Subtract(ZafElement* element);
    ZafElement* First() const { return m_first; }
    ZafElement* Last() const { return m_last; }
    int Count() const { return m_count; }
    // Deletes all elements.
    void Destroy();

    // Goes over a list that may change meanwhile, be walked again inside, or be destroyed: elements that are taken
    // out are left out, those added behind the current one are met.
    class Walk {
    public:
        explicit Walk(ZafList& list);
        ~Walk();
        Walk(const Walk&) = delete;
        Walk& operator=(const Walk&) = delete;
        // The next element; null at the end.
        ZafElement* Next();

    private:
        friend class ZafList;
        ZafList* m_list;
        ZafElement* m_current = nullptr;  // the next one stands behind it; null: the first of the list
        Walk* m_outer;
    };

private:
    ZafElement *m_first = nullptr, *m_last = nullptr;
    int m_count = 0;
    Walk* m_walks = nullptr;  // the running ones, innermost first
};

// --- shared data ---

// Who shows a piece of data is a receiver: told of each change, and counted. A widget deletes its data when it gets
// other data or goes, if the data is destroyable and has no other receiver.
class ZafData {
public:
    enum Flags { COUNT_ONLY = 1, ON_CHANGE = 2 };

    ZafData() = default;
    ZafData(const ZafData& other) : m_destroyable(other.m_destroyable) {}  // a copy has no receivers
    ZafData& operator=(const ZafData&) = delete;
    virtual ~ZafData() = default;

    void SetDestroyable(bool destroyable) { m_destroyable = destroyable; }
    bool Destroyable() const { return m_destroyable; }

    // With ON_CHANGE among the flags it is called with ON_CHANGE after each change.
    void AddReceiver(const void* who, std::function<int(int flags)> changed, int flags);
    void RemoveReceiver(const void* who);

    // What a widget does when it gives its data back: no longer a receiver, and deleted if nobody else needs it.
    static void Release(ZafData* data, const void* who);

protected:
    void Changed();

private:
    struct Receiver {
        const void* who;
        std::function<int(int)> changed;
        int flags;
    };
    std::vector<Receiver> m_receivers;
    bool m_destroyable = true;
};

class ZafStringData : public ZafData {
public:
    // Copies the text; null is "no text". A length of -1 is no limit.
    explicit ZafStringData(const char* text, int maxLength = -1, bool staticData = false, bool destroyable = true);

    const char* Text() const { return m_none ? nullptr : m_text.c_str(); }
    void SetText(const char* text);
    int Length() const { return static_cast<int>(m_text.size()); }
    void SetChar(int position, char character);
    void Insert(int position, const char* text);
    void Remove(int position, int count);

private:
    void Limit();
    std::string m_text;
    int m_maxLength;
    bool m_none;
};

// One palette index for each pixel, top row first; 255 is transparent. Copies share the pixels.
class ZafBitmapStruct {
public:
    ZafBitmapStruct() = default;
    // Takes the array (made with new[]) over, unless it is static.
    ZafBitmapStruct(int columns, int rows, u8* pixels, bool staticArray = false);

    void SetStaticHandle(bool) {}
    const u8* Pixels() const { return m_shared ? m_shared->pixels.get() : nullptr; }

    int width = 0, height = 0;

private:
    friend class ZafScreenDisplay;
    struct Shared {
        std::shared_ptr<u8[]> pixels;
        std::shared_ptr<ugl_bitmap> converted;  // what is copied to the screen
        unsigned paletteVersion = 0;            // that it was made with
    };
    std::shared_ptr<Shared> m_shared;
};

class ZafBitmapData : public ZafData {
public:
    explicit ZafBitmapData(const ZafBitmapStruct& bitmap) : m_bitmap(bitmap) {}
    const ZafBitmapStruct& Bitmap() const { return m_bitmap; }
    ZafBitmapStruct& Bitmap() { return m_bitmap; }

private:
    ZafBitmapStruct m_bitmap;
};

class ZafScrollData : public ZafData {
public:
    // The current value is limited to the range.
    ZafScrollData(long minimum, long maximum, long current, long delta, long showing);

    const ZafScrollStruct& Scroll() const { return m_scroll; }

    // These tell every receiver once.
    void SetCurrent(long current);
    void SetScroll(const ZafScrollStruct& scroll);

    // For changes that nobody is told of.
    ZafScrollStruct& Direct() { return m_scroll; }

private:
    ZafScrollStruct m_scroll;
};
