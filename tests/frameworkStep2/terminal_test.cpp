// A device as a process of its own, on a pseudo terminal that the board takes as its port, in real time.
#include "tests/frameworkStep2/services.h"

#include <csignal>
#include <cstring>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Runs the program "device" as a child, with its standard input and output on two pipes: type()
// writes to it and line() reads what it prints.
class DeviceProgram {
public:
    explicit DeviceProgram(const char* kind)
    {
        int in[2], out[2];
        // The single bar makes both pipes in any case, where a double one would skip the second
        // when the first fails.
        EXPECT_EQ(pipe(in) | pipe(out), 0);
        process = fork();
        if (process == 0) {
            dup2(in[0], 0);
            dup2(out[1], 1);
            const fs::path program = fs::read_symlink("/proc/self/exe").parent_path() / "device";
            execl(program.c_str(), "device", kind, nullptr);
            // Reached only when the program can't be started. _Exit leaves without running the
            // exit handlers copied from the test.
            std::_Exit(127);
        }
        // Without closing its own copies of the child's ends, the parent would never see the end
        // of the output when the child dies, and line() would wait for ever.
        close(in[0]);
        close(out[1]);
        input = in[1];
        output = fdopen(out[0], "r");
    }
    ~DeviceProgram()
    {
        kill(process, SIGKILL);
        // Collects the killed child, which would otherwise stay behind as a zombie.
        waitpid(process, nullptr, 0);
        std::fclose(output);
        close(input);
    }
    DeviceProgram(const DeviceProgram&) = delete;
    DeviceProgram& operator=(const DeviceProgram&) = delete;

    void type(const std::string& line) const
    {
        EXPECT_EQ(write(input, line.data(), line.size()), ssize_t(line.size()));
    }
    std::string line() const
    {
        char text[200] = "";
        kernel::hostCall([&] { return std::fgets(text, sizeof text, output); });
        return std::string(text).substr(0, std::strcspn(text, "\n"));
    }

private:
    pid_t process;
    int input;
    FILE* output;
};

}  // namespace

TEST_F(RemoteServices, ServeADeviceOnAPseudoTerminalThroughAReset)
{
    // Started once, outside both lives of the board, so the device runs on while the board is
    // reset. Its first line names the pseudo terminal.
    const DeviceProgram satellite("satellite");
    install();
    const std::string port = "port1=" + satellite.line();
    EXPECT_EQ(satellite.line(), "lamps, displays");
    const auto live = [&](int key) {
        board::start(folder.string(), {port});
        return kernel::run({}, [&] {
            PanelEnd panel;
            EXPECT_EQ(shellCall("RseStart 0"), OK);
            panel.next(200);
            EXPECT_EQ(panel.open(3, "/satpanel/serial", {1}), 0);
            EXPECT_TRUE(panel.activate(3));
            satellite.type("press 0," + std::to_string(key) + '\n');
            std::string said = "*";  // a device that has noticed the pause asks for its lamps
            // Ends with the first data other than the greeting, or with an empty string after 2000
            // ticks of silence, which then fails the comparison below.
            while (said == "*")
                said = panel.nextData(3, 2000);
            EXPECT_EQ(said, bytes({'P', 0, key}));
            EXPECT_EQ(panel.nextData(3, 1000), bytes({'R', 0, key}));
            // The key's number chooses the lamp: for key 5 the mask is 1 << 5 = 32, and the device
            // reports lamp 0/5.
            panel.sendData(3, bytes({'l', 0, 3, 1 << key, 0, 0}));
            EXPECT_EQ(satellite.line(), "lamps 0/" + std::to_string(key) + ", displays");
            // Failures noted in a forked life are lost to the test's own process, so they travel
            // in the exit status.
            return HasFailure() ? 1 : 0;
        });
    };
    // The first life ends in a process of its own by _Exit, with its session still open. No
    // destructor runs there, so the device that both lives share isn't killed with it.
    const pid_t firstLife = fork();
    if (firstLife == 0)
        std::_Exit(live(5));  // with the session running
    int status = 0;
    waitpid(firstLife, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(live(6), 0);
}
