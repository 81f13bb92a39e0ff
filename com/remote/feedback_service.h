// Feedback for parts of the panel that follow single values of the switcher, whoever changes them.
//
//     feedback = CExtFeedbackBase::Get(CExtFeedbackBase::NORMAL);
//     feedback->RequestFeedback(bus, CCrossbar::SetProgram, this);    the value now, and each new one: SendMessage
//     feedback->ReleaseAllFeedbacks(this, CExtFeedbackBase::AND_SERVICE);
//
// A task of its own collects what is new every few ticks. It asks the objects under the model mutex, and hands their
// answers to the clients without it.

#pragma once

#include "com/core/ext_feedback.h"
#include "com/core/objects.h"

#include <map>
#include <vector>

class CVideoObject;

class CExtFeedbackBase {
public:
    enum Urgency : int { HIGH, NORMAL, LOW };

    // Counts the client. The service runs from its first client until the last has given it back.
    static CExtFeedbackBase* Get(Urgency urgency);

    // False: there is no such object, or the value has ten clients.
    bool RequestFeedback(TCmdDestObj object, u8 kw, CExtFeedbackIfc* client);
    void ReleaseFeedback(TCmdDestObj object, u8 kw, CExtFeedbackIfc* client);
    enum Release : bool { ONLY_VALUES, AND_SERVICE };
    void ReleaseAllFeedbacks(const CExtFeedbackIfc* client, Release release);

    void PrintFeedbackList() const;
    static void Print(Urgency urgency);
    static void DeleteInstances();

private:
    struct Client {
        CExtFeedbackIfc* client;
        bool isFirst = true;  // it has not got the value yet
    };
    struct Watched {
        CVideoObject* object = nullptr;
        TBitArray_256 news;  // coupled to the object's own marks
        BitArray<256> toRead;
        std::map<u8, std::vector<Client>, std::greater<u8>> clients;  // by keyword
    };
    struct Value {
        TCmdDestObj object;
        u8 kw;
    };
    using Address = std::pair<u8, u8>;

    explicit CExtFeedbackBase(Urgency newUrgency);
    ~CExtFeedbackBase();

    template <class Condition>
    void removeClients(Condition isOut);
    std::vector<Value> due() const;
    void collect(Value value);
    void run();

    const Urgency urgency;
    CShellObject atShell;
    int users = 0, task = 0;
    std::map<Address, Watched, std::greater<Address>> watched;
};
