// What the video inputs are called, and which ones the operator may choose.
#pragma once

#include "com/core/types.h"
#include "menu/widgets/popup.h"

#include <string>
#include <vector>

// "Cam 1", "ME2Fill2", "none". The short form of a signal inside an M/E is "M2F2".
std::string GetVideoInputName(TVideoInputNumber number, bool shortForm = true);
// Of a physical input, as the operator named it.
std::string GetVideoInputName(u8 input, bool shortIdent = true);
// Of a source that has its name from the mainframe: "m1", "cpp".
const char* GetFixedVidInpName(u8 number);

enum EVIType : u8 {
    INPUTS_FOR_BUSES = 1,  // without black and white
    INPUTS_ALL = 2,
    INPUTS_PHYSICAL = 4,
    INPUTS_EVERYTHING = 8,  // that is fitted, whatever it is for
    INPUTS_WITHOUT_INTERNAL = 0x10,
    INPUTS_NONE = 0x20,
    INPUTS_OR_NONE = INPUTS_ALL | INPUTS_NONE,
};

struct CYMTableColumnDef;

// A list of choices that owns their texts.
class Choices {
public:
    struct Choice {
        std::string text, shortText;
        int value, line;
        bool operator==(const Choice&) const = default;
    };

    Choices() = default;
    explicit Choices(const CYMTableColumnDef* newColumns) : columns(newColumns) {}
    explicit Choices(const CYMPopupElement* constant);  // a copy; null: none
    void Add(std::string text, std::string shortText, int value, int line = 0);
    const CYMPopupElement* Elements();    // for a popup, which borrows them
    std::string TextOf(int value) const;  // "": it is none of them
    std::size_t size() const { return m_choices.size(); }
    auto begin() const { return m_choices.begin(); }
    auto end() const { return m_choices.end(); }

    const CYMTableColumnDef* columns = nullptr;  // of texts with tabs in them

private:
    std::vector<Choice> m_choices;
    std::vector<CYMPopupElement> m_elements;
};

// The registers of a memory, with their names.
Choices GetRegisterList(TCmdDestObj memory);

// The inputs of these types that the mainframe has. Their values are input numbers.
Choices GetInputList(int types);
