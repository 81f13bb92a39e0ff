// The rows of a class: what each kind does with what arrives.

#include "com/core/database.h"
#include "com/core/phases.h"
#include "com/messages/actuation.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/messages/video_object.h"
#include "tests/com/core/board_test.h"
#include "tests/com/messages/tell.h"

#include <random>

namespace {

// Every row below but Shape points into this record. Two tests depend on the order of its fields:
// on and mode come first, as the message for keyword 0 fills them, and fixed comes last, as the
// older record is cut off right before it.
struct TSample {
    static constexpr State state = State::operational;
    u8 on, mode, percent;
    Stored<s16> hue, levels[3];
    Stored<u16> function;
    Stored<u32> preroll;
    TVideoInputNumber source;
    u8 key, name[8], custom, gated;
    Stored<s16> fixed;
};
struct TSampleEnv {
    static constexpr State state = State::environment;
    u8 shape;
};

// One keyword for each kind of row.
class CSample : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 { On = 1, Mode, Percent, Hue, Levels, Function, Preroll, Source, Key, Name, Custom, Gated, Fixed, Shape,
                   // Has no row, yet is named to the table as the last keyword. It marks the
                   // border: 15 still reads as 0, while 16 is refused and logged.
                   Nothing };
    // clang-format on
    CSample() : CVideoObject(keywords()) {}

    bool isSpecial = false;
    // The keywords handed to drive(), in order; 0 stands for the whole record.
    std::vector<int> driven;

private:
    // Decides between the two Gated rows by their .on. Variant 1 fits the first, which takes 0 to
    // 9; variant 2 passes it by and lands on the second, where 9 becomes 1. Both fit variant 1 and
    // the first wins, so the narrower row must stay in front.
    u8 variant() const override { return isSpecial ? 1 : 2; }
    void drive(const CVideoObjectMsg& msg) override { driven.push_back(msg.kw); }
    // Custom runs this in place of the plain store, so it reads, checks and stores by itself. 21
    // is stored as 42; 50 is refused, so the old value stays and nothing is marked.
    void doubled(CVideoObjectMsg& msg, const Keyword& row)
    {
        const u8 sent = Reader(msg.data).take<u8>();
        sent < 50 ? store(row.field, 0, 2 * sent) : msg.refuse();
    }

    // Called for the base constructor, before the members of CSample exist. That works because it
    // is static and uses constants only.
    static const KeywordTable& keywords()
    {
        using T = TSample;
        // A byte such as Mode must match an entry exactly, and with wraps one step on from 30 is
        // 10. A word such as Function takes the nearest entry, and without wraps 9 steps on from
        // 200 stop at 300.
        static constexpr u32 modes[] = {10, 20, 30}, functions[] = {100, 200, 300};
        static constexpr Step twice = call<&CSample::doubled>;
        // clang-format off
        static constexpr Keyword rows[] = {
            {On,       AT(T, on),       onOff,                     1, {.alsoMarks = {Mode}}},
            {Mode,     AT(T, mode),     oneOf(modes, wraps),       20},
            {Percent,  AT(T, percent),  range(2, 5, wraps),        3, {answered}},
            {Hue,      AT(T, hue),      range(-100, 100, wraps)},
            {Levels,   AT(T, levels),   range(-100, 100),          {-10, 10}, {answered}},
            {Function, AT(T, function), oneOf(functions),          100},
            {Preroll,  AT(T, preroll),  range(0, 255)},
            {Source,   AT(T, source),   input()},
            {Key,      AT(T, key),      input(plainInputs | noInput)},
            {Name,     TEXT(T, name),   text(neverBlank),          "abc", {answered}},
            {Custom,   AT(T, custom),   range(0, 100),             0, {.actuate = twice}},
            {Gated,    AT(T, gated),    range(0, 9),               9, {.on = 1}},
            {Gated,    AT(T, gated),    onOff,                     0, {unmarked}},
            {Fixed,    AT(T, fixed),    range(0, 4095),            4095, {stays | atOnce}},
            {Shape,    AT(TSampleEnv, shape), onOff},
        };
        // clang-format on
        static constexpr KeywordTable table(records<T, TSampleEnv>(), rows, Nothing, usual, byRecord);
        return table;
    }
};

class KeywordsTest : public BoardTest {
protected:
    static constexpr TCmdDestObj ADDRESS{CD_ME1, 1};

