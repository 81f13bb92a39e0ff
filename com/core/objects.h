// The root of nearly all classes of the panel, and handles that turn an object into what it really is:
//
//     CCrossbar* crossbar = CDataBase::GetInstance()->GetEntry({CD_PP, 1});     null, and an entry in the error log,
//                                                                              when the object is no crossbar

#pragma once

#include "com/core/types.h"

#include <cstdio>
#include <typeinfo>

// The shell finds all living objects: it calls them by name, prints their state and has them trace what they do.
class CObject {
public:
    CObject();
    CObject(const CObject&) : CObject() {}  // a copy is a new object of its own
    CObject& operator=(const CObject&) { return *this; }
    virtual ~CObject();

    static void* operator new(std::size_t size) noexcept;  // none left: reported, and the new object is null
    [[gnu::noinline]] static void operator delete(void* memory) { ::operator delete(memory); }

    static CObject* GetFirstObject() { return s_pcFirstObject; }  // the oldest
    static CObject* GetLastObject() { return s_pcLastObject; }
    CObject* GetNextObject() const { return nextObject; }
    CObject* GetPreviousObject() const { return previousObject; }

    virtual int GetStatus() const { return 0; }  // not 0: the object misses what it needs
    virtual bool SetName(const char*) { return false; }
    virtual const char* GetName() const;
    virtual int GetRuntimeType() const { return 1; }
    virtual bool OnShowMenu() { return false; }   // prints its shell commands
    virtual bool OnShowState() { return false; }  // prints its state, often between such lines:
    static constexpr char STARS[] = "****************************************\n";
    virtual void DispatchCallback(std::span<const u8> /*messages*/) {}  // answers to what this object had dispatched

    // Traces are told apart by categories, the bits of the mask, and by importance: 1 chatty, 2 normal, 3 important.
    // Level 1 shows all of them, level 3 only the important ones, level 0 none.
    void SetDebug(u32 mask) { debugMask = mask; }
    void SetDebugLevel(u32 level) { debugLevel = level; }
    bool traces(u32 category, unsigned importance) const
    {
        return debugLevel != 0 && (debugMask & category) != 0 && (debugLevel & 3) <= importance;
    }
    u32 GetDebugLevel() const { return debugLevel; }

    // Most traces are of one category and appear from a level on: the higher the level, the more is told.
    static constexpr u32 TRACE_STEPS = 0x10;
    [[gnu::format(printf, 3, 4)]] void traceFrom(u32 level, const char* format, ...) const;

private:
    static CObject *s_pcFirstObject, *s_pcLastObject;

    CObject *previousObject = nullptr, *nextObject = nullptr;
    u32 debugMask = 0xFFFC, debugLevel = 0;
};

// What has an address and belongs to an application.
class CDataBaseEntry : public CObject {
public:
    int GetRuntimeType() const override { return 3; }
    virtual void SetApplication(unsigned newApplication) { applicationNumber = newApplication; }
    virtual bool Init(TCmdDestObj newAddress)  // all objects exist
    {
        address = newAddress;
        return true;
    }

    TCmdDestObj GetCmdDestObj() const { return address; }
    unsigned GetApplication() const { return applicationNumber; }
    int GetDBIndex() const { return databaseIndex; }  // -1: not registered
    void SetDBIndex(int index) { databaseIndex = index; }

protected:
    TCmdDestObj address;

private:
    unsigned applicationNumber = 0;
    int databaseIndex = -1;
};

void refuseConversion(const std::type_info& wanted);

template <class Held>
class ObjectHandle {
public:
    constexpr ObjectHandle(Held* newObject = nullptr) : object(newObject) {}

    explicit operator bool() const { return object != nullptr; }
    bool operator==(std::nullptr_t) const { return object == nullptr; }
    Held* operator->() const { return object; }
    Held& operator*() const { return *object; }
    operator Held*() const { return object; }

    template <class Wanted>
    operator Wanted*() const
    {
        Wanted* const wanted = dynamic_cast<Wanted*>(object);
        if (wanted == nullptr && object != nullptr)
            refuseConversion(typeid(Wanted));
        return wanted;
    }

private:
    Held* object;
};

class CMessageTarget;
class CVideoObject;
using PDataBaseEntry = ObjectHandle<CDataBaseEntry>;
using PMessageTarget = ObjectHandle<CMessageTarget>;
using PVideoObject = ObjectHandle<CVideoObject>;
