// The panel's own outputs: their settings come from the environment file and go back there.

#include "com/core/scheduler.h"
#include "com/settings/environment_file.h"
#include "com/tally/gpo.h"
#include "tests/com/core/all_objects.h"
#include "tests/com/core/board_test.h"
#include "tests/com/messages/tell.h"

namespace {

class GpoTest : public BoardTest {
protected:
    // The panel's first output, as it stands after the start.
    void runOutput(std::string_view settings, const std::function<void(CGPO&)>& body)
    {
        run([&] {
            io::writeWhole("/ramdisk/envir_cp.ini", settings);
            createAllObjects();
            CGPO* const output = CDataBase::GetInstance()->GetEntry({CD_GPO, 0x81});
            output->InitEnvironmentSettings();
            output->DriveEnvirAndAppli();
            body(*output);
            CDataBase::DeleteInstance();
        });
    }

    static void send(CGPO& output, u8 kw, EArgClass argumentClass, std::vector<u8> data = {})
    {
        tell(output, kw, data, argumentClass, Tell::driven);
    }

    static std::string section(CGPO& output)
    {
        const std::unique_ptr<FILE, io::Closer> file(io::fopen("/ramdisk/section", "w"));
        return output.SaveEnvironmentSettings(file.get()) == 0
                   ? "none"
                   : (std::fflush(file.get()), contents("/ramdisk/section"));
    }
};

TEST_F(GpoTest, TakesItsSettingsFromTheFileAndWritesThemBack)
{
    runOutput("device:PANEL\r\n\r\n[PGO10]\r\nShape=Pulse\r\n[PGO1]\r\n ; Shape = Pulse\r\nShape = Static ; level\r\n"
              "IdleState=Ajar\r\nPulseDuration=300\r\nPulseDuration=7\r\n",
              [&](CGPO& output) {
                  const std::string text = "[PGO1]\r\nShape=Static\r\nIdleState=Open\r\nPulseDuration=255\r\n"
                                           "AttachedInput=0\r\n";
                  EXPECT_EQ(section(output), text);
                  send(output, CGPO::PulseDuration, AC_SET_ABSOLUTE, {9});
                  send(output, CGPO::PulseDuration, AC_ANSWER, {3});  // the panel decides for itself
                  send(output, CGPO::Shape, AC_INCREMENT, {1});
                  const std::string changed = section(output);
                  EXPECT_NE(changed.find("Shape=Pulse\r\n"), changed.npos);
                  EXPECT_NE(changed.find("PulseDuration=9\r\n"), changed.npos);

                  io::writeWhole("/ramdisk/envir_cp.ini", changed);
                  InvalidateEnvironmentCache();
                  output.InitEnvironmentSettings();
                  EXPECT_EQ(section(output), changed);

                  CGPO* const mirror = CDataBase::GetInstance()->GetEntry({CD_GPO, 1});
                  EXPECT_EQ(section(*mirror), "none");
              });
}

TEST_F(GpoTest, ClosesForAPulseOrUntilTheNextTrigger)
{
    runOutput("[PGO1]\r\nPulseDuration=9\r\n", [&](CGPO& output) {
        const auto after = [&](int ticks) {
            for (int i = 0; i < ticks; ++i) {
                taskDelay(1);
                CTickScheduler::GetInstance()->Execute(0, 0, 0);
            }
            return board::outputs();
        };
        output.record<TGPO>().enabled = 0;
        send(output, CGPO::Trigger, AC_EVENT);
        EXPECT_EQ(after(1), 0);
        output.record<TGPO>().enabled = 1;
        send(output, CGPO::Trigger, AC_EVENT);
        EXPECT_EQ(after(1), 1);
        EXPECT_EQ(after(38), 1);  // 9 of 45 fields a second are 40 ticks
        EXPECT_EQ(after(3), 0);

        send(output, CGPO::Shape, AC_SET_ABSOLUTE, {1});
        send(output, CGPO::Trigger, AC_EVENT);
        EXPECT_EQ(after(100), 1);
        send(output, CGPO::Trigger, AC_EVENT);
        EXPECT_EQ(after(1), 0);
        send(output, CGPO::Trigger, AC_EVENT);
        send(output, CGPO::Shape, AC_SET_ABSOLUTE, {0});
        EXPECT_EQ(after(1), 0);
    });
}

TEST_F(GpoTest, KeepsTheEventItFollows)
{
    runOutput("", [&](CGPO& output) {
        const UCdCoPlus& event = output.record<TGPOApplication>().trigger;
        send(output, CGPO::TriggerEvent, AC_SET_ABSOLUTE, {0x19, CD_TALLY, 0, 2, 0, 44, 1});
        EXPECT_EQ(std::tuple(event.code, event.source.cd, event.value1 + 0, event.value2 + 0),
                  std::tuple(0x19, CD_TALLY, 2, 300));
        send(output, CGPO::TriggerEvent, AC_SET_ABSOLUTE, {0xFF, CD_TALLY, 0, 2, 0, 44, 1});
        EXPECT_EQ(std::tuple(event.code, event.value1 + 0, event.value2 + 0), std::tuple(0xFF, 0, 0));
    });
}

}  // namespace
