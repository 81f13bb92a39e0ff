// All objects of the model, with their defaults, and what a test does with them.

#pragma once

#include "com/core/tasks.h"
#include "com/settings/parser.h"
#include "tests/com/core/all_objects.h"
#include "tests/com/core/board_test.h"
#include "tests/com/messages/tell.h"

#include <set>

// Gives a test the whole model to talk to: runModel creates the objects, runs the body and deletes
// the database, send and check deliver one message to an address, and marked and section read back
// what an object holds afterwards. The helpers find their objects in the CDataBase singleton, so
// they are for use inside a runModel body only.
constexpr EArgClass SET = AC_SET_ABSOLUTE, STEP = AC_INCREMENT;

// What an object makes of a message's data: the value that is then shown by one of its keywords.
struct ValueCase {
    TCmdDestObj object;
    u8 kw;
    EArgClass argumentClass;
    std::vector<u8> data;
    u8 shownBy;
    Number after;
    int index = 0;
};

class ModelTest : public BoardTest {
protected:
    void runModel(const std::function<void()>& body)
    {
        run([&] {
            createSemaphores();
            createAllObjects();
            body();
            // References obtained from get must not be used after this.
            CDataBase::DeleteInstance();
        });
    }

    template <class Object>
    static Object& get(TCmdDestObj address)
    {
        // The address must name an existing object of this type, because the pointer is used as it
        // comes.
        Object* const object = CDataBase::GetInstance()->GetEntry(address);
        return *object;
    }

    static CVideoObjectMsg send(TCmdDestObj address, u8 kw, EArgClass argumentClass, const std::vector<u8>& data)
    {
        return tell(get<CVideoObject>(address), kw, data, argumentClass);
    }
    static unsigned check(TCmdDestObj address, u8 kw, bool andInit = false)
    {
        CVideoObjectMsg msg;
        msg.destination = address;
        msg.kw = kw;
        msg.bfd.check = true;
        msg.bfd.andInit = andInit;
        get<CVideoObject>(address).ParseMessage(msg);
        return msg.returnValue;
    }
    // Marks pile up until ResetAllBits, so clear them before the message whose marks matter.
    static std::set<int> marked(TCmdDestObj address)
    {
        std::set<int> marks;
        for (int kw = 0; kw < 256; ++kw)
            if (get<CVideoObject>(address).feedbackBits[kw])
                marks.insert(kw);
        return marks;
    }
    static std::string section(TCmdDestObj address)
    {
        const auto& object = get<CVideoObject>(address);
        return textOf(object.applicationLines("appli.ini"), object.record(State::application));
    }
};
