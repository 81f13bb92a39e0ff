// The board's FTP server, for installations: one user, and the flash volumes only, or the disk and recorder of a
// mainframe. A session's task hears commands and answers them; a file moves in a task beside it, so that a transfer can
// be given up.
//
// Clients lose their power or never read, and anybody can connect. So every wait for a client ends, and when all places
// are taken, a new caller gets the place of the session that has been silent longest, if it was for long.
#include "platform/net/ftp.h"
#include "platform/net/servers.h"

#include "platform/kernel/job.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <map>
#include <sys/stat.h>

namespace net {
namespace {

constexpr int PRIORITY = 150;
constexpr std::size_t MOST_SESSIONS = 8;
constexpr int IDLE_SECONDS = 900;
constexpr int PATIENCE_SECONDS = 30;  // with a client that takes no answer, or neither sends nor takes data
constexpr int LOGIN_SECONDS = 5;      // in which nobody else gets his place
constexpr int END_TICKS = 10;         // in which both connections of a client end that dies
constexpr int PIECE = 16384;
constexpr std::string_view VOLUMES[] = {"flash", "flash0", "flash1", "flash2", "flash3",
                                        "hd0",   "pix",    "clips",  "stills"};

class Session;

struct Server {
    std::string user, password;
    std::vector<Session*> sessions;  // that have a place
};

Server& server()
{
    static auto& boards = *new std::map<int, Server>;
    return boards[taskHostGet()];
}

int patience() { return PATIENCE_SECONDS * sysClkRateGet(); }

bool say(Socket& control, std::string text)
{
    text += "\r\n";
    const int size = static_cast<int>(text.size());
    return control.write(text.data(), size) == size;
}

// One file on its way. It replaces an old one only when it has arrived whole.
struct Carriage {
    std::shared_ptr<Socket> control;
    std::shared_ptr<Socket> data;  // listening in passive mode
    sockaddr_in client{};          // its place in active mode
    std::string file;
    std::unique_ptr<io::Draft> draft;  // of a file that is stored
    io::Descriptor fd;
    s64 movedAt = ticksUp();
    bool givenUp = false;
    bool isRefused = false;  // by the volume, which is full
    bool done = false;

    bool open()
    {
        if (file.empty())
            return false;
        fd = io::Descriptor(draft ? io::open(draft->path(), O_WRONLY | O_CREAT | O_TRUNC)
                                  : io::open(file.c_str(), O_RDONLY));
        return fd >= 0;
    }

    bool connect()
    {
        if (!data) {
            data = socketMake(SOCK_STREAM);
            data->patienceTicks = patience();
            return data->connect(client) == 0;
        }
        std::shared_ptr<Socket> caller;
        if (!data->waitReadable(patience()) || data->accept(caller) != 0 ||
            caller->remote.sin_addr.s_addr != client.sin_addr.s_addr)
            return false;
        data = std::move(caller);
        data->patienceTicks = patience();
        return true;
    }

    bool move()
    {
        char piece[PIECE];
        for (;;) {
            const int count = draft ? data->read(piece, PIECE) : io::read(fd, piece, PIECE);
            if (count <= 0 || givenUp)
                return count == 0 && !givenUp;
            if ((draft ? io::write(fd, piece, count) : data->write(piece, count)) != count) {
                isRefused = draft != nullptr;
                return false;
            }
            movedAt = ticksUp();
        }
    }

    // The end of the data is the end of a stored file only while its sender is there.
    bool isSenderThere() const
    {
        taskDelay(END_TICKS);
        return !givenUp;
    }

    // A client tries again what isn't refused for good, and may then send only the rest of a file.
    const char* run()
    {
        if (!connect())
            return "425 no data connection";
        const bool moved = move() && (!draft || isSenderThere());
        const bool closed = fd.close() == 0;
        if (!moved && !isRefused)
            return "426 broken off";
        if (!draft)
            return "226 sent";
        return moved && closed && draft->place() == 0 ? "226 stored" : "552 the file cannot be written";
    }

    // Nothing is held any longer, on the disk neither: the session may go on for long.
    void end()
    {
        if (data)
            data->shutdown();
        fd.close();
        draft.reset();
        done = true;
    }
};

void carry(Carriage& carriage)
{
    const char* reply = carriage.run();
    carriage.end();
    say(*carriage.control, reply);
}

class Session {
public:
    explicit Session(std::shared_ptr<Socket> talk) : control(std::move(talk))
    {
        control->patienceTicks = patience();
        home.sessions.push_back(this);
    }
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;
    ~Session() { end(); }

    // Its task ends soon after; the place is free at once.
    void end()
    {
        if (busy())
            giveUp();
        control->shutdown();
        std::erase(home.sessions, this);
    }

