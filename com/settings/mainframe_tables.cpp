// The tables of the mainframe's environment: which physical input a logical one is, which sources stand for others, and
// what the bits of the serial tally mean.

#include "com/settings/mainframe_environment.h"

#include "com/logs/error_log.h"
#include "com/messages/check_result.h"
#include "platform/io/io.h"

#include <algorithm>

using E = TMfEnvrnmEnvironment;

// --- input patch panel ---------------------------------------------------------------------------------------------

void CMfEnvironment::keepBlack(CVideoObjectMsg&, const Keyword&) { record<E>().patchPanel[0] = 0; }

// The values of the first inputs. All others, and those with a value that is none, are connected straight.
void CMfEnvironment::setPatchPanel(CVideoObjectMsg& msg, const Keyword& row)
{
    // The message is a count and then one value for each input, from input 0 on. Every entry of
    // the table is written, so no old connection outlasts a shorter message.
    auto& inputs = record<E>().patchPanel;
    Reader data(msg.data);
    // The values are cut out before take() moves the reader past the count. An empty message has
    // no count to cut off, and subspan(1) would reach beyond its end.
    const auto values = data.rest().empty() ? data.rest() : data.rest().subspan(1);
    const std::size_t count = std::min<std::size_t>(data.take<u8>(), values.size());
    // Input 0 gets 0 whatever is sent. With the count 3 and the values 9, 5, 6, input 1 becomes 5
    // and input 2 becomes 6, if the rule of the row allows them; from input 3 on each gets its own
    // number.
    for (std::size_t i = 0; i < std::size(inputs); ++i)
        inputs[i] = i > 0 && i < count && row.rule.allows(values[i]) ? values[i] : static_cast<u8>(i);
}

// Sends the layout that setPatchPanel reads: the count, here 97, and then the value of each input,
// black included.
void CMfEnvironment::answerPatchPanel(CVideoObjectMsg& msg, const Keyword&)
{
    std::array<u8, 1 + sizeof E::patchPanel> data{sizeof E::patchPanel};
    std::ranges::copy(record<E>().patchPanel, data.begin() + 1);
    answer(msg, data);
}

// --- input substitution --------------------------------------------------------------------------------------------

// Only a bus can follow the table in general, which is its highest value.
static constexpr Keyword IN_GENERAL{0, AT(E, substitution[0]), range(0, 15, wraps)},
    OF_A_BUS{0, AT(E, substitution[1]).each(8, 1), range(0, 16, wraps), 16};

void CMfEnvironment::setSubstitution(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 entry = 0;
    if (!data.take(entry) || entry >= std::size(E{}.substitution)) {
        SYSTEM_ERROR("no substitution table %d\n", entry);
        msg.refuse();
    } else {
        // Entry 0 is the table in general, 1 to 8 are those of the buses. OF_A_BUS starts at
        // substitution[1], hence the - 1: entry 5 is its place 4, which is substitution[5].
        entry == 0 ? apply(IN_GENERAL, msg, data) : apply(OF_A_BUS, msg, data, entry - 1);
    }
}

// The two rows have different ranges, so each needs a check of its own; the larger result is the
// answer.
void CMfEnvironment::checkSubstitution(CVideoObjectMsg& msg, const Keyword&)
{
    msg.returnValue = std::max(check(IN_GENERAL, msg.bfd.andInit), check(OF_A_BUS, msg.bfd.andInit));
}

// --- serial tally --------------------------------------------------------------------------------------------------

static constexpr u16 MOST_OUT = 511;

// 510 must pass here because WIRED holds it: without it checkTallyIn would find fault with the
// table as delivered.
static constexpr bool isTallyIn(u16 tally) { return tally <= 62 || tally == 510 || tally == 511; }

// A colour, a bit of it and the tally that the bit stands for.
template <std::size_t bits>
static void setTally(CVideoObjectMsg& msg, Stored<u16> (&table)[3][bits], bool (*isTally)(u16))
{
    // Only the last take() is tested: a message too short for the bit is too short for the tally
    // behind it as well. The bytes 1, then 5 and 20 as words, set bit 5 of green to 20.
    Reader data(msg.data);
    const u8 colour = data.take<u8>();
    const u16 bit = data.take<u16>();
    Stored<u16> tally;
    if (data.take(tally) && colour < 3 && bit < bits && isTally(tally))
        table[colour][bit] = tally;
    else
        msg.refuse();
}

