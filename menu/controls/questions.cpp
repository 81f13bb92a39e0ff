#include "menu/controls/questions.h"

#include "menu/controls/menu_page.h"
#include "menu/pages/home/home.h"
#include "menu/params/definitions.h"
#include "menu/runtime/changes.h"
#include "platform/toolkit/application.h"

#include <algorithm>
#include <cmath>

Question::Question(CYMMOMenu& newPage, MakesSense newMakesSense) : page(newPage), makesSense(std::move(newMakesSense))
{
    CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
}

Question::~Question() { Question::PreCloseWindow(); }

void Question::receiveAd(EPublisherType, unsigned)
{
    if (!makesSense())
        page.TakeBackQuestion();
}

// The question is gone before its answer is carried out.
template <class Next, class Value>
void Question::Answer(Next next, Value value)
{
    const MakesSense stillMakesSense = makesSense;
    CYMMOMenu& shown = page;
    shown.TakeBackQuestion();
    if (stillMakesSense())
        next(value);
    shown.updateDisplay();  // what is chosen in the menu alone shows at once
}

// --- choices ---

void Question::Choose(const Control& touched, Offer newOffer, Then newThen)
{
    offer = std::move(newOffer);
    then = std::move(newThen);
    const CYMPopupElement* const elements = offer.choices.Elements();
    for (const CYMPopupElement* each = elements; each->text; ++each)
        enabled.push_back(std::ranges::count(offer.withheld, each->value) == 0);
    ZafPositionStruct corner{touched.place.x, touched.place.y};
    if (CYMButtonBase* const found = page.ButtonOf(touched)) {
        button = ZafReference<CYMButtonBase>(found);
        corner = found->ConvertToScreenPosition({0, found->Region().Height() - 1});
        found->SetPressedState(CYMButtonBase::PRESSED);
    }
    const auto mode = offer.stays ? CYMPopupWindow::POPUP_STAYS : CYMPopupWindow::POPUP_CLOSES;
    m_window = new CYMPopupWindow(corner.column, corner.line, offer.title.c_str(), elements, enabled.data(), this,
                                  nullptr, mode, FONT_18);
    m_window->SetValue(offer.present);
    ZafWindowObject::windowManager->Add(m_window);
}

void Question::SetNumValue(int choice)
{
    if (!offer.stays)
        return Answer(then, choice);
    const Then again = then;  // what it does may take the question back
    again(choice);
}

void Question::PreCloseWindow()
{
    if (button)
        button->SetPressedState(CYMButtonBase::PRESSED_BY_FINGER);
}

// --- typing ---

void Question::Type(const char* title, double present, int decimals, const NumberRange& range, Then newThen)
{
    then = decimals > 0 ? std::move(newThen) : [next = std::move(newThen)](double typed) { next(std::trunc(typed)); };
    auto* const pad = new CYMNumpad;
    pad->Init(present, title, this, decimals);
    pad->SetRange(range);
    ZafWindowObject::windowManager->Add(pad);
}

void Question::TypeTime(const char* title, unsigned present, bool withHours, Then newThen)
{
    then = std::move(newThen);
    auto* const pad = new CYMTCNumpad;
    pad->InitTC(present, title, this, withHours);
    ZafWindowObject::windowManager->Add(pad);
}

void Question::TypeEffectTime(const char* title, double present, Then newThen)
{
    then = std::move(newThen);
    auto* const pad = new CYMTCNumpad;
    pad->Init(present, title, this, 0);
    ZafWindowObject::windowManager->Add(pad);
}

void Question::TypeText(const char* title, const char* present, int longest, ThenText newThen)
{
    thenText = std::move(newThen);
    auto* const keyboard = new CYMKeyboard;
    keyboard->Init(title, present, this, longest);
    ZafWindowObject::windowManager->Add(keyboard);
}

// --- whoever asks ---

static void onPage(Question::MakesSense makesSense, const std::function<void(Question&)>& ask)
{
    if (CYMMOMenu* const page = CYMenuHome::GetInstance()->GetPage())
        ask(page->AskOperator(std::move(makesSense)));
}

void askChoice(const Control& touched, Offer offer, Question::Then then, Question::MakesSense makesSense)
{
    onPage(std::move(makesSense), [&](Question& question) { question.Choose(touched, offer, then); });
}
void askNumber(const char* title, double present, int decimals, const NumberRange& range, Question::Then then,
               Question::MakesSense makesSense)
{
    onPage(std::move(makesSense), [&](Question& question) { question.Type(title, present, decimals, range, then); });
}
void askTime(const char* title, unsigned present, Question::Then then, Question::MakesSense makesSense)
{
    constexpr bool WITH_HOURS = true;
    onPage(std::move(makesSense), [&](Question& question) { question.TypeTime(title, present, WITH_HOURS, then); });
}
void askText(const char* title, const std::string& present, int longest, Question::ThenText then,
             Question::MakesSense makesSense)
{
    onPage(std::move(makesSense),
           [&](Question& question) { question.TypeText(title, present.c_str(), longest, then); });
}
void askEffectTime(const char* title, double present, Question::Then then, Question::MakesSense makesSense)
{
    onPage(std::move(makesSense), [&](Question& question) { question.TypeEffectTime(title, present, then); });
}

// The control's value, of the object that is worked on now, whatever is chosen meanwhile.
void CYMMOMenu::Type(const Control& control, const char* text)
{
    const CYMParameter parameter(control.parm);
    if (!parameter)
        return;
    Control typed = control;
    typed.parm = parameter.GetParm();
    const char* const title = *typed.title ? typed.title : typed.text;
    const auto chosen = [typed](double value) { choose(typed, value); };
    if (typed.kind == Kind::text) {
        const auto name = [typed](const char* entered) {
            if (typed.behaviour && typed.behaviour->name)
                typed.behaviour->name(typed, entered);
            else
                CYMParameter(typed.parm).SetTextValue(entered);
        };
        const std::string begin = text != nullptr ? text : parameter.GetTextValue();
        return AskOperator(WhileAboutTheSame()).TypeText(title, begin.c_str(), typed.number ? typed.number : 256, name);
    }
    const auto set = [typed](double timecode) {
        if (typed.behaviour && typed.behaviour->type)
            choose(typed, timecode);
        else
            CYMParameter(typed.parm).SetIntValue(static_cast<int>(static_cast<unsigned>(timecode)));
    };
    switch (parameter.GetForm()) {
    case Form::time:
    case Form::timecode:
        return AskOperator().TypeTime(title, static_cast<unsigned>(parameter.GetIntValue()),
                                      parameter.GetForm() == Form::timecode, set);
    case Form::effectTime:
        return AskOperator().TypeEffectTime(title, parameter.GetFloatValue(), chosen);
    default:
        return AskOperator().Type(title, parameter.GetFloatValue(), parameter.GetEditPrecision(), parameter.GetRange(),
                                  chosen);
    }
}
