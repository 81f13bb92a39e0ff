// The switcher asks the operator something, or one of its devices does. He goes on when he has answered.
#include "com/core/tasks.h"
#include "com/messages/warning_dialog.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/home/home.h"
#include "menu/pages/pages.h"
#include "menu/pages/system/system.h"
#include "menu/runtime/command.h"

#include <algorithm>

namespace {

constexpr std::size_t MOST_CHOICES = 6;

struct Question {
    std::string texts[3];  // title, what it is about, explanation
    u32 address = 0;       // of the device that asks
    struct Choice {
        std::string label, text;
        std::span<const u8> command;  // a whole message
    };
    std::vector<Choice> choices;
};

// The message of the question that is shown: the operator answers this one, whatever has come since.
std::vector<u8> shown;

Question shownQuestion()
{
    Question question;
    std::span<const u8> stored = shown;
    CVideoObjectMsg msg;
    if (!takeMessage(stored, msg))
        return question;
    Reader reader(msg.data);
    reader.take<u8>();  // its type
    for (std::string& text : question.texts)
        text = reader.takeText();
    reader.take(question.address);
    for (std::size_t left = std::min<std::size_t>(reader.take<u8>(), MOST_CHOICES); left > 0; --left) {
        Question::Choice choice;
        choice.label = reader.takeText();
        choice.text = reader.takeText();
        std::span<const u8> rest = reader.rest();
        CVideoObjectMsg command;
        if (!takeMessage(rest, command))
            break;  // what didn't arrive whole can't be chosen
        reader.takeBytes(command.whole.size());
        choice.command = command.whole;
        question.choices.push_back(std::move(choice));
    }
    return question;
}

template <int which>
constexpr Behaviour asked{.show = [](Look& label, const Control&) { label.text = shownQuestion().texts[which]; }};

// The device takes the command as the operator's answer, and not as something new to ask about.
void answer(const Question& question, std::size_t choice)
{
    const CYMCommand isAnswer(AC_EVENT, CWarningTarget::ADDRESS, CWarningTarget::WarningDialogOn);
    CYMCommand(isAnswer).put(u8{1}).SendToIP(question.address);
    CYMCommand(question.choices[choice].command).SendToIP(question.address);
    CYMCommand(isAnswer).put(u8{0}).SendToIP(question.address);
    CYMenuHome::GetInstance()->SetWarningMenuLock(false);
    CYMenuHome::GetInstance()->GotoLastMenu();
}

constexpr Behaviour answers{
    .show =
        [](Look& button, const Control& control) {
            const Question question = shownQuestion();
            const auto choice = static_cast<std::size_t>(control.number);
            button.text = choice < question.choices.size() ? question.choices[choice].label : "";
        },
    .press =
        [](const Control& control) {
            const Question question = shownQuestion();
            if (static_cast<std::size_t>(control.number) < question.choices.size())
                answer(question, static_cast<std::size_t>(control.number));
        },
};
template <std::size_t choice>
constexpr Behaviour explained{.show = [](Look& label, const Control&) {
    const Question question = shownQuestion();
    label.text = choice < question.choices.size() ? question.choices[choice].text : "";
}};

int choicesNow() { return (1 << shownQuestion().choices.size()) - 1; }  // a bit each

constexpr Control button(int choice)
{
    return Control{.kind = Kind::event, .place = {10, 10}, .number = choice}.as(answers);
}

}  // namespace

bool takeQuestion()
{
    {
        const ModelLock lock;
        const auto last = CWarningTarget::GetInstance()->GetLastWarnDlgMsg();
        shown.assign(last.begin(), last.end());
    }
    return choicesNow() != 0;
}

// clang-format off
const Page CYMenuWarning{
    .id = MID_WARNING,
    .title = "Warning",
    .layout = choicesNow,
    .controls = {
        {frame({40, 50, 560, 120}, ""), {
            label({10, 10, 260}, "").large().as(asked<0>),
            label({270, 10, 260}, "").large().as(asked<1>),
            label({10, 40, 540, 70}, "").middle().as(asked<2>),
        }},
        {frame({10, 180, 300, 90}, "").on(1), {button(0), label({100, 10, 190, 70}, "").middle().as(explained<0>)}},
        {frame({10, 280, 300, 90}, "").on(2), {button(1), label({100, 10, 190, 70}, "").middle().as(explained<1>)}},
        {frame({10, 380, 300, 90}, "").on(4), {button(2), label({100, 10, 190, 70}, "").middle().as(explained<2>)}},
        {frame({330, 180, 300, 90}, "").on(8), {button(3), label({100, 10, 190, 70}, "").middle().as(explained<3>)}},
        {frame({330, 280, 300, 90}, "").on(16), {button(4), label({100, 10, 190, 70}, "").middle().as(explained<4>)}},
        {frame({330, 380, 300, 90}, "").on(32), {button(5), label({100, 10, 190, 70}, "").middle().as(explained<5>)}},
    },
};