    // Gives body a sample in a database of its own. The order counts: register, end registering,
    // initialise, then the normal phase and the defaults that the tests start from, such as On 1,
    // Mode 20 and Percent 3. A failed ASSERT leaves the inner lambda, so body doesn't run.
    void runSample(const std::function<void(CSample&)>& body)
    {
        run([&] {
            CDataBase& database = *CDataBase::GetInstance();
            CSample* const sample = new CSample;
            database.Register(ADDRESS, "SAMPLE", sample);
            database.EndRegister();
            ASSERT_TRUE(database.InitAllObjects());
            operationPhase = OP_NORMAL;
            sample->SetStateDataToDefault('O');
            sample->SetStateDataToDefault('E');
            body(*sample);
            CDataBase::DeleteInstance();
        });
    }

    static CVideoObjectMsg parse(CSample& sample, u8 kw, EArgClass argumentClass, const std::vector<u8>& data)
    {
        return tell(sample, kw, data, argumentClass);
    }
};

TEST_F(KeywordsTest, EachKindOfRowTakesWhatItMay)
{
    runSample([](CSample& sample) {
        constexpr EArgClass SET = AC_SET_ABSOLUTE, STEP = AC_INCREMENT;
        // The cases share one sample and each starts from what those before it left, so their
        // order is part of the test. Percent starts at 3: 9 is cut to 5, 0 is raised to 2, and one
        // step back goes round to 5. Hue stands at 90: 30 more is 120, and less the 201 values
        // from -100 to 100 that makes -81.
        const struct {
            u8 kw;
            EArgClass argumentClass;
            std::vector<u8> data;
            Number after;
        } cases[] = {
            {CSample::On, SET, {0}, 0},
            {CSample::On, SET, {7}, 1},
            {CSample::On, STEP, {5}, 0},
            {CSample::On, AC_READ, {1}, 0},
            {CSample::On, AC_EVENT, {1}, 0},
            {CSample::On, AC_ANSWER, {1}, 1},
            {CSample::On, SET, {}, 1},
            {CSample::Mode, SET, {15}, 20},  // not in the list: unchanged
            {CSample::Mode, SET, {30}, 30},
            {CSample::Mode, STEP, {1}, 10},  // goes round
            {CSample::Mode, STEP, {0xFF}, 30},
            {CSample::Percent, SET, {9}, 5},
            {CSample::Percent, SET, {0}, 2},
            {CSample::Percent, STEP, {0xFF}, 5},  // one back from the first
            {CSample::Hue, SET, {5}, 0},          // cut short: unchanged
            {CSample::Hue, SET, {90, 0}, 90},
            {CSample::Hue, STEP, {30, 0}, -81},
            {CSample::Levels, SET, {1, 50, 0}, 50},
            {CSample::Levels, STEP, {1, 250, 0}, 99},  // 250 is once round, and 49 more
            {CSample::Levels, SET, {3, 1, 0}, 0},      // there is no fourth one
            {CSample::Function, SET, {240, 0}, 200},   // words take the nearest, of two the first
            {CSample::Function, SET, {250, 0}, 200},
            {CSample::Function, STEP, {9, 0}, 300},
            {CSample::Preroll, SET, {0, 1, 0, 0}, 255},
            {CSample::Preroll, STEP, {0xFE, 0xFF, 0xFF, 0xFF}, 253},
            {CSample::Source, SET, {0x61, 0, 0, 0}, 0},  // no input has this number
            {CSample::Source, SET, {0x05, 9, 9, 9}, 5},
            {CSample::Source, SET, {0xFF, 3, 0x23, 2}, 0x022303FF},
            {CSample::Source, STEP, {1, 0, 0, 0}, 0},  // from the last to the first
            {CSample::Source, STEP, {0xFF, 0, 0, 0}, 0x022303FF},
            {CSample::Source, SET, {0xF9, 1, 2, 3}, 0x030201F9},
            {CSample::Key, SET, {0xFF}, 0xFF},
            {CSample::Key, SET, {0xF2}, 0xF2},
            {CSample::Key, STEP, {1}, 0},  // a byte steps through the plain ones only
            {CSample::Custom, SET, {21}, 42},
            {CSample::Custom, SET, {50}, 42},
            {CSample::Gated, SET, {9}, 1},
            {CSample::Nothing, SET, {1}, 0},
        };
        for (const auto& [kw, argumentClass, data, after] : cases) {
            parse(sample, kw, argumentClass, data);
            // Data for Levels begins with the index; the other keywords are read at index 0. For
            // {3, 1, 0} this asks for element 3 of three, which reads as 0.
            const int index = kw == CSample::Levels ? data[0] : 0;
            EXPECT_EQ(sample.value(kw, index), after) << "keyword " << int{kw} << ", class " << int{argumentClass}
                                                      << ", after " << testing::PrintToString(data);
        }
        sample.isSpecial = true;
        parse(sample, CSample::Gated, SET, {9});
        EXPECT_EQ(sample.value(CSample::Gated), 9);

        // The first byte announces nine letters. The field of 8 has room for its length byte and
        // seven of them, so G and H are dropped, and the tab becomes an underscore.
        parse(sample, CSample::Name, SET, {9, 'A', '\t', 'B', 'C', 'D', 'E', 'F', 'G', 'H'});
        EXPECT_EQ(std::memcmp(sample.record<TSample>().name, "\7A_BCDEF", 8), 0);
        EXPECT_EQ(sample.textValue(CSample::Name), "A_BCDEF");
        EXPECT_EQ(sample.textValue(CSample::On), "");
        parse(sample, CSample::Name, SET, {2, ' ', ' '});
        EXPECT_EQ(std::memcmp(sample.record<TSample>().name, "\1?", 2), 0);
    });
}

