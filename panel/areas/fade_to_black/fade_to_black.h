// The two fade-to-black keys beside the rows. Each has a function of its own choice: an M/E cuts or fades to black, or a
// memory that waits goes on. The transitions' programmable keys do the same for their M/Es.

#pragma once

#include "com/model/transition.h"
#include "panel/areas/section.h"

class CFTBGroup final : public CControlAreaGroup {
public:
    // The numbers that are left out belong to the programmable keys of the aux section.
    enum Function : int {
        CUT_PP = 2,
        CUT_ME3 = 5,
        FADE_PP = 6,
        FADE_ME3 = 9,
        RELEASE_USER_WAIT = 10,
        RELEASE_ALL_WAITS = 11,
        CUT_HALF_ME = 19,
        FADE_HALF_ME = 20,
        LAST_FUNCTION = FADE_HALF_ME,
    };
    CFTBGroup() : CControlAreaGroup(electronics::FADE_TO_BLACK, 1) {}

    int GetDelegation(int) const override { return 0; }
    TDelegation GetCdCoFromDelegation(int, u8) const override { return {CD_PP, CTransi::INSTANCE}; }
    int programmed(int key) const override;
    Rows keys() const override;
    const char* GetName() const override { return "FTB_GRP"; }
};

// While a duration key is held, a key that fades opens the entry of its duration instead.
bool enterFadeDuration(u8 me, const Touch& touch);

enum FadeKey : bool { cutsToBlack, fadesToBlack };
Command toBlack(u8 me, FadeKey how);
Lamp blackLamp(u8 me, FadeKey key);  // lit while the M/E fades, blinking when all is black
