// What somebody has set or chosen is there afterwards, and what nobody has touched is as it was: after a power cycle,
// after a mainframe that was lost, beside a smaller one in between, with an application that is saved and loaded. When
// the power fails while a key is held, each value is as before it, or as if it had been let go.
//
// Random hands press keys, touch the screen, and send what the menu and other panels may send. When a value of the
// panel's own objects or of the mainframe is another one afterwards, or a control works on something else, their way is
// shortened to what matters. Each round has another of the events above.
//
//     ROUNDS=100 SEED=7 STEPS=100 ./test -R Lasting
//     EVENT=4 ./test -R Lasting                         only power cuts while a key is held

#include "com/core/tasks.h"
#include "com/messages/video_object.h"
#include "menu/pages/home/home.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/hardware/section.h"
#include "panel/settings/personal.h"
#include "panel/state/fields.h"
#include "panel/state/panel_state.h"
#include "platform/graphics/screen.h"
#include "tests/menu/hand.h"
#include "tests/panel/random_hands.h"
#include "tests/panel/values.h"
#include "tests/places.h"
#include "tests/studio/outliving.h"
#include "tests/studio/production.h"
#include "tests/ticks.h"

#include <iostream>
#include <map>
#include <regex>
#include <set>
#include <sstream>

namespace {

struct Move {
    enum Kind { KEY, PAGE, TOUCH, SET, LIKE, HOLD } kind;
    unsigned dice;
};
using Moves = std::vector<Move>;
using Values = std::map<std::string, std::string>;  // by object, keyword and index

enum Event { POWER_CYCLE, LOST_MAINFRAME, SMALLER_MAINFRAME, LOADED_APPLICATION, POWER_CUT, EVENTS };
constexpr const char* EVENT_NAMES[] = {"a power cycle", "a lost mainframe", "a smaller mainframe",
                                       "an application that was saved and loaded", "a power cut while a key was held"};

const std::regex BEGINS_ANEW(
    "CONTROLPANEL (numPad|timecode|TransDur|PositionerDelegationLocked).*|"  // entries under way end with the power
    "CONTROLPANEL (WipeTrick|AuxBusDel|PositionerDel ).*|"  // follow the pattern, a load, the menu's M/E
    "CONTROLPANEL PositionerCursorDel.*|"  // ends with the keyer's alignment, which another mainframe lacks
    "(AUXCP_CP|PORT)\\d+ 16:.*|PGI\\d 1:.*|PGO\\d (9|10):.*|"     // follow the application's switches
    "AUXCP_CP\\d+ 17:.*|CMDTRACE.*|DIAG.*|"                       // are reported
    "UMD 7:.*|PGO\\d 19:.*|CPENVIR 38:.*|CPPSETTINGS 4[45]:.*");  // no page sets what isn't kept of them

class Lasting : public RandomHands, public testing::WithParamInterface<int> {
protected:
    Lasting() : RandomHands(GetParam(), static_cast<unsigned>(setting("SEED", 1)))
    {
        constexpr int SMALLEST_WITH_MENU = 26;
        setup.report = [](const std::string&) {};  // no value can be just any other one
        setup.type = model == SMALLEST_WITH_MENU || model >= 30 ? 0x84 : 0x04;
        std::filesystem::copy(folder, origin, std::filesystem::copy_options::recursive);
    }
    ~Lasting() override { std::filesystem::remove_all(origin); }

    Moves anyMoves(int count);
    static std::string send(unsigned dice);
    static std::string likeShiftKeys(unsigned dice);
    std::string carryOut(const Moves& moves);
    std::string holdKey(const Moves& moves);
    void copyKept(const std::string& from, const std::string& to) const;

    void write(const std::string& file, const peer::Mainframe& mainframe) const;
    std::string happen(peer::Mainframe& mainframe);
    Values changed(const Moves& moves);
    void shorten(Moves moves, const std::string& value);
    std::string read(const char* file) const
    {
        std::stringstream all;
        all << std::ifstream(folder + file).rdbuf();
        return all.str();
    }

