// What a keypad shows is what its keys act on, in each state to which an operator can lead it, whatever another panel does
// meanwhile. A table says what a line promises of a key. Random hands look for a state in which it isn't kept, and the
// fewest steps that lead there are told.
//
//     ./test -R KeypadPromises                   a few short lives
//     LIVES=300 ./test -R KeypadPromises         many; SEED=7 others

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/devices/ram_recorder.h"
#include "com/devices/ram_recorder_channel.h"
#include "com/effects/master.h"
#include "com/memory/memory.h"
#include "com/system/system.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/keypad/register_entry.h"
#include "panel/memory/macro_object.h"
#include "panel/memory/macros.h"
#include "panel/state/panel_state.h"
#include "tests/panel/random_hands.h"
#include "tests/studio/second_panel.h"

#include <algorithm>
#include <filesystem>
#include <regex>
#include <sstream>

namespace {

using Pad = CExtraGroup;
enum Layout : int { standard, americanized, both };

constexpr TCmdDestObj EFFECTS{CD_PP, CTEMaster::INSTANCE}, MEMORY{CD_PP, CMemo::INSTANCE},
    CHANNEL{CD_RECORDER, CRamRecChannel::FIRST_INSTANCE};

// --- steps: a key of the keypad, or something that a colleague does on another panel -------------------------------------

enum Step : int {
    HELD_BANK = 50,  // and a digit, held together
    RECALLS = 60,    // one of the numbers below
    STORES = 70,
    DELETES = 80,
    RENAMES = 90,
    TOO_LATE = 100,  // the operator presses his next key at once: he has not seen yet what the colleague did
};
constexpr u8 NUMBERS[] = {2, 7, 12, 19, 35};
constexpr int A_DIGIT = -1;

// --- what a line promises ------------------------------------------------------------------------------------------------

// $1 is the first number in the lines, and $2 the second; to the ten of a bank, a digit is added. In place of the $, a %
// writes the number as a byte, & as a still's value, and # as a still's bytes. Where a key only moves the keypad, the
// promise is that of the next lines, after >.
struct Promise {
    Pad::Mode mode;
    Layout layout;
    const char* lines;
    std::initializer_list<int> keys;
    const char* commands;
};
const Promise PROMISES[] = {
    // clang-format off
    {Pad::EFFECTS,   both,         "EFFB(\\d)\\d.*\\|",            {HELD_BANK},             ">EFFB.*"},
    {Pad::EFFECTS,   both,         "STOR\\? (\\d\\d).*",           {Pad::ENTER},            "TE_MASTER1 16 = $1\n"},
    {Pad::EFFECTS,   both,         "CLEAR\\? (\\d\\d).*",          {Pad::ENTER},            "TE_MASTER1 21 = %1\n"},
    {Pad::EFFECTS,   both,         "EDIT\\? (\\d\\d).*",           {Pad::ENTER},            "TE_MASTER1 1 = $1\n"},
    {Pad::EFFECTS,   both,         ".*\\|Rcl (\\d\\d).*",          {Pad::CUT},              "TE_MASTER1 1 = $1\n"},
    {Pad::EFFECTS,   americanized, ".*\\|Rcl (\\d\\d).*",          {Pad::ENTER},            "TE_MASTER1 1 = $1\n"},
    {Pad::EFFECTS,   americanized, "EFF.(\\d\\d).*\\|",            {Pad::ENTER, Pad::EDIT}, "TE_MASTER1 (1 = $1|65 = 1)\n"},
    {Pad::EFFECTS,   americanized, "EFF.(\\d\\d).*\\|",            {Pad::UNDO},             ">.*\\|PUT $1 to $1"},
    {Pad::EFFECTS,   americanized, ".*\\|PUT (\\d\\d) to (\\d\\d)", {Pad::ENTER},           "TE_MASTER1 30: 05 00 %1 00 %2\n"},
    {Pad::EFFECTS,   americanized, ".*\\|GET (\\d\\d) from (\\d\\d)", {Pad::ENTER},         "TE_MASTER1 30: 05 00 %2 00 %1\n"},
    {Pad::EFFECTS,   americanized, ".*\\|DELETE (\\d\\d)",         {Pad::ENTER},            "TE_MASTER1 21: %1\n"},
    {Pad::EFFECTS,   both,         "Enter to save.*",              {Pad::ENTER},            "^set TE_MASTER1 37 = 0\n"},
    {Pad::EFFECTS,   both,         "Enter to save.*",              {Pad::EDIT},             ">.*\\|editing"},
    {Pad::EFFECTS,   americanized, "Enter to save.*Undo.*",        {Pad::UNDO},             "TE_MASTER1 19 = "},
    {Pad::EFFECTS,   standard,     "Enter to save.*Clear.*",       {Pad::CLEAR},            "TE_MASTER1 19 = "},

    {Pad::ME_MEMORY, both,         "(?:REG |SNAP)[L ]?B(\\d)\\d.*\\|", {A_DIGIT},           "PP_MEMO 3: %1 "},
    {Pad::ME_MEMORY, both,         "STOR\\?.(\\d\\d).*",           {Pad::ENTER},            "PP_MEMO 4: %1 "},
    {Pad::ME_MEMORY, both,         "CLR\\? .(\\d\\d).*",           {Pad::ENTER},            "PP_MEMO 46: %1\n"},
    {Pad::ME_MEMORY, both,         "EDIT\\?.(\\d\\d).*",           {Pad::ENTER},            "PP_MEMO 1 = 01 %1\n"},
    {Pad::ME_MEMORY, both,         "(?:REG |SNAP)..(\\d\\d).*\\|", {Pad::CUT},              "PP_MEMO (1 = 01 %1|65 = )"},
    {Pad::ME_MEMORY, both,         "Transition +(\\d+).*",         {Pad::ENTER},            "PP_MEMO 24 = $1\n"},
    {Pad::ME_MEMORY, both,         "(?:INS|   ) .....(\\d\\d).*",  {Pad::ENTER},            "PP_MEMO 33 = .* %1 00\n"},
    {Pad::ME_MEMORY, both,         "Loop count (\\d+).*",          {Pad::ENTER},            "PP_MEMO 33 = .* %1\n"},
    {Pad::ME_MEMORY, americanized, "(?:REG |SNAP)..(\\d\\d).*\\|", {Pad::ENTER},            "PP_MEMO 3: %1 "},
    {Pad::ME_MEMORY, americanized, ".*\\|PUT (\\d\\d) to (\\d\\d)", {Pad::ENTER},           "PP_MEMO 45: %1 %2\n"},
    {Pad::ME_MEMORY, americanized, ".*\\|GET (\\d\\d) from (\\d\\d)", {Pad::ENTER},         "PP_MEMO 45: %2 %1\n"},
    {Pad::ME_MEMORY, americanized, ".*\\|DELETE (\\d\\d)",         {Pad::ENTER},            "PP_MEMO 46: %1\n"},
    {Pad::ME_MEMORY, americanized, "Enter to save.*Undo.*",        {Pad::UNDO, Pad::ENTER}, "PP_MEMO 2 = "},

    {Pad::MACROS,    both,         "Macro B([1-8])\\d.*",          {A_DIGIT},               ">Macro B$1.*"},
    {Pad::MACROS,    both,         "Record\\?.(\\d\\d).*",         {Pad::ENTER},            ">Recording $1.*"},
    {Pad::MACROS,    both,         "Delete\\? (\\d\\d).*",         {Pad::ENTER},            ">Macro B?$1\\|"},

    {Pad::RECORDER,  both,         "STOR\\? (\\d+).*",             {Pad::ENTER},            " 17 = &1\n"},
    {Pad::RECORDER,  both,         "CLEAR\\? (\\d+).*",            {Pad::ENTER},            " 18 = #1\n"},
    {Pad::RECORDER,  both,         ".*\\|Rcl (\\d+).*",            {Pad::CUT},              " 16 = &1\n"},
    // clang-format on
};

std::string written(char sign, int number, bool isShown)
{
    const int still = 0x8000 + number;
    char text[16];
    if (sign == '#')
        std::snprintf(text, sizeof text, "%02x %02x", still & 0xFF, still >> 8);
    else
        std::snprintf(text, sizeof text, isShown ? "%02d" : sign == '%' ? "%02x" : "%d", sign == '&' ? still : number);
    return text;
}

std::string filled(std::string text, const std::vector<int>& numbers)
{
    for (std::size_t i = 0; i < numbers.size(); ++i)
        for (const char sign : {'$', '%', '&', '#'}) {
            const std::string place = sign + std::to_string(i + 1);
            for (std::size_t at; (at = text.find(place)) != std::string::npos;)
                text.replace(at, place.size(), written(sign, numbers[i], text.starts_with('>')));
        }
    return text;
}

class KeypadPromises : public PanelStory, public testing::WithParamInterface<std::pair<Pad::Mode, Layout>> {
protected:
    KeypadPromises() : PanelStory(31) { setup.type = 0x84; }  // with a recorder

