// The panel's menu on a board with the model, but without a mainframe: what the menu sends is caught, and the test
// answers in its place.
#pragma once

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/home/home.h"
#include "menu/params/worked_on.h"
#include "menu/runtime/changes.h"
#include "panel/state/panel_state.h"
#include "tests/com/core/all_objects.h"
#include "tests/menu/look.h"
#include "tests/menu/widgets/page.h"

struct Command {
    TCmdDestObj object;
    u8 kw;
    unsigned argumentClass;
    std::vector<u8> value;
};
std::vector<Command> commandsIn(const std::string& sent);

class PanelMenu : CYMSubscriber {
public:
    explicit PanelMenu(ZafApplication& newApplication);
    ~PanelMenu() override;

    void open(int page);
    // Shows a page that the menu doesn't have, above the home window.
    void show(const Page& page, int group = -1);
    void tap(int x, int y);
    // Touches the control with this text.
    void tap(std::string_view text);
    // Touches what the operator sees, also above the page; types a text or a number and confirms it.
    void touch(std::string_view text);
    void type(std::string_view text);
    void dial(std::string_view number);
    // The mainframe's feedback. `report` also waits until it is shown.
    static void feedBack(TCmdDestObj object, u8 kw, std::vector<u8> value, EArgClass argumentClass = AC_ANSWER);
    void report(TCmdDestObj object, u8 kw, std::vector<u8> value);
    // What went to the mainframe since the last call: "23 00 26 = 01" for each command.
    std::string sent();
    // The same, and the mainframe has done what it was told.
    std::string done();

    ZafWindowObject* find(std::string_view text) const;
    std::string textAt(std::string_view text) const;
    std::string title() const { return page()->GetDlgTitle(); }
    // The operator does this as soon as a dialog is open, in a task of his own.
    void meanwhile(void (*act)());
    CYMMOMenu* page() const { return sample ? sample.get() : home().GetPage(); }
    static CYMenuHome& home() { return *CYMenuHome::GetInstance(); }

    ZafApplication& application;

private:
    void receiveAd(EPublisherType, unsigned) override;
    std::unique_ptr<CYMMOMenu> sample;
};

// Runs `body` in the menu's task, with all objects of the model or those that `objects` makes.
void onPanel(const std::function<void(PanelMenu&)>& body, const std::function<void()>& objects = createAllObjects);
