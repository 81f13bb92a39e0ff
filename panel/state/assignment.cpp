/*
 * Reads and changes one table of inputs, with a row for each bus and a column for each key on each
 * shift level. Messages arrive at the handlers listed in keywords(), which translate the bus with
 * BusToAssign and the key with placeOf before they touch the table. Access to the table goes
 * through row(), whose empty span means that there is no such bus or no table. Inputs pass two
 * tests: what fails AssignValid is erased by Check, while what fails AssignLegal for its bus may
 * stay stored and is hidden when read.
 */
#include "panel/state/assignment.h"

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/core/paging.h"
#include "com/logs/error_log.h"
#include "com/messages/check_result.h"
#include "com/model/input.h"
#include "com/system/system.h"
#include "panel/hardware/model.h"
#include "panel/state/panel_state.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/command.h"

#include <algorithm>

using Table = TAssignTable;
// These must match the arrays in TAssignTable: 1 + 18 + 68 + 1 rows of 96 bytes make its 8448.
static constexpr int ME_ROWS = 18, AUX_ROWS = 68, ROW = sizeof(Table::Row);
static constexpr u8 NONE = Table::NO_INPUT;

static CAssign* instance = nullptr;

static void traceStep(const char* step)
{
    if (sysDebugLevel > 2)
        DebugPrint("CAssign::%s()\n", step);
}

CAssign* CAssign::GetInstance()
{
    if (instance == nullptr) {
        traceStep("CAssign");
        instance = new CAssign;
    }
    return instance;
}

// Without this, GetInstance would go on handing out the deleted object; now its next call makes a
// new one.
CAssign::~CAssign() { instance = nullptr; }

