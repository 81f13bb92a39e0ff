/*
 * Keeps the panel's copy of the DVE effects and works out which channels run which effect and in
 * what grouping. Messages about names, lengths and playback modes update one entry of the effect
 * array, where the last entry is the work buffer. Messages about architecture change the work
 * buffer alone; groups and inputs are first compared with a table of permitted combinations. After
 * each such change the work buffer is put to use, which assigns its channels and refreshes the
 * architecture that the names and the state display read.
 */
#include "com/effects/dve_effects.h"

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/effects/dve_channel.h"
#include "platform/io/io.h"
#include "platform/kernel/printed.h"

#include <algorithm>

using Line = std::array<u8, CDVxEffect::CHANNEL_LINES>;  // a value of each channel's line

// --- rows --------------------------------------------------------------------------------------------------------

const KeywordTable& CDVxCommon::keywords()
{
    using T = TDVxCommon;
    static constexpr u32 sizes[] = {0, 1, 2, 3, 4};
    static constexpr Rule stored = range(0, WORK_BUFFER - 1).keptUpTo(WORK_BUFFER);
    static constexpr Special tellsEffect{.alsoMarks = {EffectInfo}};
    // clang-format off
    static constexpr Keyword rows[] = {
        {LoadPlay,           AT(T, lastPlay),      range(0, WORK_BUFFER), 0,           tellsEffect},
        {LoadEdit,           AT(T, lastEdit),      stored,                WORK_BUFFER, tellsEffect},
        {SaveEffect,         AT(T, lastEdit),      stored,                WORK_BUFFER, {.letter = '-'}},
        {EffectIdent,        {.actuate = call<&CDVxCommon::setName>, .alsoMarks = {EffectInfo}}},
        {CharGenSize,        AT(T, charGenSize),   oneOf(sizes)},
        {SlaveMask,          AT(Own, slaveMask),   range(0, 0xFFFF), 0, {.letter = 'O'}},
        {OutputCrossbar,     {.actuate = call<&CDVxCommon::setCrossbar>, .answer = answerAsItIs, .at = AT(T, outputCrossbar)}},
        {ArchitectureGroup,  {.actuate = call<&CDVxCommon::setGroups>}},
        {ArchitectureInput,  {.actuate = call<&CDVxCommon::setInputs>}},
        {ArchitectureOutput, {.actuate = call<&CDVxCommon::setOthers<&TDVxArchitecture::output>>}},
        {ArchitectureGlobal, {.actuate = call<&CDVxCommon::setOthers<&TDVxArchitecture::global>>}},
        {EffectInfo,         {.actuate = call<&CDVxCommon::takeEffectInfo>}},
        {CurrentEffects,     {.actuate = call<&CDVxCommon::takeCurrent>, .answer = answerAsItIs, .at = AT(Own, current)}},
        {PlaybackMode,       {.actuate = call<&CDVxCommon::setPlaybackMode>, .alsoMarks = {EffectInfo}}},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {{eachKeyword, 2, "CDVxCommon::ParseMessage() : kw=0x%-2.2x\n"}};
    static constexpr KeywordTable table(records<T, Own>(), rows, DeleteProtect, usual, byRecord, refusedOnConsole,
                                        traces);
    return table;
}

// Besides binding its own record, this creates a shell object for every effect, DVXEFFECT_000 to
// DVXEFFECT_120.
CDVxCommon::CDVxCommon() : CVideoObject(keywords())
{
    bind(State::own, {reinterpret_cast<u8*>(&own), sizeof own});
    // Captures nothing and looks the common object up at each call, so nothing is printed when the
    // database has none.
    const auto show = [](int number) {
        const CDVxCommon* const common = CDataBase::GetInstance()->GetEntryVideoObject(ADDRESS);
        if (common != nullptr)
            common->effect(number).show(number);
    };
    // Growing a deque at its end does not move the elements that are already there.
    for (int number = 0; number < EFFECTS; ++number)
        shown.emplace_back(printed("DVXEFFECT_%03d", number).c_str(), show, number);
}

// A memory of another software may name an effect that there isn't.
int CDVxCommon::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    TDVxCommon& live = record<TDVxCommon>();
    const u8 before = live.lastPlay;
    const int count = CVideoObject::RecallExtra(stored, modifiers);
    // Stored effects are 0 to 119. A memory that names 200, or the work buffer itself, leaves the
    // former number in place; the other recalled values remain.
    if (live.lastPlay >= WORK_BUFFER)
        live.lastPlay = before;
    return count;
}