void CMfEnvironment::setTallyOut(CVideoObjectMsg& msg, const Keyword&)
{
    setTally(msg, record<E>().tallyOut, [](u16 tally) { return tally <= MOST_OUT; });
}

// The message is read twice: here only to print it, then again from its start by setTally, which
// decides. 510 is refused for a single bit, though a whole table may hold it.
void CMfEnvironment::setTallyIn(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u8 colour = data.take<u8>();
    const u16 bit = data.take<u16>(), value = data.take<u16>();
    io::printf("\ncol =%03x, index=%03x, val=%03x", colour, bit, value);
    setTally(msg, record<E>().tallyIn, [](u16 tally) { return isTallyIn(tally) && tally != 510; });
}

// Sets all 120 bits of one colour, from a colour, a count and that many tallies. A message needs
// at least the 3 bytes of colour and count, or nothing is changed.
void CMfEnvironment::setTallyOutColour(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u8 colour = data.take<u8>();
    if (msg.data.size() < 3 || colour > 2)
        return msg.refuse();
    const u16 count = data.take<u16>();
    for (u16 bit = 0; auto& tally : record<E>().tallyOut[colour]) {
        // A bit that gets no usable tally stands for its own number. With the count 2 and the
        // tallies 7 and 600, bit 0 becomes 7, bit 1 stays 1 because 600 is above 511, and bits 2
        // to 119 get 2 to 119.
        u16 sent = bit;
        tally = bit < count && data.take(sent) && sent <= MOST_OUT ? sent : bit;
        ++bit;
    }
}

// As the tally interface is wired when it is delivered.
static constexpr u16 WIRED[] = {41, 42, 43, 44, 45, 46, 47, 510, 0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11,
                                12, 13, 14, 48, 38, 39, 40, 15,  16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27};

// Unlike setTallyOutColour, this leaves the bits that are not sent as they were. The count 0 is a
// command of its own: it restores the table as wired.
void CMfEnvironment::setTallyInColour(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u8 colour = data.take<u8>();
    if (msg.data.size() < 3 || colour > 2)
        return msg.refuse();
    auto& table = record<E>().tallyIn[colour];
    static_assert(std::size(WIRED) == std::extent_v<std::remove_reference_t<decltype(table)>>);
    const std::size_t count = data.take<u16>();
    if (count == 0)
        std::ranges::copy(WIRED, table);
    for (int bit = 0; count == 0 && bit < std::ssize(table); ++bit)
        io::printf("idx %d assign %i\n", bit, table[bit] + 0);
    u16 sent;
    // A number that is no tally is still taken from the message, so that the next one meets the
    // right bit. The bit's own number replaces it, which is at most 39 and so passes isTallyIn.
    for (std::size_t bit = 0; bit < std::min(count, std::size(table)) && data.take(sent); ++bit)
        table[bit] = isTallyIn(sent) ? sent : static_cast<u16>(bit);
}

// Colour by colour.
void CMfEnvironment::answerTally(CVideoObjectMsg& msg, const Keyword& row)
{
    // One answer is a colour byte, the count as a word and the tallies as words: 3 + 240 bytes for
    // a colour of the output table, 3 + 80 for one of the input table.
    const auto tell = [&](u8 colour, std::span<const Stored<u16>> table) {
        std::vector<u8> data(3 + table.size_bytes());
        Writer writer(data);
        writer.put(colour);
        writer.put(static_cast<u16>(table.size()));
        for (const Stored<u16>& tally : table)
            writer.put(tally);
        answer(msg, data);
    };
    for (u8 colour = 0; colour < 3; ++colour)
        row.kw == SerialTallyOutAssignAll ? tell(colour, record<E>().tallyOut[colour])
                                          : tell(colour, record<E>().tallyIn[colour]);
}

// The row describes one colour. Its copy moves on by 240 bytes, the size of a colour, for each of
// the three, and the largest result is kept.
void CMfEnvironment::checkTallyOut(CVideoObjectMsg& msg, const Keyword& row)
{
    Keyword colour = row;
    msg.returnValue = CHK_NONE;
    for (int i = 0; i < 3; ++i, colour.field.offset += sizeof(E{}.tallyOut[0]))
        msg.returnValue = std::max(msg.returnValue, check(colour, msg.bfd.andInit));
}

