// The transform engine: an effect is a row of keyframes, each with what the M/E's channels hold and how long it takes
// to the next one. While it runs, all real numbers go in a line from keyframe to keyframe, and rotations turn the
// shorter way.

#include "peers/mainframe/effects.h"

#include "com/core/text.h"
#include "com/effects/channel.h"
#include "com/effects/dve_effects.h"
#include "com/effects/master.h"
#include "com/effects/timelines.h"
#include "com/effects/vectors.h"
#include "peers/mainframe/archive.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/whole_objects.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <set>

namespace peer {

namespace {

using Kw = CTEMaster::Kw;
constexpr double SECOND = 300;

struct Keyframe {
    double duration = SECOND;  // to the next one
    double pause = 0;          // before it goes on
    bool waits = false;        // for the operator
    Contents contents;
};
using Effect = std::vector<Keyframe>;

// What one command of the operator has replaced, on one M/E or two.
struct Replaced {
    struct Register {
        u8 me;
        int number;
        Effect effect;
        CTEMasterRegHdr header;
    };
    std::vector<Register> registers;
};

struct Effects {  // of an M/E
    std::array<Effect, CTEMaster::EFFECTS> stored;
    Effect now;
    double start = 0;  // when the first keyframe comes
    double position = 0;
    int run = 0;  // counted, so that what runs notices that it was stopped
    bool isBackwards = false;
    std::shared_ptr<Replaced> replaced;  // by the last change
};
struct AllEffects {
    std::array<Effects, 4> ofMe;
    bool isMade = false;
    std::vector<Keyframe> keyframeClipboard;
    std::optional<std::pair<Effect, CTEMasterRegHdr>> clipboard;
};

// Where the real numbers of a channel lie. A global object has those of its shorter record.
const std::set<u16>& realPlaces()
{
    static const std::set<u16> all = [] {
        std::set<u16> places(std::begin(CTECommonVidObj::SOURCE_PLACES), std::end(CTECommonVidObj::SOURCE_PLACES));
        places.insert(std::begin(CTECommonVidObj::TARGET_PLACES), std::end(CTECommonVidObj::TARGET_PLACES));
        for (const Keyword& row : CTEChannelVidObj().keywordTable().rows) {
            u16 place = row.field.offset;
            for (const PartRule& part : row.rule.ofRecord) {
                if (part.size == sizeof(float))
                    places.insert(place);
                place += part.size;
            }
        }
        return places;
    }();
    return all;
}

template <class Value>
Value at(const Bytes& record, std::size_t place)
{
    return Reader(std::span(record).subspan(place)).take<Value>();
}
void put(Bytes& record, std::size_t place, const auto& value)
{
    std::memcpy(record.data() + place, &value, sizeof value);
}

class Master {
public:
    Master(Mainframe& newMainframe, TCmdDestObj object)
        : mainframe(newMainframe), me(object.cd), own(mainframe.own<AllEffects>().ofMe.at(object.cd & 3))
    {
        AllEffects& all = mainframe.own<AllEffects>();
        if (!std::exchange(all.isMade, true))
            for (u8 each = CD_PP; each <= CD_ME3; ++each)
                reset(mainframe.unit({each, CTEMaster::INSTANCE}).record<TEffectEditing>());
    }

    TEffectEditing& editing() const { return mainframe.unit(address()).record<TEffectEditing>(); }
    u8 recalled() const { return mainframe.unit(address()).record<TEffectMaster>().mEffectNumber; }
    bool isLocked() const { return editing().registers[recalled()].lock != 0; }
    TCmdDestObj address() const { return {me, CTEMaster::INSTANCE}; }

    // --- registers ---

