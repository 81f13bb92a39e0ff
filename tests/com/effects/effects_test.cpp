// The panel's picture of the transform engine: what a value may be, what only the mainframe tells, and where keyframes
// lie.

#include "com/core/text.h"
#include "com/effects/channel.h"
#include "com/effects/master.h"
#include "com/effects/timelines.h"
#include "panel/start/mixer.h"
#include "platform/io/io.h"
#include "tests/com/model/model_test.h"

#include <cmath>

namespace {

using Kw = CTECommonVidObj::Kw;
constexpr TCmdDestObj CHANNEL{CD_ME1, 0xA2}, GLOBAL{CD_ME1, 0xB2}, MASTER{CD_ME1, CTEMaster::INSTANCE};
constexpr EArgClass ANSWER = AC_ANSWER;

// Appends the raw bytes of each value in the order given, with no padding between them. The type
// of an argument decides how many bytes it takes: u8{3} is one, a plain 3 would be four and shift
// everything after it.
template <class... Values>
std::vector<u8> bytes(const Values&... values)
{
    std::vector<u8> data;
    (data.insert(data.end(), reinterpret_cast<const u8*>(&values), reinterpret_cast<const u8*>(&values + 1)), ...);
    return data;
}
// The number counts from one, while the index used for reading counts from zero: number 3 is read
// back at index 2.
std::vector<u8> real(u8 number, float value) { return bytes(number, value); }
// A count of steps is a signed 16-bit number, so turning back is a negative count.
std::vector<u8> steps(u8 number, s16 count) { return bytes(number, count); }

class EffectsTest : public ModelTest {};

}  // namespace

TEST_F(EffectsTest, AValueOfARecordIsSetAndStepped)
{
    const float notANumber = std::nanf("");
    // The rows run in order on one channel and each starts from what the earlier ones left. The
    // third shadow value is cut from 200 to 100, and -1024 steps of 1/1024 then make 99. The hue
    // goes from 359 by 32/16 to 361, which is 1, and by -48/16 to -2, which is 358. Refused rows
    // repeat the value before them. A NaN compares false with any limit, so it needs care of its
    // own; here it must end as .001.
    const struct {
        u8 kw;
        EArgClass argumentClass;
        std::vector<u8> data;
        int index;
        float after;
    } cases[] = {
        {Kw::ShadowOffsetXOffsetYScaleOpac, SET, real(3, 200), 2, 100},  // too large: the limit
        {Kw::ShadowOffsetXOffsetYScaleOpac, STEP, steps(3, -1024), 2, 99},
        {Kw::ShadowOffsetXOffsetYScaleOpac, SET, real(5, 1), 2, 99},           // there is no fifth one
        {Kw::ShadowOffsetXOffsetYScaleOpac, SET, bytes(u8{3}, u8{9}), 2, 99},  // cut short
        {Kw::ShadowOffsetXOffsetYScaleOpac, ANSWER, real(3, 1), 2, 99},        // the mainframe tells the whole,
        {Kw::ShadowOffsetXOffsetYScaleOpac, SET, bytes(u8{0}, Vector4{1.0F, 1.0F, 1.0F, 1.0F}), 2, 99},  // and only it
        {Kw::ShadowOffsetXOffsetYScaleOpac, SET, real(3, notANumber), 2, .001F},
        {Kw::GlowHueSatBright, SET, real(1, 359), 0, 359},
        {Kw::GlowHueSatBright, STEP, steps(1, 32), 0, 1},  // a hue goes round, by 1/16 a step
        {Kw::GlowHueSatBright, STEP, steps(1, -48), 0, 358},
        {Kw::GlowHueSatBright, STEP, steps(2, 205), 1, 1},
        {Kw::ORStrobePeriodDutyCycle, STEP, steps(1, 64), 0, 21},
        {Kw::ORTrailWindDirectionSpeed, STEP, steps(1, 256), 0, .25F},
        {Kw::ModHorPhaseSpeed, SET, bytes(30.0F), 0, 20},  // a single one has no number
        {Kw::ModHorPhaseSpeed, STEP, bytes(s16{-512}), 0, 19.5F},
        {Kw::ModHorPhaseSpeed, AC_READ, bytes(1.0F), 0, 19.5F},
    };
    runModel([&] {
        const auto& channel = get<CTEChannelVidObj>(CHANNEL);
        for (const auto& one : cases) {
            send(CHANNEL, one.kw, one.argumentClass, one.data);
            EXPECT_FLOAT_EQ(channel.real(one.kw, one.index), one.after)
                << "keyword " << int{one.kw} << ", data " << testing::PrintToString(one.data);
        }
        // The last value has a range of its own, and continues at its first one.
        send(CHANNEL, Kw::WarpMode, STEP, {1});
        EXPECT_EQ(channel.value(Kw::WarpMode), 1);
        // From 6 one step up arrives at 0.
        send(CHANNEL, Kw::WarpMode, SET, {6});
        send(CHANNEL, Kw::WarpMode, STEP, {1});
        EXPECT_EQ(channel.value(Kw::WarpMode), 0);
        // 0xFF is one step down. At 0 it stays, so this mode goes round upwards only.
        send(CHANNEL, Kw::WarpMode, STEP, {0xFF});
        EXPECT_EQ(channel.value(Kw::WarpMode), 0);
    });
}