    // Whoever has the most of it is the first to go, if he may: of those who are silent for too long, one who has not
    // logged in.
    struct Silence {
        bool isTooLong, isStranger;
        s64 ticks;
        auto operator<=>(const Silence&) const = default;
    };
    Silence silence() const
    {
        const s64 ticks = ticksSince(busy() ? std::max(heardAt, carriage->movedAt) : heardAt);
        return {ticks >= (loggedIn ? patience() : LOGIN_SECONDS * sysClkRateGet()), !loggedIn, ticks};
    }

    void run()
    {
        open = say(*control, "220 ready");
        for (std::string line; open;) {
            if (!lineRead(line))
                return;
            const std::size_t space = std::min(line.find(' '), line.size());
            std::string command = line.substr(0, space);
            std::ranges::transform(command, command.begin(), [](char c) { return c >= 'a' && c <= 'z' ? c - 32 : c; });
            const std::string reply = answer(command, line.substr(std::min(space + 1, line.size())));
            if (!reply.empty())
                open &= say(*control, reply);
            // Whoever has no password neither keeps his place by many commands nor the processor from others.
            if (loggedIn)
                heardAt = ticksUp();
            taskDelay(loggedIn ? 0 : 1);
        }
    }

private:
    struct Command {
        const char* name;
        const char* (Session::*run)(const std::string& argument);
        bool loginFirst;
    };
    static const Command commands[];

    bool busy() const { return carriage && !carriage->done; }

    bool lineRead(std::string& line)
    {
        while (!ftp::lineRead(*control, line, IDLE_SECONDS))
            if (!busy() || control->readable())
                return false;
        return true;
    }

    // Nothing when a transfer has begun: its own task answers at the end.
    const char* answer(const std::string& name, const std::string& argument);

    void giveUp()
    {
        carriage->givenUp = true;
        if (carriage->data)
            carriage->data->shutdown();
    }

    // Some clients log in anew after a failure and leave the old connections open. Half a file of theirs must not lie
    // beside the whole one.
    void endEarlier(const std::string& file) const
    {
        for (Session* const each : home.sessions)
            if (each != this && each->busy() && each->carriage->draft != nullptr && each->carriage->file == file &&
                each->control->remote.sin_addr.s_addr == control->remote.sin_addr.s_addr)
                each->giveUp();
    }

    // The path that a name means, or nothing when it leaves the volumes that are served.
    std::string path(std::string name) const
    {
        std::ranges::replace(name, '\\', '/');
        while (name.size() > 1 && name.ends_with('/'))
            name.pop_back();
        if (!name.starts_with('/'))
            name = directory + "/" + name;
        const std::string volume = name.substr(1, name.find('/', 1) - 1);
        const bool shown = std::ranges::find(VOLUMES, volume) != std::end(VOLUMES);
        return shown && io::pathOk(name) ? name : std::string();
    }

    const char* user(const std::string& name)
    {
        userNamed = name == home.user;
        loggedIn = false;
        return "331 password, please";
    }

    const char* pass(const std::string& password)
    {
        loggedIn = userNamed && password == home.password;
        if (loggedIn)
            return "230 logged in";
        taskDelay(sysClkRateGet());  // nobody tries many
        open = ++refusals < 3;
        return "530 refused";
    }

    const char* type(const std::string& kind)
    {
        return kind.starts_with('I') || kind.starts_with('i') ? "200 binary" : "504 binary only";
    }

    const char* changeDirectory(const std::string& name)
    {
        struct stat found;
        const std::string wanted = path(name);
        if (wanted.empty() || io::stat(wanted.c_str(), &found) != 0 || !S_ISDIR(found.st_mode))
            return "550 there is no such directory";
        directory = wanted;
        return "250 done";
    }

    const char* makeDirectory(const std::string& name)
    {
        const std::string wanted = path(name);
        return !wanted.empty() && io::mkdir(wanted.c_str()) == 0 ? "257 done" : "550 refused";
    }

    const char* remove(const std::string& name)
    {
        const std::string wanted = path(name);
        return !wanted.empty() && io::unlink(wanted.c_str()) == 0 ? "250 done" : "550 refused";
    }

    const char* passive(const std::string&)
    {
        data = socketMake(SOCK_STREAM);
        if (data->listen() != 0)
            return "425 no port";
        client = control->remote;
        text = "227 passive (" + ftp::placeText(socketAddress(control->owner.address, data->port)) + ")";
        return text.c_str();
    }