    void recall(u8 number)
    {
        own.now = own.stored.at(number);
        own.start = 0;
        mainframe.set(address(), Kw::RecallRegister, number);
        mainframe.change(address(), Kw::ChannelEffects, std::array{number, number, number, number});
        goTo(0);
        tellTimeline();
        setMotion(mainframe.unit(address()).record<TEffectMaster>().autoRun != 0 && own.now.size() > 1
                      ? CTEMaster::PLAY
                      : CTEMaster::STOP);
    }
    void store(u8 number)
    {
        if (own.now.empty())
            own.now.push_back(present());
        own.stored.at(number) = own.now;
        own.replaced = nullptr;  // undone, an older change could take this effect with it
        CTEMasterRegHdr& header = editing().registers[number];
        if (header.isEmpty())
            storeTerminated(header.mName, "Effect " + std::to_string(number));
        tellHeader(number);
        mainframe.set(address(), Kw::Store, number);
    }
    void put(int number, const Effect& effect, const CTEMasterRegHdr& header)
    {
        const auto i = static_cast<std::size_t>(number);
        own.stored.at(i) = effect;
        const Stored<u16> place = editing().registers[i].mRegNum;
        editing().registers[i] = header;
        editing().registers[i].mRegNum = place;
        tellHeader(number);
        if (number == recalled()) {
            own.now = effect;
            tellTimeline();
        }
    }
    void remove(int number) { put(number, {}, {}); }
    // Goes before put and remove, once for each register that a command of the operator replaces.
    void remember(const std::shared_ptr<Replaced>& by, int number)
    {
        const auto i = static_cast<std::size_t>(number);
        by->registers.push_back({me, number, own.stored.at(i), editing().registers[i]});
        own.replaced = by;
    }
    // What changes the recalled effect begins to edit it. Who ends that keeps the changes, unless he has loaded the
    // effect again before.
    void beginEdit() const
    {
        if (editing().editMode == 0)
            mainframe.set(address(), Kw::EditMode, u8{1});
    }
    void endEdit()
    {
        if (editing().editMode != 0 && !own.now.empty() && !isLocked())
            store(recalled());
        mainframe.set(address(), Kw::EditMode, u8{0});
    }
    const Effect& stored(int number) const { return own.stored.at(static_cast<std::size_t>(number)); }
    // The last change as a whole, or nothing: the other M/E may have gone on since.
    void undo()
    {
        const auto last = own.replaced;
        const auto masterOf = [this](const Replaced::Register& each) {
            return Master(mainframe, {each.me, CTEMaster::INSTANCE});
        };
        if (last == nullptr || !std::ranges::all_of(last->registers, [&](const Replaced::Register& each) {
                return masterOf(each).own.replaced == last;
            }))
            return;
        for (const Replaced::Register& before : last->registers)
            masterOf(before).put(before.number, before.effect, before.header);
        for (const Replaced::Register& before : last->registers)
            masterOf(before).own.replaced = nullptr;
    }
    void tellHeader(int number)
    {
        CTEMasterRegHdr& header = editing().registers[number];
        header.keyframes = static_cast<u16>(stored(number).size());
        mainframe.tell(address(), Kw::EffectInfo, {reinterpret_cast<const u8*>(&header), sizeof header});
    }

    // With an application. An effect counts if it has what the channels have.
    void pass(Archive& archive)
    {
        struct Stored {
            u8 number = 0;
            CTEMasterRegHdr header;
            Effect effect;
        };
        std::vector<Stored> all;
        for (u8 number = 0; number < own.stored.size(); ++number)
            if (!stored(number).empty())
                all.push_back({number, editing().registers[number], stored(number)});
        archive.passAll(all, [&](Stored& one) {
            archive.pass(one.number);
            archive.pass(one.header);
            archive.passAll(one.effect, [&](Keyframe& each) {
                archive.pass(each.duration);
                archive.pass(each.pause);
                archive.pass(each.waits);
                archive.pass(each.contents);
            });
        });
        if (!archive.replaces)
            return;
        const auto fits = [channels = present().contents](const Keyframe& each) {
            return std::ranges::equal(each.contents, channels, [](const auto& one, const auto& other) {
                return one.first == other.first && one.second.size() == other.second.size();
            });
        };
        own.stored = {};
        own.replaced = nullptr;
        TEffectEditing empty;
        reset(empty);
        std::ranges::copy(empty.registers, editing().registers);
        for (Stored& one : all)
            if (one.number < own.stored.size() && std::ranges::all_of(one.effect, fits)) {
                own.stored[one.number] = std::move(one.effect);
                editing().registers[one.number] = one.header;
            }
        own.now = own.stored.at(std::min<std::size_t>(recalled(), own.stored.size() - 1));
        own.start = own.position = 0;
        setMotion(CTEMaster::STOP);
    }

    // --- keyframes ---