TEST_F(EffectsTest, APathHasValuesOfSeveralKinds)
{
    runModel([&] {
        // A reference into the live record, so each check sees the effect of the message just
        // sent.
        const CTLPathTCB& path = get<CTEChannelVidObj>(CHANNEL).record<TEffectChannel>().mAspectPath;
        // The tension of 12 is cut to 10.
        send(CHANNEL, Kw::AspectPath, SET, real(1, 12));
        send(CHANNEL, Kw::AspectPath, SET, real(18, -3));  // the continuity by its other number
        send(CHANNEL, Kw::AspectPath, SET, {4, 3});
        // The hold is a switch: 7 is stored as 1.
        send(CHANNEL, Kw::AspectPath, SET, {5, 7});
        EXPECT_TRUE(path.mTension == 10 && path.mContinuity == -3 && path.mPathType == 3 && path.mHold == 1);
        // An impossible type gives 2; it neither keeps the 3 from before nor takes the 9.
        send(CHANNEL, Kw::AspectPath, SET, {4, 9});
        EXPECT_EQ(path.mPathType, 2);
        send(CHANNEL, Kw::AspectPath, SET, {9, 1});
        EXPECT_EQ(path.mHold, 1);

        // Number 0 stands for the whole record. Its bytes are compared raw, so they must arrive
        // unchanged.
        const CTLPathTCB whole{1.0F, 2.0F, 3.0F, 1, 0};
        send(CHANNEL, Kw::AspectPath, ANSWER, bytes(u8{0}, whole));
        EXPECT_EQ(std::memcmp(&path, &whole, sizeof whole), 0);
    });
}

// The mainframe tells a whole record, also where it swings beyond the limits for a moment.
TEST_F(EffectsTest, WhatTheMainframeTellsIsShown)
{
    runModel([&] {
        auto& channel = get<CTEChannelVidObj>(CHANNEL);
        const Vector3 colour{400.0F, 2.0F, 2.0F};
        send(CHANNEL, Kw::GlowHueSatBright, ANSWER, bytes(u8{0}, colour));
        // This has to be read before the check, because the check corrects what it finds: the
        // first call reports the fault and cuts 400 to 360, the second finds nothing more.
        EXPECT_FLOAT_EQ(channel.real(Kw::GlowHueSatBright, 0), 400);
        EXPECT_EQ(check(CHANNEL, Kw::GlowHueSatBright), CHK_NOK);
        EXPECT_FLOAT_EQ(channel.real(Kw::GlowHueSatBright, 0), 360);
        EXPECT_EQ(check(CHANNEL, Kw::GlowHueSatBright), CHK_OK);
        // Written straight into the record, so that the check itself has to find the 200 and bring
        // it down to 128.
        channel.record<TEffectChannel>().mModHorCycleCount = u16{200};
        EXPECT_EQ(check(CHANNEL, Kw::ModHorCycleCount), CHK_NOK);
        EXPECT_EQ(channel.value(Kw::ModHorCycleCount), 128);

        // The view comes in one piece and lies in several. An operator's command alone changes nothing.
        std::vector<u8> view{0};
        // Each of the 18 floats holds its own position, so a value read back tells where in the
        // message it came from: the third of the rotation is 11, the last of all is 17.
        for (int i = 0; i < 18; ++i) {
            const auto value = bytes(static_cast<float>(i));
            view.insert(view.end(), value.begin(), value.end());
        }
        // Both objects must treat the view alike, though each keeps it in a record of its own.
        for (const TCmdDestObj object : {CHANNEL, GLOBAL}) {
            const auto& record = get<CTECommonVidObj>(object).record<CTEBasicDataPlusUserView>();
            send(object, Kw::TargetParams, SET, view);
            // Index 1 is checked rather than index 0, whose new value would be 0 as well and prove
            // nothing.
            EXPECT_EQ(record.mLocateTarget[1], 0);
            // One byte short, and nothing is taken, not even the floats that are complete.
            send(object, Kw::TargetParams, ANSWER, std::vector(view.begin(), view.end() - 1));
            EXPECT_EQ(record.mLocateTarget[1], 0);
            send(object, Kw::TargetParams, ANSWER, view);
            EXPECT_EQ(record.mLocateTarget[1], 1);
            EXPECT_EQ(record.mSpinTarget[0], 6);
            EXPECT_EQ(record.mRotateTarget[2], 11);
            EXPECT_EQ(record.mPostLocate[2], 17);
        }

        // A light comes in one piece as well, whoever sends it and how.
        const auto& light = channel.record<TEffectChannel>().mLight[1];
        std::vector<u8> whole(1 + sizeof light);
        for (const EArgClass argumentClass : {SET, STEP, AC_EVENT, ANSWER}) {
            // The last byte differs with each class, so a message that was ignored would leave the
            // light of the one before and fail the comparison.
            whole.back() = static_cast<u8>(argumentClass);
            send(CHANNEL, Kw::Light2, argumentClass, whole);
            EXPECT_EQ(std::memcmp(&light, whole.data() + 1, sizeof light), 0) << argumentClass;
        }
        // The leading number is missing, which makes the message one byte too short. The light
        // must still be the one last sent whole.
        send(CHANNEL, Kw::Light2, SET, std::vector<u8>(sizeof light));
        EXPECT_EQ(std::memcmp(&light, whole.data() + 1, sizeof light), 0);
    });
}

