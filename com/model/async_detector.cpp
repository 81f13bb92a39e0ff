/*
 * Keeps one state byte for each bus of the switcher. AsyncInfo passes through ParseMessage and the
 * keyword table to take, which overwrites the front of the vector, or to tell, which gives out the
 * whole of it in the same layout: a count byte, then the states. isFaulty and nameOf turn source
 * and bus numbers into places in that vector, so both depend on its layout: 60 bytes of M/Es, 48
 * aux buses, 3 stores and 5 * 7 keys on air make 146.
 */
#include "com/model/async_detector.h"

#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "platform/io/io.h"

#include <algorithm>

// The vector: blocks of an M/E each, the aux buses and what follows them, blocks of the keys on air.
static constexpr int ME_BLOCK = 12, AUX = 5 * ME_BLOCK, ON_AIR = 111, ON_AIR_BLOCK = 7;

const KeywordTable& CAsyncDetector::keywords()
{
    // Any byte passes as a state, so the check has nothing to repair.
    static constexpr Step sound = [](CMessageTarget&, CVideoObjectMsg& msg, const Keyword&) {
        msg.returnValue = CHK_OK;
    };
    static constexpr Keyword rows[] = {{AsyncInfo,
                                        {.manner = unmarked | answered,
                                         .actuate = call<&CAsyncDetector::take>,
                                         .check = sound,
                                         .answer = call<&CAsyncDetector::tell>,
                                         .at = TEXT(Own, busState)}}};
    static constexpr KeywordTable table(records<Own>(), rows, AsyncInfo, usual, allOperational, refusedOnConsole);
    return table;
}

CAsyncDetector::CAsyncDetector() : CVideoObject(keywords())
{
    bind(State::own, {reinterpret_cast<u8*>(&own), sizeof own});
}

void CAsyncDetector::ParseMessage(CVideoObjectMsg& msg)
{
    if (msg.kw == AsyncInfo)
        traceFrom(4, "CAsyncDetector KW 0x01 actuate=%d argclass=0x%-2.2x bytecount=%d\n", msg.bfd.actuate ? 1 : 0,
                  msg.argumentClass, Reader(msg.data).take<u8>());
    CVideoObject::ParseMessage(msg);
}

void CAsyncDetector::take(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const std::size_t count = data.take<u8>();
    if (msg.argumentClass != AC_SET_ABSOLUTE && msg.argumentClass != AC_ANSWER)
        return msg.refuse();
    // The shortest of three lengths wins: what the sender claims, what has arrived and what the
    // vector holds. A count of 10 with 4 bytes copies 4; a count of 200 with 200 bytes copies 146.
    // Buses past the copied part keep their former state.
    const auto told = data.rest().first(std::min({count, data.rest().size(), std::size(own.busState)}));
    std::ranges::copy(told, own.busState);
    if (!traces(TRACE_STEPS, 2))
        return;
    DebugPrint("ASYNC (kw) : ");
    for (std::size_t i = 0; i < told.size(); ++i)
        if (told[i] != 0)
            DebugPrint("%d [%02x] ", static_cast<int>(i), told[i]);
    DebugPrint("\n");
}

// A device that asks gets it as a command.
void CAsyncDetector::tell(CVideoObjectMsg& msg, const Keyword&)
{
    std::array<u8, 1 + BUSES> data{BUSES};
    std::ranges::copy(own.busState, data.begin() + 1);
    if (msg.answers != nullptr)
        return answer(msg, data);
    CCommandSender().Send(TO_REQUESTER, AC_SET_ABSOLUTE, address, AsyncInfo, data);
}

