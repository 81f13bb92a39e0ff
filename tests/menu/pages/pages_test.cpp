/*
 * Checks the menu's pages from the outside: the tests run inside onPanel, open a page by its
 * identifier, by touch or by a request of the panel, and compare its title, its picture and the
 * commands it sends. A touch yields a command, and the switcher's values come separately through
 * menu.report. Calls of sent() without a check empty the record, so that the next one holds just
 * what the steps in between caused. The assignment of digipots and positioner lives in panelState,
 * which the menu and the tests share.
 */
#include "menu/pages/pages.h"
#include "panel/areas/auto_delegation.h"
#include "panel/settings/control_panel.h"

#include "com/effects/channel.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/system/diagnosis.h"
#include "com/system/system.h"
#include "menu/device_control/slave_events.h"
#include "menu/widgets/table.h"
#include "tests/menu/device_control/master.h"
#include "tests/menu/hand.h"
#include "tests/menu/pages/panel_menu.h"

#include <bit>
#include <ranges>

namespace {

constexpr TCmdDestObj APPLICATION{CD_APPLICATION, 0};

// The assignment of a digipot is spread over three parallel arrays, and they have to match
// together: the same kw is used for key 1 and key 3, and co tells them apart. A free digipot holds
// zeros, so {0, 0} with kw 0 asks for that.
bool turns(int digipot, TCmdDestObj object, u8 kw)
{
    const TPanelStatic::Digipots& digipots = panelState().now.digipots;
    return digipots.cd[digipot] == object.cd && digipots.co[digipot] == object.co && digipots.kw[digipot] == kw;
}

}  // namespace

TEST(Pages, ShowOnlyWhatTheSwitcherAnswers)
{
    onPanel([](PanelMenu& menu) {
        EXPECT_LOOK("home");
        menu.tap(70, 140);  // Install
        EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_INSTALL_CALIBRATION);
        menu.open(MID_HOME);
        Master master;
        s_master = &master;
        for (const bool hasStick : {false, true}) {
            master.hasStick = hasStick;
            // The same event comes twice, and hasStick alone makes the difference: with false the
            // home page stays, with true the menu goes to Device Control by itself.
            CYMSlaveEventDispatcher::GetInstance()->receiveEvent(24, CYMSlaveEventDispatcher::WHOLE);
            settle(menu.application);
            EXPECT_EQ(menu.home().GetCurrentDlgID(), hasStick ? MID_DEVICE_CONTROL : MID_HOME);
        }
        menu.open(MID_HOME);
        // The pointer leads to a local object, so it is taken back before that goes out of scope.
        s_master = nullptr;
        menu.tap(170, 140);  // Config
        EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_CONFIG_APPLI_CONTROL);
        menu.open(MID_CONFIG_MISC);
        EXPECT_LOOK("config_misc");
        menu.sent();

        auto* button = dynamic_cast<CYMButton*>(menu.find("Auto\nAux PVW"));
        menu.tap("Auto\nAux PVW");
        EXPECT_EQ(menu.sent(), "23/0.26(1) 01");
        // The button shows what the switcher has reported and not that it was touched, so it is
        // still up between the command and the answer.
        EXPECT_EQ(dynamic_cast<Shown*>(button)->look.pressed, false);
        menu.report(APPLICATION, 0x26, {1});
        EXPECT_EQ(dynamic_cast<Shown*>(button)->look.pressed, true);
        // The second report brings the value 1 that is already shown. After a pause in which a
        // late redraw would still be counted, the number of copies has to be the same.
        const unsigned copies = screen::copies();
        menu.report(APPLICATION, 0x26, {1});
        taskDelay(10);
        EXPECT_EQ(screen::copies(), copies) << "nothing looks different";

        menu.tap("Select Coupled ME");
        EXPECT_LOOK("config_misc_popup");
        menu.tap(300, 60);  // outside
        EXPECT_EQ(menu.textAt("Select Coupled ME"), "None");

        // 49 buses have no room in a popup.
        menu.meanwhile([] {
            EXPECT_LOOK("config_misc_dialog");
            screen::tap(100, 160);  // Aux 3
            screen::tap(450, 420);  // OK
        });
        // The operator's task is already waiting when the tap below opens the dialog. Started
        // after the tap it would be too late, since the dialog holds up the task that opened it.
        menu.sent();
        menu.tap("Select Aux PVW Bus");
        EXPECT_EQ(menu.sent(), "23/0.25(1) 03");
    });
}

