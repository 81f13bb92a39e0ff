// The panel's own objects, each with its defaults, as after the first start.

#pragma once

#include "com/core/event_manager.h"
#include "com/core/tasks.h"
#include "com/messages/command.h"
#include "panel/settings/application.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "panel/settings/personal.h"
#include "panel/settings/side_panel.h"
#include "panel/state/panel_state.h"
#include "tests/com/core/all_objects.h"
#include "tests/com/core/board_test.h"

// Gives tests a database that holds the panel's objects, and short ways to reach them. runPanel
// makes the semaphores, resets the panel's state, creates the objects, runs the body and deletes
// the database, so references from object and its named forms are good only inside that body.
class PanelTest : public BoardTest {
protected:
    template <class Object>
    static Object& object(u8 co)
    {
        Object* const found = CDataBase::GetInstance()->GetEntry({CD_PANEL, co});
        return *found;
    }
    static CMpControlPanel& panel() { return object<CMpControlPanel>(1); }
    static CMpCpEnvironment& environment() { return object<CMpCpEnvironment>(3); }
    static CMpCpApplication& application() { return object<CMpCpApplication>(4); }
    static CMpCpPersonalSettings& personal() { return object<CMpCpPersonalSettings>(5); }

    void runPanel(const std::function<void()>& body)
    {
        run([&] {
            createSemaphores();
            panelState().ClearStateOperational();
            createAllObjects();
            body();
            CDataBase::DeleteInstance();
        });
    }

    // Hands the message straight to the object, with no network in between.
    static void send(CVideoObject& to, u8 kw, std::vector<u8> data, EArgClass argumentClass = AC_SET_ABSOLUTE)
    {
        take(to, kw, data, argumentClass);
    }

    static void write(const char* path, std::string_view text)
    {
        const io::Descriptor file(io::creat(path, O_WRONLY));
        // A failed assertion leaves just this function; the calling test goes on, so its later
        // checks may fail as a consequence.
        ASSERT_EQ(io::write(file, text.data(), static_cast<int>(text.size())), std::ssize(text));
    }
};
