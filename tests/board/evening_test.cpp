// An evening with the programs themselves: an operator touches whatever he finds on keys, levers and touch screen, and
// teaches a satellite panel. The keys of that one and of an aux panel are pressed too, which the panel hears half a
// minute after its start. The mainframe restarts, the panel loses its power. Nothing crashes, the mainframe finds no
// fault with what it is told, and the panel's memory ends as it began.
//
//     ./test -R RealEvening                            half a minute
//     PRESET=asan MINUTES=30 ./test -R RealEvening     half an hour, with sanitizers

#include "tests/board/program.h"
#include "tests/platform/net/lives.h"
#include "tests/setting.h"
#include "tests/studio/error_log.h"

#include <chrono>
#include <fstream>
#include <gtest/gtest.h>
#include <random>
#include <regex>
#include <signal.h>
#include <sstream>
#include <unistd.h>

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

namespace {

class MachineLanRealEvening : public testing::Test {
protected:
    MachineLanRealEvening()
    {
        networkSeparate();
        // What is freed is soon used again, or the panel's memory would grow with what it has done.
        setenv("ASAN_OPTIONS", "quarantine_size_mb=4", 0);
        std::string name = (fs::temp_directory_path() / "evening.XXXXXX").string();
        folder = mkdtemp(name.data());
        switchMainframeOn();
        for (const char* const kind : {"satellite", "aux"}) {
            devices.push_back(std::make_unique<Program>(std::vector<std::string>{"device", kind}));
            std::string line = devices.back()->until("\n");
            line.pop_back();
            ports.push_back("port" + std::to_string(devices.size()) + '=' + line);
        }
        const fs::path settings = folder / "panel" / "flash1" / "envir_cp.ini";
        fs::create_directories(settings.parent_path());
        std::ofstream(settings) << "[SATPANEL1]\nType = serial\nPort = 1\n[AUXCP_CP1]\nType = serial\nPort = 2\n";
    }
    ~MachineLanRealEvening() override
    {
        panel.reset();
        mainframe.reset();
        fs::remove_all(folder);
    }

    void switchMainframeOn()
    {
        mainframe = std::make_unique<Program>(
            std::vector<std::string>{"mainframe", "--address", MAINFRAME, "--disk", (folder / "disk").string()});
    }
    void switchPanelOn();
    void operate(double minutes);
    void switchMainframeOff();
    std::string faults() const;  // that the mainframe has found so far
    std::string riddles() const { return riddlesIn(folder / "panel" / "ramdisk" / "error.log"); }

    std::unique_ptr<Program> panel, mainframe;

private:
    static constexpr const char* MAINFRAME = "127.0.1.100";

    std::string ask(const std::string& commands);
    void touchSomething(std::ostream& commands);
    void useDevices(const std::string& touches);
    unsigned below(unsigned limit) { return static_cast<unsigned>(chance() % limit); }
    const std::string& any(const std::vector<std::string>& list)
    {
        return list[below(static_cast<unsigned>(list.size()))];
    }

