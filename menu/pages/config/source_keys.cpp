/*
 * Holds what is selected in the two tables and moves inputs along the keys when one is inserted or
 * deleted. The keys themselves are reached only through the functions in SourceKeys, while the
 * selection is shared by all pages that use it.
 */
#include "menu/pages/config/source_keys.h"

int selectedInput = 0, selectedKey = 1;

void selectFirstSource()
{
    Choices inputs = GetInputList(INPUTS_ALL);
    // With no inputs at all, the selection is the value that stands for none.
    selectedInput = inputs.size() == 0 ? SourceKeys::NO_INPUT : inputs.begin()->value;
    selectedKey = 1;
}

void selectNextInput()
{
    const Choices inputs = GetInputList(INPUTS_ALL);
    const auto now = std::ranges::find(inputs, selectedInput, &Choices::Choice::value);
    // Stays put on the last input, and also if the selected one is no longer in the list.
    if (inputs.end() - now > 1)
        selectedInput = now[1].value;
}

// What moves is read before the first key takes it, and the last key takes it first.
void insertSource(const SourceKeys& keys)
{
    const int key = selectedKey, last = keys.lastBehind(key);
    // With key 2 and last 4, the inputs of 2 and 3 go to 3 and 4, and what 4 had is dropped.
    std::vector<u8> moved;
    for (int each = key; each < last; ++each)
        moved.push_back(keys.inputOf(each));
    for (int each = last; each > key; --each, moved.pop_back())
        keys.assign(each, moved.back());
    keys.assign(key, static_cast<u8>(selectedInput));
}

void deleteSource(const SourceKeys& keys)
{
    const int key = selectedKey, last = keys.lastBehind(key);
    std::vector<u8> moved;
    // With key 2 and last 4, the inputs of 3 and 4 go to 2 and 3, and 4 is left without one.
    for (int each = key + 1; each <= last; ++each)
        moved.push_back(keys.inputOf(each));
    for (int each = key; const u8 input : moved)
        keys.assign(each++, input);
    keys.assign(last, SourceKeys::NO_INPUT);
}

std::string twoDigits(int number) { return (number < 10 ? "0" : "") + std::to_string(number); }
// Levels count from 0, so level 3 is the "4th".
std::string levelName(int level)
{
    return level == 0 ? "" : level == 1 ? "2nd" : level == 2 ? "3rd" : std::to_string(level + 1) + "th";
}

const Behaviour choosesSourceInput{
    .show = [](Look& table, const Control&) { table.value = selectedInput; },
    .choose = [](const Control&, int input) { selectedInput = input; },
};
const Behaviour choosesSourceKey{
    .show = [](Look& table, const Control&) { table.value = selectedKey; },
    .choose = [](const Control&, int key) { selectedKey = key; },
};
const Behaviour sourceKeyNumber{
    .show = [](Look& cell, const Control& control) { cell.text = twoDigits(control.line); }};
