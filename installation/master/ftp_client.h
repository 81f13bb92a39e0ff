// Copies files to and from the FTP server of another device. It works in the server's directory "/flash", into which it
// changes before every operation. Only one operation of all clients runs at a time.

#pragma once

#include "platform/kernel/kernel.h"

#include <string>

class CUniFtp {
public:
    bool Connect(const char* newHost, const char* newUser, const char* newPassword);
    bool Close();
    bool Put(const char* localPath, const char* remotePath);
    bool PutWithRetries(const char* localPath, const char* remotePath);
    bool Get(const char* remotePath, const char* localPath);
    bool MkDir(const char* remotePath);
    void State() const;
    static void Info();

    void Break();  // from another task: whatever runs now fails at once

    bool isLoginRefused() const { return isRefused; }  // by the last server, which has another password
    // False when the server says that this directory's volume can't hold so much, even when it is empty.
    bool HasRoom(const char* directory, u64 bytes);

private:
    bool open(const char* command, const std::string& name, const std::string& directory);
    bool openActive(const char* command, const std::string& name);
    bool enter(const std::string& directory);
    bool transfer(int from, int to, const char* file, const char* shortWrite);
    void closeData();
    void closeAll();

    int control = -1, data = -1;
    bool isRefused = false;
    int retryDelay = 400, maxRetries = 10;  // ticks, attempts in passive mode
    std::string host, user, password;
};