    static void wait() { taskDelay(110); }  // until the mainframe has answered, and the operator has looked
    static std::string lines() { return line() + '|' + line(padKey(4)); }

    template <class... Values>
    static void sayHere(TCmdDestObj object, u8 kw, const Values&... values)
    {
        const ModelLock model;
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, object, kw, values...);
    }
    static void colleague(SecondPanel& panel, int step)
    {
        const u8 number = NUMBERS[step % std::size(NUMBERS)], ALL = 0xFF;
        static int names = 0;
        const std::string name = "New " + std::to_string(++names);
        const auto [mode, layout] = GetParam();
        const int act = step / 10 * 10;
        if (mode == Pad::EFFECTS && act == RENAMES)
            panel.say(AC_SET_ABSOLUTE, EFFECTS, CTEMaster::EffectName, number, name);
        else if (mode == Pad::EFFECTS)
            panel.say(AC_SET_ABSOLUTE, EFFECTS,
                      act == RECALLS  ? CTEMaster::RecallRegister
                      : act == STORES ? CTEMaster::Store
                                      : CTEMaster::DeleteEffect,
                      number);
        else if (mode == Pad::RECORDER && act == RENAMES)
            panel.say(AC_SET_ABSOLUTE, CRamRecCommon::ADDRESS, CRamRecCommon::RenameStill, u16{number}, name);
        else if (mode == Pad::RECORDER)
            panel.say(AC_SET_ABSOLUTE, CHANNEL,
                      act == RECALLS  ? CRamRecChannel::LoadStill
                      : act == STORES ? CRamRecChannel::RecordStill
                                      : CRamRecChannel::StillDelete,
                      static_cast<u16>(0x8000 + number));
        else if (mode == Pad::ME_MEMORY && act == DELETES)
            panel.say(AC_EVENT, MEMORY, CMemo::Delete, number);
        else if (mode == Pad::ME_MEMORY && act == RECALLS)
            panel.say(AC_EVENT, MEMORY, CMemo::RecallSnapshot, number, u8{0xFE}, ALL);
        else if (mode == Pad::ME_MEMORY)
            panel.say(AC_EVENT, MEMORY, CMemo::StoreSnapshot, number, u8{0xFE}, ALL, u8{0});
        else if (act == RECALLS) {  // macros are those of this panel, which other keys of it play as well
            const ModelLock model;
            CMaKEMemo::GetInstance()->Play(number - 1);
        } else if (act == DELETES)
            sayHere(CMpMaKEMemo::ADDRESS, CMpMaKEMemo::Delete, number);
    }

