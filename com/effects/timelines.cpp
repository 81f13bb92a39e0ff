#include "com/effects/timelines.h"

#include "com/logs/error_log.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

static int R_TestMask2 = 0;  // the shell's choice of what the mainframe tells that goes to the console
SHELL_VARIABLE(R_TestMask2);
enum Test : u8 { R_TestTimelinesViewChg = 2, R_TestProjected = 4 };

const KeywordTable& CTimelinesVidObj::keywords()
{
    // clang-format off
    static constexpr Keyword rows[] = {
        {TimelineDataView, {.manner = told | unmarked, .actuate = call<&CTimelinesVidObj::takeTimeline>,
                            .answer = call<&CTimelinesVidObj::answerTimelines>}},
        {ProjectedKFLine, {.manner = told | unmarked, .actuate = call<&CTimelinesVidObj::takeProjected>,
                           .answer = call<&CTimelinesVidObj::answerProjected>}},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {
        {eachKeyword, 3, "CTimelinesVidObj::ParseMessage() : kw=0x%-2.2x\n"},
        {0, 3, "\n CTimelinesVidObj::KwNull called"},
        {TimelineDataView, 3, "CTimelinesVidObj::KwTimelineDataView"},
        {ProjectedKFLine, 3, "CTimelinesVidObj::KwProjectedKFLine"},
        {TimelineRunCursors, 3, "CTimelinesVidObj::KwTimelineRunCursors"},
    };
    static constexpr KeywordTable table(records<>(), rows, TimelineRunCursors, usual, byRecord, refusedOnConsole,
                                        traces);
    return table;
}

CTimelinesVidObj::CTimelinesVidObj() : CVideoObject(keywords())
{
    for (auto& levels : timelines)
        levels.fill(std::make_shared<CTimelineDataView>());
    projected.fill(std::make_shared<std::vector<double>>());
}

CTimelinesVidObj::Timeline CTimelinesVidObj::getTimelineData(u8 me, u8 level) const
{
    if (me < MES && level < LEVELS)
        return timelines[me][level];
    io::printf("ERROR: timeline not found\n");
    return nullptr;
}

CTimelinesVidObj::Times CTimelinesVidObj::getProjectedKFLine(u8 me) const { return me < MES ? projected[me] : nullptr; }

// --- what the mainframe tells --------------------------------------------------------------------------------------

struct Header {
    u8 level, me, reserved[2];
    Stored<s16> effect, triggers, keyframes;
    Stored<double> start;
};
static_assert(sizeof(Header) == 18);

// When the master begins another effect, the lines of the channels are those of the old one, until they are told anew.
void CTimelinesVidObj::takeTimeline(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    Header header;
    const bool isWhole = asserted(data.take(header), "msgsize >= sizeof(CTimelineTransportHdr)");
    if (!isWhole || header.me >= MES || header.level >= LEVELS)
        return msg.refuse();
    const auto effect = static_cast<u8>(header.effect);
    if (header.level == MASTER && effects[header.me] != effect) {
        effects[header.me] = effect;
        clearOldEffectData(header.me);
    }
    if (effects[header.me] != effect)
        return msg.refuse();

    const auto next = std::make_shared<CTimelineDataView>();
    next->effect = effect;
    next->startTime = header.start < 0 ? header.start + 0 : 0;
    CViewTLTriggerNode trigger;
    const int size = static_cast<int>(msg.data.size()),
              triggers = data.rest().size() < sizeof trigger ? 0 : header.triggers + 0;
    for (int i = 1; i <= triggers; ++i)
        if (data.take(trigger))
            next->triggers.push_back(trigger);
        else
            io::printf("ERROR unbufferFromTransport(): offset + sizeof(CViewTLTriggerNode)=%d and size==%d\n",
                       static_cast<int>(sizeof header + i * sizeof trigger), size);
    Stored<double> time;
    for (int i = 0; i < header.keyframes && data.take(time); ++i)
        next->keyframes.push_back(time);
    timelines[header.me][header.level] = next;
    if ((R_TestMask2 & R_TestTimelinesViewChg) != 0)
        io::printf(
            "CTimelineTransportHdr values: mTLID.mLevel%d mEffNum%d mTriggerCount%d mKeyframeCount%d mStartTime=%g "
            "%d %d\n",
            header.level, header.effect + 0, header.triggers + 0, header.keyframes + 0, header.start + 0., size,
            static_cast<int>(sizeof header));
}

void CTimelinesVidObj::clearOldEffectData(u8 me)
{
    const auto none = std::make_shared<CTimelineDataView>();
    none->effect = effects[me];
    for (Timeline& timeline : timelines[me])
        if (timeline->effect != effects[me])
            timeline = none;
}

void CTimelinesVidObj::takeProjected(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 me = 0;
    Stored<u16> count;
    if (!data.take(me) || me >= MES || !data.take(count))
        return msg.refuse();
    const int size = static_cast<int>(count * sizeof(double)), room = static_cast<int>(data.rest().size());
    if ((R_TestMask2 & R_TestProjected) != 0)
        io::printf("%d %d\n", size, room);
    if (size > room) {
        io::printf("ERROR: CTimelinesProjectedView::unbufferFromTransport count* sizeof(double) %d > bufsize-3 %d\n",
                   size, room);
        return msg.refuse();
    }
    const auto next = std::make_shared<std::vector<double>>(count);
    std::ranges::copy(data.rest().first(count * sizeof(double)), reinterpret_cast<u8*>(next->data()));
    projected[me] = next;
}

template <class Value>
static void append(std::vector<u8>& data, const Value& value)
{
    const auto* const bytes = reinterpret_cast<const u8*>(&value);
    data.insert(data.end(), bytes, bytes + sizeof value);
}

// The master comes first: it says which effect runs.
void CTimelinesVidObj::answerTimelines(CVideoObjectMsg& msg, const Keyword&)
{
    for (u8 me = 0; me < MES; ++me)
        for (u8 level = 0; level < LEVELS; ++level) {
            const CTimelineDataView& line = *timelines[me][level];
            std::vector<u8> data;
            append(data, Header{level,
                                me,
                                {},
                                s16{effects[me]},
                                static_cast<s16>(line.triggers.size()),
                                static_cast<s16>(line.keyframes.size()),
                                line.startTime});
            for (const CViewTLTriggerNode& trigger : line.triggers)
                append(data, trigger);
            for (const double time : line.keyframes)
                append(data, time);
            answer(msg, data);
        }
}

void CTimelinesVidObj::answerProjected(CVideoObjectMsg& msg, const Keyword&)
{
    for (u8 me = 0; me < MES; ++me) {
        std::vector<u8> data{me};
        append(data, static_cast<u16>(projected[me]->size()));
        for (const double time : *projected[me])
            append(data, time);
        answer(msg, data);
    }
}

// --- for engineers -------------------------------------------------------------------------------------------------

bool CTimelinesVidObj::OnShowState()
{
    io::printf("CTimelinesVidObj::OnShowState()\n");
    for (int me = 0; me < MES; ++me)
        for (int level = 0; level < LEVELS; ++level) {
            const Timeline timeline = timelines[me][level];
            io::printf("cd=%d  level %d EffNum %d\nStartTime =%g\nTrigger\ttimeKey \taction \ttarget\n", me, level,
                       timeline->effect, timeline->startTime);
            for (int i = 0; const CViewTLTriggerNode& trigger : timeline->triggers)
                io::printf("%d\t%g\t%d\t%d\n", i++, trigger.timeKey + 0., trigger.action, trigger.target);
            io::printf("Keyframe\ttimeKey\n");
            for (int i = 0; const double time : timeline->keyframes)
                io::printf("%d\t%g\n", i++, time);
        }
    io::printf("    Projected View:\n");
    for (int me = 0; me < MES; ++me) {
        io::printf(" Projected View CD %d\n", me);
        const Times line = projected[me];
        for (const double time : *line)
            io::printf("%g\n", time);
    }
    return true;
}