    fs::path folder;
    std::vector<std::unique_ptr<Program>> devices;
    std::vector<std::string> ports;
    std::vector<std::string> keys, digipots, faders;
    std::string told;  // by the mainframe
    std::mt19937 chance{static_cast<unsigned>(setting("SEED", 1))};
};

void MachineLanRealEvening::switchMainframeOff()
{
    mainframe->signal(SIGTERM);
    told += mainframe->rest();
    mainframe.reset();
}

void MachineLanRealEvening::switchPanelOn()
{
    panel.reset();
    panel = std::make_unique<Program>(folder / "panel", std::vector<std::string>{"--headless", "--no-peer", "--address",
                                                                                 "127.0.1.2", "--mainframe", MAINFRAME,
                                                                                 "--set", ports[0], "--set", ports[1]});
    panel->until("The panel is ready");
    const std::string all = ask("keys\n");
    for (auto* const list : {&keys, &digipots, &faders})
        list->clear();
    static const std::regex WORD("press|turn|move|0x[0-9A-F]{4}");
    std::vector<std::string>* list = &keys;
    for (std::sregex_iterator word(all.begin(), all.end(), WORD); word != std::sregex_iterator(); ++word)
        if (const std::string text = word->str(); text[0] == '0')
            list->push_back(text);
        else
            list = text == "press" ? &keys : text == "turn" ? &digipots : &faders;
}

// Answers what the panel has said up to the end of the last one.
std::string MachineLanRealEvening::ask(const std::string& commands)
{
    panel->type(commands + "sysModel\n");
    return panel->until("panel board\n");
}

void MachineLanRealEvening::touchSomething(std::ostream& commands)
{
    constexpr unsigned WIDTH = 640, HEIGHT = 480, FADER = 4096;
    switch (below(10)) {
    case 0:
        commands << "turn " << any(digipots) << ',' << static_cast<int>(below(9)) - 4 << '\n';
        break;
    case 1:
        commands << "move " << any(faders) << ',' << below(FADER) << '\n';
        break;
    case 2:
    case 3:
    case 4:
        commands << "touch " << below(WIDTH) << ',' << below(HEIGHT) << '\n';
        break;
    case 5: {
        const std::string& first = any(keys);
        commands << "hold " << first << "\npress " << any(keys) << "\nrelease " << first << '\n';
        break;
    }
    default:
        commands << "press " << any(keys) << '\n';
    }
    if (below(4) == 0)
        commands << "wait " << below(20) << '\n';
}

void MachineLanRealEvening::operate(double minutes)
{
    constexpr int TOUCHES = 20;
    const auto end = Clock::now() + std::chrono::duration<double, std::ratio<60>>(minutes);
    while (Clock::now() < end && !HasFailure()) {
        std::ostringstream commands;
        for (int i = 0; i < TOUCHES; ++i)
            touchSomething(commands);
        useDevices(commands.str());
        told += mainframe->news();
    }
}

// While the satellite learns, its key that is held takes what is touched on the panel.
void MachineLanRealEvening::useDevices(const std::string& touches)
{
    constexpr unsigned KEYS = 22;  // without the two that begin and end learning
    const std::string key = std::to_string(below(KEYS));
    if (below(5) == 0)
        devices[0]->type("learn\n");
    devices[0]->type("hold 0," + key + '\n');
    ask(touches);
    devices[0]->type("release 0," + key + '\n');
    devices[1]->type("press " + key + '\n');
    for (const auto& device : devices)
        device->news();  // their lamps and displays
}

// The keys for mattes and masks are there for all mainframes, and this one has other types of both. The touch screen
// offers white levels below zero, which it hasn't either. It keeps what it has. Nor has it a picture whose colour a keyer
// could take, or a memory for patterns. Its registers can't do all that a sequence may ask for.
std::string MachineLanRealEvening::faults() const
{
    static const std::regex expected(
        "mainframe: set ([A-Z0-9]+_KEY[0-9] (98|114|129) = [1-3]|IN[0-9]+ (36|44|52) = -[0-9]+|"
        "RGB_BUSCORR_[0-3] (4|12|20)\\[[0-9]+\\] = -[0-9]+): it can't have this value\n|"
        "mainframe: can't do this: (set [A-Z0-9]+_(KEY[0-9] 80 = [23]|K?WIPE[0-9] 25 = 1)|"
        "[a-z]+ [A-Z0-9_]+_MEMO (4|7|53|65)[ :].*|step [0-9]+ of register .*)\n");
    return std::regex_replace(told, expected, "");
}

}  // namespace

TEST_F(MachineLanRealEvening, EndsAsItBegan)
{
    const double minutes = setting("MINUTES", 0.3);
    switchPanelOn();
    operate(minutes / 8);
    switchMainframeOff();
    switchMainframeOn();
    operate(minutes / 8);
    panel->signal(SIGKILL);
    switchPanelOn();
    std::array<double, 6> memoryMB{};
    for (double& now : memoryMB) {
        operate(minutes / 8);
        now = panel->memoryMB();
        std::printf("%.1f MB\n", now);
    }
    EXPECT_LT(memoryMB.back(), memoryMB[2] * 1.2) << "by then all has been used once";
    panel->type("exit\n");
    const std::string last = panel->rest();
    EXPECT_EQ(panel->end(), 0) << last;
    switchMainframeOff();
    EXPECT_EQ(faults(), "");
    EXPECT_EQ(riddles(), "");
}
