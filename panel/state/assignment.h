// Which video input each source key selects: a row for every bus, with three shift levels of 32 keys. A panel with
// fewer keys has the last ones of each level.
//
// Which inputs a bus may have depends on the mainframe. A key that has another one selects nothing, and its input again
// beside a mainframe that allows it.

#pragma once

#include "com/messages/video_object.h"

struct TAssignTable {
    static constexpr State state = State::application;
    static constexpr int LEVELS = 3, KEYS = 32;
    static constexpr u8 NO_INPUT = 255;
    using Row = u8[LEVELS * KEYS];

    Row defaultBus;
    Row meSection[18], auxSection[68];
    Row defaultAuxBus;
};
static_assert(sizeof(TAssignTable) == 8448);

class CAssign : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_PANEL, 0x10};
    enum Kw : u8 { InputAssign = 16, ResetAssign = 18, ExtAuxAssign = 19 };

    // A bus. With the M/E added: its own buses, and those of its keyers. With the number of an aux bus added: that one.
    enum Bus { AUX = 0x100, ME = 0x200, ME_KEYERS = 0x205, DEFAULT = 0x300, DEFAULT_AUX = 0x301, NO_BUS = 0xFFFF };

    // What a row of keys may start with.
    // clang-format off
    enum PresetType : u8 {
        BLACK_LEFT = 0, BLACK_RIGHT = 1, LIKE_DEFAULT = 2, LIKE_DEFAULT_AUX = 3, LIKE_ME = 4, NOTHING = 0xFF,
    };
    // clang-format on

    static CAssign* GetInstance();  // made with the first call; the object database takes it over

    // Of a key on its shift level: level * 32 + key. Those from 96 on have the same input on each level.
    u8 GetInput(int bus, int key) const;
    static std::string_view GetInputName(u8 input);  // up to 4 characters

    void SetAssignment(int bus, int key, u8 input);  // where this bus may have the input
    void Preset(int bus, int type);
    int GetAssignment(int bus, std::span<u8> to) const;  // from the panel's first key on; answers how many there are

    static int BusToAssign(u8 bus);  // the bus that messages and menus mean
    static u8 AssignToBus(int bus);  // and the other way round
    static int placeOf(int key);     // of this panel's keys, counted from 1 over all levels; -1: it has no such key

    int Check();  // clears what is no input, and answers how much that was: in percent, at least 1

    bool Init(TCmdDestObj newAddress) override;
    void Show(int row) const;
    bool OnShowState() override;

private:
    CAssign() : CVideoObject(keywords()) {}
    ~CAssign() override;
    static const KeywordTable& keywords();
    bool isOfPanel() const override { return true; }
    bool takesAnswers() const override { return true; }

    std::span<u8> row(int bus) const;  // empty: there is none
    static void layOut(std::span<u8> row, bool isBlackLeft, bool isAux);
    void assign(CVideoObjectMsg& msg, const Keyword&);
    void answerInput(CVideoObjectMsg& msg, const Keyword&);
    void checkAll(CVideoObjectMsg& msg, const Keyword&);
    void reset(CVideoObjectMsg& msg, const Keyword&);
    void checkReset(CVideoObjectMsg& msg, const Keyword&);
    void answerReset(CVideoObjectMsg& msg, const Keyword&) { answer(msg, msg.data); }
};
