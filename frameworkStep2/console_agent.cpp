// A party of the message kernel for the console: an engineer sends messages to any end point and sees what comes back.
#include "frameworkStep2/contents.h"
#include "frameworkStep2/kernel.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <map>

namespace {

class ConsoleMta {
public:
    void Init();
    void Run();

private:
    static constexpr std::size_t MOST = 255;

    void HandleInputFromUser(std::string command);
    void SendMsg(const CsmAddr& dest, std::vector<u8> data);
    void RcvMsg(CsmMsg& msg);

    CsmMsn mailbox;
    CsmAddr ownAddress, destination;
    std::map<unsigned, std::vector<u8>> predefined;
    bool quit = false;
};

void PrintHelp()
{
    io::printf("\nUse this MTA exchange messages with any other address in\nthe CSM system."
               "\nUse the following commands while this MTA is active:\n"
               "--> All commands are terminated with a \";\" character"
               "\n \"Announce\" to annouce the console MTA to rest of CSM"
               "\n\t This will get a CSM address so we can send and receive msgs"
               "\n \"FindAddr=\" followed by name of connection-end-point in ASCII"
               "\n\t then use that address in the SendMsg <address> field"
               "\n \"SendMsg(address)=\" followed by hex bytes separated by commas"
               "\n \"SendMsg(#msg number)\" to send a predefined message"
               "\n \"DefMsg(msg#)=\" followed by hex bytes separated by commas"
               "\n\"H\" to get help with commands. You'll get this message.\n\"Q\" to quit the Console MTA."
               "\n> Use the following commands when this MTA is not active:\n"
               "\n\"StartConsoleMta\" starts up the console MTA again\n\n So, what do you want to do?\n");
}

void ConsoleMta::Init()
{
    mailbox.Activate();
    if (mailbox.RegisterCep("/mta/serial/console", ownAddress, CepType{}, CepProtocol{}, 0) != RV_OK)
        io::printf("\n*****ERROR:Could not register Console MTA CEP");
}

// What has come is shown before each command.
void ConsoleMta::Run()
{
    io::printf("\nConsole MTA is running");
    PrintHelp();
    char line[1100];
    while (!quit && std::fgets(line, sizeof line, io::standard(0))) {
        while (CsmMsg* const msg = mailbox.GetNextMsg()) {
            RcvMsg(*msg);
            msg->Release();
        }
        const std::string command(line, std::strcspn(line, ";\r\n"));
        if (!command.empty())
            HandleInputFromUser(command);
    }
}

void ConsoleMta::HandleInputFromUser(std::string command)
{
    unsigned number = 0;
    const std::size_t equals = command.find('=');
    const char* const value = equals == command.npos ? "" : command.c_str() + equals + 1;
    if (command == "Q" || command == "q") {
        io::printf("\nQuitting");
        quit = true;
    } else if (command == "H" || command == "h") {
        PrintHelp();
    } else if (command == "Announce") {
        io::printf("\n0x%8.8X", ownAddress.GetAddr());
    } else if (command.starts_with("FindAddr=")) {
        if (CsmResolveCepByName(value, destination) == RV_OK)
            io::printf("\n0x%8.8X", destination.GetAddr());
    } else if (std::sscanf(command.c_str(), "DefMsg(%u)=", &number) == 1 && *value) {
        predefined[number] = readHex(value);
    } else if (std::sscanf(command.c_str(), "SendMsg(#%u)", &number) == 1) {
        SendMsg(destination, predefined[number]);
    } else if (std::sscanf(command.c_str(), "SendMsg(%x)=", &number) == 1) {
        SendMsg({u8(number >> 24), u8(number >> 16), u16(number)}, readHex(value));
    } else {
        io::printf("\nI don't know what that is. Try again\n");
    }
}

void ConsoleMta::SendMsg(const CsmAddr& dest, std::vector<u8> data)
{
    data.resize(std::min(data.size(), MOST));
    CsmMsg* const msg = mailbox.NeedNewMsg();
    if (msg) {
        msg->SetCode(1);
        msg->SetAddr(dest, ownAddress, ownAddress);
    }
    if (!msg || mailbox.SendOrRelease(msg, data) != RV_OK) {
        io::printf("\nConsole Mta Send msg failed\n");
        return;
    }
    io::printf("\nConsole Mta sent msg to::0x%2.2x:%2.2x:%4.4x", dest.GetDomain(), dest.GetNode(), dest.GetCep());
}

void ConsoleMta::RcvMsg(CsmMsg& msg)
{
    const CsmAddr& from = msg.GetSourceAddr();
    io::printf("\nConsole Mta rcvd msg from:0x%2.2x:%2.2x:%4.4x", from.GetDomain(), from.GetNode(), from.GetCep());
    DumpCsmMsg(&msg);
}

void ConsoleMtaMain(SEM_ID hasInput)
{
    io::taskStdSet(0, 0);
    semGive(hasInput);
    io::printf("\n--------------------------------------------------------"
               "\n Wilkommen to the Console Message Transport Agent");
    ConsoleMta agent;
    agent.Init();
    agent.Run();
    io::printf("The Console Mta application is going away. Aghhhhh!\n");
    io::taskStdSet(0, -1);
}

int StartConsoleMta()
{
    const SEM_ID hasInput = semBCreate(SEM_Q_FIFO, SEM_EMPTY);  // else the shell may take the next line
    const int task = taskSpawn("tCnsleMta", 95, 0, 10000, ConsoleMtaMain, hasInput);
    if (task == ERROR)
        io::printf("taskspawn of CnsleMta failed\n");
    else
        semTake(hasInput, WAIT_FOREVER);
    semDelete(hasInput);
    return task;
}
SHELL_COMMAND(StartConsoleMta);

}  // namespace
