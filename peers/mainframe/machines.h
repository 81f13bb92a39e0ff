// The machines of the stand-in: a tape on the first port, a player with clips on the second, and the channels of the
// recorder. They run, wind and stop as real ones do, and report where they are.

#pragma once

#include "com/devices/transport.h"
#include "peers/mainframe/mainframe.h"

#include <optional>

namespace peer {

constexpr TCmdDestObj TAPE{CD_RECORDER, 1}, PLAYER{CD_RECORDER, 2}, FIRST_CHANNEL{CD_RECORDER, 0x10},
    LAST_CHANNEL{CD_RECORDER, 0x15};

class Machine {
public:
    using Timecode = TVtrCtlOperational::Timecode;

    Machine(Mainframe& newMainframe, TCmdDestObj newObject);

    void load(int fields, int first = 0);  // a tape or clip of this length, counted from there
    void move(u8 motion);
    void vary(s32 speed);  // wherever the lever stands; 0x10000 is normal
    void step(int fields);
    void goTo(int field);
    void leaveLoop(u8 where);  // CRamRecChannel::BreakOutPreSelect: anywhere, or at a mark
    void report();             // to the panels
    void settle();             // when its record has been replaced: it goes to where it stood

    static bool isOne(TCmdDestObj object)
    {
        return object.cd == CD_RECORDER && ((object.co >= TAPE.co && object.co <= PLAYER.co) ||
                                            (object.co >= FIRST_CHANNEL.co && object.co <= LAST_CHANNEL.co));
    }

    int position() const;
    TVtrCtlOperational& record() const;
    int markOf(u8 kw) const;  // -1: it isn't set
    void setMark(u8 kw, int field);

private:
    struct Run {  // what is remembered of each
        int position = 0, first = 0, length = 0, target = -1, count = 0, rounds = 0;
        std::optional<int> roundsLeft = {};  // when the loop is to be left
        s32 speed = 0, rest = 0;
    };
    struct Runs {
        std::map<TCmdDestObj, Run> all;
    };

    int recordLength() const;
    bool loops() const;
    bool beginsAgain();
    void run(s32 speed);
    void advance(int count);
    void end();

    Mainframe& mainframe;
    const TCmdDestObj object;
    Run& own;
};

void loadTape(Mainframe& mainframe);  // an hour long, from ten o'clock on

// In fields, of what the recorder shows on a channel.
int lengthShown(Mainframe& mainframe, TCmdDestObj channel);
int roomToRecord(Mainframe& mainframe);  // in fields too, for all channels

// The recorder hears when a channel has recorded up to this field. Answers how long its clip is now.
int keepRecorded(Mainframe& mainframe, TCmdDestObj channel, int fields);

}  // namespace peer
