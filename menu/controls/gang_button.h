// A button that chooses the channel whose values a page shows, and which channels work together with it. Its window works
// on a copy: nothing changes before the operator ends with OK.
#pragma once

#include "menu/controls/kinds.h"

// "1·3·5": the channels whose bits are set; "-" for none.
std::string gangText(unsigned channels);
// Changes a value of each of these instances. All 0: only that of the one that is shown.
void chooseTogether(const std::array<u8, 6>& gang, const Control& control, double value);

class GangButton : public CYMPopupButton, public Shown {
public:
    struct Use {
        const char* title;
        const CYMPopupElement* channels;  // that are offered
        unsigned (*bitsOf)(int channel);  // in the gang; 0: it always works alone
        unsigned joining;                 // with the first other one of these, the channel that is shown joins the gang
        unsigned (*gang)();
        void (*setGang)(unsigned channels);
        int (*shown)();
        void (*show)(int channel);
        bool (*canBeChosen)(int channel);
        std::string (*text)(int channel, unsigned gang);
        std::string (*hint)(int channel, unsigned gang);
        int fromOkToCancel = 1;  // columns
    };

    GangButton(const Control& newControl, CYMMOMenu& newPage, const Use& newUse);

    CYMPopupWindow* CreatePopupWindow(int left, int top) override;
    void SetNumValue(int channel) override;
    void update() override;

protected:
    void apply(const Look&) override {}

private:
    const Use& use;
};
