// What is on air: whatever is seen in the programme, through all M/Es that feed each other. Outputs that the
// application names for a colour count as well, and contacts follow.

#include "com/tally/tally.h"
#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/devices/external_keyer.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/tally/gpo.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/contacts.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

namespace {

using Bits = std::array<u8, TALLY_BITS / 8>;

// The bits of what leads to some outputs.
class Trace {
public:
    explicit Trace(Mainframe& newMainframe) : mainframe(newMainframe) {}

    void me(u8 number)
    {
        constexpr int OUTPUT = 0x20;
        const int block = tallyBlockOf(number);
        const TTransi& state = mainframe.unit({number, CTransi::INSTANCE}).record<TTransi>();
        const auto isSeen = [&state](int component) { return state.videoComponentAmount[component] > 0; };
        const bool isBlack = state.videoComponentAmount[VC_FTB] == VC_AMOUNT_MAX;
        if (isBlack || isSet(block + TALLY_OUTPUT_A))
            return;  // M/Es may feed each other, and then it has been here
        set(block + TALLY_OUTPUT_A);
        if (number != CD_HALF_ME)
            set(OUTPUT + number);
        const TCrossbar& buses = mainframe.unit({number, CCrossbar::INSTANCE}).record<TCrossbar>();
        if (state.layered == 0 && isSeen(VC_BGND))
            bus(block + TALLY_PROGRAM, buses.program);
        if (state.layered == 0 && isSeen(VC_BGND_PST))
            bus(block + TALLY_PRESET, buses.preset);
        for (int i = 0; i < 4; ++i)
            if (isSeen(VC_KEY_1 + i))
                keyer(mainframe.unit({number, static_cast<u8>(FIRST_KEYER + i)}).record<TKey>(), block, i);
        for (int i = 0; number == CD_PP && i < 3; ++i)
            if (isSeen(VC_EXTERNAL_1 + i))
                keyerOutside(i);
    }

    void aux(int number)
    {
        set(number == 48 ? int{TALLY_AUX_48} : TALLY_AUX + number);
        source(mainframe.unit({CD_AUX_BUS, static_cast<u8>(number)}).record<TAuxCrosspoint>().source[0]);
    }

    Bits bits{};

private:
    bool isSet(int bit) const { return (bits[static_cast<std::size_t>(bit / 8)] >> bit % 8 & 1) != 0; }
    void set(int bit) { bits[static_cast<std::size_t>(bit / 8)] |= static_cast<u8>(1 << bit % 8); }

    void keyer(const TKey& key, int block, int number)
    {
        set(block + TALLY_KEYERS + number);
        if (key.fillMatte == 0)
            bus(block + TALLY_KEYER_BUSES + 2 * number, key.fillSource);
        if (key.keyMode < CKey::PATTERN_KEY_1)
            bus(block + TALLY_KEYER_BUSES + 2 * number + 1, key.keySource);
    }

    void keyerOutside(int number)
    {
        const TCmdDestObj object{CD_PP, static_cast<u8>(CExternKey::FIRST_INSTANCE + number)};
        const TExternKey& key = mainframe.unit(object).record<TExternKey>();
        const int fill = TALLY_EXTERNAL_KEYS + 3 * number;
        if (key.fillMatte == 0)
            bus(fill, key.fillSource);
        bus(fill + 1, key.keySource);
    }

    void bus(int bit, TVideoInputNumber from)
    {
        set(bit);
        source(from);
    }

    void source(TVideoInputNumber from)
    {
        constexpr u8 FIRST_RECORDER = 0x89, RECORDERS = 6, HALF_ME_OUTPUTS[] = {0xA4, 0xB4};
        constexpr struct {
            u8 first, last;
            int bit;
        } INPUTS[] = {{1, 32, 0}, {33, 48, 0x28}, {49, 83, 0x50}, {84, 90, 0x78}, {91, 96, 0xE8}};
        if (from.isExtended())
            return me(std::min<u8>(from.me, CD_HALF_ME));
        for (const auto& [first, last, bit] : INPUTS)
            if (from.input >= first && from.input <= last)
                set(bit + from.input - first);
        if (from.input >= FIRST_RECORDER && from.input < FIRST_RECORDER + RECORDERS)
            set(TALLY_RECORDER + from.input - FIRST_RECORDER);
        if (from.input == HALF_ME_OUTPUTS[0] || from.input == HALF_ME_OUTPUTS[1])
            me(CD_HALF_ME);
        else if (const u8 fed = GetMeOfInput(from.input); fed < CD_HALF_ME)
            me(fed);
    }

    Mainframe& mainframe;
};

// The outputs that count for a colour, by the numbers that the application has for them. The programme is always red.
void traceOutputs(Trace& trace, const CTally::Colour colour, const TTallyApplication& settings)
{
    constexpr int AUX_39 = 0x31, MAIN_PP = 0x29, MAIN_ME1 = 0x2A;
    const auto counts = [&](int output) {
        return (settings.indexes[2 * colour + output / 32] >> (31 - output % 32) & 1) != 0;
    };
    if (colour == CTally::RED || counts(MAIN_PP))
        trace.me(CD_PP);
    if (counts(MAIN_ME1))
        trace.me(CD_ME1);
    for (int aux = 1; aux <= 48; ++aux)
        if (counts(aux < 39 ? aux - 1 : AUX_39 + aux - 39))
            trace.aux(aux);
}

constexpr TCmdDestObj OVERALL = CTally::OVERALL;

struct Followed {
    std::map<TCmdDestObj, bool> wasOn;  // by output
};

// A contact stays closed as long as the picture is seen, or gives a pulse when that begins.
void closeContacts(Mainframe& mainframe)
{
    constexpr u8 OF_TALLY = 0x19;
    const auto& seen = mainframe.unit(OVERALL).record<CTally::TBits>().bits;
    for (const TCmdDestObj object : mainframe.objects()) {
        if (object.cd != CD_GPO)
            continue;
        const Unit& output = mainframe.unit(object);
        const UCdCoPlus& trigger = output.record<TGPOApplication>().trigger;
        if (trigger.code != OF_TALLY || trigger.value1 >= CTally::COLOURS || trigger.value2 >= TALLY_BITS)
            continue;
        const bool isOn = (seen[trigger.value1][trigger.value2 / 8] >> trigger.value2 % 8 & 1) != 0;
        const bool isNew = std::exchange(mainframe.own<Followed>().wasOn[object], isOn) != isOn;
        if (!isPulse(mainframe, object) && (output.record<TGPO>().status != 0) != isOn)
            setOutput(mainframe, object, isOn);
        else if (isPulse(mainframe, object) && isNew && isOn)
            pulse(mainframe, object);
    }
}

bool follow(Mainframe& mainframe)
{
    if (CDataBase::GetInstance()->GetEntryMsgTarget(OVERALL) == nullptr)
        return false;
    const TTallyApplication settings = mainframe.unit(OVERALL).record<TTallyApplication>();
    for (const CTally::Colour colour : {CTally::RED, CTally::GREEN, CTally::YELLOW}) {
        Trace trace(mainframe);
        traceOutputs(trace, colour, settings);
        if (std::ranges::equal(mainframe.unit(OVERALL).record<CTally::TBits>().bits[colour], trace.bits))
            continue;
        std::array<u8, 1 + sizeof(Bits)> data{colour};
        std::ranges::copy(trace.bits, data.begin() + 1);
        mainframe.change(OVERALL, CTally::TallyOut, data);
    }
    closeContacts(mainframe);
    return false;
}

const Follower follower(follow);

}  // namespace

}  // namespace peer