// What is wrong stays, until the mainframe sends the table again.
void CMfEnvironment::checkTallyIn(CVideoObjectMsg& msg, const Keyword&)
{
    const auto& colours = record<E>().tallyIn;
    const bool isSound =
        std::ranges::all_of(colours, [](const auto& table) { return std::ranges::all_of(table, isTallyIn); });
    msg.returnValue = checkResult(msg, isSound);
}

// --- for the shell -------------------------------------------------------------------------------------------------

static void show(const Stored<u16>* red, int bits)
{
    // The numbers run down four columns, so 120 bits take 30 rows and the first row shows bits 0,
    // 30, 60 and 90. An x marks a bit that does not stand for its own number in all three colours.
    for (int row = 0; row < bits / 4; ++row) {
        for (int bit = row; bit < bits; bit += bits / 4) {
            // Counts on the three colours lying one behind the other, so bits must be the length
            // of one colour in the table passed.
            const int r = red[bit], g = red[bits + bit], y = red[2 * bits + bit];
            io::printf(" %03i %03i %03i %03i %c", bit, r, g, y, r == bit && g == bit && y == bit ? ' ' : 'x');
        }
        io::printf("\n");
    }
}

// The result goes to %s, so the names in the table must end with a zero. A code that the table
// lacks is shown as unknown.
static const char* nameOf(u16 standard)
{
    const VideoStandard* const row = findVideoStandard(static_cast<EVideoStandard>(standard));
    return row != nullptr ? row->name.data() : "unknown";
}

static const char* yesOrNo(u8 value) { return value != 0 ? "yes" : "no"; }

static void showTables(const E& e)
{
    constexpr const char *ACTIVE = "(ACTIVE)", *NOT_ACTIVE = "(NOT ACTIVE)",
                         *HEAD = "\n bit red grn yel   bit red grn yel   bit red grn yel   bit red grn yel\n";
    io::printf("\nSQ7150 output assignment table %s%s", e.isTallyOutActive ? ACTIVE : NOT_ACTIVE, HEAD);
    show(e.tallyOut[0], 120);
    io::printf("\nSQ7150 intput assignment table %s%s", e.isTallyInActive ? ACTIVE : NOT_ACTIVE, HEAD);
    show(e.tallyIn[0], 40);
    static constexpr const char* buses[] = {"\nDEFAULT TABLE    : ", "\nPGM TABLE PP..ME3: ", "\nPST TABLE PP..ME3: "};
    io::printf("\n input substitution tables:");
    // A title comes before the first entry of each group: entry 0 takes buses[0], entry 1 takes
    // buses[1] and entry 5 takes buses[2], as 5 / 4 + 1 is 2.
    for (int i = 0; i < 9; ++i)
        io::printf("%s %02i", i == 0 ? buses[0] : i % 4 == 1 ? buses[i / 4 + 1] : "", e.substitution[i]);
}

bool CMfEnvironment::OnShowState()
{
    const E& e = record<E>();
    io::printf("\n*** CMfEnvironment  this=%p***\nsizeof(TMfEnvrnmEnvironment)=%ld\n", static_cast<const void*>(this),
               static_cast<long>(sizeof e));
    // Settings come from the record, what the mainframe reports from live. The + 0 turns a Stored
    // value into a plain number, which printf needs.
    io::printf("genlockPhase    : %d\nstandard        : %s\nautoStdPreselHD : %s\nexternRef       : %s\n",
               e.genlockPhase + 0, nameOf(e.standard), yesOrNo(e.autoStandardPreselectIsHD),
               nameOf(live.externalReference));
    io::printf("aux1Timing      : v=%d h=%d\ncurrentStandard : %s\n", live.timingVertical + 0,
               live.timingHorizontal + 0, nameOf(live.currentStandard));
    io::printf("syncInputSelect : %d\nsyncInpMultiStd : %d\ndigitalRefInput : %d\ndigitalRefInpHD : %d\n",
               e.syncInputSelect, e.syncInputSelectMultiStdHD, e.digitalRefInput, e.digitalRefInputHDStd);
    io::printf("whiteMatteRepl. : %d\nsegmentedFrame  : %s\nenh525VBlanking : %s\n", live.whiteMatteReplacement,
               yesOrNo(e.segmentedFrame), yesOrNo(e.enh525VBlanking));
    showTables(e);
    io::printf("\nValid Video Standards:\n");
    for (int i = 0; const VideoStandard& standard : VideoStandardTable())
        io::printf("%d: 0x%02x\n", i++, standard.code);
    io::printf("\n**********************\n");
    return true;
}