// The operator has asked for it on the Device Control page, and works on another one meanwhile.
TEST(Pages, TellHowAnUpdateOfADevicesLogicHasEnded)
{
    onPanel([](PanelMenu& menu) {
        Master master;
        master.devices[3] = {CONTROL_PANEL, 14, 0, "Panel A", "10.0.0.31"};
        s_master = &master;
        // The dispatcher takes the number of a bit, while the constants are masks: a mask of 8 is
        // passed on as 3. The 3 in front is the device, the same index as in master.devices.
        const auto tell = [&](u32 change) {
            CYMSlaveEventDispatcher::GetInstance()->receiveEvent(3, static_cast<unsigned>(std::countr_zero(change)));
            settle(menu.application);
        };
        menu.open(MID_ME_MAIN);
        tell(SLAVE_ERROR);  // any other one is told when he comes back

        master.errorCode = 0xE0000008;
        menu.meanwhile([] {
            workOn(Last::ME, CD_ME2);  // at the panel
            taskDelay(10);
            EXPECT_TRUE(hand::sees("Error e0000008 from device 10.0.0.31:")) << hand::screen();
            hand::touch("OK");
        });
        tell(SLAVE_ERROR);
        EXPECT_EQ(master.take(), "");

        for (const bool isLeft : {false, true}) {
            // meanwhile takes a plain function pointer, so its lambda can't capture isLeft. A
            // static variable needs no capture and carries the choice into the other task.
            static bool leaves;
            leaves = isLeft;
            menu.meanwhile([] {
                EXPECT_TRUE(hand::sees("Device 10.0.0.31:\nCPLD update is finished.")) << hand::screen();
                if (leaves)
                    CYMenuHome::GetInstance()->GotoDialogDelayed(MID_HOME);
                else
                    hand::touch("OK");
            });
            tell(SLAVE_LOGIC_UPDATE_ENDS);
            // Both ways out of the message, its OK and a change of page, have to lead to one reset
            // of device 3.
            EXPECT_EQ(master.take(), "reset 3 0") << "until then the panel does nothing else";
            EXPECT_EQ(menu.home().GetCurrentDlgID(), isLeft ? MID_HOME : MID_ME_MAIN);
        }
        s_master = nullptr;
    });
}