    const std::string origin = folder + ".origin";
    Event event = POWER_CYCLE;
};

// --- hands ---------------------------------------------------------------------------------------------------------

Moves Lasting::anyMoves(int count)
{
    Moves moves;
    while (std::ssize(moves) < count) {
        const auto kind = any(std::array{Move::KEY, Move::TOUCH, Move::TOUCH, Move::SET});
        if (kind == Move::TOUCH)
            moves.push_back({Move::PAGE, static_cast<unsigned>(chance())});
        for (auto left = 1 + chance() % 10; left > 0; --left)
            moves.push_back({kind, static_cast<unsigned>(chance())});
    }
    if (event == POWER_CUT)
        for (const auto kind : {Move::LIKE, Move::LIKE, Move::LIKE, Move::LIKE, Move::HOLD})
            moves.push_back({kind, static_cast<unsigned>(chance())});
    return moves;
}

// To an object of the panel's own, what the menu or a side panel might send: it refuses what can't be.
std::string Lasting::send(unsigned seed)
{
    constexpr u8 SIMULCAST = 23;  // commands would go to another mainframe
    constexpr std::string_view TYPED = "aZ1 ;=%[]\\'#,";
    std::mt19937 dice(seed);
    std::vector<const CVideoObject*> objects;
    CDataBase::GetInstance()->forEach<CVideoObject>([&](const CVideoObject& object) {
        const TCmdDestObj address = object.GetCmdDestObj();
        if (object.isOfPanel() && (address.cd == CD_PANEL || dice() % 4 == 0) && address != PanelObject::ADDRESS)
            objects.push_back(&object);
    });
    const CVideoObject& object = *objects[dice() % objects.size()];
    const Keyword* const row = object.row(static_cast<u8>(1 + dice() % (object.GetLastKeyword() + 1u)));
    if (row == nullptr || (object.GetCmdDestObj() == PanelEnvironment::ADDRESS && row->kw == SIMULCAST))
        return {};
    std::vector<u8> data;
    if (row->field.count > 1)
        data.push_back(static_cast<u8>(dice() % row->field.count));
    if (row->rule.kind == Rule::text)
        data.push_back(4);
    for (int left = 4; left > 0; --left)
        data.push_back(static_cast<u8>(row->rule.kind == Rule::text ? TYPED[dice() % TYPED.size()]
                                       : dice() % 2 != 0            ? dice() % 6
                                                                    : dice()));
    const ModelLock lock;
    CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, object.GetCmdDestObj(), row->kw, std::span<const u8>(data));
    std::string text = "set " + std::string(object.GetName()) + ' ' + std::to_string(row->kw) + " =";
    for (const u8 byte : data)
        text += ' ' + std::to_string(byte);
    return text;
}

// How shift keys work, and whether source keys serve as such.
std::string Lasting::likeShiftKeys(unsigned dice)
{
    using Personal = CMpCpPersonalSettings;
    constexpr u8 SETTINGS[] = {Personal::MomentaryMode, Personal::ShiftButtonsPerBusRow,
                               Personal::BusLevelDelDefaultAssignment};
    const u8 kw = SETTINGS[dice % std::size(SETTINGS)], value = static_cast<u8>(dice / 8 % 3);
    const ModelLock lock;
    CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, Personal::ADDRESS, kw, value);
    return "set CPPSETTINGS " + std::to_string(kw) + " = " + std::to_string(value);
}

std::string Lasting::carryOut(const Moves& moves)
{
    static constexpr int FAMILIES[] = {MID_CONFIG, MID_CONFIG, MID_INSTALL, MID_INSTALL, MID_INSTALL,
                                       MID_ME,     MID_KEYERS, MID_EMEM,    MID_AUX,     MID_WIPES,
                                       MID_HOME,   MID_DPM,    MID_PERSONAL};
    std::ostringstream done;
    for (const auto& [kind, dice] : moves) {
        if (kind == Move::KEY) {
            press(keys[dice % keys.size()]);
            done << "press 0x" << std::hex << keys[dice % keys.size()];
        } else if (kind == Move::PAGE) {
            const int page = FAMILIES[dice / 24 % std::size(FAMILIES)] + static_cast<int>(dice % 24);
            CYMenuHome::GetInstance()->GotoDialogDelayed(page);
            done << "page 0x" << std::hex << page;
        } else if (kind != Move::HOLD) {
            done << (kind == Move::TOUCH  ? hand::touchAny(dice)
                     : kind == Move::LIKE ? likeShiftKeys(dice)
                                          : send(dice));
        }
        done << std::dec << " / ";
        taskDelay(SECOND / 10);
    }
    return done.str();
}

