#include "tests/menu/hand.h"

#include "platform/graphics/screen.h"
#include "platform/io/device.h"
#include "platform/kernel/kernel.h"
#include "platform/kernel/shell.h"
#include "platform/toolkit/application.h"
#include "tests/ticks.h"

#include <cctype>
#include <functional>
#include <gtest/gtest.h>
#include <sstream>

namespace {

using Look = std::function<bool(std::string_view)>;

// The last drawn first.
ZafWindowObject* search(ZafWindowObject& object, const Look& look)
{
    if (!object.Visible())
        return nullptr;
    if (auto* window = dynamic_cast<ZafWindow*>(&object))
        for (ZafWindowObject* child = window->Last(); child; child = child->Previous())
            if (ZafWindowObject* found = search(*child, look))
                return found;
    return object.Text() && look(object.Text()) ? &object : nullptr;
}

ZafWindowObject* search(const Look& look)
{
    ZafWindowManager* const manager = ZafWindowObject::windowManager;
    for (ZafWindowObject* window = manager ? manager->Last() : nullptr; window; window = window->Previous())
        if (ZafWindowObject* found = search(*window, look))
            return found;
    return nullptr;
}

void touch(const ZafWindowObject& object)
{
    const ZafRegionStruct& region = object.Region();
    const ZafPositionStruct middle = object.ConvertToScreenPosition({region.Width() / 2, region.Height() / 2});
    screen::tap(middle.column, middle.line);
}

}  // namespace

ZafWindowObject* hand::find(std::string_view text)
{
    ZafWindowObject* const exactly = search([text](std::string_view shown) { return shown == text; });
    return exactly ? exactly : search([text](std::string_view shown) { return shown.starts_with(text); });
}

bool hand::canTouch(std::string_view text)
{
    const ZafWindowObject* const found = find(text);
    return found && !found->Disabled();
}

void hand::touch(std::string_view text)
{
    const ZafWindowObject* const found = find(text);
    ASSERT_NE(found, nullptr) << "there is no '" << text << "' but\n" << screen();
    ::touch(*found);
    taskDelay(SECOND / 2);
}

std::string hand::touchAny(unsigned dice)
{
    std::string shown;
    io::consoleWatch([&](std::string_view text) { shown += text; });
    shellCall("page");
    io::consoleWatch({});
    std::vector<std::string> all;
    std::istringstream lines(shown);
    for (std::string line; std::getline(lines, line);)
        if (std::isdigit(line[0]) != 0 && line.find("disabled") == line.npos)
            all.push_back(line);
    int x = 0, y = 0;
    if (all.empty() || std::sscanf(all[dice % all.size()].c_str(), "%d,%d", &x, &y) != 2)
        return {};
    screen::tap(x, y);
    return "touch " + all[dice % all.size()];
}

// A key shows its capital letter, or what it types with Shift above what it types without.
void hand::type(std::string_view text)
{
    bool isShifted = false;
    touch("Clear");
    for (const char character : text) {
        const char letter = static_cast<char>(std::toupper(character));
        const ZafWindowObject* const key = search([&](std::string_view shown) {
            return character == ' '    ? shown == "Space"
                   : shown.size() == 1 ? shown[0] == letter
                                       : shown.size() == 3 && (shown[0] == character || shown[2] == character);
        });
        ASSERT_NE(key, nullptr) << "no key for " << character;
        const bool isUpper =
            std::string_view(key->Text()).size() == 1 ? std::isupper(character) != 0 : key->Text()[0] == character;
        if (character != ' ' && isShifted != isUpper) {
            touch("Shift");
            isShifted = isUpper;
        }
        ::touch(*key);
    }
    touch("OK");
}

bool hand::waitFor(std::string_view text, int seconds)
{
    for (int ticks = 0; ticks < seconds * SECOND && !sees(text); ++ticks)
        taskDelay(1);
    taskDelay(SECOND / 2);  // until it can be touched
    return sees(text);
}

std::string hand::screen()
{
    std::string all;
    search([&](std::string_view shown) {
        all += shown.empty() ? "" : std::string(shown) + "\n";
        return false;
    });
    return all;
}