// The operator goes to another object on the panel.
TEST(Pages, FollowThePanel)
{
    onPanel([](PanelMenu& menu) {
        const auto worksOn = [&](u8 cd, u8 co, int page) {
            EXPECT_TRUE(CAutoDelegation::DelegateToYMenu({cd, co, page}));
            settle(menu.application);
        };
        // Keys count from 0x20, so 0x22 is key 3. Wipes count from 0x10, so 0x11 is wipe 2, and
        // key wipes from 0x18.
        worksOn(CD_ME1, 0x22, MID_KEY_MODE);
        EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_KEY_MODE);
        EXPECT_EQ(menu.title(), "ME1 Key 3 - Mode - Luminance Key");
        const CYMMOMenu* const page = menu.home().GetPage();
        worksOn(CD_ME1, 0x22, MID_KEY_MODE);
        EXPECT_EQ(menu.home().GetPage(), page) << "nothing new";
        worksOn(CD_ME1, 0x18, MID_WIPES);
        EXPECT_EQ(menu.title(), "ME1 Key Wipe 1 - Pattern Select - Basic + ...");
        menu.open(MID_ME_WIPE_TRANS);
        // The wipe transition has 16 as its source, which is 0x10, wipe 1. The request for 0x11
        // has to win over that, or the title would say Wipe 1.
        menu.report({CD_ME1, 8}, CTransi::ColorPatternSource, {16});
        worksOn(CD_ME1, 0x11, MID_WIPES);
        EXPECT_EQ(menu.title(), "ME1 Wipe 2 - Pattern Select - Basic + ...")
            << "not the one that the page before showed";
        worksOn(CD_ME1, 0x18, MID_WIPES);

        worksOn(CD_ME1, 0x21, MID_KEY_MODE);
        menu.open(MID_DPM);
        worksOn(CD_HALF_ME, 0x20, MID_KEY_MODE);
        EXPECT_EQ(menu.title(), "MEh Key 1 - Mode - Luminance Key") << "it has no effects, but keys";
        worksOn(CD_ME1, 0x18, MID_WIPES);

        // With the lock on, the request brings ME2 but neither its page nor its key: the pattern
        // page of key wipe 1 stays and goes over to ME2.
        menu.home().ToggleMenuLock();
        worksOn(CD_ME2, 0x21, MID_KEY_MASK);
        EXPECT_EQ(menu.title(), "ME2 Key Wipe 1 - Pattern Select - Basic + ...") << "only the M/E follows";
        menu.home().ToggleMenuLock();

        // Both requests come before the menu has handled either. The first names wipe 2 and the
        // page, the second just the M/E, and the result joins them.
        EXPECT_TRUE(CAutoDelegation::DelegateToYMenu({CD_ME1, 0x11, MID_WIPES}));
        EXPECT_TRUE(CAutoDelegation::DelegateToYMenu({CD_ME2}));
        settle(menu.application);
        EXPECT_TRUE(menu.title().starts_with("ME2 Wipe 2 - ")) << menu.title() << ": neither is lost with the other";

        worksOn(CD_ME1, 0x22, MID_KEY_MODE);
        // The mask has five bits per panel, so the bit is five times the number of the panel plus
        // the M/E. Clearing it takes ME1 from the menu while ME1 is shown, and the menu has to go
        // to PP.
        constexpr int ME1_OF_MENU = 5 * CControlpanelState::MENU_PANEL + CD_ME1;
        panelState().application->meDelEnableMask = panelState().application->meDelEnableMask & ~(1 << ME1_OF_MENU);
        EXPECT_TRUE(CMpControlPanel::find()->CheckMEDelegation());
        settle(menu.application);
        EXPECT_EQ(menu.title(), "PP Key 1 - Mode - Luminance Key") << "the one that the keys work on there";
    });
}

