// Kept memory outlives the power only as long as its battery is good. Whatever the panel finds there, it starts, comes
// on air, and can be worked.
//
//     SEED=7 test_panel --gtest_filter=RunningPanel.StartsFromAnyKeptMemory

#include "tests/panel/running_panel.h"
#include "tests/setting.h"

#include <fstream>
#include <random>

namespace {

std::string readAll(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void pressAllKeys()
{
    electronics::FrontPanel& panel = electronics::frontPanel();
    for (const auto key : panel.fitted(electronics::Kind::key)) {
        panel.key(key, true);
        taskDelay(2);
        panel.key(key, false);
        taskDelay(1);
    }
}

TEST_F(RunningPanel, StartsFromAnyKeptMemory)
{
    const std::string path = folder + "/kept.bin";
    live([](peer::Mainframe&) { pressAllKeys(); });
    const std::string sound = readAll(path);
    setup.report = [](const std::string&) {};  // what it sends may be as odd
    for (const unsigned seed : seedsOf(5)) {
        if (HasFailure())
            return;
        SCOPED_TRACE("SEED=" + std::to_string(seed) + " repeats it");
        std::mt19937 chance(seed);
        std::string memory = sound;
        const std::size_t every = std::size_t{1} << chance() % 12;  // from a byte here and there to all of them
        for (char& byte : memory)
            if (chance() % every == 0)
                byte = static_cast<char>(chance());
        std::ofstream(path, std::ios::binary) << memory;
        live([](peer::Mainframe&) { pressAllKeys(); });
    }
}

}  // namespace
