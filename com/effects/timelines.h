// Where the keyframes of the running effects lie in time, as pages and keypads draw them. The mainframe works it out and
// tells the panel: for each M/E a line of its master, of each channel and each global object, and one with all their
// keyframes together.
//
// Who draws a line holds it: what the mainframe tells meanwhile is a new one, so he never sees half of each.

#pragma once

#include "com/messages/video_object.h"

#include <memory>
#include <vector>

struct CViewTLTriggerNode {
    Stored<double> timeKey;  // this and all other times in 1/300 s
    u8 action, target;
};
static_assert(sizeof(CViewTLTriggerNode) == 10);

struct CTimelineDataView {
    u8 effect = 0;
    double startTime = 0;  // never after the first keyframe's 0
    std::vector<double> keyframes;
    std::vector<CViewTLTriggerNode> triggers;
};

class CTimelinesVidObj : public CVideoObject {
public:
    enum Kw : u8 { TimelineDataView = 1, ProjectedKFLine = 2, TimelineRunCursors = 3 };
    enum Level : u8 { MASTER, FIRST_CHANNEL, FIRST_GLOBAL = 5, LEVELS = 9 };
    static constexpr TCmdDestObj ADDRESS{CD_TIMELINES, 1};

    using Timeline = std::shared_ptr<const CTimelineDataView>;
    using Times = std::shared_ptr<const std::vector<double>>;

    CTimelinesVidObj();

    // Null: there is no such M/E or level.
    Timeline getTimelineData(u8 me, u8 level) const;
    Times getProjectedKFLine(u8 me) const;

    bool OnShowState() override;

private:
    static constexpr int MES = 4;

    static const KeywordTable& keywords();
    void takeTimeline(CVideoObjectMsg& msg, const Keyword&);
    void takeProjected(CVideoObjectMsg& msg, const Keyword&);
    void answerTimelines(CVideoObjectMsg& msg, const Keyword&);
    void answerProjected(CVideoObjectMsg& msg, const Keyword&);
    void clearOldEffectData(u8 me);

    std::array<std::array<Timeline, LEVELS>, MES> timelines;
    std::array<Times, MES> projected;
    std::array<u8, MES> effects{};  // which runs; what is told of another comes too late or too early
};
