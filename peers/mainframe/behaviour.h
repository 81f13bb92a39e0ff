// What the mainframe does with a command beyond keeping its value.
//
// Each subsystem has a file of its own beside this one, named for it, and no other file knows that it is there. It
// holds a table that says which commands to which objects it carries out, and the functions that do so:
//
//     static bool cut(Mainframe& mainframe, const CVideoObjectMsg& msg)
//     {
//         ...
//         mainframe.set(msg.destination, CTransi::VCAmount, component, amount);  // and tells the panels
//         return true;
//     }
//
//     static constexpr TCmdDestObj first{CD_PP, 8}, last{CD_ME3, 8};
//     static constexpr Behaviour rows[] = {
//         {first, last, CTransi::Cut, cut},
//     };
//     static const Behaviours transitions(rows);
//
// A function is asked before the value is kept. It answers true when all is done, and false when the value shall be
// kept and told as usual; `Mainframe::carryOut` does the usual in between. Who needs time goes on later with
// `Mainframe::after`, and what he has to remember lies in `Mainframe::own`. What a class does to its own records needs
// no row: see unit.h.

#pragma once

#include "com/messages/messages.h"

#include <utility>
#include <vector>

namespace peer {

class Archive;
class Mainframe;

inline constexpr u8 ANY_KEYWORD = 0xFF;
struct Behaviour {
    TCmdDestObj first, last;  // all objects whose class and instance code lie between these
    u8 kw;
    bool (*carryOut)(Mainframe& mainframe, const CVideoObjectMsg& msg);
};

class Behaviours {
public:
    explicit Behaviours(std::span<const Behaviour> rows);

    static bool carryOut(Mainframe& mainframe, const CVideoObjectMsg& msg);  // false: the rest is as usual
};

// As if a panel had sent it: the rows come first, then the usual.
void obey(Mainframe& mainframe, const CVideoObjectMsg& msg);

// A function of a subsystem that the mainframe calls at a certain time.
template <class Owner>
class Hook {
public:
    using Function = void (*)(Owner& mainframe);
    explicit Hook(Function newFunction) : function(newFunction), next(std::exchange(first, this)) {}
    static void callAll(Owner& mainframe)
    {
        for (const Hook* each = first; each != nullptr; each = each->next)
            each->function(mainframe);
    }

private:
    inline static const Hook* first = nullptr;
    const Function function;
    const Hook* const next;
};

// What a new mainframe begins with, beyond the defaults of its objects.
using Beginning = Hook<Mainframe>;

// What each panel is told when it begins to work with the mainframe, beyond its files and the values that lie in none.
// That changes nothing: who comes later finds what the others have.
using Greeting = Hook<const Mainframe>;

// Values that follow from many others: the function looks at them after each change, before the panels are told. It
// answers whether it has changed something that others may follow.
class Follower {
public:
    using Follow = bool (*)(Mainframe& mainframe);
    explicit Follower(Follow newFollow);
    static void followAll(Mainframe& mainframe);

private:
    const Follow follow;
    const Follower* const next;
};

// What a subsystem remembers beside the values of the objects, and an application keeps. The number tells it from the
// others in a stored application; the function writes it or reads it back.
class Remembered {
public:
    using Pass = void (*)(Mainframe& mainframe, Archive& archive);
    Remembered(u8 newNumber, Pass newPass);
    static const std::vector<const Remembered*>& all();

    const u8 number;
    const Pass pass;
};

// For rows: the mainframe says that it has done it, and the panel does the rest.
bool confirm(Mainframe& mainframe, const CVideoObjectMsg& msg);

// For rows: it can't be now. The panels are told the old value, so nothing shows another one.
bool keepOld(Mainframe& mainframe, const CVideoObjectMsg& msg);

// For rows: the same, since the stand-in can't do it at all. Its log says so.
bool decline(Mainframe& mainframe, const CVideoObjectMsg& msg);

// For rows: the object gets its defaults, and keeps what the application and the installation say.
bool reset(Mainframe& mainframe, const CVideoObjectMsg& msg);

// For rows: these values of the object get their defaults.
void setToDefaults(Mainframe& mainframe, TCmdDestObj object, std::span<const u8> keywords);
template <u8... keywords>
bool toDefaults(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    static constexpr u8 all[] = {keywords...};
    setToDefaults(mainframe, msg.destination, all);
    return true;
}

// For rows: a position goes back to the middle. The command names one of its values, 1 or 2, or 0 for both.
template <u8 horizontal, u8 vertical>
bool toCentre(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    static constexpr u8 both[] = {horizontal, vertical};
    const u8 one = msg.data.empty() ? u8{0} : msg.data[0];
    setToDefaults(mainframe, msg.destination, one == 1 || one == 2 ? std::span(both).subspan(one - 1u, 1) : both);
    return true;
}

}  // namespace peer
