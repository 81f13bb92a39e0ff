// Text files on a log server: opening, writing and closing one sends datagrams, from which the server makes the file.
// The panel's own one, "NetLog.txt", follows its error log and the trace of its commands while it is started.

#pragma once

#include "platform/kernel/numbers.h"

#include <string>
#include <string_view>

class CNetLogFile {
public:
    enum Mode : int { MODE_1 = 1, MODE_2 = 2 };  // what the server makes of an older file of that name is its own

    CNetLogFile();
    ~CNetLogFile();
    CNetLogFile(const CNetLogFile&) = delete;
    CNetLogFile& operator=(const CNetLogFile&) = delete;

    bool Open(std::string_view name, Mode mode);  // a name of up to 20 characters
    void Close();
    int Write(std::string_view text);   // answers how many bytes were sent
    void skipBlock() { ++blockCount; }  // the server will miss one

    static bool Init(const char* server, int port = 0);  // 0: the usual one
    static void Show();

private:
    enum Status { NONE, OPEN, CLOSED, FAILED } status = NONE;
    enum Type : u8 { DATA = 0, CLOSE = 10 };  // an open has the number of its mode

    int send(u8 type, std::string_view data);

    std::string name;
    u32 fileId = 0, blockCount = 0;
    int bytesSent = 0;
};