// A change marks its keyword and those that follow from it. What was refused marks nothing.
TEST_F(KeywordsTest, NewValuesAreMarkedForFeedbackAndPanel)
{
    runSample([](CSample& sample) {
        sample.feedbackBits.ResetAllBits();
        // On is 1 already and is marked all the same, with Mode from its alsoMarks. The next three
        // messages add nothing: doubled() refuses 50, the Gated row for variant 2 is unmarked, and
        // a read changes no value.
        parse(sample, CSample::On, AC_SET_ABSOLUTE, {1});
        parse(sample, CSample::Custom, AC_SET_ABSOLUTE, {50});
        parse(sample, CSample::Gated, AC_SET_ABSOLUTE, {1});
        parse(sample, CSample::Hue, AC_READ, {});
        int position = 0;
        EXPECT_EQ(sample.feedbackBits.TakePos(position), CSample::On);
        EXPECT_EQ(sample.feedbackBits.TakePos(position), CSample::Mode);
        EXPECT_EQ(sample.feedbackBits.TakePos(position), -1);

        // What came in a message is shown later, by the task that drives the panel.
        u8 message[] = {AC_ANSWER << 5 | 4, ADDRESS.cd, ADDRESS.co, CSample::Percent, 4};
        // The low five bits of the first byte count what follows it: two address bytes, the
        // keyword and one value make 4.
        CMsgDispatcher::GetInstance()->DispatchMsg(message);
        EXPECT_TRUE(sample.driven.empty());
        // Dispatching stores the value and puts the object on both lists; drive() waits for
        // DriveDevice.
        EXPECT_TRUE(cObjectsToDriveList[sample.GetDBIndex()] && cMenuObjectsToDriveList[sample.GetDBIndex()]);
        CVideoObjectMsg drive;
        drive.bfd.drive = true;
        position = 0;
        EXPECT_TRUE(sample.DriveDevice(drive, position));
        EXPECT_FALSE(sample.DriveDevice(drive, position));
        EXPECT_EQ(sample.driven, std::vector<int>{CSample::Percent});
        // The menu has marks of its own, so driving the device has not used up this one.
        EXPECT_EQ(sample.GetNextMenuBit(), CSample::Percent);
        EXPECT_EQ(sample.GetNextMenuBit(), -1);
    });
}

struct Asker : CObject {
    std::vector<u8> answers;
    void DispatchCallback(std::span<const u8> messages) override
    {
        answers.insert(answers.end(), messages.begin(), messages.end());
    }
};