    // A memory that runs may take no number, and a key that comes just after an entry has been taken back does nothing.
    static bool mayIgnoreKeys()
    {
        const CMemo* const memory = CDataBase::GetInstance()->GetEntry(MEMORY);
        return memory->record<TMemoState>().operationMode != CMemo::STOP || registerEntry(MEMORY)->hasEnded();
    }

    static void prepare(SecondPanel& panel)
    {
        const auto [mode, layout] = GetParam();
        CSystem::GetInstance()->record<TSystemEnvironment>().americanizedTMem = static_cast<u8>(layout);
        panelState().personal->askEditModeLeaveAMM = 1;
        for (const u8 number : {u8{2}, u8{7}, u8{12}}) {
            for (const u8 isOn : {u8{1}, u8{0}}) {
                sayHere(CMpMaKEMemo::ADDRESS, CMpMaKEMemo::Record, number, isOn);
                if (isOn != 0)
                    sayHere(CMpMaKEMemo::ADDRESS, CMpMaKEMemo::RecordPause, u8{1});
            }
            panel.say(AC_SET_ABSOLUTE, EFFECTS, CTEMaster::Store, number);
            panel.say(AC_EVENT, MEMORY, CMemo::StoreSnapshot, number, u8{0xFE}, u8{0xFF}, u8{0});
        }
        Pad::GetInstance(0)->enter(mode);
        wait();
    }

    // What the lines promised of the key and didn't keep. A shift key changes what others do, so it isn't asked then. A key
    // that comes too late may do nothing, or to what is recalled what it was meant to do to the one before. What is locked
    // stays as it is, and the keypad says so.
    static std::string broken(int key, bool isLate, bool mayIgnore, const std::string& before,
                              const std::string& commands, const std::string& after)
    {
        const auto [mode, layout] = GetParam();
        static const std::regex atRest("(EFF|REG |SNAP).*\\|");
        for (const Promise& promise : PROMISES) {
            std::smatch found;
            const bool isDigit = key < 10 && *promise.keys.begin() == A_DIGIT;
            if (isLate && !isDigit && std::regex_match(before, atRest))
                continue;
            if (promise.mode != mode || (promise.layout != both && promise.layout != layout) ||
                (!isDigit && std::ranges::count(promise.keys, key) == 0) ||
                !std::regex_match(before, found, std::regex(promise.lines)))
                continue;
            std::vector<int> numbers;
            for (std::size_t i = 1; i < found.size(); ++i)
                numbers.push_back(std::stoi(found[i]) * (isDigit ? 10 : 1) + (isDigit ? key : 0));
            const std::string wanted = filled(promise.commands, numbers);
            const bool isLine = wanted.starts_with('>');
            const bool isKept = isLine ? std::regex_match(after, std::regex(wanted.substr(1)))
                                       : std::regex_search(commands, std::regex(wanted));
            const bool isRefused = commands.empty() && (mayIgnore || after.ends_with("|LOCKED"));
            if (!isKept && !isRefused)
                return '"' + before + "\", then key " + std::to_string(key) + ": " + commands + "-> " + after;
        }
        return "";
    }