// Most often one of those that work only as long as they are held.
std::string Lasting::holdKey(const Moves& moves)
{
    static const std::regex momentary(".*(2ND|3RD|PAGE|DVX|SPLIT|SIMUL|KEY PVW).*", std::regex::icase);
    std::vector<Address> all;
    std::ranges::copy_if(keys, std::back_inserter(all), [](Address key) {
        return std::regex_match(frontPanel().name(electronics::Kind::key, key), momentary);
    });
    std::ostringstream done;
    for (const auto& [kind, dice] : moves) {
        if (kind != Move::HOLD)
            continue;
        const auto& from = dice % 4 == 0 || all.empty() ? keys : all;
        const Address key = from[dice / 4 % from.size()];
        hold(key);
        held.push_back(key);
        done << "hold 0x" << std::hex << key << " / ";
    }
    taskDelay(SECOND / 4);
    return done.str();
}

void Lasting::copyKept(const std::string& from, const std::string& to) const
{
    std::filesystem::create_directories(to);
    for (const auto& file : std::filesystem::directory_iterator(from))
        if (file.path().filename().string().starts_with("kept."))
            std::filesystem::copy(file, to, std::filesystem::copy_options::overwrite_existing);
}

// --- what is there, and what happens --------------------------------------------------------------------------------

// The modes of a keypad begin anew, the positioner follows a menu's M/E and ends with a keyer's alignment, and the aux
// section shows its first bus after a load.
static bool follows(Address control, Event event)
{
    const int section = electronics::withoutRow(control >> 8);
    return section == electronics::KEYPAD ||
           (section == electronics::POSITIONER && (hasMenuPanel() || event == SMALLER_MAINFRAME)) ||
           (section == electronics::AUX && event == LOADED_APPLICATION);
}

void Lasting::write(const std::string& file, const peer::Mainframe& mainframe) const
{
    std::ofstream out(file);
    const auto tell = [&](const std::string& name, std::span<const u8> bytes) {
        out << name << '\t';
        for (const u8 byte : bytes)
            out << int{byte} << ' ';
        out << '\n';
    };
    const ModelLock lock;
    CDataBase::GetInstance()->forEach<CVideoObject>([&](const CVideoObject& object) {
        const std::string name = object.GetName() + std::string(" ");
        const bool isPanel = object.GetCmdDestObj() == PanelObject::ADDRESS;
        for (std::size_t i = 0; isPanel && i < sizeof(TControlPanel); ++i)
            tell(name + std::string(panelFields()[i].name), object.record(State::operational).subspan(i, 1));
        for (int kw = 1; object.isOfPanel() && !isPanel && kw <= object.GetLastKeyword(); ++kw)
            if (const Keyword* const row = object.row(static_cast<u8>(kw)); row && row->place().state != State::own)
                for (int i = 0; i < row->place().count; ++i) {
                    const auto bytes = object.bytes(row->place(), i);
                    const auto end = row->rule.kind == Rule::text ? std::ranges::find(bytes, u8{0}) : bytes.end();
                    tell(name + std::to_string(kw) + ':' + std::to_string(i), {bytes.begin(), end});
                }
        const auto assigned = object.record(State::application);  // a row for each bus
        for (std::size_t i = 0; name == "CPASSIGN " && i < assigned.size(); ++i)
            tell(name + std::to_string(i / 96) + ':' + std::to_string(i % 96), assigned.subspan(i, 1));
    });
    for (const auto kind : {electronics::Kind::key, electronics::Kind::digipot})
        for (const Address control : frontPanel().fitted(kind))
            if (const CPanelSection* const section = panelRouter().GetGroupFromLogAddr(control);
                !follows(control, event)) {
                const TDelegation works = section->worksOn(control & 0xFF);
                tell("control of section " + std::to_string(control >> 8) + ':' + std::to_string(control & 0xFF),
                     std::array{works.cd, works.co});
            }
    std::istringstream lines(valuesOf(mainframe, "OAE"));
    for (std::string line; std::getline(lines, line);)
        out << "mainframe " << line.replace(line.find(':'), 1, "\t") << '\n';
}