    // The one that runs, or begins, at the position.
    std::size_t keyframe() const
    {
        double time = own.start;
        for (std::size_t i = 0; i + 1 < own.now.size(); time += own.now[i++].duration)
            if (own.position < time + own.now[i].duration - 0.5)
                return i;
        return own.now.empty() ? 0 : own.now.size() - 1;
    }
    double timeOf(std::size_t number) const
    {
        double time = own.start;
        for (std::size_t i = 0; i < std::min(number, own.now.size()); ++i)
            time += own.now[i].duration;
        return time;
    }
    double length() const { return own.now.empty() ? 0 : timeOf(own.now.size() - 1); }
    double duration() const { return own.now.empty() ? 0 : length() - own.start; }
    double position() const { return own.position; }
    double first() const { return std::min(own.start, 0.0); }
    void goToKeyframe(int number)
    {
        const int last = std::max(static_cast<int>(own.now.size()) - 1, 0);
        goTo(timeOf(static_cast<std::size_t>(std::clamp(number, 0, last))));
    }
    void insert(std::size_t place, Keyframe made)
    {
        beginEdit();
        const double before = duration();
        own.now.insert(own.now.begin() + static_cast<std::ptrdiff_t>(std::min(place, own.now.size())), std::move(made));
        keepDuration(before);
        tellTimeline();
        goToKeyframe(static_cast<int>(place));
    }
    void insertPresent(bool isBefore) { insert(keyframe() + (isBefore || own.now.empty() ? 0 : 1), present()); }
    void remove(std::size_t first, std::size_t count)
    {
        beginEdit();
        const double before = duration();
        const auto begin = own.now.begin() + static_cast<std::ptrdiff_t>(std::min(first, own.now.size()));
        own.now.erase(begin,
                      begin + std::min<std::ptrdiff_t>(static_cast<std::ptrdiff_t>(count), own.now.end() - begin));
        keepDuration(before);
        tellTimeline();
        goToKeyframe(static_cast<int>(first) - 1);
    }
    const Effect& now() const { return own.now; }

    // The keyframe takes what the channels hold. Others take it too, or what has changed against this one.
    void modify(std::size_t first, std::size_t last, bool isRelative)
    {
        if (own.now.empty())
            return insertPresent(true);
        beginEdit();
        const Keyframe changed = present(), before = own.now[keyframe()];
        const std::size_t here = keyframe();
        for (std::size_t i = first; i <= last && i < own.now.size(); ++i) {
            if (!isRelative || i == here) {
                own.now[i].contents = changed.contents;
                continue;
            }
            for (auto& [object, record] : own.now[i].contents)
                for (const u16 place : realPlaces())
                    if (place + sizeof(float) <= record.size()) {
                        const float difference = at<float>(changed.contents.at(object), place) -
                                                 at<float>(before.contents.at(object), place);
                        peer::put(record, place, at<float>(record, place) + difference);
                    }
        }
        const double length = duration();
        own.now[here].duration = changed.duration;
        keepDuration(length);
        tellTimeline();
    }
    void setLength(double ticks)
    {
        beginEdit();
        const double factor = stretch(ticks);
        tellTimeline();
        goTo(own.start + (own.position - own.start) * factor);
    }
    void setStart(double ticks)
    {
        beginEdit();
        own.start = ticks;
        tellTimeline();
        goTo(own.position);
    }
    void setKeyframeDuration(float ticks) { mainframe.set(address(), Kw::KeyframeDuration, ticks); }
    void setPause(bool isOn, double ticks)
    {
        beginEdit();
        if (!own.now.empty())
            own.now[keyframe()].pause = isOn ? ticks : 0;
        tellTimeline();
    }
    void setWait(bool isOn)
    {
        beginEdit();
        if (!own.now.empty())
            own.now[keyframe()].waits = isOn;
        tellTimeline();
    }

    // --- how it runs ---

    void setMotion(u8 motion)
    {
        const int run = ++own.run;
        const bool isThere = !own.now.empty();
        mainframe.set(address(), Kw::TapeMotion, motion);
        if (motion == CTEMaster::REWIND || motion == CTEMaster::FAST_FORWARD)
            goTo(motion == CTEMaster::REWIND ? first() : length());
        own.isBackwards = motion == CTEMaster::REVERSE_PLAY;
        if (isThere && (motion == CTEMaster::PLAY || motion == CTEMaster::REVERSE_PLAY))
            go(run);
    }
    void goTo(double position)
    {
        own.position = std::clamp(position, first(), std::max(length(), first()));
        if (!own.now.empty()) {
            Contents moved = between(own.position);
            std::erase_if(moved, [this](const auto& one) { return !isEnabled(one.first.co); });
            replaceAll(mainframe, moved);
        }
        tellPosition();
    }

private:
    static void reset(TEffectEditing& record)
    {
        record = {};
        record.keyframeDuration = static_cast<float>(SECOND);
        for (u16 number = 0; auto& header : record.registers)
            header.mRegNum = number++;
    }

