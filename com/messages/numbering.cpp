#include "com/messages/numbering.h"

#include "com/logs/error_log.h"
#include "platform/io/io.h"

// --- all of them -------------------------------------------------------------------------------------------------

bool CContinuityCheck::OnShowState()
{
    for (const CObject* object = GetFirstObject(); object; object = object->GetNextObject())
        if (const auto* check = dynamic_cast<const CContinuityCheck*>(object))
            check->ShowInfo();
    return true;
}

// --- the sender --------------------------------------------------------------------------------------------------

const NumberingCommand& CMessageGenerate::GetNextMessage()
{
    next.number = next.number + 1;
    traceFrom(2, "\n%s, MSGNR=%08x", "GetNextMessageData", static_cast<unsigned>(next.number));
    return next;
}

void CMessageGenerate::ShowInfo() const
{
    io::printf("\n\n%s", "int CMessageGenerate::ShowInfo ()");
    io::printf("\n   ID=%08x, MSGNR=%08x, CMD   =%08x\n", static_cast<unsigned>(next.stream),
               static_cast<unsigned>(next.number), static_cast<unsigned>(next.command));
}

// --- the receiver ------------------------------------------------------------------------------------------------

void CMessageCheck::Evaluate(u32 key, u32 command, u32 value)
{
    traceFrom(2, "\n%s", "Evaluate");
    if (command == EVALUATE)
        traceFrom(2, ", received MSGNR=%08x, Id=%08x", value, key);
    const auto found = streams.find(key);
    if (found == streams.end()) {
        if (command == EVALUATE)
            begin(key, value);
        return;
    }
    Stream& stream = found->second;
    switch (command) {
    case EVALUATE:
        count(key, stream, value);
        break;
    case SET_STEP:
        stream.step = value;
        break;
    case REPORT_ALL:
        stream.reportsAll = (value & 0xFF) != 0;
        break;
    case FORGET:
        streams.erase(found);
        break;
    }
}

// The first number of a stream is its start, never a gap. Anybody can begin as many as he likes, so the one that has been
// silent for longest makes room.
void CMessageCheck::begin(u32 key, u32 number)
{
    constexpr std::size_t MOST_STREAMS = 256;
    if (streams.size() == MOST_STREAMS)
        streams.erase(std::ranges::min_element(streams, {}, [](const auto& each) { return each.second.heardAt; }));
    streams[key] = {.last = number, .heardAt = ticksUp()};
}

// A repeated or lower number is a sender that began anew, and so is a big jump.
void CMessageCheck::count(u32 key, Stream& stream, u32 number)
{
    constexpr u32 MOST_LOST = 15;
    const u32 last = std::exchange(stream.last, number);
    stream.heardAt = ticksUp();
    if (last + stream.step == number && !stream.reportsAll)
        return;
    if (number <= last || number - last > MOST_LOST) {
        stream.lost = 0;
        return;
    }
    stream.lost += number - last - 1;
    SYSTEM_ERROR("Message failed");
    CErrorBox::GetInstance()->WriteToLogFile("\n   ipid= %08x, old=%08x, new=%08x, SumLost=%08x step=%04x\n", key, last,
                                             number, stream.lost, stream.step);
}

static const char* nameOf(u32 stream)
{
    switch (stream & 0xFFFF) {
    case 0x3501:
        return "MF_MULTICAST ";
    case 0x3521:
        return "CP_BUTTON_CMD";
    case 0x3522:
        return "CP_MAKRO_CMD ";
    default:
        return "";
    }
}

void CMessageCheck::ShowInfo() const
{
    io::printf("\n%s", "int CMessageCheck::ShowInfo ()");
    for (const auto& [key, stream] : streams)
        io::printf("\n   %s, id=%08x, msgnr=%08x, SumLost=%08x\n", nameOf(key), key, stream.last, stream.lost);
}
