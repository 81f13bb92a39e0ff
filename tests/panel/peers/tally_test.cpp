// On air means on air: whatever the M/Es show and however they feed each other, the lamps beside the buses tell exactly
// which of them are seen in the programme. A contact of the mainframe follows, and one of the panel starts a transition.

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/devices/external_keyer.h"
#include "com/messages/command.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/tally/gpi.h"
#include "com/tally/gpo.h"
#include "com/tally/tally.h"
#include "platform/board/outside.h"
#include "tests/panel/story.h"

#include <random>

namespace {

// The test tells the mainframe what to show, works out with show() what must be on air, and
// compares that with the tally model and the lamps.
class OnAir : public PanelStory {
protected:
    OnAir() : PanelStory(16) {}
};

constexpr int MES = 5, KEYERS = 4, ROWS = 4;  // the half M/E has no row of its own

struct Chosen {  // for an M/E
    u8 program = 0, preset = 0;
    bool isFading = false, isBlack = false;
    std::array<bool, KEYERS> keys{};
    std::array<u8, KEYERS> fills{};
};
using Programme = std::array<Chosen, MES>;

// Worked out anew, from what was chosen alone.
void show(const Programme& all, int me, std::set<std::pair<int, int>>& seen)
{
    // These numbers go into the pairs of seen: 1 is the program bus, 2 the preset bus, 3 to 6 the
    // fills of the keys. The test asks for 1 + bus, so the first two must keep this order.
    enum { PROGRAM = 1, PRESET, FIRST_FILL };
    // Input 0xA0 + n is the output of M/E n, so the sources of that M/E are followed too. A pair
    // that is in the set already goes no further, which ends loops: if M/E 0 and M/E 1 show each
    // other, {0, 1} and {1, 1} are entered, and back at M/E 0 the first pair is no longer new.
    const auto feed = [&](int source, u8 input) {
        const bool isNew = seen.insert({me, source}).second;
        if (const int other = input - 0xA0; isNew && other >= 0 && other < MES)
            show(all, other, seen);
    };
    const Chosen& own = all[static_cast<std::size_t>(me)];
    // A black M/E hides its own sources, yet the bus that shows it has been entered by the caller
    // and stays on air.
    if (own.isBlack)
        return;
    feed(PROGRAM, own.program);
    if (own.isFading)
        feed(PRESET, own.preset);
    for (std::size_t key = 0; key < KEYERS; ++key)
        if (own.keys[key])
            feed(FIRST_FILL + static_cast<int>(key), own.fills[key]);
}

}  // namespace

TEST_F(OnAir, TheLampsTellWhatIsSeenInTheProgramme)
{
    work([](peer::Mainframe& mainframe) {
        std::mt19937 chance(7);
        // One pick in three is the output of an M/E, 0xA0 to 0xA4, its own included, so chains and
        // loops can come up. The others are plain inputs from 1 to 20.
        const auto source = [&] {
            return static_cast<u8>(chance() % 3 == 0 ? 0xA0 + chance() % MES : 1 + chance() % 20);
        };
        for (int round = 0; round < 60; ++round) {
            Programme all;
            for (u8 me = 0; me < MES; ++me) {
                Chosen& own = all[me];
                own = {source(), source(), chance() % 3 == 0, chance() % 8 == 0, {}, {}};
                mainframe.set({me, 1}, CCrossbar::SetProgram, u32{own.program});
                mainframe.set({me, 1}, CCrossbar::SetPreset, u32{own.preset});
                // Either full or nothing, and sent in both cases, since an amount from the round
                // before would otherwise stay.
                const auto fade = [&](int component, bool isSeen) {
                    mainframe.set({me, CTransi::INSTANCE}, CTransi::VCAmount, static_cast<u8>(component),
                                  static_cast<s16>(isSeen ? VC_AMOUNT_MAX : 0));
                };
                fade(VC_BGND_PST, own.isFading);
                fade(VC_FTB, own.isBlack);
                for (u8 key = 0; key < KEYERS; ++key) {
                    own.keys[key] = chance() % 3 == 0;
                    own.fills[key] = source();
                    const TCmdDestObj keyer{me, static_cast<u8>(FIRST_KEYER + key)};
                    mainframe.set(keyer, CKey::FillSource, u32{own.fills[key]});
                    mainframe.set(keyer, CKey::KeySource, u32{1});
                    fade(VC_KEY_1 + key, own.keys[key]);
                }
            }
            look();
            std::set<std::pair<int, int>> seen;
            // Starts at the M/E whose output is the programme. What can't be reached from there
            // has no pair and must be dark.
            show(all, CD_PP, seen);
            const CTally* const tally = CDataBase::GetInstance()->GetEntry({CD_TALLY, 0});
            for (int me = 0; me < MES; ++me)
                for (int bus = 0; bus < 2; ++bus) {
                    const bool isSeen = seen.contains({me, 1 + bus});
                    EXPECT_EQ(tally->isOnAir(tallyBlockOf(me) + TALLY_PROGRAM + bus), isSeen) << "M/E " << me;
                    if (me < ROWS) {
                        // The M/E is the top digit of the address and the buses lie 4 apart: the
                        // preset bus of M/E 2 is 0x2000 | 0xF4 = 0x20F4.
                        EXPECT_EQ(isLit(static_cast<Address>(me << 12 | (0xF0 + 4 * bus))), isSeen)
                            << "round " << round << ", M/E " << me << ", bus " << bus;
                    }
                }
            if (HasFailure())
                return;
        }
        mainframe.takeCommands();
    });
}

