/*
 * Moves a port's protocol names and options between messages and the port itself. The take
 * handlers replace what the port holds with what an answer brings, and the answer handlers send it
 * out in the same layout, so both sides must change together. Being static, the handlers find the
 * port by a dynamic_cast of the object, and an object that is no DevicePort is left as it was.
 */
#include "com/devices/device_port.h"

#include "com/core/text.h"
#include "platform/io/io.h"

std::vector<std::string> takeTexts(Reader& data, int count)
{
    std::vector<std::string> texts;
    // The length byte must be smaller than what is left, itself included: a length of 3 needs 4
    // bytes, and with 3 left the loop ends.
    while (std::ssize(texts) < count && !data.rest().empty() && data.rest()[0] < data.rest().size())
        texts.emplace_back(data.takeText());
    return texts;
}

void putTexts(std::vector<u8>& data, std::span<const std::string> texts)
{
    // The count has one byte, so 255 texts are the most it can tell.
    data.push_back(static_cast<u8>(texts.size()));
    for (const std::string& text : texts)
        putText(data, text);
}

// The answer begins with what it tells.
enum : u8 { CHOSEN, ALL };

void DevicePort::takeProtocol(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    auto* const port = dynamic_cast<DevicePort*>(&object);
    Reader data(msg.data);
    u8 what = 0, count = 0;
    if (msg.argumentClass != AC_ANSWER || port == nullptr || !data.take(what) || !data.take(count))
        return;
    if (what == ALL)
        port->protocols = takeTexts(data, count);
    else if (what == CHOSEN && !data.rest().empty())
        storeText(object.bytes(row.field), data.takeText());
}

void DevicePort::answerProtocol(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row)
{
    const auto* const port = dynamic_cast<const DevicePort*>(&object);
    if (port == nullptr)
        return;
    std::vector<u8> all{ALL}, chosen{CHOSEN};
    putTexts(all, port->protocols);
    // The chosen name goes out as a list of one, so that a count precedes it as takeProtocol
    // expects.
    putTexts(chosen, std::array{std::string(textIn(object.bytes(row.field)))});
    object.answer(msg, all);
    object.answer(msg, chosen);
}

void DevicePort::takeOptions(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&)
{
    constexpr std::size_t LONGEST = 63;
    auto* const port = dynamic_cast<DevicePort*>(&object);
    if (msg.argumentClass != AC_ANSWER || port == nullptr)
        return msg.refuse();
    Reader data(msg.data);
    // Cleared after the message has been accepted, so a refused one leaves the old options.
    port->options.clear();
    for (int left = data.take<u8>(); left > 0 && data.rest().size() >= 2; --left) {
        const u8 bit = data.take<u8>();
        const std::size_t length = data.rest()[0];
        const std::string_view name = data.takeText();
        // A name shorter than its length byte was cut by the end of the data and is left out; one
        // beyond 63 characters is kept but shortened.
        if (name.size() == length)
            port->options.push_back({bit, std::string(name.substr(0, LONGEST))});
    }
}

void DevicePort::answerOptions(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword&)
{
    const auto* const port = dynamic_cast<const DevicePort*>(&object);
    if (port == nullptr)
        return;
    std::vector<u8> data{static_cast<u8>(port->options.size())};
    for (const auto& [bit, name] : port->options) {
        data.push_back(bit);
        putText(data, name);
    }
    object.answer(msg, data);
}

void DevicePort::printProtocols(const char* title) const
{
    io::printf("%s (%p):\n%s", title, static_cast<const void*>(protocols.data()), protocols.empty() ? " none\n" : "");
    for (int i = 0; const std::string& name : protocols)
        io::printf("prot %d: %s\n", i++, name.c_str());
}

void DevicePort::printOptions(u32 hostMask, u32 chosen, u8 version) const
{
    io::printf("\nProtocol Option Stuff:\nInterface Version  : %02d\nOptions Version    : %02d\n"
               "Host Option Mask   : %08x\n%sSelected Options   : %08x\n",
               1, version, hostMask, hostMask == 0 ? "Overall Option Mask: 00000000\n" : "", chosen);
    for (int i = 0; const auto& [bit, name] : options)
        io::printf("  Option %02d: bit: %02d, name: %s\n", i++, bit, name.c_str());
}