// Whatever the switcher does meanwhile: each page has a way to it, and a key leads to the page that was put on it.
TEST(Pages, AreOpenedFromHomeAndByTheOperatorsKeys)
{
    struct Switcher {
        const char* name;
        MainframeType mainframe;
        u8 me, keyMode, recursion;
    };
    constexpr u8 LUMINANCE = 0x20, PRESET_PATTERN = 0x60, FREEZE = 2, TRAILS = 1;
    constexpr Switcher SWITCHERS[]{
        {"HD", NORVEX_HD_MAINFRAME, CD_PP, LUMINANCE, FREEZE},
        {"preset pattern", NORVEX_HD_MAINFRAME, CD_PP, PRESET_PATTERN, TRAILS},
        {"half M/E", NORVEX_HD_MAINFRAME, CD_HALF_ME, LUMINANCE, FREEZE},
        {"SD", NORVEX_SD_MAINFRAME, CD_PP, LUMINANCE, FREEZE},
    };
    // clang-format off
    constexpr std::pair<int, const char*> FAMILIES[]{
        {MID_CONFIG, "Config"}, {MID_KEYERS, "Keyers"}, {MID_ME, "M/E"}, {MID_YUV_CORR, "YUV\nCorr."},
        {MID_RGB_CORR, "RGB\nCorr."}, {MID_DPM, "DPM"}, {MID_WIPES, "Wipes"}, {MID_MEDIA_PLAYER, "Media\nPlayer"},
        {MID_PBUS, "P-Bus"}, {MID_EMEM, "M/E\nE-Mem"},
    };
    // clang-format on
    onPanel([&](PanelMenu& menu) {
        constexpr int USER_KEY = 4;  // the first one
        taskDelay(100);
        CYMenuHome& home = menu.home();
        TPanelStatic& panel = panelState().now;
        auto& page = panelState().chosen.userMenu[0];
        // Describes what is open by its title and the number of its layout, with 0 for a page
        // without a layout function. Two layouts under one title thus count as different.
        const auto shown = [&] {
            const CYMMOMenu* const now = home.GetPage();
            const Page* const rows = now ? &now->GetPage() : nullptr;
            return now ? menu.title() + " /" + std::to_string(rows->layout ? rows->layout() : 0) : "Home";
        };
        // The message names what has changed but carries no value, so the callers below write that
        // into the panel's state first.
        const auto tell = [&](u8 kw) {
            CYMMsgDispatcher::GetInstance()->receiveMsg(PanelObject::ADDRESS, kw);
            settle(menu.application);
        };
        for (const auto& [name, mainframe, me, keyMode, recursion] : SWITCHERS) {
            SCOPED_TRACE(name);
            attachTo(mainframe);
            workOn(Last::ME, me);
            menu.report({me, 32}, CKey::KeyModeDisplay, {keyMode});
            if (me != CD_HALF_ME)
                menu.report({me, 0xA1}, CTECommonVidObj::ORMode, {recursion});
            for (const auto& [family, text] : FAMILIES) {
                const bool isThere = me != CD_HALF_ME || (family != MID_DPM && family != MID_WIPES);
                menu.open(MID_HOME);
                EXPECT_EQ(hand::canTouch(text), isThere) << text;
                if (isThere)
                    menu.touch(text);
                EXPECT_EQ(home.GetCurrentDlgID() & MID_FAMILY, isThere ? family : int{MID_HOME}) << text;
            }
            menu.open(MID_EMEM_ME);  // which memory these pages are about, their identifiers don't say
            std::vector<std::pair<u32, std::string>> stored;
            // The range of identifiers also holds some without a page for this switcher, which
            // HasPage sorts out.
            for (int id = MID_AUX; id <= MID_WIPES; ++id)
                if (id != MID_DEVICE_CONTROL && id != MID_EMEM_MASTER && home.HasPage(id)) {
                    menu.open(id);
                    // A long press stores the page that is open. Bit 4 is user key 4, whose entry
                    // is userMenu[0], and as page is a reference to that entry, the stored
                    // identifier can be read right after the message.
                    panel.longButtonState = 1 << USER_KEY;
                    tell(PanelObject::YMenuLongButton);
                    stored.emplace_back(page, shown());
                }
            // If HasPage refused nearly everything, the loop below would pass with hardly anything
            // compared.
            EXPECT_GT(stored.size(), 60u);
            for (const auto& [id, was] : stored | std::views::reverse) {
                page = id;
                panel.buttonCount[USER_KEY] += 2;  // pressed and released
                tell(PanelObject::YMenuButton);
                EXPECT_EQ(shown(), was) << std::hex << id;
            }
            // The next round attaches another switcher after these pages were shown, and its
            // family keys have to open a page that exists there.
            for (const int shownLast : {MID_KEY_MASK, MID_ME_WIPE_TRANS, MID_RGB_CORR_BUS})
                menu.open(shownLast);  // not every switcher has it
        }
    });
}

