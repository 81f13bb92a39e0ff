// The application module of the serial devices. What the panel and a device say to each other is carried as it is, over
// a line that may lose some of it.
#include "frameworkStep2/basic_application.h"
#include "peers/line/link.h"
#include "peers/protocols/application/bus_application.h"

#include <map>
#include <random>

namespace {

constexpr int TICKS = 20;
constexpr u8 REFRESH = '*';  // a device that has come back asks for all there is to show

class Session;
std::vector<Session*> sessions;
SEM_ID guard = nullptr;  // of the sessions, which two tasks enter

struct Hold {
    Hold() { semTake(guard, WAIT_FOREVER); }
    ~Hold() { semGive(guard); }
};

class Session : public CBasicAppObj {
public:
    Session()
        : link(
              u16(std::random_device()()),  // the ticks are the same after each start
              [this](std::span<const u8> packet) { sendToPort(packet); },
              [this](std::span<const u8> message) { HandleDeviceMessage(message); })
    {
        const Hold hold;
        sessions.push_back(this);
    }
    ~Session() override { std::erase(sessions, this); }

    void HandlePortData(u8* data, u8 length) override
    {
        const Hold hold;
        link.take({data, length});
    }
    void HandleHostData(u8* data, u8 length) override
    {
        const Hold hold;
        link.put({data, length});
    }
    void Terminate() override
    {
        const Hold hold;
        delete this;
    }
    int Reserved1() override { return 0; }
    int Reserved2() override { return 0; }
    const char* GetDriverName() override { return "LINE_DRIVER_V1.0"; }

    // A device notices a silent line sooner than this, and then asks for all there is to show.
    void tick()
    {
        constexpr int SILENT = 50;
        link.tick();
        if (link.silence() > SILENT)
            link.forget();
    }

protected:
    virtual void HandleDeviceMessage(std::span<const u8> message)
    {
        if (!message.empty())
            owner->SendMessageToHost(this, message.data(), u8(message.size()));
    }

    line::Link link;

private:
    void sendToPort(std::span<const u8> packet) { owner->SendMessageToPort(this, packet.data(), u8(packet.size())); }
};

// The panel sends what changes on the displays. So they are remembered here, for a controller that comes back.
class DisplaySession final : public Session {
public:
    void HandleHostData(u8* data, u8 length) override
    {
        remember({data, length});
        Session::HandleHostData(data, length);
    }

private:
    static constexpr u8 CONFIGURATION = 2, VALUES = 3;
    static constexpr std::size_t ENTRY_SIZES[] = {10, 2, 3};  // texts, LEDs, blinking

    void HandleDeviceMessage(std::span<const u8> message) override
    {
        if (message.empty() || message[0] != REFRESH) {
            Session::HandleDeviceMessage(message);
            return;
        }
        link.put(configuration);
        for (u8 kind = 0; kind < std::size(ENTRY_SIZES); kind++)
            showAll(kind);
    }

    // As many at once as a message takes.
    void showAll(u8 kind)
    {
        constexpr std::size_t MOST = 180;
        std::vector<u8> record{VALUES, kind, 0};
        for (const auto& [place, entry] : entries) {
            if (place.first != kind)
                continue;
            record.insert(record.end(), entry.begin(), entry.end());
            ++record[2];
            if (record.size() > MOST) {
                link.put(record);
                record = {VALUES, kind, 0};
            }
        }
        if (record[2] > 0)
            link.put(record);
    }

    void remember(std::span<const u8> record)
    {
        if (record.size() >= 2 && record[0] == CONFIGURATION)
            configuration.assign(record.begin(), record.end());
        if (record.size() < 3 || record[0] != VALUES || record[1] >= std::size(ENTRY_SIZES))
            return;
        const std::size_t size = ENTRY_SIZES[record[1]];
        for (auto rest = record.subspan(3); rest.size() >= size; rest = rest.subspan(size))
            entries[{record[1], rest[0]}].assign(rest.begin(), rest.begin() + size);
    }

    std::vector<u8> configuration;
    std::map<std::pair<u8, u8>, std::vector<u8>> entries;  // by kind and display
};

void tickAll()
{
    for (;;) {
        taskDelay(TICKS);
        const Hold hold;
        for (Session* const session : sessions)
            session->tick();
    }
}

}  // namespace

extern "C" [[gnu::used]] const char deviceInformation[] =
    "37re37tr91221cs6#/satpanel/serial#devices#/app/devices#1#2026#/drv/line#&"
    "37re37tr91221cs6#/auxcp/serial#devices#/app/devices#1#2026#/drv/line#&"
    "37re37tr91221cs6#/auxcp/bus#bus panels#/app/bus/panels#1#2026#/drv/line#&"
    "37re37tr91221cs6#/umd/umd3a#displays#/app/displays#1#2026#/drv/line##";

void devices_V1Start()
{
    guard = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
    new CBasicAppIfc([]() -> CBasicAppObj* { return new Session; }, 8, "/app/devices", CepType{}, "tDevices");
    new CBasicAppIfc([]() -> CBasicAppObj* { return new DisplaySession; }, 2, "/app/displays", CepType{}, "tDisplays");
    startBusApplication();
    taskSpawn("tDeviceLinks", 131, 0, 10000, tickAll);
}
