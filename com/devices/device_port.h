// A port to a device that the mainframe controls, with one of several protocols. The mainframe tells which protocols it
// knows, what the chosen one is called, and which options that one has. These are the rows of such a port:
//
//     {Type,       TEXT(E, type),    text(), "None", protocolName},
//     {OptionList, protocolOptions},
//     {SetOption,  AT(E, options),   anyBits, 0,     {unmarked}},

#pragma once

#include "com/devices/panel_menu.h"
#include "com/messages/keywords.h"

class DevicePort : public CPanelMenuIfc {
public:
    std::vector<std::string> GetProtocolList() const override { return protocols; }
    std::vector<Option> GetProtocolOptionInfo() const override { return options; }

    static void takeProtocol(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
    static void takeOptions(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
    static void answerProtocol(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);
    static void answerOptions(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);

protected:
    ~DevicePort() = default;
    void printProtocols(const char* title = "Protocols") const;
    // Without a mask of its own the host tells the one of all devices, which has nothing in it.
    void printOptions(u32 hostMask, u32 chosen, u8 version) const;

private:
    std::vector<std::string> protocols;
    std::vector<Option> options;
};

// Texts one after the other, each after a byte with its length. One that was cut is left out.
std::vector<std::string> takeTexts(Reader& data, int count);
void putTexts(std::vector<u8>& data, std::span<const std::string> texts);  // after their count

inline constexpr Special protocolName{
    .manner = silent, .actuate = DevicePort::takeProtocol, .answer = DevicePort::answerProtocol},
    protocolOptions{.actuate = DevicePort::takeOptions, .answer = DevicePort::answerOptions},
    // Of a device that has no choice: whatever is sent, its type stays.
    onlyProtocol{.manner = silent, .actuate = [](CMessageTarget&, CVideoObjectMsg&, const Keyword&) {}};
inline constexpr Rule anyBits = range(0, 0xFFFFFFFF);