// The constructor passes this to its base class before the object is complete, so it is static and
// uses nothing of the object. The tables are constexpr and thus ready however early that happens.
const KeywordTable& CAssign::keywords()
{
    using A = CAssign;
    // clang-format off
    static constexpr Keyword rows[] = {
        {InputAssign,  {.manner = unmarked, .actuate = call<&A::assign>, .check = call<&A::checkAll>,
                        .answer = call<&A::answerInput>, .letter = 'A'}},
        {ResetAssign,  {.manner = unmarked, .actuate = call<&A::reset>, .check = call<&A::checkReset>,
                        .answer = call<&A::answerReset>, .letter = 'A'}},
        {ExtAuxAssign, noEffect('A')},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {{eachKeyword, 1, "CAssign::ParseMessage() : kw=0x%-2.2x\n"}};
    static constexpr KeywordTable table(records<Table>(), rows, ExtAuxAssign, answered, byRecord, refusedOnConsole,
                                        traces);
    return table;
}

// A panel that finds too much that can't be begins anew.
bool CAssign::Init(TCmdDestObj newAddress)
{
    constexpr int MOST_PERCENT = 9;
    traceStep("Init");
    const bool result = CVideoObject::Init(newAddress);
    // Check already clears single wrong entries. Preset follows from 752 wrong ones among 8352:
    // 75200 / 8352 + 1 = 10, while 751 give 9. The test for the table comes first because Check
    // answers 100 without one.
    if (has<Table>() && Check() > MOST_PERCENT)
        Preset(DEFAULT, BLACK_LEFT);
    return result;
}

// --- buses and keys ------------------------------------------------------------------------------------------------

std::span<u8> CAssign::row(int bus) const
{
    if (!has<Table>())
        return {};
    // The span points into the record itself, so writing through it changes the table, although
    // the method is const.
    Table& table = record<Table>();
    if (bus == DEFAULT || bus == DEFAULT_AUX)
        return bus == DEFAULT ? table.defaultBus : table.defaultAuxBus;
    if (bus >= ME && bus < ME + ME_ROWS)
        return table.meSection[bus - ME];
    if (bus >= AUX && bus < AUX + AUX_ROWS)
        return table.auxSection[bus - AUX];
    return {};
}

namespace {

// A run of bus numbers as messages have them, and the bus that its first number becomes. The runs
// don't overlap on either side and together reach all 18 M/E rows and 68 aux rows, so the same
// list serves both directions: 0x62 becomes AUX + 0x33 + 1 = 0x134, and 0x134 becomes 0x62 again.
struct Numbers {
    u8 first, last;
    int becomes;
};
constexpr Numbers NUMBERS[] = {
    {0x00, 0x04, CAssign::ME},         {0x10, 0x14, CAssign::ME_KEYERS},   {0x21, 0x53, CAssign::AUX},
    {0x61, 0x63, CAssign::AUX + 0x33}, {0x70, 0x77, CAssign::ME + 0x0A},   {0x81, 0x86, CAssign::AUX + 0x36},
    {0x91, 0x98, CAssign::AUX + 0x3C}, {0xFE, 0xFE, CAssign::DEFAULT_AUX}, {0xFF, 0xFF, CAssign::DEFAULT}};

}  // namespace

int CAssign::BusToAssign(u8 bus)
{
    for (const auto& [first, last, becomes] : NUMBERS)
        if (first <= bus && bus <= last)
            return becomes + bus - first;
    return NO_BUS;
}

u8 CAssign::AssignToBus(int bus)
{
    for (const auto& [first, last, becomes] : NUMBERS)
        if (becomes <= bus && bus <= becomes + last - first)
            return static_cast<u8>(first + bus - becomes);
    return NONE;
}

int CAssign::placeOf(int key)
{
    // The number of source keys must be above zero, as it divides here before a test. With 24
    // keys, key 30 is on level 1 with (30 - 1) % 24 = 5, and its place is 32 * 2 - 24 + 5 = 45;
    // the first 8 places of each level stay unused.
    const int keys = panelKeys().sources, level = (key - 1) / keys;
    const bool isThere = key >= 1 && level < Table::LEVELS;
    return isThere ? Table::KEYS * (level + 1) - keys + (key - 1) % keys : -1;
}

// --- what a bus may have -------------------------------------------------------------------------------------------

static bool AssignValid(u8 input)
{
    return input == NONE || (input >= 0x90 && input <= 0x99) || GetInputListIndex(input) >= 0;
}

// An M/E doesn't take its own outputs. Which these are depends on the mainframe. Black fills the lists.
static bool isOwnOutput(int me, u8 input)
{
    using Outputs = std::array<u8, 4>;
    static constexpr struct {
        Outputs always, others, ofNorvexSD, ofNorvexHD;
    } OWN[] = {
        {{0xA0, 0xD0, 0xC8, 0xB0}, {0xD4, 0xD5, 0xD6}, {0xD4}, {0xC0, 0xC1, 0xD8}},
        {{0xA1, 0xD1, 0xC9, 0xB1}, {0xC1, 0xD7, 0xD8, 0xD9}, {0xD7}, {0xC2, 0xC3, 0xD9}},
        {{0xA2, 0xD2, 0xCA, 0xB2}, {0xC2, 0xDA, 0xDB, 0xDC}, {}, {0xC4, 0xC5, 0xDA}},
        {{0xA3, 0xD3, 0xCB, 0xB3}, {0xC3, 0xDD, 0xDE, 0xDF}, {}, {0xC6, 0xC7, 0xDB}},
        {{0xA4, 0xD4, 0xB4, 0xDC}, {}, {}, {}},
    };
    const CSystem& system = *CSystem::GetInstance();
    const auto& own = OWN[me];
    const Outputs& here = system.IsNorvexMF_SD()   ? own.ofNorvexSD
                          : system.IsNorvexVO_DI() ? own.ofNorvexHD
                                                   : own.others;
    const auto has = [input](const Outputs& outputs) { return std::ranges::find(outputs, input) != outputs.end(); };
    // Short lists are filled up with 0, which is also black. Without the first test they would
    // keep black from the M/E.
    return input != 0 && (has(own.always) || has(here));
}

// The M/Es have two rows each, then the four with buses for effects have two more. The default goes to all.
static bool AssignLegal(int bus, u8 input)
{
    constexpr u8 MASK_COLOUR = 0x98;
    const int section = bus - CAssign::ME;
    if (bus == CAssign::DEFAULT)
        return true;
    // Sections 0 to 9 repeat the five M/Es, 10 to 17 the first four: section 12 belongs to index
    // 2, as do 2 and 7. DEFAULT_AUX lies beyond the sections and follows the rule for aux buses.
    return section < 0 || section >= ME_ROWS ? input != MASK_COLOUR
                                             : !isOwnOutput(section < 10 ? section % 5 : (section - 10) % 4, input);
}

// --- inputs ---------------------------------------------------------------------------------------------------------

u8 CAssign::GetInput(int bus, int key) const
{
    // The outputs of M/E 1, 2, 3 and program/preset, their previews, and the clean one.
    static constexpr u8 FIXED[] = {0xA1, 0xA2, 0xA3, 0xA0, 0xB1, 0xB2, 0xB3, 0xB0, 0xD0};
    if (key >= ROW) {
        // Aux buses reach all nine fixed inputs, M/E buses the first three: key 99 gives 0xA0 on
        // an aux bus and NONE on an M/E.
        const int count = bus >> 8 == AUX >> 8 ? std::ssize(FIXED) : bus >> 8 == ME >> 8 ? 3 : 0;
        return key < ROW + count ? FIXED[key - ROW] : NONE;
    }
    if (key < 0 || !asserted(has<Table>(), "pAssignTable != __null"))
        return NONE;
    const TCpPersonalSettings& personal = *panelState().personal;
    // The remainder drops the level, so keys 5, 37 and 69 share one personal entry. It goes ahead
    // of the table, and AssignLegal isn't asked about it.
    if (const u8 own = personal.busLevelDelAssignment[key % Table::KEYS];
        personal.shiftButtonsPerBusRow != 0 && own != NONE)
        return own;
    const auto inputs = row(bus);
    return inputs.empty() || !AssignLegal(bus, inputs[key]) ? NONE : inputs[key];
}

std::string_view CAssign::GetInputName(u8 input)
{
    if (isSpecialInput(input))
        return input == TO_SECOND_LEVEL ? "2nd " : "3rd ";
    if (input == NONE)
        return {};
    const CVideoInput* const source = CDataBase::GetInstance()->GetEntry({CD_INPUT, input});
    return source != nullptr ? source->GetIdent() : std::string_view();
}

int CAssign::Check()
{
    traceStep("Check");
    if (!asserted(has<Table>(), "pAssignTable != __null"))
        return 100;
    int wrong = 0, checked = 0;
    const auto check = [&](int bus) {
        for (u8& input : row(bus)) {
            const bool isSound = AssignValid(input);
            wrong += !isSound;
            ++checked;
            if (!isSound)
                input = NONE;
        }
    };
    check(DEFAULT);
    for (int i = 0; i < ME_ROWS; ++i)
        check(ME + i);
    for (int i = 0; i < AUX_ROWS; ++i)
        check(AUX + i);
    // The 1 keeps a single wrong entry from being rounded down to 0, which means that nothing was
    // wrong. So the answer is 101 when everything was.
    return wrong == 0 ? 0 : wrong * 100 / checked + 1;
}

// --- changes -------------------------------------------------------------------------------------------------------

// The default is a row of its own, and goes to all buses at once.
template <class Function>
static void forEachBus(int bus, Function change)
{
    const auto all = [&](int first, int count) {
        for (int i = 0; i < count; ++i)
            change(first + i);
    };
    // The bus itself comes first, even one without a row, so the function passed in must cope with
    // an empty span. DEFAULT leads to 88 calls, DEFAULT_AUX to 69, another bus to one.
    change(bus);
    if (bus == CAssign::DEFAULT)
        all(CAssign::ME, ME_ROWS);
    if (bus == CAssign::DEFAULT)
        change(CAssign::DEFAULT_AUX);
    if (bus == CAssign::DEFAULT || bus == CAssign::DEFAULT_AUX)
        all(CAssign::AUX, AUX_ROWS);
}

void CAssign::SetAssignment(int bus, int key, u8 input)
{
    traceFrom(1, "CAssign::SetAssignment() : bus = %x, key = %x, input = %x\n", static_cast<unsigned>(bus),
              static_cast<unsigned>(key), input);
    if (!asserted(has<Table>(), "__null != pAssignTable") ||
        !asserted(key >= 0 && key < ROW,
                  "key < ( (int) (sizeof (pAssignTable->defaultBus) / sizeof ((pAssignTable->defaultBus) [0])) )") ||
        !AssignValid(input))
        return;
    // Legality is tested for each row on its own. Setting 0xA0 on DEFAULT changes the default row
    // but leaves the old input in M/E sections 0, 5, 10 and 14, whose own output it is.
    forEachBus(bus, [&](int each) {
        if (const auto inputs = row(each); !inputs.empty() && AssignLegal(each, input))
            inputs[key] = input;
    });
}

// Of the buses of an M/E: its first one, that of the background.
static int firstOf(int bus)
{
    const int section = bus - CAssign::ME;
    // The first five sections are such rows themselves and have none to follow.
    if (section < 5 || section >= ME_ROWS)
        return CAssign::NO_BUS;
    return CAssign::ME + (section < 10 ? section - 5 : (section - 10) % 4);
}

void CAssign::Preset(int bus, int type)
{
    const auto make = [&](int like) {
        std::array<u8, ROW> made;
        std::ranges::fill(made, NONE);
        if (type == BLACK_LEFT || type == BLACK_RIGHT)
            layOut(made, type == BLACK_LEFT, like < ME);
        if (type == LIKE_DEFAULT || type == LIKE_DEFAULT_AUX)
            std::ranges::copy(row(type == LIKE_DEFAULT ? DEFAULT : DEFAULT_AUX), made.begin());
        if (type == LIKE_ME)
            std::ranges::copy(row(firstOf(like)), made.begin());
        return made;
    };
    // Both rows are finished before the first one is written, because the row to copy from may
    // itself be among those that change. A type that make() doesn't know gives a row of NONE.
    // AssignLegal isn't asked here; GetInput and GetAssignment do that when they read.
    const auto ofMEs = make(bus == DEFAULT ? ME : bus), ofAux = make(AUX);
    forEachBus(bus, [&](int each) {
        const bool isAux = each == DEFAULT_AUX || each < ME;
        if (const auto inputs = row(each); !inputs.empty())
            std::ranges::copy(isAux ? ofAux : ofMEs, inputs.begin());
    });
    Check();
}

int CAssign::GetAssignment(int bus, std::span<u8> to) const
{
    if (!asserted(has<Table>(), "pAssignTable != __null"))
        return 0;
    auto inputs = row(bus);
    // With 24 keys this starts at place 8 and leaves up to 88 entries. The unused places of the
    // later levels are still among them, so the second level starts at index 32 of the result, not
    // 24. Personal entries aren't applied, unlike in GetInput.
    if (!inputs.empty())
        inputs = inputs.subspan(Table::KEYS - panelKeys().sources);
    inputs = inputs.first(std::min(inputs.size(), to.size()));
    std::ranges::transform(inputs, to.begin(), [bus](u8 input) { return AssignLegal(bus, input) ? input : NONE; });
    return static_cast<int>(inputs.size());
}

// --- messages ------------------------------------------------------------------------------------------------------

static void traceKey(const CAssign& object, u8 number, int key)
{
    if (key >= 0)
        object.traceFrom(1, "msg.pData [1] = %x    buttonNumber = %x\n", number, static_cast<unsigned>(key));
}

// Bus, key and input.
void CAssign::assign(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u8 bus = data.take<u8>(), number = data.take<u8>();
    const int key = placeOf(number);
    traceKey(*this, number, key);
    const bool isSet = msg.argumentClass == AC_SET_ABSOLUTE || msg.argumentClass == AC_ANSWER;
    // The input byte must be there before it is taken below. An unknown bus isn't refused: it
    // becomes NO_BUS, for which SetAssignment finds no row.
    if (key < 0 || !isSet || data.rest().empty())
        return msg.refuse();
    SetAssignment(BusToAssign(bus), key, data.take<u8>());
}

void CAssign::answerInput(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u8 bus = data.take<u8>(), number = data.take<u8>();
    const int key = placeOf(number);
    if (msg.argumentClass == AC_READ)
        traceKey(*this, number, key);
    // Bus and key go back with the numbers they came with, not the translated ones. A key that
    // this panel doesn't have gets no answer.
    if (key >= 0)
        answer(msg, std::array{bus, number, GetInput(BusToAssign(bus), key)});
}

void CAssign::checkAll(CVideoObjectMsg& msg, const Keyword&)
{
    // The percentage isn't passed on: what was wrong has been cleared by now.
    Check();
    msg.returnValue = CHK_OK;
}

// Bus and layout.
void CAssign::reset(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.argumentClass != AC_EVENT || msg.data.size() < 2)
        return msg.refuse();
    const int bus = BusToAssign(msg.data[0]);
    traceFrom(1, "KwResetAssign() : bus=0x%x bus2assign=0x%x mode=0x%x\n", msg.data[0], static_cast<unsigned>(bus),
              msg.data[1]);
    const bool isOfME = bus >= ME && bus < ME + ME_ROWS;
    // For a bus outside the M/Es, LIKE_ME finds no row to copy, and Preset would clear the bus
    // instead.
    if (msg.data[1] != LIKE_ME || isOfME)
        Preset(bus, msg.data[1]);
}