TEST_F(KeywordsTest, WhoAsksGetsTheValue)
{
    runSample([](CSample& sample) {
        // 0x63 is class 3, a read, with 3 bytes after it; 0x84 to 0x87 are class 4, the answer.
        // Levels with an index gives one message, without it one for each of the three, low byte
        // first: 0xF6, 0xFF is -10. The default pair {-10, 10} shows as -10, 0 and 10. Hue's row
        // lacks answered, so its question gets no reply.
        const struct {
            std::vector<u8> question, answers;
        } cases[] = {
            {{0x63, 1, 1, CSample::Percent}, {0x84, 1, 1, CSample::Percent, 3}},
            {{0x63, 1, 1, CSample::Name}, {0x87, 1, 1, CSample::Name, 3, 'a', 'b', 'c'}},
            {{0x64, 1, 1, CSample::Levels, 2}, {0x86, 1, 1, CSample::Levels, 2, 10, 0}},
            {{0x63, 1, 1, CSample::Levels},
             {0x86, 1, 1, CSample::Levels, 0, 0xF6, 0xFF, 0x86, 1, 1, CSample::Levels, 1, 0, 0,  //
              0x86, 1, 1, CSample::Levels, 2, 10,   0}},
            {{0x63, 1, 1, CSample::Hue}, {}},
        };
        for (const auto& [question, answers] : cases) {
            // A new one for each case, since answers only grows.
            Asker asker;
            CMsgDispatcher::GetInstance()->DispatchMsg(question, &asker);
            EXPECT_EQ(asker.answers, answers) << "keyword " << int{question[3]};
        }
        EXPECT_EQ(sample.value(CSample::Percent), 3);
    });
}

// A smooth change comes in steps, which the object applies as it applies any other.
TEST_F(KeywordsTest, SmoothChangesTakeFourTicks)
{
    runSample([](CSample& sample) {
        CActuate& actuate = *CActuate::GetInstance();
        const auto tick = [&] {
            actuate.PeriodicActuate(0, 0, 0);
            return sample.value(CSample::Levels, 1);
        };
        // Each tick covers the distance left divided by the ticks left, rounded away from zero: 10
        // / 4 gives 3. The second increment adds to the goal and not to the 3 reached, so the goal
        // is 20 and 17 are spread over four new ticks as 5, 4, 4 and 4.
        parse(sample, CSample::Levels, AC_INCREMENT_INTP, {1, 10, 0});
        EXPECT_EQ(sample.value(CSample::Levels, 1), 0);
        EXPECT_EQ(tick(), 3);
        parse(sample, CSample::Levels, AC_INCREMENT_INTP, {1, 10, 0});  // 17 to go
        EXPECT_EQ(tick(), 8);
        EXPECT_EQ(tick(), 12);
        EXPECT_EQ(tick(), 16);
        EXPECT_EQ(tick(), 20);
        EXPECT_EQ(tick(), 20);
        // From 20 the way is 23 down, so the first step is 6 and the fourth tick ends exactly on
        // -3.
        parse(sample, CSample::Levels, AC_SET_ABS_INTP, {1, 0xFD, 0xFF});  // to -3
        EXPECT_EQ(tick(), 14);
        tick(), tick();
        EXPECT_EQ(tick(), -3);
        // The row has atOnce, so even a smooth change is stored without a tick.
        parse(sample, CSample::Fixed, AC_SET_ABS_INTP, {9, 0});
        EXPECT_EQ(sample.value(CSample::Fixed), 9);
        CActuate::DeleteInstance();
    });
}

TEST_F(KeywordsTest, OlderRecordsAreRepairedAndRecalled)
{
    runSample([](CSample& sample) {
        std::array<u8, sizeof(TSample)> saved;
        EXPECT_EQ(sample.SaveExtra(std::span(saved).first(saved.size() - 1)), 0);
        ASSERT_EQ(sample.SaveExtra(saved), int{sizeof(TSample)});
        EXPECT_EQ(sample.CheckExtra(saved, false), 0u);

        saved[offsetof(TSample, mode)] = 11;
        const auto older = std::span(saved).first(offsetof(TSample, fixed));
        // 4 stands for the missing tail and comes back in the second check. 1 and 16 go with the
        // wrong mode, which the first check has replaced by 20 in the buffer itself.
        EXPECT_EQ(sample.CheckExtra(older, false), 1u | 4 | 16);
        EXPECT_EQ(saved[offsetof(TSample, mode)], 20);
        EXPECT_EQ(sample.CheckExtra(older, false), 4u);

        saved[offsetof(TSample, percent)] = 5;
        sample.driven.clear();
        // Returns the number of bytes taken. The record is then driven once as keyword 0, not
        // value by value.
        EXPECT_EQ(sample.RecallExtra(older), int{offsetof(TSample, fixed)});
        EXPECT_EQ(sample.value(CSample::Percent), 5);
        EXPECT_EQ(sample.value(CSample::Fixed), 4095);  // stays as it was
        EXPECT_EQ(sample.driven, std::vector<int>{0});
    });
}