// --- effects -----------------------------------------------------------------------------------------------------

// A line belongs to the global channel when one of the others has its global value.
bool CDVxEffect::IsChannelUsed(int line) const
{
    const auto channels = std::span(lines).first(CHANNEL_LINES);
    return line < CHANNEL_LINES
               ? lines.at(static_cast<u8>(line)).architecture.group != 0
               : std::ranges::any_of(channels, [](const Line& one) { return one.architecture.global != 0; });
}

// Its file and its times lie in the mainframe.
void CDVxEffect::show(int number) const
{
    constexpr int IN_MAINFRAME = 0;
    io::printf("******* CDVxEffect *******\nthis          : %p\neffectName    : %s\neffectNo      : %d\n"
               "hasFile       : %d\ndeleteProtect : %d\nplaybackMode  : %d\n"
               "ch# archGrp archInp archOutp archGlob used nFrames tcStart  tcEnd\n",
               static_cast<const void*>(this), name.c_str(), number, IN_MAINFRAME, IN_MAINFRAME, playbackMode);
    for (int line = 0; line < LINES; ++line) {
        const auto& [architecture, frames] = lines.at(static_cast<u8>(line));
        io::printf("%d   0x%-2.2x    0x%-2.2x    0x%-2.2x     0x%-2.2x     %s  %-6.6d  %-8.8x %-8.8x\n", line,
                   architecture.group, architecture.input, architecture.output, architecture.global,
                   IsChannelUsed(line) ? "yes" : "no ", static_cast<int>(frames), IN_MAINFRAME, IN_MAINFRAME);
    }
    io::printf("**************************\n");
}

void CDVxCommon::setName(CVideoObjectMsg& msg, const Keyword&)
{
    // The same room as in the name field of an effect info: 64 bytes with the terminator.
    constexpr std::size_t LONGEST = 63;
    Reader data(msg.data);
    u8 number = 0;
    // There must be at least one byte of text after the number, so an effect can't be renamed to
    // nothing by an empty message.
    if (!msg.hasValue() || !data.take(number) || data.rest().empty())
        return msg.refuse();
    // Numbers beyond the last effect land in the work buffer: 200 becomes 120. The other handlers
    // that take an effect number do the same.
    effects[std::min(number, WORK_BUFFER)].name = data.takeText().substr(0, LONGEST);
}

void CDVxCommon::takeEffectInfo(CVideoObjectMsg& msg, const Keyword&)
{
    // These two structures are read straight from the message, so their sizes are part of the
    // format; the assertion below holds them at 80 and 16 bytes.
    struct Header {
        Stored<u32> size;
        u8 name[64];
        u8 reserved1[8], channelLines, globalLines, flags, reserved2;
    };
    struct LineHeader {
        Stored<u32> size;
        TDVxArchitecture architecture;
        u8 reserved[4];
        Stored<u32> frames;
    };
    static_assert(sizeof(Header) == 80 && sizeof(LineHeader) == 16);
    Reader data(msg.data);
    u8 number = 0;
    Header header;
    // At least 81 bytes are needed, the number and a whole header. Nothing is changed before both
    // have been read.
    if (!data.take(number) || !data.take(header))
        return msg.refuse();
    traceFrom(1, "CDVxCommon::KwGetDVxEffectInfo() : effectNo=%d\n", std::min(number, WORK_BUFFER));
    CDVxEffect& effect = effects[std::min(number, WORK_BUFFER)];
    effect.name = terminatedIn(header.name);
    LineHeader sent;
    // The line counts are added as int, so they can't wrap, and the sum is cut to five. The limit
    // is tested before take, so no further line is read once it is reached. When the data ends
    // early, the remaining lines keep their former values.
    for (int i = 0; i < std::min(header.channelLines + header.globalLines, CDVxEffect::LINES) && data.take(sent); ++i)
        effect.lines[static_cast<u8>(i)] = {sent.architecture, sent.frames};
}