void CAssign::checkReset(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.bfd.andInit)
        Preset(DEFAULT, BLACK_LEFT);
    msg.returnValue = checkResult(msg);
}

// --- for the shell -------------------------------------------------------------------------------------------------

static constexpr int SHOWN_ROWS = 2 + ME_ROWS + AUX_ROWS;

void CAssign::Show(int which) const
{
    if (which < 0 || which >= SHOWN_ROWS)
        return;
    // Number 0 is the default, 1 the aux default, 2 to 19 the M/E sections and 20 to 87 the aux
    // sections: 23 shows auxSection [3].
    const int section = which - 2, aux = section - ME_ROWS;
    int bus = which == 0 ? DEFAULT : DEFAULT_AUX;
    if (which < 2) {
        io::printf("\n%s:\n", which == 0 ? "defaultBus" : "defaultAuxBus");
    } else if (aux < 0) {
        io::printf("\nmeSection [%d]:\n", section);
        bus = ME + section;
    } else {
        io::printf("\nauxSection [%d]:\n", aux);
        bus = AUX + aux;
    }
    for (int place = 0; const u8 input : row(bus))
        io::printf(++place % 8 == 0 ? "%4d \n" : "%4d ", input);
}

bool CAssign::OnShowState()
{
    io::printf("CAssign::OnShowState() : pAssignTable = %p\n", static_cast<const void*>(row(DEFAULT).data()));
    for (int which = 0; which < SHOWN_ROWS; ++which) {
        Show(which);
        if (PressQEnterToQuit() != 0)
            break;
    }
    return true;
}

static void ShowAssignment(int which) { CAssign::GetInstance()->Show(which); }
SHELL_COMMAND(ShowAssignment);

// Fills whole rows, unlike the method of the same name. BUS is a value of enum Bus, not a number
// from a message: 512,2 copies the default to the first M/E row.
static void SetAssignment(int bus, int type) { CAssign::GetInstance()->Preset(bus, type); }
SHELL_COMMAND(SetAssignment);
SHELL_USAGE(SetAssignment, "SetAssignment BUS,TYPE: both are numbers");