TEST(Pages, TitleTellsOfErrors)
{
    onPanel([](PanelMenu& menu) {
        constexpr TCmdDestObj MAINFRAME{CD_SYSTEM, 4};
        menu.open(MID_CONFIG_MISC);
        EXPECT_EQ(menu.home().Warning(), CYMMenuHost::NO_WARNING);
        const unsigned copies = screen::copies();
        // These values raise ERRORS. A 1 in the third byte, with the others unchanged, makes it
        // FATAL_ERRORS.
        menu.report(MAINFRAME, CDiagnoseBase::Diagnostics, {3, 0, 0, 0});
        taskDelay(10);
        settle(menu.application);
        EXPECT_EQ(menu.home().Warning(), CYMMenuHost::ERRORS);
        EXPECT_GT(screen::copies(), copies) << "the icons show at once";
        menu.report(MAINFRAME, CDiagnoseBase::Diagnostics, {3, 0, 1, 0});
        EXPECT_EQ(menu.home().Warning(), CYMMenuHost::FATAL_ERRORS);
    });
}

TEST(Pages, FollowKeyerAndKeyMode)
{
    onPanel([](PanelMenu& menu) {
        constexpr TCmdDestObj KEY1{CD_PP, 32}, KEY3{CD_PP, 34};
        menu.open(MID_KEY_MODE);
        EXPECT_EQ(menu.title(), "PP Key 1 - Mode - Luminance Key");
        EXPECT_LOOK("key_mode");
        // The digipots follow the key, its mode and the open group: digipot 1 goes from the gain
        // of key 1 to that of key 3, then to the density, then to the size.
        EXPECT_TRUE(turns(1, KEY1, CKey::GainLumKey));

        workOn(Last::KEY, 34);
        settle(menu.application);
        EXPECT_EQ(menu.title(), "PP Key 3 - Mode - Luminance Key");
        EXPECT_TRUE(turns(1, KEY3, CKey::GainLumKey));
        menu.report(KEY3, CKey::CDLuminanceKey, {1});  // somebody else changes to clip high and low
        EXPECT_TRUE(turns(1, KEY3, CKey::DensityLumKey));

        menu.tap(250, 210);  // the group with size and position
        EXPECT_TRUE(turns(1, KEY3, CKey::PSSSize));
        menu.open(MID_HOME);
        EXPECT_TRUE(turns(1, {0, 0}, 0)) << "the digipots are free";
    });
}

TEST(Pages, EachKeyModeHasItsControls)
{
    onPanel([](PanelMenu& menu) {
        constexpr TCmdDestObj KEY{CD_PP, 32};
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        menu.open(MID_KEY_MODE);
        menu.sent();
        menu.tap("Key Mode");
        menu.tap(150 + 20, 103 + 60 + 80 + 20);  // Chroma Key
        EXPECT_EQ(menu.sent(), "0/20.1(1) 01");
        // The touch has just sent a command. Title and controls turn to chroma with this report of
        // the mode.
        menu.report(KEY, CKey::KeyModeDisplay, {0x10});
        EXPECT_EQ(menu.title(), "PP Key 1 - Mode - Chroma Key");
        EXPECT_LOOK("key_mode_chroma");

        menu.report(KEY, CKey::KeyModeDisplay, {0x60});
        menu.sent();
        // 17 is 0x11, wipe 2 of PP, and the command to the positioner names that object as 00 11
        // in its second and third byte.
        menu.report(KEY, CKey::PresetPatternType, {17});  // whoever has chosen it
        EXPECT_EQ(menu.sent(), "21/1.21(1) 04 00 11 14 00") << "the positioner moves what is new";
        // The positioner gets a new object when the pattern changes. The same report again, or
        // leaving and reopening the page, is no change.
        menu.report(KEY, CKey::PresetPatternType, {17});
        menu.open(MID_HOME);
        menu.open(MID_KEY_MODE);
        EXPECT_EQ(menu.sent(), "") << "nothing is new";
        menu.report({CD_PP, 17}, CWipe::PatternNo, {42, 0});
        EXPECT_EQ(menu.title(), "PP Key 1 - Mode - Preset Pattern");
        EXPECT_LOOK("key_mode_pattern");
        menu.sent();
        menu.tap("Position");
        EXPECT_EQ(menu.sent(), "0/11.11(1) 01 | 21/1.21(1) 04 00 11 00 00") << "the positioner moves that wipe";

        menu.report(KEY, CKey::PresetPatternType, {15});
        EXPECT_EQ(menu.find("Position"), nullptr) << "a box has no wipe";
        EXPECT_TRUE(turns(3, KEY, CKey::KeyOpacity));

        menu.sent();
        menu.report(KEY, CKey::KeyModeDisplay, {0x50});  // a pattern of a mainframe without a recorder
        EXPECT_EQ(menu.title(), "PP Key 1 - Mode");
        EXPECT_EQ(menu.sent(), "") << "the positioner stays";
        // Live mode has a title without the name of the page. It is a toggle in the menu's single
        // home object, so the second call below puts it back.
        menu.home().ToggleLiveMode();
        settle(menu.application);
        EXPECT_EQ(menu.title(), "PP Key 1");
        for (const int knob : {0, 1, 2})
            EXPECT_TRUE(turns(knob, {0, 0}, 0)) << "it has no levels";
        menu.home().ToggleLiveMode();
    });
}

