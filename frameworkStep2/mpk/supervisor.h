#pragma once

// The supervisor of the polled bus, which connects small devices to serial ports. On each port the panel is either the
// controller, which asks every device in turn and waits for its answer, or a tributary, which answers a foreign
// controller for the devices that are assigned to the port.
//
// The supervisor's ports are 0 to 3: port p is serial port p + 1. Applications call it from their own tasks. It calls
// their objects without holding anything back, so they may call it in turn.

#include "frameworkStep2/kernel.h"
#include "frameworkStep2/mpk/device.h"

#include <array>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

class CMpkSupvis {
public:
    static constexpr u8 PORTS = 4, SLOTS = 32;

    static CMpkSupvis* GetInstance();
    static int DelInstance();

    // Answers the object id, or -1.
    int AssignDevice(int application, const char* typeName, u32 physical, u8 port, u8 tributaryMode,
                     CCallback* callback, CMpkDevice* device);
    int DeassignDevice(int application, const char* typeName, u32 physical, u8 port);
    int KillApplication(int application);  // all its devices
    int KillPort(u8 port);
    int GetFreeApplicNo() { return ++applications; }
    int SetTributaryMode(u8 port, u8 mode, const char* driverName);  // null: the usual driver

    // From a port, or from its protocol driver at interrupt level.
    int ProcessMpkMsg(u8 port, std::span<const u8> msg);
    int ProcessCtrlMpkMsg(u8 port, const TMpkMessage* msg);

    // Between the host side and a device.
    int ProcessSessionMsg(int objectId, u8* data);
    int SendObjectSessionMsg(int objectId, const u8* data, u8 length);
    int SendObjectSessionMsg(int objectId, u8 code, const u8* data, u8 length, u8 extra);
    int SendObjectSessionMsgExtra(int objectId, u8 code, const u8* data, u8 length, u8 extra);  // after the others

    // To a device. The supervisor fills in its number on the bus and the checksum; frames have at most 20 bytes, and
    // those of queue 1 go first.
    int SendCtrlObjectMpkMsg(int objectId, u8 queue, const u8* frame);
    int SendTribObjectMpkMsg(int objectId, const u8* frame, u8 length);  // at once
    int MainInitRespCmd(u8 port, u8 slot);
    int MainReset(u8 port, u8 slot);

    void ShowMpkStatus() const;
    void ShowObjStatus(int objectId) const;
    void ShowAppStatus(int objectId) const;
    void SetDevDebugMode(int objectId, u8 mode);

private:
    static constexpr u8 NO_NUMBER = 0xFF;

    // Whoever works with a device holds it: it may be removed meanwhile.
    struct Device {
        std::unique_ptr<CMpkDevice> object;
        CCallback* callback = nullptr;
        int objectId = 0, application = 0;
        MpkDeviceParam param;
        char typeName[12] = "";
        u32 physical = 0;
        u8 logical = NO_NUMBER;
        u8 port = 0, slot = 0;
        u8 tributaryMode = 0;  // that it was assigned for
        bool isConnected = false;
        int pMain = 5, pNew = 0, upd = 0, pTout = 0;  // passes, except that pTout counts time-outs of a controller
    };
    struct Frame {
        u8 logical, slot;
        std::vector<u8> bytes;
    };
    struct Port {
        std::array<std::shared_ptr<Device>, SLOTS> devices;
        bool isTaken = false;
        u8 tributaryMode = 0;
        std::string driverName, pluggedIn;  // a new name counts when the port is set up again
        CsmAddr address;
        std::deque<Frame> queues[2];
        int restPasses = 0;  // until the line can be used

        // The command that waits for its answer.
        bool isBusy = false;
        u8 slot = 0;
        int timeout = 0;    // passes
        int increment = 2;  // of the time-out
        int lateAnswers = 0, previousLate = 0, steadyAnswers = 0;
    };
    struct SessionMsg {
        int objectId;
        u8 code, extra;
        std::vector<u8> data;
    };

    CMpkSupvis();
    ~CMpkSupvis();

    // Devices and ports.
    std::shared_ptr<Device> find(int objectId) const;
    std::shared_ptr<Device> at(u8 port, u8 slot) const;
    template <class Question>
    int remove(Question&& isWanted);
    void updatePorts();
    void initPort(u8 number);
    RetVal serviceMsg(u8 port, u32 code, std::span<const u8> argument = {});
    void queueSessionMsg(std::deque<SessionMsg>& queue, SessionMsg msg);
    void tell(Device& device, bool isConnected);

    // Frames and polling.
    int queueFrame(Device& device, u8 queue, std::vector<u8> frame);
    void SendNextCmd();
    std::optional<u16> sendToDriver(u8 port, std::span<const u8> bytes);
    void MainDefPollCmd(Device& device);
    void PollNewCmd(Device& device);
    int ProcessCtrlMpkMsgTask(u8 port, TMpkMessage msg);
    int ProcessTribMpkMsg(u8 port, TMpkCommand command);
    void noteLateAnswer(Port& port);
    void noteAnswerInTime(Port& port);
    void logAnswer(const Device& device, const TMpkMessage& answer) const;
    void pollController(u8 number);
    void pollDevice(Device& device);
    void pollTributary(Port& port);

    static void MpkReadTask(CMpkSupvis* own);
    static void MpkMsgHdlTask(CMpkSupvis* own);
    static void MpkPollTask(CMpkSupvis* own);
    static void MpkSessionMsgTask(CMpkSupvis* own);

    std::array<Port, PORTS> ports;
    int applications = 0;
    CsmMsn mailbox;
    CsmAddr address;
    std::deque<std::pair<u8, TMpkMessage>> input;
    std::deque<SessionMsg> sessionMsgs, extraSessionMsgs;
    const SEM_ID inputNews, sessionNews, pollNews;
    int tasks[4];
};