    double stretch(double ticks)
    {
        const double factor = duration() > 0 ? ticks / duration() : 1;
        for (Keyframe& each : own.now)
            each.duration *= factor;
        return factor;
    }
    // While it is constant, the other keyframes make up for a change.
    void keepDuration(double before)
    {
        if (editing().constantDuration != 0 && before > 0)
            stretch(before);
    }

    // A channel may be left out of the effect, and so may its global object.
    bool isEnabled(u8 instance) const
    {
        const bool isGlobal = instance >= CTECommonVidObj::FIRST_GLOBAL;
        const int bit =
            isGlobal ? instance - CTECommonVidObj::FIRST_GLOBAL + 4 : instance - CTEChannelVidObj::FIRST_INSTANCE;
        return (editing().enableMask >> bit & 1) != 0;
    }

    Keyframe present() const
    {
        Keyframe made;
        made.duration = editing().keyframeDuration;
        for (u8 i = 0; i < CTEChannelVidObj::COUNT; ++i)
            for (const u8 first : {CTEChannelVidObj::FIRST_INSTANCE, CTECommonVidObj::FIRST_GLOBAL}) {
                const TCmdDestObj object{me, static_cast<u8>(first + i)};
                made.contents[object] = contentsOf(mainframe, object);
            }
        return made;
    }

    Contents between(double position) const
    {
        const std::size_t number = keyframe();
        const Keyframe& from = own.now[number];
        const double part = from.duration > 0 ? std::clamp((position - timeOf(number)) / from.duration, 0.0, 1.0) : 0;
        Contents result = from.contents;
        if (number + 1 == own.now.size() || part == 0)
            return result;
        constexpr std::size_t ROTATION = offsetof(CTEBasicDataPlusUserView, mRotate);
        for (auto& [object, record] : result) {
            const Bytes& to = own.now[number + 1].contents.at(object);
            for (const u16 place : realPlaces())
                if (place + sizeof(float) <= record.size()) {
                    const float start = at<float>(record, place), end = at<float>(to, place);
                    peer::put(record, place, static_cast<float>(start + (end - start) * part));
                }
            const auto rotation = [](const Bytes& bytes) {
                return CVectorQuat{at<float>(bytes, ROTATION), at<float>(bytes, ROTATION + 4),
                                   at<float>(bytes, ROTATION + 8), at<float>(bytes, ROTATION + 12)}
                    .norm();
            };
            const CVectorQuat turned =
                CVectorQuat().setToSlerp(rotation(record), rotation(to), static_cast<float>(part));
            peer::put(record, ROTATION, turned);
        }
        return result;
    }

    // An effect goes on until it comes to its end, to a keyframe that waits, or until it is stopped.
    void go(int run)
    {
        constexpr int TICKS = 8;  // of the board, 5 ms each
        constexpr double STEP = 0.04 * SECOND;
        if (own.run != run)
            return;
        const std::size_t before = keyframe();
        const double next = own.position + (own.isBackwards ? -STEP : STEP);
        goTo(next);
        const Keyframe& reached = own.now[keyframe()];
        const bool isNew = keyframe() != before;
        if (isNew && reached.waits)
            return setMotion(CTEMaster::PAUSE);
        if (own.isBackwards ? next <= first() : next >= length()) {
            enum Mode : u8 { ONCE, LOOP, BOUNCE };
            const u8 mode = editing().registers[recalled()].playbackMode;
            if (mode == ONCE || duration() <= 0)
                return setMotion(own.isBackwards ? CTEMaster::REWIND : CTEMaster::FAST_FORWARD);
            if (mode == BOUNCE)
                own.isBackwards = !own.isBackwards;
            else
                own.position = own.isBackwards ? length() : first();
        }
        const int pause = isNew ? static_cast<int>(reached.pause / STEP) * TICKS : 0;
        mainframe.after(TICKS + pause,
                        [&where = mainframe, object = address(), run] { Master(where, object).go(run); });
    }