// A third keyer that is the mask bus has no lamp of its own: the one of the mask bus stands for it.
bool CAsyncDetector::isFaulty(int me, int source) const
{
    const auto isBad = [this](int bus) { return (own.busState[bus] & (ASYNC | NO_SIGNAL)) != 0; };
    const auto isMask = [this](int bus) { return (own.busState[bus] & MASK_BUS) != 0; };
    const auto isWithin = [source](int first, int last) { return source >= first && source <= last; };
    constexpr int KEY3 = 6, SPECIAL = 10, FOR_ALL = 4;  // the sources of all M/Es are those of the last one
    if (me < 0 || me > 4)
        return false;

    const int block = me * ME_BLOCK;
    if (isWithin(1, 2))
        return isBad(block + source - 1);
    // Key and fill share a lamp, so either one makes it faulty. Source 5 of M/E 1 gives 12 + 2 * 3
    // = 18, its third key, with the fill at 19. If 18 is a mask bus the answer here is false, and
    // source 77 reports it instead.
    if (isWithin(3, 6)) {
        const int key = block + 2 * (source - 2);
        return !(key == block + KEY3 && isMask(key)) && (isBad(key) || isBad(key + 1));
    }
    // Source 95 of M/E 2 gives 111 + 14 + 1 = 126. Source 97, the place of the fourth key on air,
    // is never reported.
    if (isWithin(94, 100))
        return source != 97 && isBad(ON_AIR + me * ON_AIR_BLOCK + source - 94);
    if (me != FOR_ALL)
        return false;
    if (isWithin(16, 66))
        return isBad(AUX + source - 16);
    // The third keyers of ME1 to ME3, at 18, 30 and 42, which count here only while they are mask
    // buses.
    if (isWithin(77, 79)) {
        const int key = (source - 76) * ME_BLOCK + KEY3;
        return isMask(key) && isBad(key);
    }
    // 80 to 83 are the first special bus of PP to ME3, 84 to 87 the second: source 85 gives 12 +
    // 10 + 1 = 23.
    return isWithin(80, 87) && isBad((source - 80) % 4 * ME_BLOCK + SPECIAL + (source - 80) / 4);
}

// --- for the shell -----------------------------------------------------------------------------------------------

std::string CAsyncDetector::nameOf(int bus)
{
    // Takes a place in the vector, 0 to 145. 126 is 15 past ON_AIR, which is block 2 and key 1:
    // ME2-OnAirKey2.
    static constexpr const char *ME[] = {"PP-", "ME1-", "ME2-", "ME3-", "MEh-"},
                                *BUS[] = {"BgdA", "BgdB",  "Key1", "Fill1", "Key2", "Fill2",
                                          "Key3", "Fill3", "Key4", "Fill4", "Spc1", "Spc2"},
                                *STORES[] = {"VideoStore", "MontProc1", "MontProc2"};
    if (bus < AUX) {
        const std::string name = std::string(ME[bus / ME_BLOCK]) + BUS[bus % ME_BLOCK];
        return bus >= AUX - 2 ? '(' + name + ')' : name;  // which the half M/E doesn't have
    }
    if (bus < AUX + 48)
        return "AUX-Aux" + std::to_string(bus - AUX + 1);
    if (bus < ON_AIR)
        return std::string("AUX-") + STORES[bus - AUX - 48];
    const int key = (bus - ON_AIR) % ON_AIR_BLOCK;
    return std::string(ME[(bus - ON_AIR) / ON_AIR_BLOCK]) +
           (key < 4 ? "OnAirKey" + std::to_string(key + 1) : "OnAirExtKey" + std::to_string(key - 3));
}

bool CAsyncDetector::OnShowState()
{
    io::printf("CAsyncDetector\n******************\nAsync busses :\n");
    for (int bus = 0; bus < BUSES; ++bus) {
        const u8 state = own.busState[bus];
        // Buses without any flag are left out; one with MASK_BUS alone is listed as OK.
        if (state == 0)
            continue;
        io::printf("  %-15.15s %s: ", nameOf(bus).c_str(), (state & MASK_BUS) != 0 ? "(MaskBus) " : "");
        if ((state & (ASYNC | NO_SIGNAL)) == 0)
            io::printf("OK\n");
        else
            io::printf("m_BusState=%02x async=%s input=%s\n", state, (state & ASYNC) != 0 ? "YES" : "NO",
                       (state & NO_SIGNAL) != 0 ? "NO" : "YES");
    }
    io::printf("***********************\n");
    return true;
}
