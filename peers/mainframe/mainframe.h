// A stand-in for the mainframe, for tests and to try the panel without a switcher. It takes panels, serves the files
// that they fetch, and keeps a value for each keyword of each object: a command changes it, and all panels are told.
//
//     peer::Mainframe mainframe;                                              on a host of its own on the LAN
//     ASSERT_TRUE(mainframe.waitForPanel(1000));
//     ...press a key...
//     EXPECT_EQ(mainframe.takeCommands(), "set CRSBAR_1 1 = 5\n");
//     mainframe.set({CD_ME1, 1}, CCrossbar::SetProgram, u32(7));              as if another panel had done it
//
// What it does with a command beyond keeping the value stands in tables, a file for each subsystem: see behaviour.h.
//
// What a mainframe would not accept is reported: a wrong length, an object or keyword that doesn't exist, a number that
// was left out, a value that can't be.
//
// What the objects are it finds in the register of objects: in a test that of the panel, in a process of its own one
// that it makes.

#pragma once

#include "peers/mainframe/files.h"
#include "peers/mainframe/pictures.h"
#include "peers/mainframe/unit.h"
#include "platform/kernel/kernel.h"

#include <deque>
#include <functional>
#include <memory>
#include <netinet/in.h>
#include <typeindex>

namespace peer {

class Mainframe {
public:
    struct Setup {
        int host = 1;  // of the LAN; the panel lives on 0
        const char* address = "10.1.2.9";
        u8 type = 0x00;  // as announced: 0x00 a VQ70-4, 0x81 one with a RAM recorder
        std::string application = "NEWS";
        bool isLanReliable = true;                          // so a number that is left out is a fault
        std::string disk = {};                              // a folder of the machine; without it there is no disk
        std::string filesUser = "ram", filesPassword = {};  // of its FTP server, which needs both
        std::function<void(const std::string& fault)> report = {};
    };
    explicit Mainframe(Setup newSetup);
    Mainframe() : Mainframe(Setup{}) {}
    ~Mainframe();

    // --- how it behaves: to be changed at any time ---

    bool acceptsPanels = true;
    bool refusesCommands = false;  // it tells the values as they are, and changes nothing
    int answerTicks = 0;           // that each datagram waits for its answer
    void plug(bool isPlugged);     // its cable to the LAN
    void restart();                // it has forgotten its panels and all values

    // For a test that wants an object's keyword to behave otherwise. Answers whether it was handled.
    using Handler = std::function<bool(const CVideoObjectMsg& msg)>;
    void on(TCmdDestObj object, u8 kw, Handler handler) { handlers[{object, kw}] = std::move(handler); }

    Files files;                   // in place of those that it makes itself
    std::array<u8, 130> hardware;  // what it tells of its options, as HardwareOptions names them
    static std::array<u8, 130> hardwareOf(u8 type);

    const u32 address;  // in network order

    // --- its values ---

    // Changes a value and tells the panels. One of several follows its index.
    template <class... Values>
    void set(TCmdDestObj object, u8 kw, const Values&... values)
    {
        Bytes data;
        (data.insert(data.end(), reinterpret_cast<const u8*>(&values), reinterpret_cast<const u8*>(&values + 1)), ...);
        change(object, kw, data);
    }
    void change(TCmdDestObj object, u8 kw, std::span<const u8> data);
    Unit& unit(TCmdDestObj object);  // with its values
    const Unit& unit(TCmdDestObj object) const { return const_cast<Mainframe*>(this)->unit(object); }

    // For what the mainframe does by itself: the usual with a command; what is new of an object, or a single message,
    // for all panels; and something that comes later.
    void carryOut(const CVideoObjectMsg& msg);
    void tellNews(TCmdDestObj object);
    void tell(TCmdDestObj object, u8 kw, std::span<const u8> data) const;
    void tell(TCmdDestObj object, u8 kw) const;  // what has become of the value
    void tellPanel(u32 panel, TCmdDestObj object, u8 kw, std::span<const u8> data) const  // one alone
    {
        send(panel, AC_ANSWER, object, kw, data);
    }
    void ask(TCmdDestObj object, u8 kw, std::span<const u8> data);  // the panels do something with an object of theirs
    void passOn(const CVideoObjectMsg& msg)                         // to the panels, as it is
    {
        send(group, msg.argumentClass, msg.destination, msg.kw, msg.data);
    }
    void after(int ticks, std::function<void()> job);
    template <class Own>
    Own& own(u32 panel = 0)  // what a subsystem remembers until the mainframe restarts, or of a panel until that does
    {
        auto& one = owned[{panel, typeid(Own)}];
        if (one == nullptr)
            one = std::make_shared<Own>();
        return *static_cast<Own*>(one.get());
    }
    template <class Own>
    const Own& own() const
    {
        return const_cast<Mainframe*>(this)->own<Own>();
    }
    std::string applicationName();
    std::vector<TCmdDestObj> objects() const;

    // --- its panels ---

    bool waitForPanel(int ticks) const;  // that works normally. False: none came
    std::string takeCommands();          // what they have sent since, but for what attaches them; a line each
    std::vector<u32> panelAddresses() const;
    bool isRunning(u32 panel) const;  // it works normally, as far as is known
    int connects = 0;                 // how often a panel has asked to be taken

private:
    struct Panel {
        bool isRunning = false;
        int lostPongs = 0;
        std::map<unsigned, u32> numbers;             // the last one of each stream
        std::deque<std::pair<u16, u32>> taken = {};  // stream and number of the last datagrams
    };

    template <void (Mainframe::*body)()>
    void start(const char* name);
    void serve();
    void servePings();
    void watchPanels();
    void runJobs();

    void take(std::span<const u8> datagram, u32 sender);
    void take(const CVideoObjectMsg& msg);
    void takeCommand(const CVideoObjectMsg& msg);
    bool takeAttachment(const CVideoObjectMsg& msg);
    void takePanel(const CVideoObjectMsg& msg);
    void beginOperation(u32 itsAddress);
    void takeAnnouncement(const CVideoObjectMsg& msg);
    void takeNumber(const CVideoObjectMsg& msg);

    void begin();
    void greet() const;
    Unit* find(TCmdDestObj object);
    void flush();
    void sendFeedback() const;
    void announce(u8 kw, u32 to);
    void send(u32 to, EArgClass argumentClass, TCmdDestObj object, u8 kw, std::span<const u8> data = {}) const;
    void transmit(u32 to, std::span<const u8> messages) const;
    void fault(const std::string& text) const;
    void noObject(TCmdDestObj object) const;
    void attempt(const std::function<void()>& work) const;

    std::string makeFile(const std::string& path);
    std::string makeApplicationFile();
    std::string makeStateFile(State state, const char* type);

    const Setup setup;
    const u32 group;
    int socket = -1, pingSocket = -1;
    std::vector<int> tasks;
    std::unique_ptr<FileServer> server;
    std::unique_ptr<PictureFiles> pictures;

    std::map<u32, Panel> panels;                         // by address
    std::map<TCmdDestObj, std::unique_ptr<Unit>> units;  // none before somebody asks for the first
    std::map<std::pair<TCmdDestObj, u8>, Handler> handlers;
    std::map<std::pair<u32, std::type_index>, std::shared_ptr<void>> owned;  // by panel
    std::string commands;
    std::multimap<s64, std::function<void()>> jobs;  // by the tick at which they are due
    const SEM_ID newJob;

    mutable Bytes feedback;  // for all panels, collected while a datagram is handled
    mutable u32 number = 0;
};

}  // namespace peer
