// What the switcher does when somebody closes a contact.
#include "com/tally/gpi.h"
#include "com/core/shared_numbers.h"
#include "com/tally/tally.h"
#include "menu/controls/behaviours.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/config/config.h"
#include "menu/pages/config/gpi_commands.h"
#include "menu/pages/config/tally_dialog.h"
#include "menu/pages/home/home.h"
#include "menu/pages/pages.h"
#include "menu/params/tally.h"
#include "platform/io/io.h"

namespace {

// What a contact can be set to; behind these come the sections of the file.
enum Function : int { NOTHING, TYPED, TALLY_IN, AUTO_TRANSITION, FROM_FILE };
// Indexed by Function, so the order must be the same, and FROM_FILE must equal the number of
// names.
constexpr const char* NAMES[]{"None", "Command", "Tally In", "Auto Trans"};

// Read anew whenever the page opens. A function from FROM_FILE on is an index into this: the
// second section is 4 + 1 = 5.
std::vector<GpiSection> sections;

// --- a tally input: a colour, and the bits of other mixers that are on air in it ---

constexpr TCmdDestObj TALLY = CTally::OVERALL;
constexpr int TALLY_BITS = 64;
// Goes into the command byte for byte, so order and size of the members are part of the message.
// The assertion below holds it to one byte of colour and four words without padding.
struct TallyInput {
    u8 colour = CYMGPIOSelectDlg::NO_COLOUR;
    Stored<u32> bits[4]{};

    // Bit 49 is bit 17 of the second word.
    bool has(int bit) const { return (bits[bit / 32] >> bit % 32 & 1) != 0; }
    void add(int bit) { bits[bit / 32] = bits[bit / 32] | 1u << bit % 32; }
};
static_assert(sizeof(TallyInput) == 17);

// Destination and keyword must both match before tallyOf() may read the bytes as a TallyInput.
bool isTally(const CYMCommand& command)
{
    return command.GetDestination() == TALLY && command.GetKw() == CTally::TallyInBitmap;
}
TallyInput tallyOf(const CYMCommand& command)
{
    TallyInput input;
    command.read().take(input);
    return input;
}

// Bits 0 to 37 are Aux1 to Aux38, 38 to 48 the outputs, 49 to 58 Aux39 to Aux48, and 59 to 62 the
// previews. So bit 52 is 52 - 49 + 39 = Aux42. The caller must stay below 63, as the last table
// isn't checked.
std::string nameOf(int bit)
{
    constexpr const char* OUTPUTS[]{"ExtDsk1",       "ExtDsk2",       "ExtDsk3",      "PP Main",
                                    "ME1 Main",      "ME2 Main",      "ME3 Main",     "PP CleanFeed",
                                    "ME1 CleanFeed", "ME2 CleanFeed", "ME3 CleanFeed"};
    constexpr const char* PREVIEWS[]{"PP Pvw", "ME1 Pvw", "PP CleanPvw", "ME1 CleanPvw"};
    constexpr int FIRST_OUTPUT = 38, AUX_39 = 49, FIRST_PREVIEW = 59;
    return bit < FIRST_OUTPUT    ? "Aux" + std::to_string(bit + 1)
           : bit < AUX_39        ? OUTPUTS[bit - FIRST_OUTPUT]
           : bit < FIRST_PREVIEW ? "Aux" + std::to_string(bit - AUX_39 + 39)
                                 : PREVIEWS[bit - FIRST_PREVIEW];
}

// Four bits of the first word have their names there, and six of both.
std::string namesOf(const TallyInput& input)
{
    // NAMED is the first bit for which nameOf() has no name.
    constexpr int MOST_OF_FIRST = 4, MOST = 6, NAMED = 63;
    std::string names;
    for (int bit = 0, count = 0; bit < NAMED; ++bit) {
        if (!input.has(bit))
            continue;
        // The counter runs over both words. A fifth bit below 32 ends the text after four names;
        // with four there and three above, the seventh ends it after six.
        if (++count > (bit < 32 ? MOST_OF_FIRST : MOST))
            return names + ", ...";
        names += (names.empty() ? "" : ", ") + nameOf(bit);
    }
    return names;
}

// --- what a contact is set to now ---

struct Contact {
    explicit Contact(const Control& control) : Contact(control.parm) {}
    // Only the co of the cell's parameter is used, to reach the contact. The command stays empty
    // if there is no object or if the stored bytes begin with 0, which is what clear() writes.
    explicit Contact(Parm parm) : function({MOT_GPI, CGPI::Function, parm.co})
    {
        const CMessageTarget* const object = function.GetObject();
        if (object == nullptr)
            return;
        const auto& stored = object->record<TGPIApplication>().command;
        if (stored[0] != 0)
            command.emplace(std::span<const u8>(stored));
    }

