#include "com/devices/machine_port.h"

#include "com/core/text.h"
#include "platform/io/io.h"

#include <algorithm>

const KeywordTable& CVtrCtl::keywords()
{
    using E = TVtrCtlEnvironment;
    // clang-format off
    static constexpr Keyword own[] = {
        {Port,       AT(E, port),    range(0, 15)},
        {Delay,      AT(E, delay),   range(0, 255), 6},
        {Type,       TEXT(E, type),  text(), "None", protocolName},
        {OptionList, protocolOptions},
        {SetOption,  AT(E, options), anyBits, 0,     {unmarked}},
    };
    // clang-format on
    static constexpr auto rows =
        joined(own, joined(withLetter('-', transportRows(), {TrackBall, TransportTBar, Goto, AutoCue}), fileRows()));
    static constexpr KeywordTable table(records<TVtrCtlOperational, E>(), rows, ClearClipList, usual, byRecord);
    return table;
}

int CVtrCtl::SaveExtra(std::span<u8> to) const
{
    const auto kept = marks();
    if (to.size() < kept.size())
        return 0;
    std::ranges::copy(kept, to.begin());
    return static_cast<int>(kept.size());
}

int CVtrCtl::RecallExtra(std::span<const u8> stored, unsigned modifiers)
{
    const auto live = marks();
    if (stored.size() != MARKS_SIZE || live.empty())
        return CVideoObject::RecallExtra(stored, modifiers);  // the whole state, from a file
    std::ranges::copy(stored, live.begin());
    feedbackBits.Set(InMark);
    feedbackBits.Set(OutMark);
    markToShow(0);
    return static_cast<int>(stored.size());
}

unsigned CVtrCtl::CheckExtra(std::span<u8> stored, bool andInit)
{
    if (stored.size() != MARKS_SIZE)
        return CVideoObject::CheckExtra(stored, andInit);
    TVtrCtlOperational whole = transport();
    std::ranges::copy(stored, &whole.hasInMark);
    const unsigned result = CVideoObject::CheckExtra({reinterpret_cast<u8*>(&whole), sizeof whole}, andInit);
    std::copy_n(&whole.hasInMark, MARKS_SIZE, stored.begin());
    return result;
}

bool CVtrCtl::OnShowState()
{
    constexpr u32 HOST_OPTIONS = 0xE0000000;
    const TVtrCtlEnvironment& settings = record<TVtrCtlEnvironment>();
    const std::string_view type = textIn(settings.type);
    printTransport();
    io::printf("\n----------------- Environment -----------------------\n %p type = %d %.*s, port = %d, delay = %d",
               static_cast<const void*>(&settings), static_cast<int>(type.size()), static_cast<int>(type.size()),
               type.data(), settings.port, settings.delay);
    printOptions(HOST_OPTIONS, settings.options, settings.optionsVersion);
    printProtocols();
    return true;
}
