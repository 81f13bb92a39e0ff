// How many messages an object handles: on its own, through the dispatcher, and 40 of them in a datagram.

#include "com/core/database.h"
#include "com/messages/dispatcher.h"
#include "com/model/crossbar.h"

#include <benchmark/benchmark.h>

// The first byte holds the action in its upper three bits and, below them, 7 as the number of
// bytes that follow. The three bytes not listed are zero.
static constexpr std::array<u8, 8> PROGRAM{AC_ANSWER << 5 | 7, CD_PP, 1, CCrossbar::SetProgram, 5};

static void objectHandlesAMessage(benchmark::State& state)
{
    const PVideoObject crossbar = CDataBase::GetInstance()->GetEntryVideoObject({CD_PP, 1});
    for (auto _ : state) {
        CVideoObjectMsg msg;
        // takeMessage gets the span by reference, so each round starts with a new one over the
        // whole message.
        std::span<const u8> left = PROGRAM;
        takeMessage(left, msg);
        msg.bfd.actuate = msg.bfd.drive = true;
        crossbar->ParseMessage(msg);
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(objectHandlesAMessage);

static void dispatcherDeliversADatagram(benchmark::State& state)
{
    std::vector<u8> datagram;
    for (int i = 0; i < state.range(0); ++i)
        datagram.insert(datagram.end(), PROGRAM.begin(), PROGRAM.end());
    for (auto _ : state)
        CMsgDispatcher::GetInstance()->DispatchMsg(datagram);
    // Messages are counted, not datagrams: with 40 in one, a round adds 40, which keeps both rates
    // comparable.
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(dispatcherDeliversADatagram)->Arg(1)->Arg(40);