std::string Lasting::happen(peer::Mainframe& mainframe)
{
    std::string failure;
    if (event == LOST_MAINFRAME) {
        mainframe.plug(false);
        EXPECT_TRUE(waitFor(MINUTE, [] { return operationPhase != OP_NORMAL; }));
        mainframe.plug(true);
        EXPECT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
    } else if (event == LOADED_APPLICATION) {
        production::plugStick(folder);
        failure = production::save("SHOW");
        failure += production::load("SHOW");
    }
    taskDelay(5 * SECOND);
    return failure;
}

// What is otherwise afterwards: as it was, and as it is.
Values Lasting::changed(const Moves& moves)
{
    const std::string kept = folder + "/mainframe.kept", idle = folder + "/idle", before = folder + "/before",
                      after = folder + "/after";
    std::filesystem::remove_all(folder);
    std::filesystem::copy(origin, folder, std::filesystem::copy_options::recursive);
    live([&](peer::Mainframe& mainframe) {
        std::filesystem::copy(PICTURES, io::hostPath("/flash"), std::filesystem::copy_options::overwrite_existing);
        shellCall("BelvaneMenu");
        ASSERT_TRUE(hand::waitFor("Home"));
        lookAround();
        std::ofstream told(folder + "/moves");
        told << carryOut(moves);
        calm(mainframe);
        taskDelay(5 * SECOND);
        write(idle, mainframe);
        if (event == POWER_CUT) {
            told << holdKey(moves);
            copyKept(folder, folder + "/cut");
            calm(mainframe);
            taskDelay(5 * SECOND);
        }
        write(before, mainframe);
        EXPECT_EQ(happen(mainframe), "");
        write(after, mainframe);
        keep(mainframe, kept);
    });
    const u8 type = setup.type;
    if (event == SMALLER_MAINFRAME) {
        setup.type = static_cast<u8>((type & 0xF0) | 2);
        live([&](peer::Mainframe& mainframe) { happen(mainframe); });
        setup.type = type;
    }
    if (event == POWER_CUT)
        copyKept(folder + "/cut", folder);
    if (event == POWER_CYCLE || event == SMALLER_MAINFRAME || event == POWER_CUT)
        start([&](peer::Mainframe& mainframe) {
            goOn(mainframe, kept);
            ASSERT_TRUE(mainframe.waitForPanel(MINUTE));
            happen(mainframe);
            write(after, mainframe);
        });
    Values all;
    std::istringstream first(read("/idle")), old(read("/before")), now(read("/after"));
    const auto next = [](std::istringstream& lines, std::string& value) {
        return std::getline(lines, value, '\t') && std::getline(lines, value);
    };
    for (std::string name, was, is, other; std::getline(old, name, '\t') && std::getline(old, was);)
        if (next(first, other) && next(now, is) && was != is && other != is && !std::regex_match(name, BEGINS_ANEW))
            all[name] = was + "-> " + is;
    return all;
}

void Lasting::shorten(Moves moves, const std::string& value)
{
    for (std::size_t part = moves.size() / 2; part > 0; part /= 2)
        for (std::size_t at = 0; at < moves.size();) {
            Moves fewer = moves;
            const auto begin = fewer.begin() + static_cast<long>(at);
            fewer.erase(begin, begin + static_cast<long>(std::min(part, moves.size() - at)));
            if (changed(fewer).contains(value))
                moves = fewer;
            else
                at += part;
        }
    changed(moves);  // tells them in words
}

INSTANTIATE_TEST_SUITE_P(On, Lasting, testing::Values(16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 28, 30, 31));

}  // namespace

TEST_P(Lasting, KeepsWhatWasSet)
{
    std::set<std::string> known;  // each keyword is told once
    for (int round = setting("ROUNDS", 1); round > 0; --round) {
        event = static_cast<Event>(setting("EVENT", (round + model + setting("SEED", 1)) % EVENTS));
        const Moves moves = anyMoves(setting("STEPS", 100));
        Values others = changed(moves);
        std::erase_if(others, [&](const auto& one) {
            return !known.insert(one.first.substr(0, one.first.find_first_of(":["))).second;
        });
        if (others.empty())
            continue;
        std::ostringstream lost;
        for (const auto& [name, values] : others)
            lost << name << ": " << values << '\n';
        std::cerr << lost.str();  // to find the way there takes long
        shorten(moves, others.begin()->first);
        ADD_FAILURE() << EVENT_NAMES[event] << ", after " << read("/moves") << '\n' << lost.str();
    }
}
