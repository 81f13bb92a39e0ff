// Whatever comes from the network or the stick, both ends go on, and nothing leaves its folder.
#include "tests/installation/installation_test.h"

#include "platform/board/sys.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"
#include "tests/setting.h"

#include <random>

namespace fs = std::filesystem;

namespace {

// Floods a panel that runs master and slave at once with random, nearly valid datagrams, and
// offers a master packages whose file names try to leave their folder. Chance turns a seed into
// draws, so a failing run can be repeated from the seed in its trace; nonsense makes one datagram
// out of such draws. Afterwards both ends must still do their work, and the simulated disks are
// searched for files in a wrong place.
class Chance {
public:
    explicit Chance(unsigned seed) : numbers(seed) {}
    // Gives 0 to limit - 1. The limit must not be 0, since it is divided by.
    unsigned below(unsigned limit) { return static_cast<unsigned>(numbers() % limit); }
    template <class Value, std::size_t count>
    Value of(const Value (&values)[count])
    {
        return values[below(count)];
    }

private:
    std::mt19937 numbers;
};

// Nearly a datagram: of a known kind with any contents, sometimes damaged. What restarts the device or gives it another
// address is left out, since it is right to obey.
std::string nonsense(Chance& chance, const Peer& peer)
{
    constexpr u8 COMMANDS[] = {0,  1,  2,  3,  7,  34, 36, 37, 38, 39, 40, 49, 50, 52,  53,  54,
                               55, 56, 65, 66, 67, 68, 69, 70, 71, 81, 82, 83, 84, 113, 114, 128};
    // A value that stands here more than once is drawn more often: 2 and 3 have three chances in
    // twelve each.
    constexpr u8 TYPES[] = {1, 2, 2, 2, 3, 3, 3, 4, 5, 6, 7, 99};
    // Paths that climb out of the partition, format directives, and a line break that would begin
    // a second FTP command if it were passed on.
    constexpr const char* TEXTS[] = {"/flash2", "/flash1/../ramdisk", "..", "/bd", "%s%n%s", "/flash2\r\nDELE x", ""};
    Y2YDatagram made = peer.datagram(Y2YMsgType{chance.of(TYPES)}, chance.of(COMMANDS));
    // A reply carries the answered bit; the other types get it once in eight, where it doesn't
    // belong.
    if (made.type == Y2Y_REPLY || chance.below(8) == 0)
        made.command |= Y2Y_ANSWERED;
    // 30 senders are more than the 24 slots, so the master can run out of them.
    made.sourceMac[5] = static_cast<u8>(chance.below(30));
    if (chance.below(2) != 0 && made.command != Y2Y_IP_ADDRESS)
        made.destinationMac = DEVICE_MAC;
    // Two bytes in three are 0 to 3, which are likelier to name a real slot or partition than a
    // draw from the whole range.
    for (u8& each : made.parameters)
        each = static_cast<u8>(chance.below(3) != 0 ? chance.below(4) : chance.below(256));
    if (chance.below(4) == 0)
        std::ranges::copy(bytes(std::string(chance.of(TEXTS))), made.parameters.begin());
    // Drawn without regard to the contents, so it can claim more or less than there is.
    made.count = static_cast<u8>(chance.below(256));
    // Has to come after the random filling, which would overwrite it.
    if (made.command == Y2Y_REINIT)
        made.parameters[1] = made.parameters[2] = 0;
    std::string text(reinterpret_cast<const char*>(&made), sizeof made);
    // One in twenty gets a length of 0 to 199, cut off or lengthened with zero bytes.
    if (chance.below(20) == 0)
        text.resize(chance.below(200));
    return text;
}

}  // namespace

TEST_F(InstallationTest, AnyDatagramIsSurvived)
{
    packageWrite(stick);
    const std::string onStick = treeRead(stick);
    for (const unsigned seed : seedsOf(4)) {
        SCOPED_TRACE("SEED=" + std::to_string(seed));
        const int result = liveOnLan(
            [&] {
                Chance chance(seed);
                shellCall("CreateConfigMaster");
                shellCall("CreateConfigSlave");
                Menu menu;
                plug();
                Peer toMaster(1, Y2Y_SLAVE_PORT, Y2Y_MASTER_PORT), toSlave(2, Y2Y_MASTER_PORT, Y2Y_SLAVE_PORT);
                for (int i = 0; i < 5000; ++i) {
                    const Peer& peer = chance.below(2) != 0 ? toMaster : toSlave;
                    peer.sendBytes(DEVICE, nonsense(chance, peer));
                    // Three in four are followed by the next at once, so they also come in bursts.
                    if (chance.below(4) == 0)
                        taskDelay(static_cast<int>(chance.below(40)));
                    if (chance.below(50) == 0)
                        menu.master.StartInstallation(static_cast<int>(chance.below(24)), 0, 2);
                    menu.master.GetSlaveEvents(static_cast<int>(chance.below(24)));
                }
                // Both still do their work.
                taskDelay(120 * SECOND);
                // Drops what came during the flood, so that the answer heard belongs to the
                // question below.
                toSlave.forget();
                toSlave.send(DEVICE, Y2Y_REQUEST, Y2Y_SHORT_ALIVE, {0});
                const auto answer = toSlave.hear(2 * SECOND);
                EXPECT_TRUE(answer && answer->command == 0x82);
                // Of all the senders, only the panel's own slave may be left.
                EXPECT_TRUE(comes([&] { return menu.master.GetSlaveCount() == 1; }));
            },
            {"flash1.status=2"});
        // A panel that restarted would end with another result.
        EXPECT_EQ(result, 0);
        EXPECT_TRUE(treeRead(stick) == onStick);
        for (const fs::directory_entry& entry : fs::directory_iterator(folder))
            EXPECT_TRUE(
                std::string(" flash0 flash1 flash2 flash3 ramdisk appdisk stick rdNfsHash rdEnviron board.ini kept.bin "
                            "kept.14.bin eeprom.bin ")
                    .find(' ' + entry.path().filename().string() + ' ') != std::string::npos)
                << entry.path();
    }
}

TEST_F(InstallationTest, NamesOnTheStickStayInTheirFolder)
{
    for (const bool viaFtp : {true, false})
        for (const char* const name :
             {"..\\..\\evil", "x\nD /evil\nF 4 evil", "x\r\nDELE panel.out", "...", ".evil/file"}) {
            SCOPED_TRACE(name);
            // A file from the round before would otherwise be found again and blamed on this name.
            fs::remove_all(stick);
            fs::remove_all(folder / "disk");
            const fs::path package = packageWrite(stick);
            fileWrite(package / name, "evil");
            // The list is made after the odd file is written, so that it belongs to the package.
            packageList(package);
            liveOnLan([&] {
                Device device(1);
                device.partitionAdd(folder / "disk");
                on(device.board, [] { return nfsdInit(1, 1, 25, 0, 0, 0) == OK && nfsExport("/flash2") == OK; });
                shellCall("CreateConfigMaster");
                Menu menu;
                plug();
                if (!viaFtp)
                    menu.master.SendReInit(23, 0x4000);
                taskDelay(SECOND);
                // Refusing the package is as good as copying it; what counts is where files end
                // up.
                if (menu.master.StartInstallation(0, 0, 2))
                    taskDelay(60 * SECOND);
            });
            for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
                const std::string path = fs::relative(entry.path(), folder).string();
                EXPECT_TRUE(path.find("evil") == path.npos || path.starts_with("stick/") ||
                            path.starts_with("disk/flash2/.evil"))
                    << path;
            }
        }
}