void CDVxCommon::setPlaybackMode(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u8 MODES = 3;
    Reader data(msg.data);
    u8 number = 0, mode = 0;
    // A mode must be 0, 1 or 2 and is refused otherwise, while a number that is too high is merely
    // limited.
    if (!msg.hasValue() || !data.take(number) || !data.take(mode) || mode >= MODES)
        return msg.refuse();
    // Limited before the loop, so that a message for 200 is compared with the channels as 120, the
    // entry that was really changed.
    number = std::min(number, WORK_BUFFER);
    effects[number].playbackMode = mode;
    // The mode belongs to the effect, so the channels need no update; this loop just traces the
    // ones that run it.
    for (int channel = 0; const u8 current : own.current) {
        if (current == number)
            traceFrom(2, "set playbackOptions[%d]=%d\n", channel, mode);
        ++channel;
    }
}

void CDVxCommon::takeCurrent(CVideoObjectMsg& msg, const Keyword&)
{
    // An answer is taken like a setting, so a reply to a question about the current effects
    // updates them as well.
    if (msg.argumentClass != AC_SET_ABSOLUTE && msg.argumentClass != AC_ANSWER)
        return msg.refuse();
    // A shorter message leaves the remaining channels alone, and bytes after the fifth are
    // ignored.
    for (std::size_t i = 0; i < std::min(msg.data.size(), std::size(own.current)); ++i)
        if (msg.data[i] < EFFECTS)
            own.current[i] = msg.data[i];
}

// One output with what it shows, or all of them.
void CDVxCommon::setCrossbar(CVideoObjectMsg& msg, const Keyword&)
{
    // The limits for what a single output may show: 3 becomes 8 and 200 becomes 16.
    constexpr u8 FIRST = 8, LAST = 16;
    auto& outputs = record<TDVxCommon>().outputCrossbar;
    // The length tells the two forms apart: eight bytes set all outputs as they come, two bytes
    // are an output from 0 to 7 and its value.
    if (msg.hasValue() && msg.data.size() == std::size(outputs))
        std::ranges::copy(msg.data, outputs);
    else if (msg.hasValue() && msg.data.size() == 2 && msg.data[0] < std::size(outputs))
        outputs[msg.data[0]] = std::clamp(msg.data[1], FIRST, LAST);
    else
        msg.refuse();
}

// --- architectures -------------------------------------------------------------------------------------------------