TEST_F(EffectsTest, TheMasterKnowsWhatItsRegistersHold)
{
    runModel([&] {
        const auto& master = get<CTEMaster>(MASTER);
        CTEMasterRegHdr header;
        // The version and the local value are set to something the master must not keep: below it
        // shows the current version and a local value of 0.
        header.version = 1u;
        header.mRegNum = u16{7};
        header.local[0] = u16{5};
        storeTerminated(header.mName, "SPIN");
        // An operator's command doesn't fill a register; the same bytes as an answer do.
        send(MASTER, CTEMaster::EffectInfo, SET, bytes(header));
        EXPECT_TRUE(master.effect(7).isEmpty());
        send(MASTER, CTEMaster::EffectInfo, ANSWER, bytes(header));
        EXPECT_EQ(terminatedIn(master.effect(7).mName), "SPIN");
        EXPECT_EQ(master.effect(7).version, CTEMasterRegHdr::kTE_EFF_FileVerCurrent);
        EXPECT_EQ(master.effect(7).local[0], 0);
        header.mRegNum = u16{1000};
        send(MASTER, CTEMaster::EffectInfo, ANSWER, bytes(header));

        // The register, the length and the text, without a terminator. Only the name is replaced.
        send(MASTER, CTEMaster::EffectName, ANSWER, {7, 4, 'T', 'U', 'R', 'N'});
        EXPECT_EQ(terminatedIn(master.effect(7).mName), "TURN");
        send(MASTER, CTEMaster::Lock, ANSWER, {7, 1});
        EXPECT_EQ(master.effect(7).lock, 1);
        // A number past the last register yields register 0, so the caller has a header in any
        // case.
        EXPECT_EQ(&master.effect(100), &master.effect(0));

        // Unlike a header, a duration may be set by the operator. It is limited to 300 at the top
        // and .5 at the bottom, and the answer of the mainframe is limited too.
        send(MASTER, CTEMaster::KeyframeDuration, SET, bytes(600.0F));
        EXPECT_EQ(master.editing().keyframeDuration, 300);
        send(MASTER, CTEMaster::KeyframeDuration, ANSWER, bytes(.25F));
        EXPECT_EQ(master.editing().keyframeDuration, .5F);
        EXPECT_EQ(master.editing().effectDuration, 0);
        send(MASTER, CTEMaster::EffectDuration, ANSWER, bytes(1.0F));
        EXPECT_EQ(master.editing().effectDuration, 2);

        // Nine entries of nine bytes, each with its double after one leading byte. Entry 3
        // therefore has its double at byte 28, which is not aligned, hence the memcpy.
        std::vector<u8> positions(81);
        const double position = 450;
        std::memcpy(positions.data() + 3 * 9 + 1, &position, sizeof position);
        // Cut by a single byte the message is dropped as a whole, although entry 3 is complete in
        // it.
        send(MASTER, CTEMaster::EffectPositions, ANSWER, std::vector(positions.begin(), positions.end() - 1));
        EXPECT_EQ(master.editing().positions[3], 0);
        send(MASTER, CTEMaster::EffectPositions, ANSWER, positions);
        EXPECT_EQ(master.editing().positions[3], 450);
    });
}

