// The touch screen from the shell, for scripts and for people without a display. `page` tells what it shows:
//
//     title "ME1 Key 1 - Mode"
//     120,220 "Gain" "50.0 %"
//     585,440 "Home" pressed
//
// and `touch "Gain"` touches it.
#include "menu/widgets/frame.h"
#include "menu/widgets/label.h"
#include "menu/widgets/page_window.h"
#include "menu/widgets/scroll_bar.h"
#include "menu/widgets/table.h"
#include "platform/graphics/font.h"
#include "platform/graphics/screen.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/toolkit/application.h"
#include "platform/toolkit/missed.h"

#include <optional>

namespace {

struct Told {
    const ZafWindowObject* object;
    ZafPositionStruct middle;
    ZafWindowObject::Words words;
    bool isDisabled, canBeTouched;
};

ZafPositionStruct middleOf(const ZafRegionStruct& region)
{
    return {(region.left + region.right) / 2, (region.top + region.bottom) / 2};
}

void tell(const ZafWindow& window, std::vector<Told>& all)
{
    for (const ZafWindowObject* child = window.First(); child; child = child->Next()) {
        const ZafRegionStruct region = child->VisibleRegion();
        if (region.Width() <= 0 || dynamic_cast<const CYMScrollBar*>(child))
            continue;
        const bool isRow = dynamic_cast<const CYMTable::CYMTableRecord*>(child) != nullptr;
        const bool isWhole = isRow || dynamic_cast<const ZafText*>(child) != nullptr;
        const auto* const inner = isWhole ? nullptr : dynamic_cast<const ZafWindow*>(child);
        const auto* const frame = dynamic_cast<const CYMFrame*>(child);
        const ZafWindowObject::Words words = child->InWords();
        constexpr int IN_ITS_TITLE = 10;
        if (frame != nullptr && !words.text.empty())
            all.push_back({child, {middleOf(region).column, region.top + IN_ITS_TITLE}, words, false, false});
        if (inner != nullptr)
            tell(*inner, all);
        else if (!(words.text.empty() && dynamic_cast<const ZafPrompt*>(child)))
            all.push_back(
                {child, middleOf(region), words, child->Disabled(), isRow || dynamic_cast<const ZafButton*>(child)});
    }
}

// The window in front, and its title. No other task works meanwhile: it could close the window.
std::string read(std::vector<Told>& all)
{
    std::string title;
    taskLock();
    ZafWindowManager* const manager = ZafWindowObject::windowManager;
    ZafWindowObject* front = manager ? manager->Last() : nullptr;
    while (front && !front->Visible())
        front = front->Previous();
    if (auto* const window = dynamic_cast<ZafWindow*>(front)) {
        tell(*window, all);
        auto* const page = dynamic_cast<CYMWindowBase*>(front);
        const auto itsTitle = std::ranges::find_if(all, [&](const Told& each) {
            return page ? page->IsTitle(*each.object) : !each.canBeTouched;  // a label of popups and dialogs
        });
        title = page ? page->GetDlgTitle() : itsTitle != all.end() ? itsTitle->words.text : "";
        if (itsTitle != all.end())
            all.erase(itsTitle);
    }
    taskUnlock();
    return title;
}

// The menu has a byte for each character, with the numbers of Unicode. The shell speaks UTF-8, in which those from 0x80
// on take two.
std::string toShell(char character)
{
    const auto number = static_cast<u8>(character);
    return number < 0x80
               ? std::string(1, character)
               : std::string{static_cast<char>(0xC0 | number >> 6), static_cast<char>(0x80 | (number & 0x3F))};
}

std::string quoted(std::string_view text)
{
    std::string all = "\"";
    for (const char character : text)
        all += character == '\n'                       ? "\\n"
               : character == '\t'                     ? "\\t"
               : character == '"' || character == '\\' ? std::string{'\\', character}
                                                       : toShell(character);
    return all + '"';
}

void page()
{
    screen::settle();
    std::vector<Told> all;
    std::string lines = "title " + quoted(read(all)) + '\n';
    for (const auto& [object, middle, words, isDisabled, canBeTouched] : all) {
        lines += std::to_string(middle.column) + ',' + std::to_string(middle.line) + ' ' + quoted(words.text);
        lines += words.value.empty() ? "" : ' ' + quoted(words.value);
        lines += words.isPressed ? " pressed" : "";
        lines += words.isLit ? " lit" : "";
        lines += isDisabled ? " disabled\n" : "\n";
    }
    io::printf("%s", lines.c_str());
}

// Where a text is broken into lines depends on the room that it has: who looks for it needn't know.
std::string inOneLine(std::string text)
{
    std::ranges::replace(text, '\n', ' ');
    return text;
}

// The middle of what bears this text now, where a touch of it does something.
std::optional<ZafPositionStruct> placeOf(const std::string& wanted)
{
    screen::settle();
    std::vector<Told> all;
    read(all);
    const Told* found = nullptr;
    for (const Told& each : all)
        if (inOneLine(each.words.text) == wanted && (found == nullptr || (each.canBeTouched && !found->canBeTouched)))
            found = &each;
    return found != nullptr ? std::optional(found->middle) : std::nullopt;
}

void touchText(const char* text)
{
    const std::string given = fromUtf8(text), wanted = inOneLine(given);
    auto place = placeOf(wanted);
    // Whoever types this has seen it. What comes after that is still unseen at the end, and takes no touch.
    const s64 typedAt = ticksUp();
    while (place && isMissed(typedAt) && ZafWindowObject::windowManager->IsUnseen(*place)) {
        taskDelay(1);
        place = placeOf(wanted);  // it may have gone meanwhile
    }
    if (place)
        screen::tap(place->column, place->line);
    else
        printErr("touch: nothing bears %s\n", quoted(given).c_str());
}

SHELL_COMMAND(page);
SHELL_COMMAND_AS("touch", &touchText);

}  // namespace
