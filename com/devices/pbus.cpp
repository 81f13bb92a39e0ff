/*
 * Keeps, for 24 machines, the command that stands behind each of 16 triggers, and the names an
 * operator gives to commands of his own. Messages reach the handlers through the keyword table.
 * These write the environment record, from which the answers, triggerName and the shell's printout
 * read. A reference is one byte: below 16 it picks one of the operator's names, from 0x80 to 0x9F
 * a usual command. The operator's names share one text with commas, so names() takes it apart and
 * setTriggerName puts it together again.
 */
#include "com/devices/pbus.h"

#include "com/core/low32.h"
#include "com/core/text.h"
#include "platform/io/io.h"

#include <algorithm>

using E = TExtPBusEnvironment;
// Counts characters without the length byte. The 144 bytes of triggerNames hold 16 such names and
// the 15 commas between them: 128 + 15 = 143.
constexpr std::size_t NAME_LENGTH = 8;

// Machine, Trigger and TriggerName carry an index in front of their value, hence their own
// handlers. Both trigger rows have a step of 0, as the sixteen names lie in one text and not in
// slots of equal size.
const KeywordTable& CExtPBus::keywords()
{
    // clang-format off
    static constexpr Keyword rows[] = {
        {Port,        AT(E, port),            range(0, 15)},
        {Type,        TEXT(E, type),          text(), "None", protocolName},
        {Machine,     TEXT(E, machines[0]).each(E::MACHINES, sizeof *E::machines), text(), "none", {.actuate = call<&CExtPBus::setMachine>}},
        {Trigger,     {.actuate = call<&CExtPBus::setReference>, .check = call<&CExtPBus::checkReferences>, .answer = call<&CExtPBus::answerReferences>, .at = TEXT(E, triggerNames).each(E::TRIGGERS, 0)}},
        {Activate,    AT(E, enabledMachines), anyBits},
        {Enable,      AT(TExtPBus, enable),   anyBits, Number{0xFFFFFFFF}},
        {TriggerName, {.actuate = call<&CExtPBus::setTriggerName>, .answer = call<&CExtPBus::answerTriggerNames>, .at = TEXT(E, triggerNames).each(E::TRIGGERS, 0)}},
    };
    // The first byte is the machine. The commands are the mainframe's alone.
    static constexpr TraceLine traces[] = {
        {Machine,     1, "\ntest: %1$x %2$x %3$x %4$x %5$x %6$x pos %1$d\n", TraceLine::actuating},
        {Trigger,     1, "\ntestTrig: %1$x %2$x %3$x pos %1$d\n",            TraceLine::actuating},
        {TriggerName, 1, "\ntestTrigname: %1$x %2$x %3$x pos %1$d\n",        TraceLine::actuating},
        {Activate,    1, "\ntestEnable: %x %x \n",                           TraceLine::actuating},
        {Enable,      1, "\ntestKwEnable: %x %x \n",                         TraceLine::actuating},
        {CmdTrigger,  1, "\ntestSendTrig: %x %x %x %x %x %x \n",             TraceLine::actuating},
        {CmdRegister, 1, "\ntestSendReg: %x %x %x %x %x %x \n",              TraceLine::actuating},
        {CmdLearn,    1, "\ntestSendSave: %x %x %x %x %x %x \n",             TraceLine::actuating},
    };
    // clang-format on
    static constexpr KeywordTable table(records<TExtPBus, E>(), rows, 16, usual, byRecord, {}, traces);
    return table;
}

// The port's own values have no keywords: they come with the mainframe's settings.
void CExtPBus::InitEnvironmentSettings()
{
    constexpr u32 SLOWEST = 38400;
    CVideoObject::InitEnvironmentSettings();
    E& settings = record<E>();
    // Set after the base call, so these values replace whatever that call leaves in the three
    // fields.
    settings.stopbit = settings.parity = 1;
    settings.baudrate = SLOWEST;
}

// A name that is too long changes nothing. Who asked still hears how it is.
static bool isTooLong(Reader name) { return name.take<u8>() > NAME_LENGTH; }

void CExtPBus::setMachine(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    u8 machine = 0;
    if (!data.take(machine) || machine >= E::MACHINES)
        return msg.refuse();
    // isTooLong gets a copy of the reader, so apply still finds the length byte in front of the
    // name. The machine's number goes along as the index of its slot.
    if (!isTooLong(data))
        apply(row, msg, data, machine);
}

// --- triggers ----------------------------------------------------------------------------------------------------

std::string_view CExtPBus::GetDefaultTriggerName(int number)
{
    // There are 23 names for 32 commands, so the last nine give an empty view, as does a number
    // outside 0 to 31.
    static constexpr std::string_view NAMES[USUAL] = {
        "Trg0",  "Trg1",  "Trg2",  "Trg3",  "Trg4", "Trg5",   "Trg6",   "Trg7",     "Trg8", "Trg9", "Trg10", "Trg11",
        "Trg12", "Trg13", "Trg14", "Trg15", "Play", "Go cue", "Slo-Mo", "Rev Play", "Stop", "none", "Record"};
    return number >= 0 && number < USUAL ? NAMES[number] : std::string_view();
}

// Values from 16 to 0x7F and from 0xA0 up are neither kind of reference.
static bool isReference(u8 reference)
{
    return reference < E::TRIGGERS ||
           (reference >= CExtPBus::FIRST_USUAL && reference < CExtPBus::FIRST_USUAL + CExtPBus::USUAL);
}

