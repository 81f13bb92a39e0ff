/*
 * Sets up the menu for a test, acts on it like an operator and turns its console output back into
 * commands. onPanel makes the board, the model and the capture of the console first, then the
 * PanelMenu, which adds the home window to the application. Touches and reports end with settle,
 * so the menu has handled them when the call returns; feedBack leaves that to its caller. sent()
 * takes what was printed since the last call, and done() and commandsIn work on its text.
 */
#include "tests/menu/pages/panel_menu.h"

#include "platform/board/outside.h"
#include "tests/com/messages/tell.h"
#include "tests/menu/hand.h"

#include <gtest/gtest.h>
#include <sstream>

extern int cmddebug;

namespace {

// Leads to the local capture in onPanel, so sent() needs a running onPanel.
Printed* printed = nullptr;

// Searches depth first and returns the first match. A window is entered even if it is no Shown
// itself, since its children may be.
ZafWindowObject* findIn(ZafWindow& window, std::string_view text)
{
    for (ZafWindowObject* child = window.First(); child; child = child->Next()) {
        const auto* shown = dynamic_cast<const Shown*>(child);
        if (shown && (shown->control.text == text || child->Text() == text))
            return child;
        if (auto* inner = dynamic_cast<ZafWindow*>(child))
            if (ZafWindowObject* found = findIn(*inner, text))
                return found;
    }
    return nullptr;
}

}  // namespace

// Takes the text of sent() apart: 23/0.26(1) 01 gives the object 23/0, kw 0x26, class 1 and the
// value {1}. A piece without the four numbers is skipped, so an empty text gives no commands.
std::vector<Command> commandsIn(const std::string& sent)
{
    std::vector<Command> commands;
    std::istringstream lines(sent);
    for (std::string line; std::getline(lines, line, '|');) {
        unsigned cd = 0, co = 0, kw = 0, argumentClass = 0, byte = 0;
        if (std::sscanf(line.c_str(), " %x/%x.%x(%x)", &cd, &co, &kw, &argumentClass) != 4)
            continue;
        Command command{{static_cast<u8>(cd), static_cast<u8>(co)}, static_cast<u8>(kw), argumentClass, {}};
        std::istringstream bytes(line.substr(line.find(')') + 1));
        // Read into an unsigned, as a u8 would take single characters instead of hex numbers.
        while (bytes >> std::hex >> byte)
            command.value.push_back(static_cast<u8>(byte));
        commands.push_back(std::move(command));
    }
    return commands;
}

PanelMenu::PanelMenu(ZafApplication& newApplication) : application(newApplication)
{
    application.eventManager->Add(CYMMsgDispatcher::GetInstance());
    application.windowManager->Add(&home());
    operationPhase = OP_NORMAL;
    CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
    // Handles what the start brings before printing is switched on, so that those commands don't
    // reach the first check.
    settle(application);
    cmddebug = 1;
    sent();
}

PanelMenu::~PanelMenu()
{
    cmddebug = 0;
    CYMMsgDispatcher::GetInstance()->unsubscribe(this, CYMMsgDispatcher::ANY_CHANGE);
    open(MID_HOME);
}

void PanelMenu::open(int page)
{
    // page() prefers the sample, so it has to go before a page of the menu counts.
    sample.reset();
    home().GotoDialogDelayed(page);
    settle(application);
}

void PanelMenu::receiveAd(EPublisherType, unsigned)
{
    if (sample)
        sample->updateDisplay();
}

void PanelMenu::show(const Page& rows, int group)
{
    // Destroys the old page before the new one is built; the assignment alone would build first.
    sample.reset();
    sample = std::make_unique<CYMMOMenu>(rows, group);
    application.windowManager->Add(sample.get());
    settle(application);
}

void PanelMenu::tap(int x, int y)
{
    if (sample)
        sample->Follow();  // as the menu has its own pages do
    screen::tap(x, y);
    settle(application);
}

