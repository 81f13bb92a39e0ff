// Three devices as processes of their own, on the machine's own network: a panel with the master, and two others.
#include "tests/board/program.h"
#include "tests/installation/stick.h"
#include "tests/platform/net/lives.h"

#include <gtest/gtest.h>

namespace fs = std::filesystem;

// Each test has a new temporary folder, in which every program gets a subfolder for its
// partitions.
class MachineLanInstallation : public testing::Test {
protected:
    MachineLanInstallation()
    {
        networkSeparate();
        std::string name = (fs::temp_directory_path() / "devices.XXXXXX").string();
        // mkdtemp writes the final name over the X's, so it needs a string that can be changed.
        folder = mkdtemp(name.data());
    }
    // The programs are locals of the test body, so they are gone before their folders are deleted.
    ~MachineLanInstallation() override { fs::remove_all(folder); }

    static std::vector<std::string> device(const std::string& address, const std::string& module)
    {
        return {"--address",           address,     "--set", "password=key", "--set",     "flash1.status=2", "--set",
                "flash1.version=11 0", "--modules", module,  "--no-peer",    "--headless"};
    }

    fs::path folder;
};

TEST_F(MachineLanInstallation, OneDeviceIsUpdatedAndStartsWithItsNewSoftware)
{
    const fs::path package = packageWrite(folder / "stick");
    Program panel(folder / "panel", device("127.0.43.1", "instmaster"));
    panel.type("testCreate\n");
    std::vector<std::string> openToNfs = device("127.0.43.2", "instslave");
    openToNfs.insert(openToNfs.end(), {"--set", "install.nfs=1"});
    Program mixer(folder / "mixer", openToNfs);
    // The slaves are numbered as they appear. Waiting here before the recorder starts makes the
    // mixer slave 0 and the recorder slave 1, as the commands below assume.
    panel.until("slave 00 -> IP address : 127.0.43.2\n");
    Program recorder(folder / "recorder", device("127.0.43.3", "instslave"));
    panel.until("slave 01 -> IP address : 127.0.43.3\n");

    panel.type("stick \"" + (folder / "stick").string() + "\"\n");
    panel.until("InstSource : 1\n");
    panel.type("testGetAllAppIDs\n");
    panel.until("appID 0: 4410\n");
    // The first number is the slave: 1 is the recorder.
    panel.type("testStartInstall 1,0,0\n");
    panel.until("installation for slave 1 finished\n");
    EXPECT_TRUE(treeRead(folder / "recorder" / "flash2") == treeRead(package)) << "byte for byte";
    // Checked now, because the second installation fills this partition.
    EXPECT_TRUE(fs::is_empty(folder / "mixer" / "flash2"));

    panel.type("testReset 1,1\n");
    // The recorder has restarted from what was just installed.
    panel.until("slave 01 -> Partition: 2\n");
    panel.type("testReInit 23,0x4000\ntestStartInstall 0,0,0\n");  // the other one by NFS
    panel.until("installation for slave 0 finished\n");
    EXPECT_TRUE(treeRead(folder / "mixer" / "flash2") == treeRead(package));
    panel.type("showDB 1\n");
    // The text up to the marker is kept, as the versions are looked up in it.
    const std::string now = panel.until("lastErrMsg");
    EXPECT_NE(now.find("  version2    : 12\n  patch2      : 7\n"), now.npos) << now;
    EXPECT_NE(now.find("  kernelVersion  : 0012, 0002\n"), now.npos) << now;
    // All are told to exit before the first end is awaited.
    for (Program* const each : {&panel, &mixer, &recorder})
        each->type("exit\n");
    EXPECT_EQ(panel.end(), 0);
    EXPECT_EQ(mixer.end(), 0);
    EXPECT_EQ(recorder.end(), 0);
}

// A release is what a new board has. On this model the keys need their logic, and devices on serial lines a protocol.
TEST_F(MachineLanInstallation, APanelWorksOnWithANewRelease)
{
    constexpr const char* READY = "The panel is ready";
    Program panel(folder / "panel",
                  {"--address", "127.0.43.4", "--set", "type=14", "--set", "password=key", "--headless"});
    // The panel's own partition becomes the package, so it is copied only when the panel is up.
    panel.until(READY);
    const fs::path package = folder / "stick" / "sw4420.694" / "sw4410.694";
    fs::create_directories(package);
    fs::copy(folder / "panel" / "flash1", package, fs::copy_options::recursive);
    fileWrite(package / "patch.ver", "4410 694 1 0\n");
    // The list comes last, as it has to match the files, the new patch.ver included.
    packageList(package);

    panel.type("testCreate\nstick \"" + (folder / "stick").string() + "\"\n");
    panel.until("InstSource : 1\n");
    // No other device runs here, so slave 0 is the panel itself.
    panel.type("testStartInstall 0,0,0\n");
    panel.until("installation for slave 0 finished\n");
    panel.type("testReset 0,1\n");
    // The same words a second time show that the installed software has started.
    panel.until(READY);
    // The exit at the end lets rest read everything the panel says, the state of the lamp
    // included.
    panel.type("press 0x0011\nwait 60\nlamp 0x0011\nexit\n");
    const std::string said = panel.rest();
    EXPECT_NE(said.find("\n1\n"), said.npos) << "the key is lit: " << said;
    for (const char* const file : {"drv/line.1", "appli/devices.1"})
        EXPECT_TRUE(fs::exists(folder / "panel" / "flash2" / file)) << file;
    EXPECT_EQ(panel.end(), 0);
}
