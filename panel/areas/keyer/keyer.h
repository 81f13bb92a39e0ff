// The keyer section of a row: it works on one keyer at a time, most often one of the M/E that the row shows.
//
// A delegation is one of the keyers: seven of each M/E, the last three downstream and outside the switcher.

#pragma once

#include "com/model/keyer.h"
#include "panel/areas/section.h"
#include "panel/state/panel_state.h"

enum PreviewKind : int { NO_PREVIEW, COLOUR, BLACK_AND_WHITE, PREVIEW_KINDS };

class CKeyGroup final : public CMEControlAreaGroup {
public:
    static constexpr int KEYERS = 5 * KEYERS_OF_ME;
    static constexpr u32 TRACE_KEYS = 0x10;
    // clang-format off
    enum Key : int {
        BORDER = 0x00, CURSOR = 0x01, ALIGN = 0x02, FOREGROUND_FADE = 0x03, CHROMA_SELECT = 0x04, KEY_OVER = 0x05,
        INVERT = 0x06, MASK_ON = 0x07, MASK_KEY = 0x08, PREVIEW = 0x09, MATTE = 0x0A, FILL_BUS = 0x0B, COUPLED = 0x0C,
        KEY_BUS = 0x0D, SPLIT = 0x0E, ADDITIVE = 0x0F, LUMINANCE = 0x10, CHROMA = 0x11, PATTERN_1 = 0x12,
        PATTERN_2 = 0x13,
        FIRST_CHOICE = 0x14, LAST_CHOICE = 0x19, MEMORY = 0x1A, PRIORITY = 0x1D, INHIBIT_MASK = 0x1E, FORCE_MASK = 0x1F,
        FREEZE_KEY = 0x20, EFFECT = 0x21, FREEZE_FILL = 0x22,
    };
    // clang-format on
    enum Function : int { CUT, SECOND_LEVEL, CHOOSE_KEYER };  // of the keys that choose, by row and installation

    explicit CKeyGroup(u8 newRow);
    static CKeyGroup* GetInstance(int row);

    int GetDelegation(int) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;
    bool SetDelegation(const TDelegation& to) override;
    int programmed(int key) const override;
    Rows keys() const override;
    Rows lamps() const override;
    Rows displays() const override;
    Rows digipots() const override;
    const char* GetName() const override;
    bool OnShowState() override;

    // --- the keys that choose a keyer ---

    int buttonOf(int key) const;  // as CControlpanelState::GetKeyTarget counts them; -1: the key chooses none
    TCmdDestObj keyerOn(int button) const;

    bool isSplitting = false;  // the split key counts as held

    // --- preview ---

    static void SwitchPreview(TCmdDestObj keyer, PreviewKind kind);
    void TogglePermanentKeyPreviewKeyers(TCmdDestObj keyer);
    bool wasPreviewKeyUsed = false;  // to choose a keyer, or with the arrows: its release doesn't change the colour

    // --- digipots ---

    enum DigipotMode { CLIP_AND_GAIN, CLEANUP_AND_DENSITY, SELECTIVITY, CHROMA_ALONE, PATTERN_SIZE, OPACITY, NOTHING };
    DigipotMode digipotMode(const Place& place) const;
    bool selectsChroma(const Place& place) const;
    void selectChroma(int delegation, bool on) { chromaSelect.at(static_cast<unsigned>(delegation)) = on; }

    // While one of these keys is held, the first row's choosing keys give priorities, the highest first.
    static constexpr u8 HIGHEST = 3;
    u8 nextFadePriority = 0, nextPreviewPriority = 0;

private:
    std::array<bool, KEYERS> chromaSelect{};
};

int keyerOfSection(int row);  // that the row's keyer section works on, as its delegations count them

// Whoever has led the sections: a keyer that none of them works on any more leaves the preview, and with the default preview
// the next one joins it.
void followPreviews(bool isByKey = false);
void keepPreviews();  // as they are: the mainframe has led the sections

void followDefaultPreview(u8 me);       // it was told: the keyers that are worked on join the preview
void followKeyMode(TCmdDestObj keyer);  // which it was told: only with the chroma key its digipots can select a colour

inline bool isExternalKeyer(TCmdDestObj keyer) { return keyer.co > LAST_KEYER; }
bool fadesForeground(const Place& place);  // the two styles have the fade on different keys, and not for all key modes
int componentOf(TCmdDestObj keyer);        // of its M/E's transition
TCmdDestObj keyerOf(u8 me, int component);
std::string nameOfKeyer(TCmdDestObj keyer, u8 shownMe);  // on a key of a section that shows this M/E
bool hasAlignmentCursor(TCmdDestObj keyer);              // the positioner moves it while the keyer is aligned

enum Coupling { SEPARATE, FILL_IS_KEY, KEY_SOURCE };  // of a keyer's fill and key

// An M/E lays its keyers one over another: the transition's keyword says how, each keyer has a place in its values, and
// so many of them count.
struct KeyerOrder {
    u8 kw;
    int place, places;
};
KeyerOrder orderOf(TCmdDestObj keyer);
int defaultPreviewOf(u8 me);    // 0: the preview key decides; 1: the keyer that is worked on is in the preview
int permanentPreviewOf(u8 me);  // a bit for each keyer