// What must follow a new value also follows one that came without a message.
TEST_F(KeywordsTest, SettingsFromFilesAreDriven)
{
    runSample([](CSample& sample) {
        // Drives all that is waiting. DriveDevice moves position on and returns false when nothing
        // is left.
        const auto driven = [&] {
            sample.driven.clear();
            CVideoObjectMsg drive;
            drive.bfd.drive = true;
            for (int position = 0; sample.DriveDevice(drive, position);) {
            }
            return sample.driven;
        };
        driven();
        const u8 settings[] = {1};
        sample.RecallEnvironment(settings, 0);
        EXPECT_EQ(sample.value(CSample::Shape), 1);
        EXPECT_EQ(driven(), std::vector<int>{0});
        // The same byte again: Shape keeps its value, yet the record is driven.
        sample.takeSettings(settings);
        EXPECT_EQ(driven(), std::vector<int>{0});
    });
}

// At the start an object with many wrong values gets all its defaults; a few are only repaired.
TEST_F(KeywordsTest, MoreThanATenthOfWrongValuesClearsTheObject)
{
    runSample([](CSample& sample) {
        TSample& record = sample.record<TSample>();
        EXPECT_EQ(sample.CheckStateDataRange('O'), 100);
        EXPECT_EQ(sample.CheckStateData('A'), -1);
        // Allowed, but not the default 3, so it shows later whether the object was repaired or
        // cleared.
        record.percent = 5;
        record.mode = 11;
        EXPECT_EQ(sample.CheckStateData('O'), 1);  // 12 of 13
        EXPECT_EQ(record.percent, 5);
        // Two wrong of 13 keywords leave 84 percent, below the limit of 90, so percent is back at
        // 3. One wrong left 92 percent, and only mode was repaired. Levels counts once among the
        // 13.
        record.mode = record.on = 11;
        EXPECT_EQ(sample.CheckStateData('O'), 0);
        EXPECT_EQ(record.percent, 3);
        record.source = 0x61;
        record.name[0] = 200;
        EXPECT_EQ(sample.CheckStateDataRange('O'), 84);
        EXPECT_EQ(record.source, 0u);
    });
}

TEST_F(KeywordsTest, KeywordZeroCarriesTheWholeRecord)
{
    runSample([](CSample& sample) {
        TBitArray_256 session;
        // Coupled twice but listed once: the second decoupling below finds nothing.
        sample.CoupleExtFeedbackList(&session);
        sample.CoupleExtFeedbackList(&session);
        // The count of 2 fills the first four bytes, then come 0 for On and 30 for Mode. 99 would
        // be Percent, which keeps its 3.
        parse(sample, 0, AC_ANSWER, {2, 0, 0, 0, 0, 30, 99});  // two bytes, whatever follows
        EXPECT_EQ(sample.value(CSample::On), 0);
        EXPECT_EQ(sample.value(CSample::Mode), 30);
        EXPECT_EQ(sample.value(CSample::Percent), 3);
        int position = 0;
        EXPECT_EQ(sample.feedbackBits.TakePos(position), 0);
        EXPECT_EQ(sample.feedbackBits.TakePos(position), -1);
        EXPECT_TRUE(session[CSample::Mode] && session[255]);  // a session learns that all may be new
        EXPECT_TRUE(sample.DecoupleExtFeedbackList(&session));
        EXPECT_FALSE(sample.DecoupleExtFeedbackList(&session));
    });
}

TEST_F(KeywordsTest, AKeywordAboveTheLastIsRefused)
{
    runSample([](CSample& sample) {
        // Nothing is 15, so this is the 0x10 in the log text. A keyword added to the enum moves
        // that number.
        EXPECT_EQ(parse(sample, CSample::Nothing + 1, AC_SET_ABSOLUTE, {1}).returnValue, CHK_NONE);
        EXPECT_NE(contents("/ramdisk/error.log").find("Keyword not supported SAMPLE \n  ...CD=0x1 CO=0x1 KW=0x10"),
                  std::string::npos);
    });
}

}  // namespace
