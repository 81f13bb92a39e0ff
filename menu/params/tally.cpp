/*
 * Turns tables of names into choices whose values are tally bit numbers. For outputs, one row can
 * stand for a whole series: the loop counts number and bit upwards together, asks the hardware
 * options whether each one is fitted, and add() puts the number into the name. For inputs, the aux
 * bits are computed and a short list of M/E buses is joined to them. Nothing is kept between
 * calls, so a choice list reflects the system as it was when it was made.
 */
#include "menu/params/tally.h"

#include "com/system/system.h"

namespace {

// Rows marked HD are dropped from the output choices when the system isn't a Norvex VO DI, unless
// all are wanted.
enum Mainframe : u8 { ANY, HD };

using Fitted = bool (HardwareOptions::*)(u8) const;  // of each, counted from 0
// Pointers to members let each row name its own test. They are called on the CSystem object, with
// the number less 1: "Aux #48" asks for 47.
constexpr Fitted input = &HardwareOptions::GetSysOptionInput, aux = &HardwareOptions::GetSysOptionAuxBus,
                 utility = &HardwareOptions::GetSysOptionSpecBus, background = &HardwareOptions::GetSysOptionColbgd,
                 recorder = &HardwareOptions::GetSysOptionRamRecChannel;

// Several of a kind have their number in the name, in place of a #, and bits that follow each other. A second name
// takes each other bit.
struct Source {
    const char* name;
    // The bit of the first number in the series; the others count on from it.
    int bit;
    Mainframe mainframe = ANY;
    // With these defaults the loop runs just once for a plain row, and its number 0 isn't seen, as
    // the name has no #.
    u8 first = 0, count = 1;
    // Null means that there is nothing to ask and the source counts as fitted.
    Fitted isFitted = nullptr;
    const char* second = nullptr;
};

// For example, first 33, count 16 and bit 40 give "Input 33" bit 40 and "Input 48" bit 55.
constexpr Source some(const char* name, u8 first, u8 count, int bit, Fitted isFitted = nullptr)
{
    return {name, bit, ANY, first, count, isFitted};
}
// Fill and key alternate: from bit 202, key 1 has fill 202 and key 203, key 2 has 204 and 205, up
// to 209 for key 4.
constexpr Source fillAndKey(const char* fill, const char* key, u8 first, u8 count, int bit)
{
    return {fill, bit, ANY, first, count, nullptr, key};
}

// clang-format off
constexpr Source s_tallyOutBits[]{
    {"None", NO_TALLY},
    {"PP A", 192}, {"PP B", 193}, {"PP C", 215, HD}, {"PP D", 216, HD}, {"PPp1", 194}, {"PPp2", 195},
    {"PP PGM Bus", 196}, {"PP PST Bus", 197},
    {"M1 A", 256}, {"M1 B", 257}, {"M1 C", 279, HD}, {"M1 D", 280, HD}, {"M1p1", 258}, {"M1p2", 259},
    {"ME1 PGM Bus", 260}, {"ME1 PST Bus", 261},
    {"M2 A", 320, HD}, {"M2 B", 321, HD}, {"M2 C", 343, HD}, {"M2 D", 344, HD}, {"M2p1", 322, HD}, {"M2p2", 323, HD},
    {"ME2 PGM Bus", 324, HD}, {"ME2 PST Bus", 325, HD},
    {"M3 A", 384, HD}, {"M3 B", 385, HD}, {"M3 C", 407, HD}, {"M3 D", 408, HD}, {"M3p1", 386, HD}, {"M3p2", 387, HD},
    {"ME3 PGM Bus", 388, HD}, {"ME3 PST Bus", 389, HD},
    {"MEhA", 480, HD}, {"MEhB", 481, HD}, {"Mhp1", 482, HD}, {"Mhp2", 483, HD},
    {"MEh PGM Bus", 484, HD}, {"MEh PST Bus", 485, HD},
    some("Input #", 1, 32, 0, input), some("Input #", 33, 16, 40, input), some("Input #", 49, 35, 80, input),
    some("Input #", 84, 7, 120, input), some("Input #", 91, 6, 232, input),
    some("Aux #", 1, 47, 129, aux), some("Aux #", 48, 1, 127, aux),
    some("PP Key #", 1, 4, 198), fillAndKey("PP Key # Fill", "PP Key # Key", 1, 4, 202),
    some("PP Utility Bus #", 1, 2, 218, utility),
    some("Ext DSK #", 1, 3, 249), fillAndKey("Ext DSK # Fill", "Ext DSK # Key", 1, 1, 72),
    fillAndKey("Ext DSK # Fill", "Ext DSK # Key", 2, 1, 75), fillAndKey("Ext DSK # Fill", "Ext DSK # Key", 3, 1, 78),
    some("ME1 Key #", 1, 4, 262), fillAndKey("ME1 Key # Fill", "ME1 Key # Key", 1, 4, 266),
    some("ME1 Utility Bus #", 1, 2, 282, utility),
    some("ME2 Key #", 1, 4, 326), fillAndKey("ME2 Key # Fill", "ME2 Key # Key", 1, 4, 330),
    some("ME2 Utility Bus #", 1, 2, 346, utility),
    some("ME3 Key #", 1, 4, 390), fillAndKey("ME3 Key # Fill", "ME3 Key # Key", 1, 4, 394),
    some("ME3 Utility Bus #", 1, 2, 410, utility),
    some("MEh Key #", 1, 4, 486), fillAndKey("MEh Key # Fill", "MEh Key # Key", 1, 4, 490),
    some("RAMRec Ch# Out", 1, 6, 184, recorder), some("Color BGD #", 1, 3, 246, background),
    {"Input Pattern", 254},
    {"Float Key1 Main", 416}, {"Float Key1 Pgm", 417}, {"Float Key1 Fill", 418}, {"Float Key1 Key", 419},
    {"Float Key2 Main", 420}, {"Float Key2 Pgm", 421}, {"Float Key2 Fill", 422}, {"Float Key2 Key", 423},
    {"Mon PP Main", 32}, {"Mon PP CleanFeed", 36}, {"Mon ME1 Main", 33}, {"Mon ME1 CleanFeed", 71},
    {"Mon ME2 Main", 34}, {"Mon ME2 CleanFeed", 74}, {"Mon ME3 Main", 35}, {"Mon ME3 CleanFeed", 77},
    some("Mon DSK #", 1, 3, 37),
    some("Mon Aux #", 1, 15, 56, aux), some("Mon Aux #", 16, 5, 115, aux), some("Mon Aux #", 21, 28, 432, aux),
};

constexpr struct {
    const char* name;
    int bit;
    const char* shortName = nullptr;  // of the small mainframe
} s_tallyInMEs[]{
    {"PP A(Main)", 41}, {"PP B(Cf)", 45, "PP B(CF)"}, {"PPp1(Pvw)", 59}, {"PPp2(CfPvw)", 61},
    {"M1 A(Main)", 42}, {"M1 B(Cf)", 46}, {"M1p1(Pvw)", 60}, {"M1p2(CfPvw)", 62},
};
// clang-format on

void add(Choices& choices, std::string name, int number, int bit)
{
    if (const std::size_t place = name.find('#'); place != std::string::npos)
        name.replace(place, 1, std::to_string(number));
    choices.Add(name, name, bit);
}

}  // namespace

