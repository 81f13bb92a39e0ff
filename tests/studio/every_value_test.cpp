// Each value of each object, by the tables of the classes: whatever the mainframe keeps, all panels have, and a stored
// production or installation brings it back.

#include "tests/panel/running_panel.h"
#include "tests/panel/values.h"
#include "tests/studio/outliving.h"
#include "tests/studio/production.h"
#include "tests/ticks.h"

#include <set>
#include <sstream>

namespace {

class EveryValue : public RunningPanel {
protected:
    EveryValue()
    {
        setup.type = 0x84;
        setup.report = [](const std::string&) {};  // no value can be just any other one
    }

    void work(const std::function<void(peer::Mainframe&)>& body)
    {
        live([&](peer::Mainframe& mainframe) {
            mainframe.restart();  // from now on its values are those of its kind
            taskDelay(10);
            ASSERT_TRUE(mainframe.waitForPanel(MINUTE));
            production::plugStick(folder);
            stopMachines(mainframe);
            change(mainframe, 1);
            EXPECT_EQ(differences(mainframe), "");
            body(mainframe);
            EXPECT_EQ(differences(mainframe), "");
            keep(mainframe, kept);
        });
        for (const char* const who : {"after a restart", "a new panel"}) {
            start([&](peer::Mainframe& mainframe) {
                goOn(mainframe, kept);
                ASSERT_TRUE(mainframe.waitForPanel(MINUTE));
                taskDelay(SECOND);
                EXPECT_EQ(differences(mainframe), "") << who;
            });
            replacePanel(folder);
        }
    }

    static void change(peer::Mainframe& mainframe, int turn)
    {
        changeAll(mainframe, turn);
        taskDelay(SECOND);
    }

    // The lines that aren't as they were.
    static std::string changed(const std::string& now, const std::string& before)
    {
        std::set<std::string> known;
        std::istringstream old(before), all(now);
        for (std::string line; std::getline(old, line);)
            known.insert(line);
        std::string text;
        for (std::string line; std::getline(all, line);)
            text += known.contains(line) ? "" : line + '\n';
        return text;
    }

    const std::string kept = folder + "/mainframe.kept";
};

TEST_F(EveryValue, ComesBackWithTheProduction)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr const char* LETTERS = "OA";
        const std::string before = valuesOf(mainframe, LETTERS);
        EXPECT_EQ(production::save("SHOW"), "");
        change(mainframe, 2);
        EXPECT_NE(changed(valuesOf(mainframe, LETTERS), before), "");
        EXPECT_EQ(production::load("SHOW"), "");
        taskDelay(SECOND);
        EXPECT_EQ(changed(valuesOf(mainframe, LETTERS), before), "");
    });
}

TEST_F(EveryValue, ComesBackWithTheInstallation)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr const char* LETTERS = "E";
        const std::string before = valuesOf(mainframe, LETTERS);
        production::storeInstallation();
        change(mainframe, 2);
        EXPECT_NE(changed(valuesOf(mainframe, LETTERS), before), "");
        production::loadInstallation();
        EXPECT_EQ(changed(valuesOf(mainframe, LETTERS), before), "");
    });
}

}  // namespace
