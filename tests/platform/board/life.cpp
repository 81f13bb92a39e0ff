/*
 * Runs each life of a board in a forked child, so that a reset can end that process while the test
 * goes on, and hands state from one life to the next through the test's folder.
 */
#include "tests/platform/board/life.h"

#include <fstream>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr int BROKEN = 99;  // a scene with a failure; resets are told apart by their code, up to 15

std::string newFolder()
{
    std::string name = (std::filesystem::temp_directory_path() / "board.XXXXXX").string();
    return mkdtemp(name.data());
}

}  // namespace

BoardTest::BoardTest() : folder(newFolder()) {}

BoardTest::~BoardTest() { std::filesystem::remove_all(folder); }

int BoardTest::live(const std::function<void()>& scene, const std::vector<std::string>& settings)
{
    // Output still in the buffers would be copied by the fork and printed by both processes.
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        board::start(folder.string(), settings);
        const int result = kernel::run({.simulated = true}, [&] {
            scene();
            return 0;
        });
        // An exit status holds eight bits, so 0x107 travels as 0x17 and is widened again below.
        // Failures recorded in the child reach the test as BROKEN.
        std::exit(HasFailure() ? BROKEN : result >= 0x100 ? 0x10 | (result & 0x0F) : result);
    }
    int status = 0;
    waitpid(child, &status, 0);
    const int result = WIFEXITED(status) ? WEXITSTATUS(status) : BROKEN;
    EXPECT_NE(result, BROKEN) << "the scene failed, see above";
    return result & 0x10 ? 0x100 + (result & 0x0F) : result;
}

void BoardTest::write(const std::string& name, const std::string& text) const
{
    std::filesystem::create_directories((folder / name).parent_path());
    std::ofstream(folder / name) << text;
}