void PanelMenu::tap(std::string_view text)
{
    ZafWindowObject* found = find(text);
    ASSERT_NE(found, nullptr) << text;
    const ZafPositionStruct place = found->ConvertToScreenPosition({10, 10});
    tap(place.column, place.line);
}

void PanelMenu::touch(std::string_view text)
{
    hand::touch(text);
    settle(application);
}

void PanelMenu::type(std::string_view text)
{
    hand::type(text);
    settle(application);
}

void PanelMenu::dial(std::string_view number)
{
    // The sign is touched after the digits: -12 becomes 1, 2, +/-, OK. As an offset the bool is 0
    // or 1 and skips the minus.
    const bool isNegative = number.starts_with('-');
    for (const char& digit : number.substr(isNegative))
        touch({&digit, 1});
    if (isNegative)
        touch("+/-");
    touch("OK");
}

ZafWindowObject* PanelMenu::find(std::string_view text) const { return page() ? findIn(*page(), text) : nullptr; }

std::string PanelMenu::textAt(std::string_view text) const
{
    const ZafWindowObject* found = find(text);
    return found ? found->Text() : "nothing";
}

void PanelMenu::report(TCmdDestObj object, u8 kw, std::vector<u8> value)
{
    feedBack(object, kw, std::move(value));
    settle(application);
}

void PanelMenu::feedBack(TCmdDestObj object, u8 kw, std::vector<u8> value, EArgClass argumentClass)
{
    const ModelLock lock;
    const auto target = CDataBase::GetInstance()->GetEntryMsgTarget(object);
    ASSERT_TRUE(target);
    tell(*target, kw, value, argumentClass, Tell::driven);
    semGive(semBSignalMenu);
}

void PanelMenu::meanwhile(void (*act)())
{
    // Polls until a dialog is open and gives it ten ticks more before the operator acts. The
    // caller can't do this itself while the dialog holds it up.
    const auto wait = [](void (*then)()) {
        while (!ZafWindowObject::windowManager->ModalDialog())
            taskDelay(1);
        taskDelay(10);
        then();
    };
    taskSpawn("tOperator", 2, 0, 20000, static_cast<void (*)(void (*)())>(wait), act);
}

std::string PanelMenu::sent()
{
    std::string commands;
    const std::string text = printed->take();
    for (std::size_t at = 0; (at = text.find("Sending ", at)) != std::string::npos; ++at) {
        unsigned argumentClass, cd, co, kw;
        std::sscanf(text.c_str() + at, "Sending ac %x cd %x co %x kw %x", &argumentClass, &cd, &co, &kw);
        if (cd == CD_PANEL && kw == 0x31)
            continue;  // a lamp of the menu panel
        // A command ends where the next one begins, or with the text. Parameters found beyond that
        // belong to a later command, and this one gets no bytes.
        const std::size_t end = std::min(text.find("\nSending", at), text.size());
        const std::size_t data = text.find("Parameters:", at);
        char head[40];
        std::snprintf(head, sizeof head, "%x/%x.%x(%x)", cd, co, kw, argumentClass);
        commands += (commands.empty() ? "" : " | ") + std::string(head);
        if (data < end)
            for (const char character : text.substr(data + 11, end - data - 11))
                commands += character == '\n' ? "" : std::string(1, character);
    }
    return commands;
}

std::string PanelMenu::done()
{
    const std::string commands = sent();
    // Values that were set are reported back as they are, except those for the panel. Commands
    // that these reports cause are kept for the next sent().
    for (const Command& command : commandsIn(commands))
        if (command.argumentClass == AC_SET_ABSOLUTE && command.object.cd != CD_PANEL)
            report(command.object, command.kw, command.value);
    return commands;
}

void onPanel(const std::function<void(PanelMenu&)>& body, const std::function<void()>& objects)
{
    onMenu([&](ZafApplication& application) {
        constexpr const char* NORVEX_2 = "14";  // a panel that has a menu
        board::set("type", NORVEX_2);
        createSemaphores();
        panelState().ClearStateOperational();
        objects();
        Printed console;
        printed = &console;
        {
            PanelMenu menu(application);
            body(menu);
        }
    });
}