TEST(Pages, MasksAndMattesFollowTheirSources)
{
    onPanel([](PanelMenu& menu) {
        constexpr TCmdDestObj KEY{CD_PP, 32};
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        // As a source 15 is a box, 16 and 17 are wipes and 5 is a utility bus. The two masks begin
        // with different kinds, so their controls differ.
        menu.report(KEY, CKey::MaskType, {15});
        menu.report(KEY, CKey::InhibitMaskType, {16});
        menu.open(MID_KEY_MASK);
        EXPECT_EQ(menu.title(), "PP Key 1 - Mask");
        EXPECT_LOOK("key_mask");
        EXPECT_TRUE(turns(0, KEY, CKey::InhibitMaskSize));
        menu.report(KEY, CKey::InhibitMaskType, {5});  // a utility bus: the same part is still open
        EXPECT_TRUE(turns(0, KEY, CKey::InhibitMaskSoft));
        // A request can name a part of the page. With a utility bus as inhibit source, digipot 0
        // has the inhibit softness if that part is open, so it matches for 4 and not for 0.
        for (const int part : {0, 4}) {  // keys of the panel: force and inhibit
            EXPECT_TRUE(CAutoDelegation::DelegateToYMenu({CD_PP, 32, MID_KEY_MASK, part}));
            settle(menu.application);
            EXPECT_EQ(turns(0, KEY, CKey::InhibitMaskSoft), part == 4);
        }
        menu.tap(10 + 205 + 30, 115 + 21 + 13 + 30);  // the edges of the force mask's box
        EXPECT_TRUE(turns(0, KEY, CKey::MaskTop));
        // The edges that the digipots had belong to a box and go with it. The digipots must pass
        // to the size of the same mask and not to the inhibit mask.
        menu.report(KEY, CKey::MaskType, {17});
        EXPECT_TRUE(turns(0, KEY, CKey::ForceMaskSize)) << "the digipots stay on that mask";
        menu.report(KEY, CKey::MaskType, {15});
        menu.tap(10 + 205 + 30, 115 + 21 + 13 + 30);
        // Now the source changes while the page is closed. The force mask is still the open part,
        // but the box's edges no longer fit, so another group has to be chosen as the page opens.
        menu.open(MID_HOME);
        menu.report(KEY, CKey::MaskType, {17});
        menu.open(MID_KEY_MASK);
        EXPECT_TRUE(turns(0, KEY, CKey::ForceMaskSize)) << "also when it changes meanwhile";
        menu.report(KEY, CKey::MaskType, {15});
        menu.sent();
        // The inhibit mask is a wipe, and switching it on sends nothing. The force mask is a box,
        // and the command names 00 20, the key itself, as what the positioner moves.
        menu.report(KEY, CKey::InhibitMaskOn, {1});
        EXPECT_EQ(menu.sent(), "");
        menu.report(KEY, CKey::MaskOn, {1});
        EXPECT_EQ(menu.sent(), "21/1.21(1) 04 00 20 85 00") << "the positioner moves the box";

        menu.report(KEY, CKey::KeyModeDisplay, {0x60});
        EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_KEY_MODE) << "a pattern has no masks";
        EXPECT_FALSE(hand::canTouch("Mask"));
        menu.open(MID_ME_MAIN);
        EXPECT_TRUE(CAutoDelegation::DelegateToYMenu({CD_PP, 32, MID_KEY_MASK, 4}));  // a key of the panel
        settle(menu.application);
        EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_KEY_MODE) << "the page in its place";

        menu.report(KEY, CKey::KeyModeDisplay, {0x20});
        menu.report(KEY, CKey::PresetPatternType, {16});
        // The border's wash uses wipe 16, and the key's own pattern is 16 as well, so digipot 1
        // has the angle. When the key's pattern becomes 17 the two differ, and it has the
        // position.
        menu.report(KEY, CKey::ColBorderFloat, {16});
        menu.report(KEY, CKey::ColFillFloat, {5});
        menu.open(MID_KEY_MATTES);
        menu.tap(320, 115 + 187 + 30);  // the wash of the border
        EXPECT_LOOK("key_mattes");
        EXPECT_TRUE(turns(1, KEY, CKey::ColBorderlAngle)) << "it has the key's own pattern";
        menu.report(KEY, CKey::PresetPatternType, {17});
        EXPECT_TRUE(turns(1, KEY, CKey::ColBorderPosition));
    });
}