namespace {

// Matches whatever input a line has. It is used in patterns for lines that take no part.
constexpr u8 ANY = 0xFF;
constexpr u8 OWN_INPUT = 2;  // of a line that works alone

// Lines of a group have the same code. What their inputs may be follows from who works with whom.
struct Architecture {
    Line groups;
    // A combination needs two to four patterns; the unused ones are all zeros.
    std::array<Line, 4> inputs;
    // Keeps the search to the patterns that are filled in. Without it the zeros would count as a
    // pattern and permit input 0 on all lines.
    int count;
};
// clang-format off
constexpr Architecture TOGETHER[] = {
    {{0x03, 0x03, 0x00, 0x00}, {{{2, 2, ANY, ANY}, {0, 1, ANY, ANY}}}, 2},
    {{0x00, 0x00, 0x0C, 0x0C}, {{{ANY, ANY, 2, 2}, {ANY, ANY, 0, 1}}}, 2},
    {{0x03, 0x03, 0x0C, 0x0C}, {{{2, 2, 2, 2}, {0, 1, 2, 2}, {2, 2, 0, 1}, {0, 1, 0, 1}}}, 4},
    {{0x03, 0x03, 0x04, 0x00}, {{{2, 2, 2, ANY}, {0, 1, 2, ANY}}}, 2},
    {{0x03, 0x03, 0x00, 0x08}, {{{2, 2, ANY, 2}, {0, 1, ANY, 2}}}, 2},
    {{0x03, 0x03, 0x04, 0x08}, {{{2, 2, 2, 2}, {0, 1, 2, 2}}}, 2},
    {{0x01, 0x00, 0x0C, 0x0C}, {{{2, ANY, 2, 2}, {2, ANY, 0, 1}}}, 2},
    {{0x00, 0x02, 0x0C, 0x0C}, {{{ANY, 2, 2, 2}, {ANY, 2, 0, 1}}}, 2},
    {{0x01, 0x02, 0x0C, 0x0C}, {{{2, 2, 2, 2}, {2, 2, 0, 1}}}, 2},
    {{0x07, 0x07, 0x07, 0x00}, {{{2, 2, 2, ANY}, {0, 1, 2, ANY}, {3, 3, 3, ANY}}}, 3},
    {{0x07, 0x07, 0x07, 0x08}, {{{2, 2, 2, 2}, {0, 1, 2, 2}, {3, 3, 3, 2}}}, 3},
    {{0x0F, 0x0F, 0x0F, 0x0F}, {{{2, 2, 2, 2}, {0, 1, 2, 2}, {2, 2, 0, 1}, {0, 1, 0, 1}}}, 4},
};
// clang-format on

bool isAlone(const Line& groups, std::size_t line) { return groups[line] == 1 << line; }

// Lines without a group pass too, so {0x01, 0x00, 0x04, 0x00} is true and so is a line-up of
// zeros. {0x03, 0x03, 0x00, 0x00} is false.
bool areAllAlone(const Line& groups)
{
    for (std::size_t i = 0; i < groups.size(); ++i)
        if (groups[i] != 0 && !isAlone(groups, i))
            return false;
    return true;
}

// Lines that work alone may be combined freely, so the table lists just the cases with a shared
// group. These must match in all four places: {0x03, 0x03, 0x00, 0x00} is found, but {0x03, 0x00,
// 0x00, 0x00} is not, because the second line of the pair is absent.
bool areGroups(const Line& groups)
{
    return areAllAlone(groups) || std::ranges::find(TOGETHER, groups, &Architecture::groups) != std::end(TOGETHER);
}

bool areInputs(const Line& groups, const Line& inputs)
{
    // For setInputs this means a refusal while no line has a group. For setGroups it means that
    // switching all lines off sets their inputs back.
    if (groups == Line{})  // nobody works
        return false;
    const auto fits = [&](const Line& pattern) {
        return std::ranges::equal(inputs, pattern, [](u8 one, u8 wanted) { return wanted == ANY || one == wanted; });
    };
    if (areAllAlone(groups)) {
        Line pattern;
        // Each working line must have input 2, and idle lines may have any: groups {0x01, 0x00,
        // 0x04, 0x00} give the pattern {2, ANY, 2, ANY}.
        std::ranges::transform(groups, pattern.begin(), [](u8 group) { return group == 0 ? ANY : OWN_INPUT; });
        return fits(pattern);
    }
    const auto found = std::ranges::find(TOGETHER, groups, &Architecture::groups);
    // The groups may come from an effect info, which stores them unchecked, so they need not be in
    // the table; no input fits then.
    return found != std::end(TOGETHER) &&
           std::ranges::any_of(std::span(found->inputs).first(static_cast<u8>(found->count)), fits);
}

// Collects one part of the architecture, chosen at compile time, from the four channel lines. The
// global line is left out.
template <u8 TDVxArchitecture::*part>
Line valuesOf(const CDVxEffect& effect)
{
    Line values;
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = effect.lines[i].architecture.*part;
    return values;
}

// Lines that the message leaves out get the given value.
Line valuesIn(std::span<const u8> data, u8 missing)
{
    // Empty data gives four missing values, and bytes after the fourth are ignored.
    Line values;
    values.fill(missing);
    std::ranges::copy(data.first(std::min(data.size(), values.size())), values.begin());
    return values;
}

}  // namespace