TEST_F(OnAir, KeyersOutsideTheSwitcherCountToo)
{
    work([](peer::Mainframe& mainframe) {
        constexpr Address KEYER = 0x0413, ME1_PROGRAM = 0x10F0;
        // 0xA1 is the output of M/E 1, so this keyer brings it into the programme, and the lamp of
        // its program bus has to come and go with the keyer.
        mainframe.set({CD_PP, CExternKey::FIRST_INSTANCE}, CExternKey::FillSource, u32{0xA1});
        for (const bool isSeen : {true, false}) {
            mainframe.set({CD_PP, CTransi::INSTANCE}, CTransi::VCAmount, static_cast<u8>(VC_EXTERNAL_1),
                          static_cast<s16>(isSeen ? VC_AMOUNT_MAX : 0));
            look();
            EXPECT_EQ(isLit(KEYER), isSeen);
            EXPECT_EQ(isLit(ME1_PROGRAM), isSeen);
        }
    });
}

TEST_F(OnAir, ContactsFollowAndLead)
{
    work([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj OUTPUT{CD_GPO, 3}, INPUT{CD_GPI, 0x82};
        constexpr u8 FOLLOWS_TALLY = 0x19, ME2_ON_AIR = 0xA2;
        const auto ask = [](SendOptions to, TCmdDestObj object, u8 kw, auto... values) {
            const ModelLock lock;
            CCommandSender().Send(to, AC_SET_ABSOLUTE, object, kw, values...);
        };
        const CGPO* const output = CDataBase::GetInstance()->GetEntry(OUTPUT);
        ask(TO_MAINFRAME, OUTPUT, CGPO::Shape, u8{1});
        ask(TO_MAINFRAME, OUTPUT, CGPO::TriggerEvent, FOLLOWS_TALLY, u8{CD_TALLY}, u8{0}, u16{CTally::RED},
            static_cast<u16>(tallyBlockOf(CD_ME2) + TALLY_OUTPUT_A));
        look();
        EXPECT_EQ(output->record<TGPO>().status, 0);
        mainframe.set({CD_PP, 1}, CCrossbar::SetProgram, u32{ME2_ON_AIR});
        look();
        EXPECT_EQ(output->record<TGPO>().status, 1);

        // A pulse tells that the picture is seen now, and ends by itself.
        ask(TO_MAINFRAME, OUTPUT, CGPO::Shape, u8{0});
        ask(TO_MAINFRAME, OUTPUT, CGPO::PulseDuration, u8{50});
        // M/E 2 is on air already, and a pulse needs a change from off to on, so it has to leave
        // the programme first. Twenty ticks after its return the pulse still runs, and 200 later
        // it is over.
        for (const u32 source : {u32{1}, u32{ME2_ON_AIR}})
            mainframe.set({CD_PP, 1}, CCrossbar::SetProgram, source), taskDelay(20);
        EXPECT_EQ(output->record<TGPO>().status, 1);
        taskDelay(200);
        EXPECT_EQ(output->record<TGPO>().status, 0);

        // An automatic transition of the second M/E, when the second contact closes.
        constexpr u16 AUTO_OF_ME1 = 0x200;
        ask(TO_SELF, INPUT, CGPI::Function, AUTO_OF_ME1);
        ask(TO_SELF, INPUT, CGPI::Enable, u8{1});
        look();
        // Drops what the setting up has caused, so that the next text holds just what the contact
        // does.
        mainframe.takeCommands();
        // One bit for a contact: 2 closes the second one, 0 opens it again.
        board::contacts(2);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "event ME1_TRANSI 5: 00\n");
        board::contacts(0);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "") << "it fires when it closes";

        // It works for its own application, whichever the operator works in.
        const auto workIn = [](unsigned application) {
            const ModelLock lock;
            CDataBase::GetInstance()->SetCurrentAppNo(application);
        };
        workIn(3);
        board::contacts(2);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "event ME1_TRANSI 5: 00\n");
        workIn(0);
        constexpr u16 ALL_OF_APPLICATION = 0x1010;
        ask(TO_SELF, INPUT, CGPI::Function, ALL_OF_APPLICATION);
        // The contact is still closed from the last step, so it opens first; without that there
        // would be no closing to react to.
        board::contacts(0);
        look();
        board::contacts(2);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set DEF_APP_MEMO 2 = 2\n");

        // A contact that stands for tally tells its level.
        ask(TO_SELF, INPUT, CGPI::Function, u16{0});
        ask(TO_SELF, INPUT, CGPI::Edge, u8{CGPI::EITHER});
        // The first byte holds the class in its upper three bits and below it the count of bytes
        // that follow, 20 = 21 - 1. These are three for object and keyword, then 17 of data, which
        // stay zero here.
        std::array<u8, 21> tally{AC_SET_ABSOLUTE << 5 | 20, CD_TALLY, 0, 1};
        ask(TO_SELF, INPUT, CGPI::Command, tally);
        look();
        // 9 + 8 = 17 bytes of data: the first nine stay as given, the last eight carry the level.
        // The contact is still closed from before, so the level is told without a new movement.
        const std::string told = "set TallyOverAll 1 = 00 00 00 00 00 00 00 00 00 ";
        EXPECT_EQ(mainframe.takeCommands(), told + "ff ff ff ff ff ff ff ff\n");
        board::contacts(0);
        look();
        EXPECT_EQ(mainframe.takeCommands(), told + "00 00 00 00 00 00 00 00\n");
    });
}
