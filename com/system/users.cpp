#include "com/system/users.h"

#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/system/system.h"
#include "platform/kernel/host.h"

#include <crypt.h>

#include <algorithm>

static std::string_view cut(std::string_view text) { return text.substr(0, UserList::LONGEST_NAME); }

// --- passwords: only a salted hash is kept -------------------------------------------------------------------------

// With the hash of an earlier call as the setting it answers the same hash for the same password.
static std::string hashOf(std::string_view password, const char* setting)
{
    const std::string phrase(cut(password));
    const auto data = std::make_unique<crypt_data>();
    const char* const hash = kernel::hostCall([&] { return crypt_r(phrase.c_str(), setting, data.get()); });
    return hash != nullptr && hash[0] != '*' ? hash : "";
}

static std::string newHashOf(std::string_view password)
{
    constexpr unsigned long COST = 3;  // 5 ms: the panel's keys wait for the model meanwhile
    char setting[CRYPT_GENSALT_OUTPUT_SIZE];
    const char* const made = crypt_gensalt_rn("$y$", COST, nullptr, 0, setting, sizeof setting);
    return made != nullptr ? hashOf(password, setting) : "";
}

static bool isPassword(std::string_view password, const std::string& hash)
{
    return !hash.empty() && hashOf(password, hash.c_str()) == hash;
}

// --- the list ----------------------------------------------------------------------------------------------------

const UserList::User* UserList::find(std::string_view name) const
{
    const auto user = std::ranges::find(users, cut(name), &User::name);
    return user != users.end() ? &*user : nullptr;
}

UserList::ListResult UserList::install(std::string_view name, std::string_view password, u8 rights)
{
    if (users.size() >= MOST)
        return LIST_FULL;
    if (find(name) != nullptr)
        return OTHER_USER;
    User user{std::string(cut(name)), newHashOf(password), rights, {}};
    if (user.name.empty() || user.passwordHash.empty())
        return INSTALL_REFUSED;
    users.push_back(std::move(user));
    return DONE;
}

UserList::ListResult UserList::remove(std::string_view name)
{
    return std::erase_if(users, [&](const User& user) { return user.name == cut(name); }) > 0 ? DONE : OTHER_USER;
}

UserList::LoginResult UserList::login(std::string_view name, std::string_view password, u32 device)
{
    User* const user = find(name);
    if (user == nullptr)
        return UNKNOWN;
    if (!isPassword(password, user->passwordHash))
        return WRONG_PASSWORD;
    if (std::ranges::count(user->devices, device) == 0)
        user->devices.push_back(device);
    return GRANTED;
}

bool UserList::isAdministrator(std::string_view name, u32 device) const
{
    const User* const user = find(name);
    return user != nullptr && (user->rights & UserAdministration) != 0 && std::ranges::count(user->devices, device) > 0;
}

// --- messages ----------------------------------------------------------------------------------------------------

void UserList::handle(const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    if (msg.kw == CSystem::LoginUser) {
        const std::string_view name = data.takeText();
        login(name, data.takeText(), msg.sender);
    }
    if (msg.kw == CSystem::InstallUser)
        answerInstall(msg, install(msg));
    if (msg.kw == CSystem::ChangePassword)
        changePassword(msg);
    if (msg.kw == CSystem::ChangePrivilege)
        changeRights(msg);
    if (msg.kw == CSystem::DeinstallUser && isAdministrator(data.takeText(), msg.sender))
        remove(data.takeText());
}

// Name and password end with a zero.
UserList::ListResult UserList::install(const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    if (!isAdministrator(data.takeText(), msg.sender))
        return INSTALL_REFUSED;
    const std::string_view name = data.takeText();
    data.take<u8>();
    const std::string_view password = data.takeText();
    data.take<u8>();
    u8 rights = 0;
    return data.take(rights) ? install(name, password, rights) : INSTALL_REFUSED;
}

static void answer(const CVideoObjectMsg& msg, u8 kw, std::span<const u8> data)
{
    CCommandSender().SendTo(ADDR_GIVEN, 0, AC_ANSWER, msg.destination, kw, data);
}

// With the newest user, whoever that is.
void UserList::answerInstall(const CVideoObjectMsg& msg, ListResult result) const
{
    std::array<u8, 3 + LONGEST_NAME> data;
    Writer writer(data);
    writer.put(static_cast<u8>(result));
    writer.putText(users.empty() ? "" : users.back().name);
    writer.put(users.empty() ? u8{0} : users.back().rights);
    answer(msg, CSystem::InstallUserAck, writer.written());
}

// The answer repeats the request.
static void echo(const CVideoObjectMsg& msg, std::size_t length)
{
    constexpr std::size_t LONGEST = 46;
    if (length > LONGEST)
        SYSTEM_ERROR("Return message too long\n");
    else
        answer(msg, msg.kw, msg.data.first(std::min(length, msg.data.size())));
}

void UserList::changePassword(const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    User* const user = find(data.takeText());
    const std::string_view oldPassword = data.takeText();
    if (user == nullptr || data.rest().empty() || !isPassword(oldPassword, user->passwordHash))
        return;
    if (std::string hash = newHashOf(data.takeText()); !hash.empty())
        user->passwordHash = std::move(hash);
    echo(msg, msg.data.size() - data.rest().size());
}

void UserList::changeRights(const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    const bool isAllowed = isAdministrator(data.takeText(), msg.sender);
    User* const user = find(data.takeText());
    const bool isDone = isAllowed && user != nullptr && data.take(user->rights);
    echo(msg, isDone ? msg.data.size() - data.rest().size() : 1);
}
