// The machines of the stand-in: a tape on the first port, a player with clips on the second, and the channels of the
// recorder. They run, wind and stop as real ones do, and report where they are.

#pragma once

#include "com/devices/transport.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

constexpr TCmdDestObj TAPE{CD_RECORDER, 1}, PLAYER{CD_RECORDER, 2}, FIRST_CHANNEL{CD_RECORDER, 0x10},
    LAST_CHANNEL{CD_RECORDER, 0x15};

class Machine {
public:
    using Timecode = TVtrCtlOperational::Timecode;

    Machine(Mainframe& newMainframe, TCmdDestObj newObject);

    void load(int fields, int first = 0);  // a tape or clip of this length, counted from there
    void move(u8 motion);
    void step(int fields);
    void goTo(int field);
    void report();  // to the panels

    int position() const;
    TVtrCtlOperational& record() const;
    int markOf(u8 kw) const;  // -1: it isn't set
    void setMark(u8 kw, int field);

private:
    struct Run {  // what is remembered of each
        int position = 0, first = 0, length = 0, target = -1, count = 0, rounds = 0;
        s32 speed = 0, rest = 0;
    };
    struct Runs {
        std::map<unsigned, Run> all;
    };

    int recordLength() const;
    bool beginsAgain();
    void run(s32 speed);
    void advance(int count);
    void end();

    Mainframe& mainframe;
    const TCmdDestObj object;
    Run& own;
};

// The recorder hears when a channel has recorded up to this field. Answers how long its clip is now.
int keepRecorded(Mainframe& mainframe, TCmdDestObj channel, int fields);

}  // namespace peer
