/*
 * Keeps a table of up to 255 pairs of inputs, a source and its substitute, and a name for the
 * table. Messages add, replace, remove and query pairs; the same pairs are read from and written
 * to the application's file. There is no count and no separate mark for a used entry:
 * SubstitutionValid alone decides whether an entry counts, for the search for a free place as well
 * as for answers, the file and the printout.
 */
#include "com/model/substitution.h"

#include "com/settings/parser.h"
#include "platform/io/io.h"

#include <algorithm>

using T = TSrcSubstTable;
// Source and substitute are equal here, so SubstitutionValid rejects this entry without a special
// case.
static constexpr TSubsTabEntry FREE{0xFFFFFFFF, 0xFFFFFFFF};

const KeywordTable& CSrcSubstTable::keywords()
{
    // Entries that name no valid pair are a normal state of the table, so the check has nothing to
    // correct.
    static constexpr Step sound = [](CMessageTarget&, CVideoObjectMsg& msg, const Keyword&) {
        msg.returnValue = CHK_OK;  // an entry that is none is free
    };
    // clang-format off
    static constexpr Keyword rows[] = {
        {SrcSubst,  {.manner = unmarked, .actuate = call<&CSrcSubstTable::substitute>, .check = sound,
                     .answer = call<&CSrcSubstTable::answerEntries>, .letter = 'A'}},
        {TableName, TEXT(T, name), text(), 0, {answered}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T>(), rows, TableName, usual, byRecord);
    return table;
}

static bool isPlainInput(TVideoInputNumber number) { return input(plainInputs).lists(number.number()); }

bool CSrcSubstTable::SubstitutionValid(const TSubsTabEntry& entry)
{
    return entry.source != entry.substitute && isPlainInput(entry.source) && isPlainInput(entry.substitute);
}

// Two passes, and their order matters: the whole table is searched for the source before a free
// place is considered. Taking the first free place at once could enter a source a second time when
// its entry lies further back.
u8 CSrcSubstTable::FindSourceInTab(TVideoInputNumber source, Create create) const
{
    const auto& entries = record<T>().entries;
    const auto isSource = [source](const TSubsTabEntry& entry) { return entry.source.number() == source.number(); };
    const auto* found = std::ranges::find_if(entries, isSource);
    if (found == std::end(entries) && create == orFree)
        found = std::ranges::find_if_not(entries, SubstitutionValid);
    // The entries have the places 0 to 254, so the end of the array gives 255, which is NONE and
    // still fits a u8.
    return static_cast<u8>(found - entries);  // after the last one: NONE
}

// A source that is its own substitute has none, and neither has one whose substitute is no input at all.
void CSrcSubstTable::substitute(CVideoObjectMsg& msg, const Keyword&)
{
    TSubsTabEntry sent;
    // A new pair has to be sent whole; there is no sensible step from one pair to the next.
    if (!Reader(msg.data).take(sent) || !msg.hasValue() || msg.isStep())
        return msg.refuse();
    // Decided on the numbers as they were sent, before the loop rewrites them. Two numbers that
    // become equal only through the loop are therefore refused below and don't remove anything.
    const bool isRemoved = sent.substitute.number() == FREE.substitute.number() || sent.source == sent.substitute;
    for (TVideoInputNumber* const number : {&sent.source, &sent.substitute})
        if (!number->isExtended())
            *number = number->input;
    // Removing a source that isn't listed finds a free place and merely writes FREE there. NONE
    // comes back when the source is not listed and the table is full.
    const u8 place = FindSourceInTab(sent.source, orFree);
    if (place == NONE || (!isRemoved && !SubstitutionValid(sent)))
        return msg.refuse();
    record<T>().entries[place] = isRemoved ? FREE : sent;
}

void CSrcSubstTable::answerEntries(CVideoObjectMsg& msg, const Keyword&)
{
    // Each valid pair goes out as an answer of its own, eight bytes long; an empty table gives
    // none.
    for (const TSubsTabEntry& entry : record<T>().entries)
        if (SubstitutionValid(entry))
            answer(msg, {reinterpret_cast<const u8*>(&entry), sizeof entry});
}

// --- in the application's file -----------------------------------------------------------------------------------

// Eight bytes or nothing.
static void takeEntry(const TextLine&, std::string_view text, std::span<u8> record)
{
    // The conversion %x writes an unsigned int, so the bytes can't be read into the record
    // directly.
    std::array<unsigned, 8> bytes;
    auto& [a, b, c, d, e, f, g, h] = bytes;
    // With fewer than eight numbers the record keeps what it held. A larger number loses its upper
    // bits: 0x1ff becomes 0xff.
    if (std::sscanf(std::string(text).c_str(), "%x%x%x%x%x%x%x%x", &a, &b, &c, &d, &e, &f, &g, &h) == 8)
        std::ranges::transform(bytes, record.begin(), [](unsigned byte) { return static_cast<u8>(byte); });
}

static bool isWritten(std::span<const u8> record)
{
    // Free entries get no line in the file.
    return CSrcSubstTable::SubstitutionValid(Reader(record).take<TSubsTabEntry>());
}

std::span<const TextLine> CSrcSubstTable::applicationLines(std::string_view file) const
{
    // Describes eight single bytes in a row, source and substitute together, to match the eight
    // numbers of a line.
    static constexpr Field bytes = bytesOf(AT(T, entries[0].source)).each(sizeof(TSubsTabEntry), 1);
    static constexpr TextRepeat all{std::size(T{}.entries), sizeof(TSubsTabEntry)};
    // clang-format off
    static constexpr TextLine lines[] = {
        {"TableName = \"%s\"", TEXT(T, name)},
        {"Subst# = \"0x%02x 0x%02x 0x%02x 0x%02x 0x%02x 0x%02x 0x%02x 0x%02x\"", bytes,
                               {.repeated = all, .take = takeEntry, .isWritten = isWritten}},
    };
    // clang-format on
    return file == "appli.ini" ? std::span(lines) : std::span<const TextLine>();
}

void CSrcSubstTable::prepareSettings(std::span<u8> settings) const
{
    // These are the 255 * 8 = 2040 bytes in front of the name, or fewer if the buffer is shorter.
    // All ones is what FREE holds, so an entry that nothing is written to afterwards counts as
    // free.
    std::ranges::fill(settings.first(std::min(settings.size(), sizeof T::entries)), u8{0xFF});
}

bool CSrcSubstTable::OnShowState()
{
    const auto name = textValue(TableName);
    io::printf("\n----- %s STATE ---------------------------------------"
               "\n-----  Application Settings-------------------------\nName: %.*s\nInput Substitutions:",
               GetName(), static_cast<int>(name.size()), name.data());
    for (const auto& [from, to] : record<T>().entries)
        if (SubstitutionValid({from, to}))
            io::printf("\nInput: %02x %02x %02x %02x to Input: %02x %02x %02x %02x", from.input, from.me, from.source,
                       from.signal, to.input, to.me, to.source, to.signal);
    io::printf("\n");
    return true;
}