    // Classifies the contact by what is stored. A command goes before the function number, which
    // counts only without one. A tally input is recognised before the sections are searched, the
    // first section that knows the command wins, and what none of them knows counts as typed.
    int section() const
    {
        if (!command)
            return function && function.GetIntValue() != 0 ? AUTO_TRANSITION : NOTHING;
        if (isTally(*command))
            return TALLY_IN;
        const auto known =
            std::ranges::find_if(sections, [&](const GpiSection& each) { return each.find(*command) >= 0; });
        return known == sections.end() ? TYPED : FROM_FILE + static_cast<int>(known - sections.begin());
    }
    // To be called only if section() gave FROM_FILE or more; otherwise the index would be negative
    // or find() would give -1. The reference points into sections and ends when they are read
    // again.
    const GpiCommand& known() const  // of a section from the file
    {
        const GpiSection& in = sections[static_cast<std::size_t>(section() - FROM_FILE)];
        return in.commands[static_cast<std::size_t>(in.find(*command))];
    }
    void store(std::span<const u8> message) const { function.Send(AC_SET_ABSOLUTE, CGPI::Command, message); }
    void clear() const { store(std::array<u8, 1>{0}); }

    const CYMParameter function;  // while no command is stored
    std::optional<CYMCommand> command;
};

// Lower case, without leading zeros, with a blank between the numbers.
std::string hex(std::initializer_list<int> numbers)
{
    std::string text;
    for (const int number : numbers) {
        char digits[12];
        std::snprintf(digits, sizeof digits, "%x", static_cast<unsigned>(number));
        text += (text.empty() ? "" : " ") + std::string(digits);
    }
    return text;
}
// The class is shown as it is typed, in the upper three bits: class 1 appears as 1 << 5 = 20
// hexadecimal. The input divides it out again.
std::string headOf(const CYMCommand& command)
{
    const TCmdDestObj to = command.GetDestination();
    return hex({command.GetAc() << 5, to.cd, to.co, command.GetKw()});
}
// Each byte is followed by a blank. With nine bytes and a limit of eight, eight appear and then
// "...".
std::string bytesOf(const CYMCommand& command, std::size_t most)
{
    std::string text;
    const auto bytes = command.read().rest();
    for (const u8 byte : bytes.first(std::min(bytes.size(), most)))
        text += hex({byte}) + ' ';
    return text + (bytes.size() > most ? "..." : "");
}

// The value that the operator chose for the command's open byte, worded according to its type. A
// command of another type gives an empty text. Needs a contact for which known() is allowed.
std::string openByteOf(const Contact& contact)
{
    const GpiCommand& known = contact.known();
    const int value = known.chosenIn(*contact.command);
    switch (known.open()) {
    case GpiCommand::INPUT:
        return GetVideoInputName(static_cast<u8>(value));
    case GpiCommand::REGISTER:
        return "Reg. " + std::to_string(value);
    case GpiCommand::NUMBER:
        return std::to_string(value);
    case GpiCommand::SWITCH:
        return value != 0 ? "on" : "off";
    default:
        return "";
    }
}

// --- cells ---

constexpr Behaviour parameters{.show = [](Look& cell, const Control& control) {
    const Contact contact(control);
    const int section = contact.section();
    // A contact without a function reaches none of the branches and must not keep an old text.
    cell.text.clear();
    if (section == TYPED) {
        cell.text = headOf(*contact.command);
    } else if (section == TALLY_IN) {
        cell.text = nameOfTallyColour(tallyOf(*contact.command).colour);
    } else if (section == AUTO_TRANSITION) {
        cell.text = contact.function.GetTextValue();
    } else if (section >= FROM_FILE) {
        cell.text = contact.known().name;
    }
}};
constexpr Behaviour more{.show = [](Look& cell, const Control& control) {
    constexpr std::size_t MOST_BYTES = 8;
    const Contact contact(control);
    const int section = contact.section();
    cell.text = section == TYPED       ? bytesOf(*contact.command, MOST_BYTES)
                : section == TALLY_IN  ? namesOf(tallyOf(*contact.command))
                : section >= FROM_FILE ? openByteOf(contact)
                                       : "";
}};

// --- what the operator sets it to ---

constexpr const char* INVALID = "The command you entered is invalid.\nPlease enter a valid command\n"
                                "(format is \"AC CD CO KW [parameters ...]\",\nall values in hexadecimal format)";
constexpr const char* WRONG_CLASS = "The argument class is invalid.\nIt is one of 20, 40, 60, 80, A0, C0 and E0";

// Declared ahead because the input's behaviour and type() call each other.
void type(Parm parm, const std::string& text);

// Checks what was typed, and stores it as a command or asks again.
constexpr Behaviour typedCommand{.name = [](const Control& control, const char* text) {
    constexpr std::size_t HEAD = 4;
    constexpr unsigned CLASS_BITS = 0xE0;
    const auto numbers = hexadecimal(text);
    // The count is tested first, so that the first number exists when its class is looked at. A
    // class is some of the upper three bits and nothing else: 30 fails, as 10 is left over.
    const bool isComplete = numbers && numbers->size() >= HEAD,
               hasClass = isComplete && (*numbers)[0] != 0 && ((*numbers)[0] & ~CLASS_BITS) == 0;
    // Text that isn't hexadecimal leaves hasClass false, so any_of() isn't reached without
    // numbers.
    if (!hasClass || std::ranges::any_of(*numbers, [](unsigned number) { return number > 0xFF; })) {
        tell(isComplete && !hasClass ? WRONG_CLASS : INVALID);
        // Opens the input again with the rejected text, so that the operator can correct it.
        return type(control.parm, text);
    }
    const auto byte = [&](std::size_t place) { return static_cast<u8>((*numbers)[place]); };
    // The first byte is brought back to the plain class number: 80 hexadecimal >> 5 is 4. Any
    // numbers after the first four become the command's parameters.
    CYMCommand command(static_cast<EArgClass>(byte(0) >> 5), {byte(1), byte(2)}, byte(3));
    for (std::size_t place = HEAD; place < numbers->size(); ++place)
        command.put(byte(place));
    Contact(control).store(command.GetRawCommand());
}};

// Opens the text input on the current page, with the given text to begin with. Without a page
// nothing happens.
void type(Parm parm, const std::string& begin)
{
    if (CYMMOMenu* const page = CYMenuHome::GetInstance()->GetPage())
        page->Type(text({}, "", "Command (ac cd co kw [parameters ...])", parm).as(typedCommand), begin.c_str());
}

// Starts from the present colour and bits if the contact is a tally input already, otherwise from
// none. Cancelling changes nothing.
void chooseTally(const Contact& contact, int number)
{
    const TallyInput now = contact.section() == TALLY_IN ? tallyOf(*contact.command) : TallyInput{};
    Choices bits = GetTallyInBits(false, true);
    const std::string title = "Select Tally Input for GPI " + std::to_string(number);
    CYMGPIOSelectDlg dialog(title.c_str(), bits.Elements(), CYMTable::SM_MULTI);
    dialog.SetColor(now.colour);
    for (int bit = 0; bit < TALLY_BITS; ++bit)
        if (now.has(bit))
            dialog.table().SetMultiSelByValue(bit, true);
    if (dialog.Control() != S_DLG_OK)
        return;
    // A tally input needs a colour: OK without one clears the contact, whichever bits are
    // selected.
    if (dialog.GetColor() == CYMGPIOSelectDlg::NO_COLOUR)
        return contact.clear();
    // Begins empty, so bits that were deselected are gone. The loop reaches the first two of the
    // four words; the others stay zero.
    TallyInput next{static_cast<u8>(dialog.GetColor())};
    for (int bit = 0; bit < TALLY_BITS; ++bit)
        if (dialog.table().GetMultiSelByValue(bit))
            next.add(bit);
    contact.store(CYMCommand(AC_SET_ABSOLUTE, TALLY, CTally::TallyInBitmap).put(next).GetRawCommand());
}

Choices numbers()
{
    constexpr int BYTES = 256;
    Choices all;
    for (int number = 0; number < BYTES; ++number)
        all.Add(std::to_string(number), "", number);
    return all;
}
Choices offAndOn()
{
    Choices both;
    both.Add("off", "", 0);
    both.Add("on", "", 1);
    return both;
}

// Asks for the open byte with the list that suits its type, with now as the present value if there
// is one. Nothing comes back after a cancel or for an unknown type, and the caller then stores
// nothing.
std::optional<int> pickOpenByte(const GpiCommand& command, std::optional<int> now)
{
    switch (command.open()) {
    case GpiCommand::INPUT:
        return pick("Select an input", GetInputList(INPUTS_ALL), now);
    case GpiCommand::REGISTER:
        return pick("Select a register", GetRegisterList(command.command.GetDestination()), now);
    case GpiCommand::NUMBER:
        return pick("Select a value", numbers(), now);
    case GpiCommand::SWITCH:
        return pick("Select a value", offAndOn(), now);
    default:
        io::printf("error in GPI command list: unknown variable parameter type \"%%%d\"\n", command.open());
        return {};
    }
}

// Asks for a command of the section and, if it has an open byte, for that as well. The contact is
// written at the very end, so a cancel at either question keeps the old command.
void chooseFrom(const GpiSection& section, const Contact& contact, int number)
{
    Choices commands;
    for (int place = 0; const GpiCommand& each : section.commands)
        commands.Add(each.name, "", place++);
    // The place in this section, or -1 if the present command is not one of its own; then nothing
    // is preselected.
    const int now = contact.command ? section.find(*contact.command) : -1;
    const auto chosen = pick("Select Function for GPI " + std::to_string(number), commands,
                             now >= 0 ? std::optional(now) : std::nullopt);
    if (!chosen || section.commands.empty())
        return;
    const GpiCommand& command = section.commands[static_cast<std::size_t>(*chosen)];
    // A negative start means that the command has no open byte and can be stored as it is.
    if (command.command.GetVarParmStart() < 0)
        return contact.store(command.command.GetRawCommand());
    // The present value is offered only if the same command was chosen again; in another command
    // the byte would mean something else.
    if (const auto value =
            pickOpenByte(command, *chosen == now ? std::optional(command.chosenIn(*contact.command)) : std::nullopt))
        contact.store(command.command.GetRawCommand(*value));
}

// Asks for the kind of function first, and hands over to the dialog for that kind.
void chooseFunction(const Control& control)
{
    const Contact contact(control);
    Choices functions;
    for (int place = 0; const char* const each : NAMES)
        functions.Add(each, "", place++);
    // The size before adding continues the numbering of NAMES, so the first section gets 4, which
    // is FROM_FILE. section() counts in the same way, which makes the preselection fit.
    for (const GpiSection& each : sections)
        functions.Add(each.name, "", static_cast<int>(functions.size()));
    const auto chosen = pick("Select Function for GPI " + std::to_string(control.line), functions, contact.section());
    if (!chosen)
        return;
    // Both have to go: with the command alone cleared, a function number other than 0 would still
    // show as "Auto Trans".
    if (*chosen == NOTHING) {
        contact.function.SetIntValue(0);
        contact.clear();
    } else if (*chosen == TYPED) {
        // An existing command is put into the input for editing, whatever kind it was.
        type(control.parm, contact.command ? headOf(*contact.command) + ' ' + bytesOf(*contact.command, 32) : "");
    } else if (*chosen == TALLY_IN) {
        chooseTally(contact, control.line);
    } else if (*chosen == AUTO_TRANSITION) {
        const CYMParameter& transition = contact.function;
        if (const auto function = pick("Select Function", Choices(transition.GetEnumTexts()), transition.GetIntValue()))
            contact.function.SetIntValue(*function);
    } else {
        chooseFrom(sections[static_cast<std::size_t>(*chosen - FROM_FILE)], contact, control.line);
    }
}

// Shows an unset contact as an empty cell, though the popup calls it "None". From FROM_FILE on,
// the name is that of the section.
constexpr Behaviour choosesFunction{
    .show =
        [](Look& cell, const Control& control) {
            const int section = Contact(control).section();
            cell.text = section == NOTHING    ? ""
                        : section < FROM_FILE ? NAMES[section]
                                              : sections[static_cast<std::size_t>(section - FROM_FILE)].name;
        },
    .press = chooseFunction,
};

}  // namespace

// clang-format off
const Page CYMenuConfigGPI{
    .id = MID_CONFIG_GPI,
    .base = &CYMenuConfigBase,
    .title = "GPI",
    .opened = [] { sections = readGpiCommands(); },
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, GPI_LINES), {
                label({0, 0, 70}, "").as(numbered<"GPI">),
                label({70, 0, 110}, {MOT_GPI, CGPI::Command}).as(choosesFunction),
                label({180, 0, 110}, {MOT_GPI, CGPI::Command}).as(parameters),
                label({290, 0, 235}, {MOT_GPI, CGPI::Command}).as(more),
            }},
            label({12, 10, 60}, "GPI").left(),
            label({82, 10, 100}, "Function").left(),
            label({192, 10, 100}, "Parameters").left(),
            modify({520, 282}, "Modify", 1),
        }},
    },
};
