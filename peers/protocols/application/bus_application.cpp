// The application of the aux control panels on the polled bus.
#include "peers/protocols/application/bus_application.h"

#include "frameworkStep2/mpk/application.h"
#include "frameworkStep2/mpk/supervisor.h"
#include "peers/line/bus.h"

#include <bitset>

namespace {

using namespace line::bus;

CMpkAppIfc* application = nullptr;

class PanelSession;

// The device belongs to the supervisor, and the session may end before it.
class BusDevice final : public CMpkDevice {
public:
    explicit BusDevice(PanelSession* itsSession) : session(itsSession)
    {
        param.pCycle = 10;
        param.uCycle = 1000;
    }

    void OnResponse(TMpkMessage* answer) override;
    void OnCommand(TMpkCommand*) override {}
    void OnHostMsg(u8*) override {}
    void OnUpdate() override { sendLamps(); }
    void OnInit() override
    {
        askForGreeting();
        sendLamps();
    }
    void ShowStatus() override {}

    void askForGreeting();
    void sendLamps();

    PanelSession* session;  // null when it has ended
    std::bitset<INPUTS> inputLamps;
    std::bitset<DELEGATIONS> delegationLamps;
};

class PanelSession final : public CMpkAppObj, public CCallback {
public:
    void HandleSessionData(u8, u8* data, u8 length) override
    {
        constexpr u8 CONFIGURATION = 2, LAMPS = 3;
        const std::span<const u8> message(data, length);
        if (message.size() >= 7 && message[0] == CONFIGURATION)
            assign(u8(message[2] - 1),
                   u32(message[3]) | u32(message[4]) << 8 | u32(message[5]) << 16 | u32(message[6]) << 24);
        if (message.size() < 2 || message[0] != LAMPS || !device)
            return;
        const auto lamps = message.subspan(2);
        for (std::size_t lamp = 0; lamp < lamps.size(); lamp++) {
            if (message[1] == 0 && lamp < INPUTS)
                device->inputLamps[lamp] = lamps[lamp];
            if (message[1] == 1 && lamp < DELEGATIONS)
                device->delegationLamps[lamp] = lamps[lamp];
        }
        device->sendLamps();
    }
    CMpkAppObj* GetInstance() override { return new PanelSession; }
    void Activate() override {}
    void Deactivate() override {}
    void Terminate() override
    {
        release();
        delete this;
    }

    void tellKeys(std::span<const u8> pairs)
    {
        for (; pairs.size() >= 2; pairs = pairs.subspan(2)) {
            const bool isInput = pairs[0] < FIRST_DELEGATION;
            auto& keys = isInput ? inputs : delegations;
            const std::size_t key = isInput ? pairs[0] : pairs[0] - FIRST_DELEGATION;
            if (key >= keys.size())
                continue;
            keys[key] = pairs[1];
            tellStates(!isInput, keys);
        }
    }

    // The panel answers with all lamps. No key is held now.
    void greet(u8 inputCount, u8 delegationCount)
    {
        inputs.assign(inputCount, 0);
        delegations.assign(delegationCount, 0);
        tell({2, inputCount, delegationCount, inputCount});
        tellStates(0, inputs);
        tellStates(1, delegations);
    }

private:
    void OnSessionMsg(s32, u8, u8*, u8, u8) override {}
    void ShowStatus() override {}

    void tellStates(u8 kind, const std::vector<u8>& keys)
    {
        std::vector<u8> states{3, kind};
        states.insert(states.end(), keys.begin(), keys.end());
        tell(states);
    }
    void tell(const std::vector<u8>& message) { application->MessageToHost(this, message.data(), u8(message.size())); }

    void release()
    {
        if (!device)
            return;
        device->session = nullptr;
        device = nullptr;
        CMpkSupvis::GetInstance()->KillApplication(number);
    }

    void assign(u8 port, u32 physical)
    {
        release();
        auto made = std::make_unique<BusDevice>(this);
        CMpkSupvis* const supervisor = CMpkSupvis::GetInstance();
        if (supervisor->AssignDevice(number, "AUXPANEL", physical, port, 0, this, made.get()) >= 0)
            device = made.release();
    }

    const int number = CMpkSupvis::GetInstance()->GetFreeApplicNo();
    BusDevice* device = nullptr;
    std::vector<u8> inputs, delegations;
};

void BusDevice::OnResponse(TMpkMessage* answer)
{
    const std::span<const u8> data(answer->data, std::min<std::size_t>(answer->length, sizeof answer->data));
    if (session && answer->kind == KEYS)
        session->tellKeys(data);
    if (session && answer->kind == GREETING && data.size() >= 2)
        session->greet(data[0], data[1]);
}

template <std::size_t LAMPS>
void sendBits(CMpkSupvis& supervisor, int objectId, u8 command, const std::bitset<LAMPS>& lamps)
{
    std::vector<u8> frame{0, u8(2 + (LAMPS + 7) / 8), command};
    frame.resize(3 + (LAMPS + 7) / 8);
    for (std::size_t lamp = 0; lamp < LAMPS; lamp++)
        frame[3 + lamp / 8] |= u8(lamps[lamp] << lamp % 8);
    supervisor.SendCtrlObjectMpkMsg(objectId, 0, frame.data());
}

// It may have kept its power, and has greeted somebody else.
void BusDevice::askForGreeting()
{
    const u8 frame[] = {0, 2, GREET};
    supervisor->SendCtrlObjectMpkMsg(objectId, 0, frame);
}

void BusDevice::sendLamps()
{
    sendBits(*supervisor, objectId, INPUT_LAMPS, inputLamps);
    sendBits(*supervisor, objectId, DELEGATION_LAMPS, delegationLamps);
}

}  // namespace

void startBusApplication() { application = new CMpkAppIfc(new PanelSession, 14, "/app/bus/panels", CepType{}); }
