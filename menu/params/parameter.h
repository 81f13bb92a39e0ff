// A value of the switcher as the menu shows and changes it. It is looked at whenever it is shown, and never kept.
//
// Where the value lies, what it may be and where it starts stands in the keyword's own row: GetObject()->row(kw). A
// definition only says how it is shown.
#pragma once

#include "com/core/types.h"

#include <string>
#include <utility>

class CMessageTarget;
enum EArgClass : u8;
class ZafBitmapStruct;
enum class Form : u8;
enum class Unit : u8;
struct Handling;
struct CYMPopupElement;
struct Keyword;
struct NumberRange;

// What kind of object a value belongs to. Which one is meant follows from it: the one worked on last.
// clang-format off
enum EMOType : u8 {
    MOT_TRANSI, MOT_KEY, MOT_WIPE, MOT_COLBGD, MOT_TECHAN, MOT_TEMASTER, MOT_CPENV, MOT_MFENV, MOT_MFASYNC, MOT_GPI,
    MOT_GPO, MOT_INPUT, MOT_EDITOR, MOT_AUX, MOT_MEMISC, MOT_BUSCORR, MOT_AUXCORR, MOT_MFMISC, MOT_CPPERS, MOT_SYSTEM,
    MOT_RAMREC, MOT_RAMRECCOM, MOT_RGBCORR, MOT_CPOPERAT, MOT_APPSET, MOT_MACHINE, MOT_VTREMU, MOT_EMEM, MOT_XBAR,
    MOT_DIAGNOSE, MOT_SUBSTAB, MOT_AUXCP, MOT_UMD, MOT_EXTAUX, MOT_EXTAUXBUS, MOT_XBARIDENT, MOT_TALLY, MOT_SCALAR,
    MOT_PBUS, MOT_CPAPPLI, MOT_AUXCP_LOCAL, MOT_UMD_LOCAL, MOT_NONE,
};
// clang-format on

// What follows the instance is written with its name: {.type = MOT_MEMISC, .kw = kw, .index = 3}.
struct Parm {
    struct OnlyByName {
        bool operator==(const OnlyByName&) const = default;
    };

    EMOType type = MOT_NONE;
    u8 kw = 0;
    u8 co = theLast;  // the instance, if it is not the one worked on last
    [[no_unique_address]] OnlyByName others = {};
    u16 index = 0;               // of several values
    u8 cd = theLast;             // the class code, which is the M/E for what belongs to one
    u16 (*element)() = nullptr;  // answers the index, if it is not fixed

    static constexpr u8 theLast = 0xFF;
    static constexpr u8 ofKeyer = 0xFE;  // the wipe generator that belongs to the keyer worked on last
    bool operator==(const Parm&) const = default;
};

// What a digipot steps when it turns a value.
struct Turned {
    u8 kw = 0;  // 0: the value itself
    float factor = 1;
};

struct CYMParameterDef;

class CYMParameter {
public:
    explicit CYMParameter(Parm parm);
    // There is such a value here.
    explicit operator bool() const;

    bool GetBoolValue() const;     // of several bits that of its index
    int GetIntValue() const;       // as the switcher counts; a real number's bits
    int GetStoredValue() const;    // as it lies in the object's record
    double GetFloatValue() const;  // as shown
    std::string GetTextValue() const;
    std::string GetShortTextValue() const;
    // Ends with an element without a text; null when the value is no choice.
    const CYMPopupElement* GetEnumTexts() const;
    const ZafBitmapStruct* GetBitmap() const;  // null: only texts show the value
    bool GetBit(int bit) const;
    // Fixed choices are the same wherever the value is shown. Some mainframes take only a part of them.
    bool HasFixedChoices() const;
    bool Takes(int value) const;
    Form GetForm() const;
    int GetEditPrecision() const;  // decimals
    NumberRange GetRange() const;  // what the object takes, as it is shown
    Turned GetTurned() const;

    // These send a command. The value is another one when the switcher answers.
    void SetBoolValue(bool isOn) const;
    void SetIntValue(int value) const;
    void SetFloatValue(double value) const;
    void SetTextValue(const char* text) const;
    void SetBit(int bit, bool isOn) const;
    void Trigger() const;
    void Increment(int steps) const;
    // For choices that only the device knows: when its control appears. Most values need none.
    void Ask() const;
    // To another keyword of the same object.
    void Send(EArgClass argumentClass, u8 kw, std::span<const u8> data) const;
    template <class Record>
    void SendRecord(EArgClass argumentClass, u8 kw, const Record& record) const
    {
        Send(argumentClass, kw, {reinterpret_cast<const u8*>(&record), sizeof record});
    }

    TCmdDestObj GetAddress() const { return m_address; }
    const CMessageTarget* GetObject() const { return m_object; }
    Parm GetParm() const { return m_parm; }
    bool IsLocal() const { return m_isLocal; }  // the object is the panel's own
    bool IsArray() const { return m_isArray; }  // it is one of several with the same keyword

private:
    const Handling& GetHandling() const;
    Unit GetUnit() const;
    std::size_t Size() const;
    std::pair<double, double> Scale() const;
    double AsShown(double number) const;
    const char* ChosenText(const char* CYMPopupElement::*text) const;
    void SendValue(EArgClass argumentClass, std::span<const u8> value) const;
    void SendNumber(EArgClass argumentClass, int number) const;

    Parm m_parm;
    TCmdDestObj m_address;
    const CMessageTarget* m_object = nullptr;
    const Keyword* m_row = nullptr;
    const CYMParameterDef* m_shown = nullptr;
    bool m_isLocal = false, m_isArray = false, m_isPart = false;
};