TEST_F(EffectsTest, TheHeadersOfAllEffectsAreAFile)
{
    runModel([&] {
        installFiles();
        auto& master = get<CTEMaster>(MASTER);
        // A copy, because the writes below change the headers the master holds.
        const std::vector<u8> whole(master.headers().begin(), master.headers().end());
        ASSERT_EQ(whole.size(), 5600u);
        // True only if opening, writing all bytes and closing succeed. A refusal may come at any
        // of the three, and the callers need not know which.
        const auto write = [](const char* path, std::span<const u8> contents) {
            io::Descriptor file(io::open(path, O_WRONLY));
            return file >= 0 &&
                   io::write(file, reinterpret_cast<const char*>(contents.data()), contents.size()) ==
                       static_cast<int>(contents.size()) &&
                   file.close() == OK;
        };
        std::vector<u8> changed = whole;
        // A header has 56 bytes with the name at byte 20, so this is the first letter of effect 5.
        changed[56 * 5 + 20] = 'X';
        // Six whole headers and nine bytes of a seventh: effect 5 is changed and effect 6 keeps
        // its name. A shorter file is no error.
        EXPECT_TRUE(write("/tl_eff1", std::span(changed).first(56 * 6 + 9)));
        EXPECT_EQ(master.effect(5).mName[0], 'X');
        EXPECT_EQ(master.effect(6).mName[0], '-');
        // With 5601 bytes the file is one byte longer than all headers together and must be
        // refused.
        changed.push_back(0);
        EXPECT_FALSE(write("/tl_eff1", changed));
        EXPECT_FALSE(write("/tl_eff4", whole));
        EXPECT_FALSE(write("/tl_effX", whole));

        std::string read;
        ASSERT_EQ(io::readWhole("/tl_eff1", read), OK);
        // The characters are turned into u8 first, because a signed char from 0x80 up would be
        // negative and never equal its byte.
        EXPECT_TRUE(std::ranges::equal(read, master.headers(), {}, [](char c) { return static_cast<u8>(c); }));
        removeFiles();
    });
}

// --- timelines -----------------------------------------------------------------------------------------------------

static std::vector<u8> timeline(u8 level, s16 effect, std::vector<double> times, s16 announced = -1)
{
    // The count is cast to s16 so that it takes two bytes. A negative announced means the true
    // count; any other number lets the message claim more times than it carries.
    std::vector<u8> data = bytes(level, u8{CD_ME1}, u8{0}, u8{0}, effect, s16{0},
                                 announced < 0 ? static_cast<s16>(times.size()) : announced, 12.0);
    for (const double time : times) {
        const auto more = bytes(time);
        data.insert(data.end(), more.begin(), more.end());
    }
    return data;
}

TEST_F(EffectsTest, ATimelineIsReplacedAsAWhole)
{
    runModel([&] {
        const auto& timelines = get<CTimelinesVidObj>(CTimelinesVidObj::ADDRESS);
        const auto tell = [](const std::vector<u8>& data, u8 kw = CTimelinesVidObj::TimelineDataView) {
            send(CTimelinesVidObj::ADDRESS, kw, ANSWER, data);
        };
        // Level 0 tells which effect runs. Before that message a level of effect 7 is ignored,
        // after it the same kind of message is taken.
        tell(timeline(3, 7, {0, 300}));  // of an effect that doesn't run
        EXPECT_TRUE(timelines.getTimelineData(CD_ME1, 3)->keyframes.empty());
        tell(timeline(0, 7, {0, 300}));
        // Nine times are announced and three come. The three are kept.
        tell(timeline(3, 7, {0, 300, 600}, 9));  // some are missing
        // The reader holds on to the data it got. The new timelines below must be put beside it,
        // not written into it, or the iterator would dangle.
        const auto reader = timelines.getTimelineData(CD_ME1, 3);
        auto place = reader->keyframes.begin();
        EXPECT_EQ(*place, 0);
        EXPECT_EQ(reader->startTime, 0);
        tell(timeline(0, 8, {0, 100}));  // the reader waits meanwhile
        tell(timeline(3, 8, {10}));
        EXPECT_EQ(*++place, 300);
        EXPECT_EQ(*++place, 600);
        EXPECT_EQ(++place, reader->keyframes.end());
        EXPECT_EQ(timelines.getTimelineData(CD_ME1, 3)->keyframes, std::vector<double>{10});
        EXPECT_TRUE(timelines.getTimelineData(CD_ME1, 4)->keyframes.empty());
        // Level 4 exists without keyframes and gives an empty list; level 9 doesn't exist and
        // gives null.
        EXPECT_EQ(timelines.getTimelineData(CD_ME1, 9), nullptr);

        tell(bytes(u8{CD_ME1}, u16{2}, 0.0, 50.0), CTimelinesVidObj::ProjectedKFLine);
        // Three times are announced but only two follow. Here, unlike in a timeline, the whole
        // message is dropped and the 50 stays.
        tell(bytes(u8{CD_ME1}, u16{3}, 0.0, 70.0), CTimelinesVidObj::ProjectedKFLine);
        EXPECT_EQ(*timelines.getProjectedKFLine(CD_ME1), (std::vector<double>{0, 50}));
        EXPECT_EQ(timelines.getProjectedKFLine(4), nullptr);
    });
}