    // --- what panels are told ---

    void tellPosition()
    {
        std::array<u8, 9 * TEffectEditing::LEVELS> data{};
        for (std::size_t level = 0; level < TEffectEditing::LEVELS; ++level)
            std::memcpy(data.data() + 9 * level + 1, &own.position, sizeof own.position);
        mainframe.change(address(), Kw::EffectPositions, data);
        editing().editCursorTime = static_cast<float>(own.position);
        mainframe.tell(address(), Kw::EditCursorTime);
        if (!own.now.empty())
            editing().keyframeDuration = static_cast<float>(own.now[keyframe()].duration);
        mainframe.tell(address(), Kw::KeyframeDuration);
    }

    void tellTimeline()
    {
        constexpr u8 PAUSE = 3;
        std::vector<CViewTLTriggerNode> triggers;
        for (std::size_t i = 0; i < own.now.size(); ++i)
            if (own.now[i].waits || own.now[i].pause > 0)
                triggers.push_back({timeOf(i), PAUSE, 0});
        for (u8 level = 0; level < CTimelinesVidObj::LEVELS; ++level) {
            std::array<u8, 1300> bytes;
            Writer data(bytes);
            data.put(level), data.put(me), data.put(u8{0}), data.put(u8{0});
            data.put(s16{recalled()});
            data.put(static_cast<s16>(triggers.size()));
            data.put(static_cast<s16>(own.now.size()));
            data.put(first());
            for (const CViewTLTriggerNode& trigger : triggers)
                data.put(trigger);
            for (std::size_t i = 0; i < own.now.size(); ++i)
                data.put(timeOf(i));
            mainframe.change(CTimelinesVidObj::ADDRESS, CTimelinesVidObj::TimelineDataView, data.written());
        }
        std::array<u8, 1300> bytes;
        Writer line(bytes);
        line.put(me);
        line.put(static_cast<u16>(own.now.size()));
        for (std::size_t i = 0; i < own.now.size(); ++i)
            line.put(timeOf(i));
        mainframe.change(CTimelinesVidObj::ADDRESS, CTimelinesVidObj::ProjectedKFLine, line.written());
        editing().effectDuration = static_cast<float>(duration());
        mainframe.tell(address(), Kw::EffectDuration);
    }

