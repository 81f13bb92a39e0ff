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

    // A trace belongs to a category, a bit of the mask, and appears from a level on: the higher the level, the more is
    // told. Most are of one category.
    void SetDebug(u32 mask) { debugMask = mask; }
    void SetDebugLevel(u32 level) { debugLevel = level; }
    u32 GetDebugLevel() const { return debugLevel; }
    bool traces(u32 category, u32 fromLevel = 1) const
    {
        return debugLevel >= fromLevel && (debugMask & category) != 0;
    }
    static constexpr u32 TRACE_STEPS = 0x10, TRACE_CALLS = 0x1000;
    [[gnu::format(printf, 3, 4)]] void traceFrom(u32 level, const char* format, ...) const;
    void traceBytes(u32 level, const char* title, std::span<const u8> bytes, const char* form = "%02x ") const;

    // What each message and each look-up tells would drown the rest. There level 1 shows all, 2 leaves out the chatty
    // ones (importance 1), and 3 shows the important ones alone (3).
    bool tracesFlood(u32 category, unsigned importance) const
    {
        return traces(category) && (debugLevel & 3) <= importance;
    }

private:
    static CObject *s_pcFirstObject, *s_pcLastObject;

    CObject *previousObject = nullptr, *nextObject = nullptr;
    u32 debugMask = 0xFFFC, debugLevel = 0;
};

// What the shell knows by a name, though no class of its own stands for it: others trace with it, and it may have a state
// to print.
class CShellObject : public CObject {
public:
    using Show = void (*)(int number);  // of several objects of a kind
    explicit CShellObject(const char* newName, Show newShow = nullptr, int newNumber = 0);

    const char* GetName() const override { return objectName.data(); }
    bool OnShowState() override
    {
        if (show != nullptr)
            show(number);
        return show != nullptr;
    }

private:
    std::array<char, 16> objectName{};
    Show show;
    int number;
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