void CDVxCommon::setGroups(CVideoObjectMsg& msg, const Keyword&)
{
    CDVxEffect& buffer = effects[WORK_BUFFER];
    // A message that is too short switches the remaining lines off, since 0 means no group.
    const Line groups = valuesIn(msg.data, 0);
    if (!msg.hasValue() || !areGroups(groups))
        return msg.refuse();
    for (std::size_t i = 0; i < groups.size(); ++i) {
        TDVxArchitecture& line = buffer.lines[i].architecture;
        // Must come before the new group is stored, as it looks for a change. A line that joins or
        // changes a group gets output 1 if it now works alone and 0 if it shares. Going from 0x01
        // to 0x03 sets 0, going back sets 1. An unchanged line, or one that is switched off, keeps
        // its output.
        if (line.group != groups[i] && groups[i] != 0)
            line.output = isAlone(groups, i);
        line.group = groups[i];
    }
    // The inputs were chosen for the former groups. With inputs 0 and 1 on a pair, a change to two
    // single lines no longer fits, so all four go back to 2, which suits every permitted grouping.
    if (!areInputs(groups, valuesOf<&TDVxArchitecture::input>(buffer)))
        for (std::size_t i = 0; i < groups.size(); ++i)
            buffer.lines[i].architecture.input = OWN_INPUT;
    useWorkBuffer();
}

void CDVxCommon::setInputs(CVideoObjectMsg& msg, const Keyword&)
{
    CDVxEffect& buffer = effects[WORK_BUFFER];
    // The inputs are judged against the groups already in the work buffer, so the groups have to
    // be set first. A message {0, 1} for the pair 0x03 is read as {0, 1, 2, 2} and accepted.
    const Line groups = valuesOf<&TDVxArchitecture::group>(buffer), inputs = valuesIn(msg.data, OWN_INPUT);
    if (!msg.hasValue() || !areInputs(groups, inputs)) {
        traceFrom(1, "KwArchitectureInput() : SetArchitectureInput failed !\n");
        return msg.refuse();
    }
    // The patterns let anything pass on idle lines, so these are stored as 2 whatever was sent.
    for (std::size_t i = 0; i < inputs.size(); ++i)
        buffer.lines[i].architecture.input = groups[i] == 0 ? OWN_INPUT : inputs[i];
    useWorkBuffer();
}

template <u8 TDVxArchitecture::*part>
void CDVxCommon::setOthers(CVideoObjectMsg& msg, const Keyword&)
{
    if (!msg.hasValue())
        return msg.refuse();
    // Lines left out get the default of the architecture itself: 1 for an output, 0 for a global
    // value.
    const Line values = valuesIn(msg.data, TDVxArchitecture{}.*part);
    for (std::size_t i = 0; i < values.size(); ++i)
        effects[WORK_BUFFER].lines[i].architecture.*part = values[i];
    useWorkBuffer();
}