    Mainframe& mainframe;
    const u8 me;
    Effects& own;
};

// --- commands of the master ------------------------------------------------------------------------------------------

// The mainframe's own changes of a value come this way as well: they are the usual, and no command.
template <void (*body)(Master& master, Reader& data, const CVideoObjectMsg& msg)>
bool command(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Master master(mainframe, msg.destination);
    Reader data(msg.data);
    body(master, data, msg);
    return true;
}

template <void (Master::*body)(u8)>
void withRegister(Master& master, Reader& data, const CVideoObjectMsg&)
{
    (master.*body)(std::min<u8>(data.take<u8>(), CTEMaster::EFFECTS - 1));
}

void edit(Master& master, Reader& data, const CVideoObjectMsg&)
{
    data.take<u8>() != 0 ? master.beginEdit() : master.endEdit();
}

void removeEffect(Master& master, Reader& data, const CVideoObjectMsg&)
{
    const u8 number = data.take<u8>();
    if (number >= CTEMaster::EFFECTS || master.editing().registers[number].lock != 0)
        return;
    master.remember(std::make_shared<Replaced>(), number);
    master.remove(int{number});
}

template <bool isBefore>
void insert(Master& master, Reader&, const CVideoObjectMsg&)
{
    if (!master.isLocked())
        master.insertPresent(isBefore);
}

void modify(Master& master, Reader& data, const CVideoObjectMsg&)
{
    enum Which : u8 { THIS, ALL_RELATIVE, ALL, RANGE_RELATIVE, RANGE };
    const u8 which = data.take<u8>();
    const bool isRange = which == RANGE_RELATIVE || which == RANGE;
    std::size_t first = which == THIS ? master.keyframe() : 0, last = which == THIS ? first : master.now().size();
    const auto numbered = [&] { return std::max<std::size_t>(data.take<u16>(), 1) - 1; };
    if (isRange)
        first = numbered(), last = numbered();
    if (!master.isLocked())
        master.modify(first, last, which == ALL_RELATIVE || which == RANGE_RELATIVE);
}

void removeKeyframe(Master& master, Reader& data, const CVideoObjectMsg&)
{
    const bool isAll = data.take<u8>() != 0;
    if (!master.isLocked())
        isAll ? master.remove(0, master.now().size()) : master.remove(master.keyframe(), 1);
}

// The operator counts keyframes from 1.
void goToKeyframe(Master& master, Reader& data, const CVideoObjectMsg& msg)
{
    const int number = data.take<s16>();
    master.goToKeyframe(msg.isStep() ? static_cast<int>(master.keyframe()) + number : number - 1);
}

// A keyframe's time is taken over when it is modified.
void setKeyframeTime(Master& master, Reader& data, const CVideoObjectMsg&)
{
    master.setKeyframeDuration(std::clamp(data.take<float>(), 0.5F, 1080000.0F));
}
void setEffectTime(Master& master, Reader& data, const CVideoObjectMsg&)
{
    if (!master.isLocked())
        master.setLength(std::max(data.take<float>(), 2.0F));
}
void setStartTime(Master& master, Reader& data, const CVideoObjectMsg&)
{
    if (!master.isLocked())
        master.setStart(data.take<float>());
}
void setCursor(Master& master, Reader& data, const CVideoObjectMsg& msg)
{
    constexpr double STEPS = 3;  // of a knob, to a tick
    master.goTo(msg.isStep() ? master.position() + data.take<s16>() / STEPS : data.take<float>());
}
void setMotion(Master& master, Reader& data, const CVideoObjectMsg&) { master.setMotion(data.take<u8>()); }

void setPause(Master& master, Reader& data, const CVideoObjectMsg&)
{
    const bool isOn = data.take<u8>() != 0;
    if (!master.isLocked())
        master.setPause(isOn, data.take<float>());
}
void setWait(Master& master, Reader& data, const CVideoObjectMsg&)
{
    if (!master.isLocked())
        master.setWait(data.take<u8>() != 0);
}

constexpr u8 COPY = CTEMaster::EDIT_COPY, CUT = CTEMaster::EDIT_CUT, PASTE = CTEMaster::EDIT_PASTE,
             SWAP = CTEMaster::EDIT_SWAP, UNDO = CTEMaster::EDIT_UNDO;

// Where from and where to: each an M/E and a register. Copy and paste may come in one command.
bool copyEffect(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const u8 what = data.take<u8>();
    const u8 fromMe = data.take<u8>(), from = data.take<u8>(), toMe = data.take<u8>(), to = data.take<u8>();
    const auto isRegister = [](u8 me, u8 number) { return me <= CD_ME3 && number < CTEMaster::EFFECTS; };
    auto& clipboard = mainframe.own<AllEffects>().clipboard;
    Master source(mainframe, isRegister(fromMe, from) ? TCmdDestObj{fromMe, CTEMaster::INSTANCE} : msg.destination);
    Master target(mainframe, isRegister(toMe, to) ? TCmdDestObj{toMe, CTEMaster::INSTANCE} : msg.destination);
    const auto contents = [](Master& master, u8 number) {
        return std::pair(master.stored(number), master.editing().registers[number]);
    };
    const auto replaced = std::make_shared<Replaced>();
    if ((what & UNDO) != 0)
        target.undo();
    if ((what & (COPY | CUT)) != 0 && isRegister(fromMe, from))
        clipboard = contents(source, from);
    if ((what & CUT) != 0 && isRegister(fromMe, from)) {
        source.remember(replaced, from);
        source.remove(int{from});
    }
    if ((what & PASTE) != 0 && clipboard && isRegister(toMe, to) && target.editing().registers[to].lock == 0) {
        target.remember(replaced, to);
        target.put(to, clipboard->first, clipboard->second);
    }
    if ((what & SWAP) != 0 && isRegister(fromMe, from) && isRegister(toMe, to)) {
        const auto first = contents(source, from), second = contents(target, to);
        source.remember(replaced, from);
        target.remember(replaced, to);
        source.put(from, second.first, second.second);
        target.put(to, first.first, first.second);
    }
    return true;
}

bool copyKeyframe(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    constexpr u16 PASTE_AFTER = 4, PASTE_BEFORE = 8;
    Master master(mainframe, msg.destination);
    auto& clipboard = mainframe.own<AllEffects>().keyframeClipboard;
    const u16 what = Reader(msg.data).take<u16>();
    const std::size_t here = master.keyframe();
    if ((what & (COPY | CUT)) != 0 && !master.now().empty())
        clipboard = {master.now()[here]};
    if ((what & CUT) != 0 && !master.isLocked())
        master.remove(here, 1);
    if ((what & (PASTE_AFTER | PASTE_BEFORE)) != 0 && !clipboard.empty() && !master.isLocked())
        master.insert(here + (what == PASTE_AFTER ? 1 : 0), clipboard[0]);
    return true;
}

void nameEffect(Master& master, Reader& data, const CVideoObjectMsg&)
{
    constexpr std::size_t LONGEST = 30;
    const u8 number = std::min<u8>(data.take<u8>(), CTEMaster::EFFECTS - 1);
    storeTerminated(master.editing().registers[number].mName, data.takeText().substr(0, LONGEST));
    master.tellHeader(number);
}

// --- commands of channels --------------------------------------------------------------------------------------------

// One of the values of the view. Rotations go on from where the picture is.
bool setView(Mainframe& mainframe, const CVideoObjectMsg& msg, CTECommonVidObj::Kw kw, int number,
             CVectorQuat::Space space)
{
    const std::span<const u8> places = kw == CTECommonVidObj::SourceParams
                                           ? std::span<const u8>(CTECommonVidObj::SOURCE_PLACES)
                                           : std::span<const u8>(CTECommonVidObj::TARGET_PLACES);
    Reader data(msg.data);
    data.take<u8>();
    if (number <= 0 || number > static_cast<int>(places.size()) || !msg.hasValue())
        return true;
    const auto record = mainframe.unit(msg.destination).record(State::operational);
    const u8 place = places[static_cast<std::size_t>(number - 1)];
    float value = Reader(record.subspan(place)).take<float>();
    const s16 steps = msg.isStep() ? data.take<s16>() : s16{0};
    value = msg.isStep() ? value + steps / 1024.0F : data.take<float>();
    if (kw == CTECommonVidObj::TargetParams && number >= CTECommonVidObj::ROTATION_X &&
        number <= CTECommonVidObj::ROTATION_Z) {
        constexpr CVectorQuat::Axis AXES[] = {CVectorQuat::X, CVectorQuat::Y, CVectorQuat::Z};
        const auto rotation = record.subspan(offsetof(CTEBasicDataPlusUserView, mRotate));
        const auto axis = static_cast<std::size_t>(number - CTECommonVidObj::ROTATION_X);
        const float before = Reader(record.subspan(place)).take<float>();
        const auto turn = static_cast<s16>(std::lround((value - before) * 1024));
        Reader now(rotation);
        CVectorQuat is{now.take<float>(), now.take<float>(), now.take<float>(), now.take<float>()};
        is = is.norm().turned(AXES[axis], turn, space);
        std::memcpy(rotation.data(), &is, sizeof is);
    }
    std::memcpy(record.data() + place, &value, sizeof value);
    mainframe.tell(msg.destination, kw);
    return true;
}

// A picture that turns about its own axes shows it in the same angles.
bool setSource(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    using enum CTECommonVidObj::SourcePart;
    const int number = Reader(msg.data).take<u8>();
    if (number < SOURCE_ROTATION_X || number > SOURCE_ROTATION_Z)
        return setView(mainframe, msg, CTECommonVidObj::SourceParams, number, CVectorQuat::SOURCE);
    return setView(mainframe, msg, CTECommonVidObj::TargetParams,
                   number - SOURCE_ROTATION_X + CTECommonVidObj::ROTATION_X, CVectorQuat::SOURCE);
}
bool setTarget(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    return setView(mainframe, msg, CTECommonVidObj::TargetParams, Reader(msg.data).take<u8>(), CVectorQuat::TARGET);
}

bool runChannel(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    Master(mainframe, msg.destination).setMotion(Reader(msg.data).take<u8>());
    return true;
}

// What is done to one of the channels that are edited together, is done to the others as well.
bool editTogether(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    static bool isForOther = false;
    const unsigned gang = Master(mainframe, {msg.destination.cd, CTEMaster::INSTANCE}).editing().gangEditMask;
    const int own = msg.destination.co - CTEChannelVidObj::FIRST_INSTANCE;
    if (isForOther || (gang >> own & 1) == 0)
        return false;
    isForOther = true;
    for (int other = 0; other < CTEChannelVidObj::COUNT; ++other)
        if (CVideoObjectMsg same = msg; other != own && (gang >> other & 1) != 0) {
            same.destination.co = static_cast<u8>(CTEChannelVidObj::FIRST_INSTANCE + other);
            obey(mainframe, same);
        }
    isForOther = false;
    return false;
}

// All channels of the internal DVE play it.
bool playDveEffect(Mainframe& mainframe, const CVideoObjectMsg& msg)
{
    const u8 number = std::min(Reader(msg.data).take<u8>(), CDVxCommon::WORK_BUFFER);
    mainframe.carryOut(msg);
    mainframe.change(msg.destination, CDVxCommon::CurrentEffects, std::array{number, number, number, number, number});
    return true;
}

constexpr TCmdDestObj masters[] = {{CD_PP, CTEMaster::INSTANCE}, {CD_ME3, CTEMaster::INSTANCE}},
                      channels[] = {{CD_PP, CTEChannelVidObj::FIRST_INSTANCE}, {CD_ME3, CTECommonVidObj::LAST_GLOBAL}};
constexpr Behaviour ofMaster(u8 kw, bool (*carryOut)(Mainframe&, const CVideoObjectMsg&))
{
    return {masters[0], masters[1], kw, carryOut};
}
constexpr Behaviour ofChannels(u8 kw, bool (*carryOut)(Mainframe&, const CVideoObjectMsg&))
{
    return {channels[0], channels[1], kw, carryOut};
}
constexpr Behaviour ROWS[] = {
    ofMaster(Kw::RecallRegister, command<withRegister<&Master::recall>>),
    ofMaster(Kw::Load, command<withRegister<&Master::recall>>),
    ofMaster(Kw::Store, command<withRegister<&Master::store>>),
    ofMaster(Kw::DeleteEffect, command<removeEffect>),
    ofMaster(Kw::InsertBefore, command<insert<true>>),
    ofMaster(Kw::InsertAfter, command<insert<false>>),
    ofMaster(Kw::EffectDuration, command<setEffectTime>),
    ofMaster(Kw::StartTime, command<setStartTime>),
    ofMaster(Kw::Modify, command<modify>),
    ofMaster(Kw::DeleteKeyframe, command<removeKeyframe>),
    ofMaster(Kw::EffectCutCopyPasteSwap, copyEffect),
    ofMaster(Kw::KeyframeCutCopyPaste, copyKeyframe),
    ofMaster(Kw::KeyframeDuration, command<setKeyframeTime>),
    ofMaster(Kw::SetPause, command<setPause>),
    ofMaster(Kw::InsertUserWait, command<setWait>),
    ofMaster(Kw::EditCursorTime, command<setCursor>),
    ofMaster(Kw::GoToKeyframe, command<goToKeyframe>),
    ofMaster(Kw::EditMode, command<edit>),
    ofMaster(Kw::EffectName, command<nameEffect>),
    ofMaster(Kw::TapeMotion, command<setMotion>),
    {channels[0], {CD_ME3, CTEChannelVidObj::LAST_INSTANCE}, ANY_KEYWORD, editTogether},
    ofChannels(CTECommonVidObj::SourceParams, setSource),
    ofChannels(CTECommonVidObj::TargetParams, setTarget),
    ofChannels(CTECommonVidObj::SetToDefaults, reset),
    ofChannels(CVqVtrDev::TapeMotion, runChannel),
    {CDVxCommon::ADDRESS, CDVxCommon::ADDRESS, CDVxCommon::LoadPlay, playDveEffect},
};
const Behaviours effects(ROWS);

void passEffects(Mainframe& mainframe, Archive& archive)
{
    for (u8 me = CD_PP; me <= CD_ME3; ++me)
        Master(mainframe, {me, CTEMaster::INSTANCE}).pass(archive);
}
const Remembered storedEffects(2, passEffects);

}  // namespace

std::string effectHeaders(Mainframe& mainframe, u8 me)
{
    const auto& registers = Master(mainframe, {me, CTEMaster::INSTANCE}).editing().registers;
    return {reinterpret_cast<const char*>(registers), CTEMaster::EFFECTS * sizeof(CTEMasterRegHdr)};
}

}  // namespace peer