void CExtPBus::setReference(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 machine = 0, trigger = 0, reference = 0;
    const bool isWhole = data.take(machine) && data.take(trigger) && data.take(reference);
    if (!msg.hasValue() || !isWhole || machine >= E::MACHINES || trigger >= E::TRIGGERS)
        return msg.refuse();
    // An unknown reference is not refused but stored as 0, the operator's first name. 0x93 stays
    // and means usual command 19, "Rev Play", while 0x50 becomes 0.
    record<E>().references[machine][trigger] = isReference(reference) ? reference : u8{0};
}

// At an initialisation all bytes are set, otherwise just the invalid ones, so that valid choices
// survive a check. The default is the usual command with the trigger's own number: trigger 5 gets
// 0x85, "Trg5".
void CExtPBus::checkReferences(CVideoObjectMsg& msg, const Keyword&)
{
    for (auto& machine : record<E>().references)
        for (int trigger = 0; trigger < E::TRIGGERS; ++trigger)
            if (msg.bfd.andInit || !isReference(machine[trigger]))
                machine[trigger] = static_cast<u8>(FIRST_USUAL + trigger);
}

// The operator's names: what he typed, blanks included.
std::array<std::string, E::TRIGGERS> CExtPBus::names() const
{
    std::array<std::string, E::TRIGGERS> all;
    std::size_t number = 0;
    // A sixteenth comma ends the loop before all[16] could be touched. Control characters and
    // whatever exceeds eight characters are dropped. With fewer commas the remaining names stay
    // empty.
    for (const char character : textIn(record<E>().triggerNames)) {
        if (character == ',' && ++number == all.size())
            break;
        if (character >= ' ' && character != ',' && all[number].size() < NAME_LENGTH)
            all[number] += character;
    }
    return all;
}

void CExtPBus::setTriggerName(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    u8 trigger = 0;
    if (!msg.hasValue() || !data.take(trigger) || trigger >= E::TRIGGERS || data.rest().empty())
        return msg.refuse();
    if (isTooLong(data))
        return;
    // The whole text is rebuilt, because a name of another length moves all that follow it.
    auto all = names();
    all[trigger] = data.takeText();
    // A comma inside a name would split it and push the later names one trigger on, so "A,B" is
    // kept as "A_B".
    std::ranges::replace(all[trigger], ',', '_');
    std::string joined;
    for (std::size_t i = 0; i < all.size(); ++i)
        joined += (i > 0 ? "," : "") + all[i];
    storeText(record<E>().triggerNames, joined);
}

// Gives 24 * 16 = 384 answers, with their bytes in the order in which setReference reads them.
void CExtPBus::answerReferences(CVideoObjectMsg& msg, const Keyword&)
{
    for (u8 machine = 0; machine < E::MACHINES; ++machine)
        for (u8 trigger = 0; trigger < E::TRIGGERS; ++trigger)
            answer(msg, std::array{machine, trigger, u8{record<E>().references[machine][trigger]}});
}

void CExtPBus::answerTriggerNames(CVideoObjectMsg& msg, const Keyword&)
{
    for (u8 trigger = 0; const std::string& name : names()) {
        // Room for the trigger's number, the length of the name and its eight characters at most,
        // a limit that names() keeps.
        std::array<u8, 2 + NAME_LENGTH> data;
        Writer writer(data);
        writer.put(trigger++);
        writer.putText(name);
        answer(msg, writer.written());
    }
}

std::string CExtPBus::triggerName(int machine, int trigger) const
{
    if (machine < 0 || machine >= E::MACHINES || trigger < 0 || trigger >= E::TRIGGERS)
        return {};
    const u8 reference = record<E>().references[machine][trigger];
    // An invalid byte ends in an empty name: 0x20 gives 32 - 128 = -96, which
    // GetDefaultTriggerName turns down.
    return reference < E::TRIGGERS ? names()[reference] : std::string(GetDefaultTriggerName(reference - FIRST_USUAL));
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CExtPBus::OnShowState()
{
    const E& e = record<E>();
    const std::string type(textIn(e.type));
    // The + 0 turns a stored value into a plain number, as printf's variable arguments need one.
    io::printf("\n----------------- ExtPBus state ----------------------\n name = '%s', this = %#x"
               "\n----------------- Environment -----------------------\n ptEnvExtPBus = %#x\n type     = %d '%s'"
               "\n port     = %d\n parity   = %d\n stopbit  = %d\n trep     = %d\n baudrate = %u\n"
               "\n----------------- Environment Trigger Name ---------------",
               GetName(), low32(this), low32(&e), static_cast<int>(type.size()), type.c_str(), e.port, e.parity,
               e.stopbit, e.trep, e.baudrate + 0);
    for (int i = 0; const std::string& name : names())
        io::printf("\nTrig%d  %s", i++, name.c_str());
    io::printf("\n----------------- Environment Machine ---------------\n Enable = %x \n Device description: ",
               e.enabledMachines + 0);
    for (int machine = 0; machine < E::MACHINES; ++machine) {
        io::printf("\n-------------------\nDevice%d  %s\nEnable%d  ", machine,
                   std::string(textIn(e.machines[machine])).c_str(),
                   static_cast<int>(e.enabledMachines >> machine & 1));
        for (int trigger = 0; trigger < E::TRIGGERS; ++trigger) {
            const int reference = e.references[machine][trigger];
            io::printf("\nMa %d Trig%d  Ref %d", machine, trigger, reference);
            if (reference >= FIRST_USUAL)
                io::printf("hier %d", reference - FIRST_USUAL);
            io::printf(" name %s", triggerName(machine, trigger).c_str());
        }
    }
    io::printf("\n");
    printProtocols("protocols");
    return true;
}
