// The colours of the switcher: backgrounds, the fills and borders of keyers, the borders of wipes. Each is one colour,
// or a wash between two. The section edits one matte at a time, with three digipots for a colour or for the wash.
//
// Both arrows, held together, change what keys of several sections do (`MagicButtonsPressed`).

#pragma once

#include "panel/areas/section.h"

#include <optional>

class CMatteGroup final : public CControlAreaGroup {
public:
    static constexpr int MATTES = 52;
    enum Type : int { FLAT, WASH, SPECIAL_WASH, FLAT_IN_COLOUR_2 };
    // clang-format off
    enum Key : int {
        UP = 0x00, DOWN = 0x01, FIRST_COLOUR = 0x02, SECOND_COLOUR = 0x03, FLAT_KEY = 0x04, WASH_KEY = 0x05,
        SPECIAL_KEY = 0x06, ILLEGAL = 0x07, LOCK = 0x10,
    };
    // clang-format on
    enum Edited : u8 { COLOUR_1, COLOUR_2, WASH_SHAPE };  // what the digipots turn

    CMatteGroup() : CControlAreaGroup(electronics::MATTE, MATTES) {}

    int GetDelegation(int) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;
    bool SetDelegation(const TDelegation& to) override;
    Rows keys() const override;
    Rows displays() const override;
    Rows digipots() const override;
    const char* GetName() const override { return "MATTE_GRP"; }
    bool OnShowState() override;

    static bool HasMatte(int matte);
    static int GetNextPrevMatte(int matte, int step);

    Edited edited(int matte) const;
    void edit(int matte, std::optional<Edited> what);  // none: what its type has

private:
    // What the operator has chosen to edit holds until the mainframe tells the matte's type: then it is what that has.
    std::array<std::optional<Edited>, MATTES> choices;
};

// The mainframe has told the type of a matte; keyword 0 stands for all that the object has. The digipots turn what that
// type has, whatever the operator chose before.
void followMatteType(TCmdDestObj object, u8 keyword);
