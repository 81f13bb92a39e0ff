/*
 * Puts the values of a correction back to their starting values, for one bus or for all, with the
 * fields taken from the rows that the reset row marks.
 */
#include "com/model/corrections.h"

void resetCorrection(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    const auto& marks = row.special.alsoMarks;
    const int count = object.row(marks[0])->field.count;
    u8 bus = 0;
    // With a single place no byte is read and bus stays 0. With four places, 0 to 3 and 255 pass;
    // 4 is refused.
    if (count > 1 && (!Reader(msg.data).take(bus) || (bus >= count && bus != ALL_BUSES)))
        return msg.refuse();
    for (std::size_t i = 0; marks[i + 1] != 0; ++i) {
        const Keyword& value = *object.row(marks[i]);
        for (int place = 0; place < count; ++place)
            if (bus == place || bus == ALL_BUSES)
                object.store(value.field, place, value.start.first);
    }
}