Choices GetTallyOutBits(bool all)
{
    const CSystem& system = *CSystem::GetInstance();
    Choices choices;
    for (const Source& source : s_tallyOutBits) {
        if (!all && source.mainframe == HD && !system.IsNorvexVO_DI())
            continue;
        int bit = source.bit;
        for (int number = source.first; number < source.first + source.count; ++number) {
            const bool isFitted = all || !source.isFitted || (system.*source.isFitted)(static_cast<u8>(number - 1));
            for (const char* name : {source.name, source.second}) {
                if (name && isFitted)
                    add(choices, name, number, bit);
                // The bit moves on even if the source isn't fitted, or all later ones in the row
                // would get wrong bits. A missing second name takes none.
                bit += name != nullptr;
            }
        }
    }
    return choices;
}

Choices GetTallyInBits(bool all, bool withNone)
{
    // With `all` both are false, which gives all 48 auxes and the whole M/E list with its long
    // names.
    const bool isHD = !all && CSystem::GetInstance()->IsNorvexVO_DI(), isSD = !all && !isHD;
    Choices choices;
    if (withNone)
        add(choices, "None", 0, NO_TALLY);
    // The large mainframe gets only this one M/E bus, ahead of the auxes; the others get the list
    // after them.
    if (isHD)
        add(choices, s_tallyInMEs[0].name, 0, s_tallyInMEs[0].bit);
    // The aux bits have a gap: aux 38 is bit 37, aux 39 is bit 49 and aux 48 is bit 58. Bits 41,
    // 42, 45 and 46 of the M/E buses lie in it, and 59 to 62 follow.
    for (int number = 1; number <= (isSD ? 10 : 48); ++number)
        add(choices, "Aux#", number, number <= 38 ? number - 1 : number + 10);
    if (!isHD)
        for (const auto& [name, bit, shortName] : s_tallyInMEs)
            choices.Add(name, isSD && shortName ? shortName : name, bit);
    return choices;
}
