// What an event or a job calls with three numbers: a member function of an object, or a plain function.
//
//     {this, &CLamp::blink}

#pragma once

#include "com/core/objects.h"
#include "platform/kernel/kernel.h"

class Callback {
public:
    using Plain = void (*)(Arg, Arg, Arg);

    Callback() = default;
    Callback(Plain what) : plain(what) {}
    template <class Object, class Owner>
    Callback(Object* to, void (Owner::*what)(Arg, Arg, Arg))
        : object(static_cast<Owner*>(to)), member(static_cast<Member>(what))
    {
    }

    void operator()(Arg a, Arg b, Arg c) const { plain ? plain(a, b, c) : (object->*member)(a, b, c); }
    explicit operator bool() const { return plain || (object && member); }
    bool operator==(const Callback&) const = default;
    CObject* target() const { return object; }  // null for a plain function
    unsigned long address() const               // of the code, to be shown
    {
        unsigned long result = 0;
        std::memcpy(&result, plain ? static_cast<const void*>(&plain) : &member, sizeof result);
        return result;
    }

private:
    using Member = void (CObject::*)(Arg, Arg, Arg);

    CObject* object = nullptr;
    Member member = nullptr;
    Plain plain = nullptr;
};
