// Operators with their passwords and rights. The list lives as long as the panel runs. An administrator who has logged
// in from a device may change it from there.

#pragma once

#include "com/messages/messages.h"

#include <string>
#include <utility>
#include <vector>

class UserList {
public:
    static constexpr std::size_t MOST = 25, LONGEST_NAME = 32;  // a longer name or password counts up to there

    enum Right : u8 { UserAdministration = 8 };  // the other bits are the mainframe's
    enum LoginResult : u8 { UNKNOWN = 0, WRONG_PASSWORD = 1, GRANTED = 2 };
    // OTHER_USER: one of this name is there already, or none.
    enum ListResult : u8 { DONE = 0, REFUSED = 1, LIST_FULL = 2, OTHER_USER = 3, INSTALL_REFUSED = 255 };

    ListResult install(std::string_view name, std::string_view password, u8 rights);
    ListResult remove(std::string_view name);
    LoginResult login(std::string_view name, std::string_view password, u32 device);
    bool isAdministrator(std::string_view name, u32 device) const;
    std::size_t count() const { return users.size(); }

    void handle(const CVideoObjectMsg& msg);  // the system object's keywords 16 to 23

private:
    struct User {
        std::string name, passwordHash;
        u8 rights = 0;
        std::vector<u32> devices;  // from which the user has logged in
    };

    const User* find(std::string_view name) const;
    User* find(std::string_view name) { return const_cast<User*>(std::as_const(*this).find(name)); }
    ListResult install(const CVideoObjectMsg& msg);
    void answerInstall(const CVideoObjectMsg& msg, ListResult result) const;
    void changePassword(const CVideoObjectMsg& msg);
    void changeRights(const CVideoObjectMsg& msg);

    std::vector<User> users;
};
