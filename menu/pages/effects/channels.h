// Buttons that choose the channel whose values a page shows, and which channels work together with it. Nothing is sent
// before the operator ends with OK.
#pragma once

#include "menu/controls/kinds.h"

class ChannelsButton : public CYMPopupButton, public Shown {
public:
    struct Use {
        const char* title;
        u8 kw;                       // of the effects' master: who works together, a bit each
        unsigned ofGlobal;           // the bits that stand for the global object; 0: it works alone
        const CYMPopupElement* all;  // the channels that are offered
        std::string (*hint)(int channel, unsigned together);
    };

    ChannelsButton(const Control& newControl, CYMMOMenu& newPage, const Use& newUse);

    CYMPopupWindow* CreatePopupWindow(int left, int top) override;
    void SetNumValue(int channel) override;
    void update() override;

    const Use& use;
    unsigned bitsOf(int channel) const;
    unsigned together() const;
    void SetTogether(unsigned channels) const;

protected:
    void apply(const Look&) override {}
};

class CYMTEEditGangButton : public ChannelsButton {  // the channels that are edited together
public:
    CYMTEEditGangButton(const Control& newControl, CYMMOMenu& newPage);
};
class CYMTEDelegateButton : public ChannelsButton {  // those that the timeline works on
public:
    CYMTEDelegateButton(const Control& newControl, CYMMOMenu& newPage);
};

// "1·3·G"
std::string TEChannelMaskToText(unsigned channels);
bool isChannelInEffect(int channel);
// A channel that others have chosen leaves a gang that it doesn't belong to.
void keepGang();