    // A life of its own, from the first start. The steps end where a promise is broken.
    std::string live(std::vector<int>& steps)
    {
        const std::filesystem::path report = folder + ".broken";
        for (const auto& each : std::filesystem::directory_iterator(folder))
            if (each.path().filename() != "board.ini")
                std::filesystem::remove_all(each.path());
        std::filesystem::remove(report);
        work([&](peer::Mainframe& mainframe) {
            const auto [mode, layout] = GetParam();
            SecondPanel panel(setup.address);
            look();
            prepare(panel);
            std::string seen = lines();
            for (std::size_t i = 0; i < steps.size(); ++i) {
                const int step = steps[i];
                if (step >= RECALLS) {
                    colleague(panel, step % TOO_LATE);
                    if (step < TOO_LATE)
                        wait();
                    else
                        taskDelay(10);
                    if (step < TOO_LATE)
                        seen = lines();
                    continue;
                }
                const bool isLate = i > 0 && steps[i - 1] >= TOO_LATE;
                const bool isShifted = layout == americanized && Pad::GetInstance(0)->GetLamp(Pad::AUTO, mode) != Dark;
                const bool mayIgnore = isLate || (mode == Pad::ME_MEMORY && mayIgnoreKeys());
                mainframe.takeCommands();
                if (step >= HELD_BANK) {
                    hold(padKey(Pad::BANK));
                    press(padKey(step % 10));
                    release(padKey(Pad::BANK));
                } else {
                    press(padKey(step));
                }
                wait();
                const std::string text = broken(step / 10 * 10 == HELD_BANK ? int{HELD_BANK} : step, isLate, mayIgnore,
                                                seen, mainframe.takeCommands(), lines());
                if (!isShifted && !text.empty()) {
                    std::ofstream(report) << i + 1 << ' ' << text;
                    return;
                }
                seen = lines();
            }
        });
        std::ifstream told(report);
        std::size_t count = 0;
        std::string text;
        if (told >> count) {
            steps.resize(count);
            std::getline(told, text, '\0');
        }
        std::filesystem::remove(report);
        return text;
    }
};
INSTANTIATE_TEST_SUITE_P(Of, KeypadPromises,
                         testing::Values(std::pair{Pad::EFFECTS, standard}, std::pair{Pad::EFFECTS, americanized},
                                         std::pair{Pad::ME_MEMORY, standard}, std::pair{Pad::ME_MEMORY, americanized},
                                         std::pair{Pad::MACROS, standard}, std::pair{Pad::RECORDER, standard}));

}  // namespace

TEST_P(KeypadPromises, AreKept)
{
    constexpr int FEW = 2, LONG = 60;
    constexpr int OTHER_KEYS[] = {Pad::CLEAR, Pad::ENTER, Pad::STORE, Pad::BANK,        Pad::EDIT,
                                  Pad::UNDO,  Pad::CUT,   Pad::AUTO,  Pad::DURATION_KEY};
    constexpr int ACTS[] = {RECALLS, RECALLS, STORES, DELETES, RENAMES};
    std::mt19937 chance(static_cast<unsigned>(setting("SEED", 1)));
    const auto step = [&]() -> int {
        const int kind = static_cast<int>(chance() % 12), digit = static_cast<int>(chance() % 10);
        return kind < 4    ? digit
               : kind == 4 ? HELD_BANK + digit
               : kind == 5 ? ACTS[chance() % std::size(ACTS)] + digit % int{std::size(NUMBERS)} +
                                 (chance() % 2 == 0 ? int{TOO_LATE} : 0)
                           : OTHER_KEYS[chance() % std::size(OTHER_KEYS)];
    };
    for (int life = setting("LIVES", FEW); life > 0 && !HasFailure(); --life) {
        std::vector<int> steps(LONG);
        std::ranges::generate(steps, step);
        std::string text = live(steps);
        for (std::size_t i = 0; !text.empty() && i + 1 < steps.size();) {  // fewer steps that end in the same way
            std::vector<int> fewer = steps;
            fewer.erase(fewer.begin() + static_cast<std::ptrdiff_t>(i));
            const std::string same = live(fewer);
            i = same.empty() ? i + 1 : 0;
            if (!same.empty()) {
                steps = fewer;
                text = same;
            }
        }
        std::ostringstream all;
        for (const int each : steps)
            all << each << ' ';
        ASSERT_EQ(text, "") << "steps " << all.str();
    }
}