// The channels that the effect in the work buffer uses run it. One that it has left is free; any other stays with its own
// effect.
void CDVxCommon::useWorkBuffer()
{
    // Used for the traces alone.
    constexpr int LOAD_MODE = 2;
    traceFrom(1, "CDVxCommon::SelectEffect() : effectNo=%d loadMode=%d\n", WORK_BUFFER, LOAD_MODE);
    for (int channel = 0; channel < CDVxEffect::LINES; ++channel) {
        const auto i = static_cast<u8>(channel);
        const auto& [group, input, output, global] = effects[WORK_BUFFER].lines[i].architecture;
        if (effects[WORK_BUFFER].IsChannelUsed(channel)) {
            own.current[i] = WORK_BUFFER;
            traceFrom(1,
                      "CDVxCommon::SelectEffect() : channel #%d loadmode=%d\n"
                      "CDVxCommon::SelectEffect() :   grp: %02x, glb: %d, inp: %d, out: %d, opt: %02x\n",
                      channel, LOAD_MODE, group, global, input, output, effects[WORK_BUFFER].playbackMode);
        }
        const bool isLeft = own.current[i] == WORK_BUFFER && !effects[WORK_BUFFER].IsChannelUsed(channel);
        now[i] = isLeft ? TDVxArchitecture{} : effects[own.current[i]].lines[i].architecture;
    }
}

std::string CDVxCommon::GetArchitectureGroupName(int channel) const
{
    // The index is the group code itself: one bit is a single channel, 0x03 and 0x0C are the
    // pairs, 0x07 and 0x0F the larger groups. Codes that are no permitted group have an error
    // name. Each name is padded to 9 characters, so that "+Global" brings it to the 16 that the
    // state display prints.
    static constexpr const char* NAMES[] = {
        "None     ", "Single1  ", "Single2  ", "PairA    ", "Single3  ", "ERROR=05 ", "ERROR=06 ", "Triple   ",
        "Single4  ", "ERROR=09 ", "ERROR=0A ", "ERROR=0B ", "PairB    ", "ERROR=0D ", "ERROR=0E ", "Quadruple"};
    if (channel < 0 || channel >= CDVxEffect::LINES)
        return "INVALID";
    const TDVxArchitecture& one = now[static_cast<u8>(channel)];
    // The mask keeps the index within the sixteen names, whatever code an effect info has brought.
    return std::string(NAMES[one.group & 0xF]) + (one.global != 0 ? "+Global" : "");
}

bool CDVxCommon::OnShowState()
{
    const TDVxCommon& state = record<TDVxCommon>();
    constexpr u32 NO_TASK = 0xFFFFFFFF;  // the mainframe loads and saves
    constexpr int SAVE_MODE = 1;
    io::printf("******* CDVxCommon %p *******\nlastEffectPlay=%d lastEffectEdit=%d\n"
               "loadTaskID=0x%-8.8x saveTaskID=0x%-8.8x\ndvxSaveEffectMode=%d\nslaveMask=0x%-4.4xchannels :\n",
               static_cast<const void*>(this), state.lastPlay, state.lastEdit, NO_TASK, NO_TASK, SAVE_MODE,
               own.slaveMask + 0u);
    for (int i = 0; i < CDVxEffect::LINES; ++i) {
        const u8 instance = i + 1 < CDVxEffect::LINES ? static_cast<u8>(CDVxChannel::FIRST + i) : CDVxChannel::GLOBAL;
        // A channel may be absent from the database; its mode is then printed as 0.
        const CVideoObject* const channel = CDataBase::GetInstance()->GetEntryVideoObject({CD_DVE, instance});
        u32 frames = 0;
        // The sum takes in the work buffer too. Each line starts with a length of 1, so the total
        // is 121 until effect infos arrive.
        for (const CDVxEffect& effect : effects)
            frames += effect.lines[static_cast<u8>(i)].frames;
        io::printf("#%d : eff=%-3.3d arch=%-16.16s chMode=%d framesTotal=%-4.4d framesWB=%-4.4d\n", i, own.current[i],
                   GetArchitectureGroupName(i).c_str(),
                   channel != nullptr ? static_cast<int>(channel->value(CDVxChannel::ChannelMode)) : 0,
                   static_cast<int>(frames), static_cast<int>(effects[WORK_BUFFER].lines[static_cast<u8>(i)].frames));
    }
    io::printf("outputCrossbar : ");
    for (const u8 output : state.outputCrossbar)
        io::printf("0x%-2.2x ", output);
    io::printf("\n**************************\n");
    return true;
}
