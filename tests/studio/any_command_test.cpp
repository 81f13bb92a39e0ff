// Whatever somebody types as a text of a shell command: it is carried out or refused, and the panel works on. A new
// command is in this test by itself.
//
//     SEED=7 ROUNDS=100 ./test -R AnyCommand      other texts

#include "tests/panel/random_hands.h"
#include "tests/panel/values.h"

#include <deque>
#include <fstream>

namespace {

class AnyCommand : public RunningPanel {
protected:
    struct Command {
        const kernel::Symbol* symbol;
        std::string name;
    };

    // Those that take a text. Windows need somebody who looks at them.
    static std::vector<Command> all()
    {
        std::vector<Command> found;
        for (const std::string& name : shellNames())
            for (const kernel::Symbol* each = kernel::findSymbol(name); each != nullptr; each = each->older)
                if (each->name == name && each->texts != 0 && name != "screenOpen")
                    found.push_back({each, name});
        return found;
    }

    // It leads out of no folder, since some commands take paths of this machine.
    std::string anyText()
    {
        constexpr std::string_view PARTS[] = {"%s",   "%n", "%d",   "\\n",      "\\",   "=", ";", "#",
                                              "[",    "]",  " ",    ",",        "'",    "*", "?", "\"",
                                              "\xFC", "A",  ".sat", "/flash3/", "/bd/", "\n"};
        std::string text;
        for (auto parts = chance() % 8; parts > 0; --parts)
            text += PARTS[chance() % std::size(PARTS)];
        return chance() % 16 == 0 ? text + std::string(5000, 'x') : text;
    }

    std::mt19937 chance{static_cast<unsigned>(setting("SEED", 1))};
    std::deque<std::string> texts;  // of all commands: some hand them to a task
};

}  // namespace

TEST_F(AnyCommand, LeavesThePanelAtWork)
{
    constexpr int MINUTE = 12'000;
    const std::string last = folder + "/last";
    std::filesystem::create_directories(folder + "/stick/appli");
    setup.report = [](const std::string&) {};
    live([&](peer::Mainframe& mainframe) {
        std::filesystem::current_path(folder + "/stick");
        board::stick(folder + "/stick");
        const std::vector<Command> commands = all();
        EXPECT_GT(commands.size(), 40u);
        for (int round = setting("ROUNDS", 3); round > 0; --round)
            for (const auto& [command, name] : commands) {
                Arg arguments[kernel::mostArguments];
                std::ofstream said(last);
                said << name;
                for (unsigned i = 0; i < kernel::mostArguments; ++i) {
                    const bool isText = (command->texts >> i & 1) != 0;
                    texts.push_back(isText ? anyText() : std::string());
                    arguments[i] = isText ? reinterpret_cast<Arg>(texts.back().data()) : static_cast<Arg>(chance() % 4);
                    said << ' ' << (isText ? testing::PrintToString(texts.back()) : std::to_string(arguments[i]));
                }
                said.close();
                command->caller(reinterpret_cast<FUNCPTR>(command->address), arguments);
                taskDelay(1);
            }
        std::ofstream(last) << "the work afterwards";
        taskDelay(MINUTE);
        ASSERT_TRUE(mainframe.waitForPanel(MINUTE));
        EXPECT_EQ(differences(mainframe), "");
    });
    std::string text;
    std::getline(std::ifstream(last), text);
    EXPECT_FALSE(HasFailure()) << "after " << text;
}
