// A panel with its touch screen, at work with its mainframe: whatever is touched reaches the mainframe, and what that
// answers is shown.
#pragma once

#include "menu/controls/menu_page.h"
#include "menu/pages/home/home.h"
#include "tests/menu/hand.h"
#include "tests/panel/running_panel.h"
#include "tests/places.h"

#include <fstream>
#include <sstream>

class RunningMenu : public RunningPanel {
protected:
    enum Mainframe : u8 { NORVEX_SD = 0x74, NORVEX_HD = 0x84 };
    explicit RunningMenu(Mainframe type = NORVEX_HD)
    {
        setup.type = type;
        std::ofstream(folder + "/board.ini") << "type = 14\n";  // a panel that has a menu
    }

    // The menu has its own task; the body is the operator.
    void operate(const std::function<void(peer::Mainframe&)>& body)
    {
        live([&](peer::Mainframe& mainframe) {
            // From now on it knows what it is, and its values are those of its kind.
            mainframe.restart();
            ASSERT_TRUE(mainframe.waitForPanel(4000));
            std::filesystem::copy(PICTURES, io::hostPath("/flash"), std::filesystem::copy_options::overwrite_existing);
            shellCall("BelvaneMenu");
            ASSERT_TRUE(hand::waitFor("Home"));
            mainframe.takeCommands();
            body(mainframe);
        });
    }

    // What was asked of it since the last call, without questions and what the panel tells by itself.
    static std::string commandsTo(peer::Mainframe& mainframe)
    {
        std::istringstream all(mainframe.takeCommands());
        std::string commands;
        for (std::string line; std::getline(all, line);)
            if (!line.starts_with("answer") && !line.starts_with("read") &&
                line.find("_MEMO 32: ") == std::string::npos)
                commands += line + '\n';
        return commands;
    }

    static void look() { taskDelay(20); }
    static CYMenuHome& home() { return *CYMenuHome::GetInstance(); }
    static void open(int page)
    {
        home().GotoDialogDelayed(page);
        look();
    }
    static std::string title() { return home().GetPage()->GetDlgTitle(); }
    static bool isPressed(std::string_view text)
    {
        const auto* const button = dynamic_cast<const Shown*>(hand::find(text));
        return button != nullptr && button->look.pressed;
    }
    static void dial(std::string_view digits)
    {
        for (const char& digit : digits)
            hand::touch({&digit, 1});
        hand::touch("OK");
    }
};
