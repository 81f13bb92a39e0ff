#include "com/tally/tally.h"

#include "com/logs/error_log.h"
#include "platform/io/io.h"

#include <algorithm>
#include <utility>

const KeywordTable& CTally::keywords()
{
    using E = TTallyEnvironment;
    static constexpr Rule port = range(0, 21), address = range(0, 0xFFFFFFFF);
    // clang-format off
    static constexpr Keyword rows[] = {
        {TallyOut,            {.manner = unmarked, .actuate = call<&CTally::takeTally>, .answer = call<&CTally::answerTally>}},
        {ControllerPort,      AT(E, controllerPort),  port},
        {TallyBoxes,          AT(E, controllerBoxes), address},
        {TallyInIndex,        {.actuate = call<&CTally::setIndex>, .answer = call<&CTally::answerIndexes>, .at = AT(TTallyApplication, indexes)}},
        {TributaryPort,       AT(E, tributaryPort),   port},
        {SimulatedTallyBoxes, AT(E, tributaryBoxes),  address},
    };
    static constexpr TraceLine traces[] = {
        {eachKeyword, 5, "void CTally::ParseMessage (CVideoObjectMsg &)\n", TraceLine::heard, TRACE_CALLS},
        {TallyOut,    5, "void CTally::KwTallyOut (CVideoObjectMsg &)\n",   TraceLine::heard, TRACE_CALLS},
    };
    // clang-format on
    static constexpr KeywordTable table(records<E, TTallyApplication, TBits>(), rows, SimulatedTallyBoxes, usual,
                                        byRecord, {}, traces);
    return table;
}

CTally::CTally() : CVideoObject(keywords()) { bind(State::own, {reinterpret_cast<u8*>(&live), sizeof live}); }

void CTally::takeTally(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 colour = 0;
    if (!data.take(colour) || colour >= COLOURS)
        return msg.refuse();
    isNew[colour] = true;
    if (msg.argumentClass != AC_SET_ABSOLUTE && msg.argumentClass != AC_ANSWER)
        return msg.refuse();
    traceFrom(10, "   -color = %i\n", colour);
    const auto sent = data.takeBytes(std::min(data.rest().size(), sizeof live.bits[colour]));
    std::ranges::copy(sent, live.bits[colour]);
}

void CTally::drive(const CVideoObjectMsg&)
{
    for (const Colour colour : {RED, GREEN, YELLOW})
        if (std::exchange(isNew[colour], false))
            traceFrom(1, "%s", std::array{" R", " G", " B"}[colour]);
}

void CTally::answerTally(CVideoObjectMsg& msg, const Keyword&)
{
    for (u8 colour = 0; const auto& bits : live.bits) {
        std::array<u8, 1 + sizeof bits> data{colour++};
        std::ranges::copy(bits, data.begin() + 1);
        answer(msg, data);
    }
}

// Which outputs count for an external tally system: two words for each colour, whose highest bit comes first.
constexpr u8 OUTPUTS = 63;

void CTally::setIndex(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 colour = 0, output = 0, isOn = 0;
    if (!msg.hasValue() || !data.take(colour) || !data.take(output) || !data.take(isOn))
        return msg.refuse();
    if (colour >= COLOURS || output >= OUTPUTS) {
        SYSTEM_ERROR("Illegal color!");
        return msg.refuse();
    }
    Stored<u32>& word = record<TTallyApplication>().indexes[2 * colour + output / 32];
    const u32 bit = 1u << (31 - output % 32);
    word = (isOn & 1) != 0 ? word | bit : word & ~bit;
}

void CTally::answerIndexes(CVideoObjectMsg& msg, const Keyword&)
{
    const auto& indexes = record<TTallyApplication>().indexes;
    for (u8 colour = 0; colour < COLOURS; ++colour)
        for (u8 output = 0; output < OUTPUTS; ++output)
            answer(msg, std::array{colour, output,
                                   static_cast<u8>(indexes[2 * colour + output / 32] >> (31 - output % 32) & 1)});
}

static void printBits(std::span<const u8> bits)
{
    for (std::size_t i = 0; i < bits.size() * 8; ++i) {
        if (i % 64 == 0)
            io::printf("\n0x%02x ", static_cast<unsigned>(i));
        else if (i % 8 == 0)
            io::printf(i % 16 == 0 ? " " : ".");
        io::printf("%d", bits[i / 8] >> i % 8 & 1);
    }
    io::printf("\n");
}

bool CTally::OnShowState()
{
    const auto& indexes = record<TTallyApplication>().indexes;
    const TTallyEnvironment& e = record<TTallyEnvironment>();
    io::printf("------------------- %s - state -----------------------\n\nApplication location %p"
               "\nTallyIndex (red)   =%x %x \nTallyIndex (green) =%x %x \nTallyIndex (yellow)=%x %x \n\n"
               "\n\nenvironment settings\n",
               GetName(), static_cast<const void*>(&indexes), indexes[0] + 0, indexes[1] + 0, indexes[2] + 0,
               indexes[3] + 0, indexes[4] + 0, indexes[5] + 0);
    const auto system = [](const char* name, u8 port, const Stored<u32>(&boxes)[9]) {
        io::printf("%s_PORT %02x\nRED1_Adr %08x RED2_Adr %08x RED3_Adr %08x\nGRN1_adr %08x GRN2_adr %08x  "
                   "GRN3_adr %08x\nYEL1_ADR %08x YEL2_ADR %08x YEL3_ADR %08x\n",
                   name, port, boxes[0] + 0, boxes[1] + 0, boxes[2] + 0, boxes[3] + 0, boxes[4] + 0, boxes[5] + 0,
                   boxes[6] + 0, boxes[7] + 0, boxes[8] + 0);
    };
    system("CONT", e.controllerPort, e.controllerBoxes);
    system("TRIB", e.tributaryPort, e.tributaryBoxes);
    static constexpr const char* NAMES[] = {"RED", "GREEN", "YELLOW"};
    for (const Colour colour : {RED, GREEN, YELLOW}) {
        io::printf("\n***** tally %x bits '%s' *****\n", address.co, NAMES[colour]);
        printBits(live.bits[colour]);
    }
    io::printf("\n");
    return true;
}