    // Only to the client itself: the board is no relay into its network.
    const char* active(const std::string& place)
    {
        data = nullptr;
        const bool good = ftp::placeRead(place, client) && ntohs(client.sin_port) >= 1024;
        client.sin_addr = control->remote.sin_addr;
        placeKnown = good;
        return good ? "200 done" : "501 no such place";
    }

    const char* store(const std::string& name) { return transfer(name, true); }
    const char* retrieve(const std::string& name) { return transfer(name, false); }

    const char* transfer(const std::string& name, bool storing)
    {
        if (busy() || (!data && !placeKnown))
            return "425 no data connection";
        auto next = std::make_shared<Carriage>();
        next->control = control;
        next->data = std::move(data);
        next->client = client;
        next->file = path(name);
        if (storing && !next->file.empty()) {
            endEarlier(next->file);
            next->draft = std::make_unique<io::Draft>(next->file.c_str());
        }
        data = nullptr;
        placeKnown = false;
        if (!next->open())
            return storing ? "553 the file cannot be written" : "550 there is no such file";
        // The client may wait for this before it lets itself be connected.
        say(*control, "150 now");
        carriage = next;
        if (taskSpawnJob("tFtpdData", PRIORITY, 60000, [next] { carry(*next); }) != ERROR)
            return "";
        next->end();
        return "451 no task";
    }

    const char* abort(const std::string&)
    {
        if (busy())
            giveUp();
        return "226 given up";
    }

    // Asked before a volume is emptied for what comes, so that what lies on it doesn't count.
    const char* allocate(const std::string& bytes)
    {
        struct statfs volume;
        s64 wanted = 0;
        const bool isNumber = std::from_chars(bytes.data(), bytes.data() + bytes.size(), wanted).ec == std::errc();
        if (!isNumber || wanted < 0 || io::statfs(directory.c_str(), &volume) != 0)
            return "501 no such size";
        return wanted / volume.f_bsize < s64(volume.f_blocks) ? "200 there is room" : "452 the volume is too small";
    }

    const char* nothing(const std::string&) { return "200 here"; }

    const char* quit(const std::string&)
    {
        carriage = nullptr;  // it goes on: he stands behind what he has sent
        open = false;
        return "221 goodbye";
    }

    Server& home = server();
    const std::shared_ptr<Socket> control;
    std::shared_ptr<Socket> data;
    std::shared_ptr<Carriage> carriage;
    sockaddr_in client{};
    std::string directory = "/flash";
    std::string text;
    bool placeKnown = false;
    bool userNamed = false;
    bool loggedIn = false;
    bool open = true;
    int refusals = 0;
    s64 heardAt = ticksUp();
};

// clang-format off
const Session::Command Session::commands[] = {
    {"USER", &Session::user,            false},
    {"PASS", &Session::pass,            false},
    {"QUIT", &Session::quit,            false},
    {"NOOP", &Session::nothing,         true},
    {"TYPE", &Session::type,            true},
    {"CWD",  &Session::changeDirectory, true},
    {"MKD",  &Session::makeDirectory,   true},
    {"DELE", &Session::remove,          true},
    {"PASV", &Session::passive,         true},
    {"PORT", &Session::active,          true},
    {"ALLO", &Session::allocate,        true},
    {"STOR", &Session::store,           true},
    {"RETR", &Session::retrieve,        true},
    {"ABOR", &Session::abort,           true},
};
// clang-format on

const char* Session::answer(const std::string& name, const std::string& argument)
{
    for (const Command& command : commands)
        if (name == command.name)
            return command.loginFirst && !loggedIn ? "530 log in first" : (this->*command.run)(argument);
    return "502 not known";
}

// Nobody loses his place while he uses it.
bool makePlace()
{
    const auto& sessions = server().sessions;
    if (sessions.size() < MOST_SESSIONS)
        return true;
    Session& silent = **std::ranges::max_element(sessions, {}, &Session::silence);
    if (!silent.silence().isTooLong)
        return false;
    silent.end();
    return true;
}

void hear()
{
    const auto socket = socketMake(SOCK_STREAM);
    if (!serverBind(*socket, "ftpd") || socket->listen() != 0)
        return;
    for (std::shared_ptr<Socket> caller; socket->accept(caller) == 0;) {
        if (makePlace())
            taskSpawnJob("tFtpdSession", PRIORITY, 40000,
                         [session = std::make_shared<Session>(std::move(caller))] { session->run(); });
        else
            say(*caller, "421 too many");
        caller = nullptr;
    }
}

}  // namespace

void ftpServerStart(const std::string& user, const std::string& password)
{
    server().user = user;
    server().password = password;
    if (taskNameToId("tFtpd") == ERROR)
        taskSpawn("tFtpd", PRIORITY - 1, 0, 20000, hear);
}

}  // namespace net