TEST(Pages, OrderOfKeys)
{
    onPanel([](PanelMenu& menu) {
        constexpr TCmdDestObj TRANSITION{CD_PP, 8};
        constexpr u8 NEXT_ORDER = 48;
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        // Key n is put at place n, so the order starts as 0, 1, 2, 3.
        for (u8 key = 0; key < 4; ++key)
            menu.report(TRANSITION, NEXT_ORDER, {key, key});
        menu.open(MID_KEY_PRIORITY_MISC);
        EXPECT_LOOK("key_priority");
        menu.sent();
        menu.tap("Move\nUp");
        EXPECT_EQ(menu.sent(), "") << "it is the highest one";
        menu.tap(330 + 205 + 40, 45 + 21 + 195 + 30);  // the third one of the next order: key 2
        menu.tap("Move\nUp");
        // Key 2 goes from place 2 to place 1, both counted from 0. The kw 48 appears as 0x30 in
        // the command.
        EXPECT_EQ(menu.sent(), "0/8.30(1) 01 02");
        menu.open(MID_KEY_FREEZE);
        EXPECT_LOOK("key_freeze");
    });
}

TEST(Pages, TableOfScalers)
{
    onPanel([](PanelMenu& menu) {
        menu.open(MID_CONFIG_SCALAR);
        // Scaler 2 stands in the second row. Its kw 4 is reported as 1, so the toggle below has to
        // send 00.
        menu.report({CD_INPUT_SCALER, 2}, 1, {37, 0});
        menu.report({CD_INPUT_SCALER, 2}, 4, {1});
        EXPECT_LOOK("config_scalar");
        menu.sent();
        menu.tap(100, 42 + 33 + 45);   // the second row
        menu.tap(230, 42 + 282 + 30);  // Toggle Enable
        EXPECT_EQ(menu.sent(), "4a/2.4(1) 00");

        EXPECT_TRUE(turns(0, {CD_PANEL, 1}, 0x34)) << "the first digipot steps through the rows";
        // The turn is written to the panel's state before the message announces it. A value of -5
        // moves the selection by one row, from scaler 2 to 3, and as nothing was reported for that
        // one, its toggle sends 01.
        panelState().now.tableIncrStep = 0;
        panelState().now.tableIncrValue = -5;
        CYMMsgDispatcher::GetInstance()->receiveMsg({CD_PANEL, 1}, 0x34);
        menu.tap(230, 42 + 282 + 30);
        EXPECT_EQ(menu.sent(), "4a/3.4(1) 01") << "one row, however far it was turned";
        menu.open(MID_HOME);
        EXPECT_TRUE(turns(0, {0, 0}, 0));
    });
}
