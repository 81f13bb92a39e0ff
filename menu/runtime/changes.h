// Tells the menu what has changed in the model. Pages look at everything again after a change and need only ANY_CHANGE;
// a key of its own is for an event that the state alone doesn't tell.
#pragma once

#include "com/core/types.h"
#include "menu/widgets/publisher.h"
#include "platform/toolkit/application.h"

// Looks in every pass of the event loop what has changed, and tells who has subscribed. The changes lie in the model;
// no message passes through here.
class CYMMsgDispatcher : public CYMPublisher, public ZafDevice {
public:
    // Notified once after each batch of changes.
    static constexpr unsigned ANY_CHANGE = 0xFFFFFFFF;
    // Notified at each change of a keyword, which LastChange tells. A state that is read anew as a whole is none.
    static constexpr unsigned EACH_CHANGE = 0xFFFFFFFE;
    struct Change {
        TCmdDestObj object;
        u8 kw = 0;
    };
    const Change& LastChange() const { return m_change; }
    // Keyword 0 stands for any of the object.
    static constexpr unsigned key(TCmdDestObj object, u8 kw) { return unsigned{object.cd} << 16 | object.co << 8 | kw; }

    static CYMMsgDispatcher* GetInstance();

    // A change of one keyword, or with 0 of the whole state. Also called by who wants to have something shown again.
    void receiveMsg(TCmdDestObj object, u8 kw);
    void Poll() override;

private:
    CYMMsgDispatcher() : CYMPublisher(PUBLISHER_CHANGES), ZafDevice(D_ON) {}
    void TakeMarks();

    Change m_change;
};
