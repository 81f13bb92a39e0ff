// Who selects a source that the switcher itself makes finds the sections and the menu open for it.

#include "panel/areas/auto_delegation.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "tests/panel/hardware/ears.h"
#include "tests/panel/panel_objects.h"

#include <fstream>

using SourceFollowers = PanelTest;

// Follows each source twice, with both likes on and then with both off, and compares the lamp
// commands heard and the menu page asked for. Source 146 lights the same lamp both times, but asks
// for its page in the first pass alone.
TEST_F(SourceFollowers, OpenWhatTheSourceComesFrom)
{
    constexpr int MODEL_26 = 10, NONE = -1, RECORDERS = 0xD00, MATTES = 0x800;
    static constexpr struct {
        u8 input;
        const char* led;
        int page = NONE;
        const char* ledAlways = "";  // also if the operator wants neither bus nor menu
    } CASES[] = {
        {5, ""},
        {128, "40:14.1.1 "},
        {130, "40:14.3.1 56:14.3.60 "},
        {131, ""},
        {136, "40:13.13.1 "},
        {138, "40:1D.11.1 ", RECORDERS},
        {146, "56:12.3.60 ", MATTES, "56:12.3.60 "},
        {152, "56:2.50.60 ", NONE, "56:2.50.60 "},
        {153, ""},  // not fitted
        {161, ""},
        {189, "40:14.15.1 "},
    };
    // Written before the panel runs, so that the model is in place when it starts.
    std::ofstream(folder + "/board.ini") << "type = " << MODEL_26 << '\n';
    runPanel([&] {
        Ears ears;
        // A reference, so the assignments below change the panel's own likes.
        TCpPersonalSettings& likes = *panelState().personal;
        for (const auto& [input, led, page, ledAlways] : CASES) {
            SCOPED_TRACE(int(input));
            likes.xbarToAUXDelegationEnabled = likes.xbarToSPDelegationEnabled = 1;
            followSource(CD_ME2, input);
            // Empties what was heard while comparing it, so that the next check sees its own lamps
            // and no earlier ones. The page is likewise reset as it is read.
            EXPECT_EQ(std::exchange(ears.led, {}), led);
            EXPECT_EQ(CAutoDelegation::GetAndResetYMenuDelegation().id, page);
            likes.xbarToAUXDelegationEnabled = likes.xbarToSPDelegationEnabled = 0;
            followSource(CD_ME2, input);
            EXPECT_EQ(std::exchange(ears.led, {}), ledAlways);
            EXPECT_EQ(CAutoDelegation::GetAndResetYMenuDelegation().id, NONE);
        }
    });
}
