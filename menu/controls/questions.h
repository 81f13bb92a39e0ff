// What a page asks the operator while it goes on: one of a few choices, a number, a time or a text.
//
// Who asks says what is done with the answer, which may be to ask the next thing. A page has one question at a time. It
// takes it back when it goes, when it works on another object, and when the question makes no sense any more: so no
// answer is taken for something else than the operator has meant.
#pragma once

#include "menu/controls/timecode_pad.h"
#include "menu/params/inputs.h"
#include "menu/widgets/keyboard.h"
#include "menu/widgets/publisher.h"

#include <functional>

class CYMMOMenu;
struct Control;

struct Offer {
    std::string title;
    Choices choices = {};
    int present = -1;                // looks pressed
    std::vector<int> withheld = {};  // can't be chosen now
    bool stays = false;              // for several choices, until the operator closes it
};

class Question : CYMPopupWindowClient, CYMTCNumpadClient, CYMKeyboardClient, CYMSubscriber {
public:
    using Then = std::function<void(double)>;  // gets the value chosen, the number, or the time as a word of BCD bytes
    using ThenText = std::function<void(const char*)>;
    using MakesSense = std::function<bool()>;  // looked at after every change, and before the answer is carried out

    Question(CYMMOMenu& newPage, MakesSense newMakesSense);
    ~Question() override;

    // The popup opens beside the control that was touched.
    void Choose(const Control& touched, Offer newOffer, Then newThen);
    // Without decimals the answer is a whole number.
    void Type(const char* title, double present, int decimals, const NumberRange& range, Then newThen);
    void TypeTime(const char* title, unsigned present, bool withHours, Then newThen);
    void TypeEffectTime(const char* title, double present, Then newThen);
    void TypeText(const char* title, const char* present, int longest, ThenText newThen);

    bool IsOpen() const { return m_window != nullptr || HasNumpad() || HasKeyboard(); }

private:
    void SetNumValue(int choice) override;
    void SetNumValue(double number) override { Answer(then, number); }
    void SetTCValue(unsigned timecode) override { Answer(then, timecode); }
    void SetTextValue(const char* text) override { Answer(thenText, text); }
    void PreCloseWindow() override;
    void receiveAd(EPublisherType, unsigned) override;
    template <class Next, class Value>
    void Answer(Next next, Value value);

    CYMMOMenu& page;
    const MakesSense makesSense;
    Then then;
    ThenText thenText;
    Offer offer;
    std::vector<unsigned char> enabled;
    ZafReference<CYMButtonBase> button;  // looks pressed while its popup is open
};

// On the page that is shown. Without a condition of its own a question makes sense while the page is about the same and
// has the same controls.
// Its controls are there as long as its question: who asks on may name them again.
void askChoice(const Control& touched, Offer offer, Question::Then then, Question::MakesSense makesSense = {});
void askNumber(const char* title, double present, int decimals, const NumberRange& range, Question::Then then,
               Question::MakesSense makesSense = {});
void askTime(const char* title, unsigned present, Question::Then then, Question::MakesSense makesSense = {});
void askText(const char* title, const std::string& present, int longest, Question::ThenText then,
             Question::MakesSense makesSense = {});
void askEffectTime(const char* title, double present, Question::Then then, Question::MakesSense makesSense = {});
