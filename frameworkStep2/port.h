#pragma once

// A serial port, 1 to 6, between its protocol driver and its end point.
//
// Out: MsgToPort queues a message. The transmit task hands it to the protocol driver, which frames it and calls
// OutMsgToPort; without a driver it leaves as it is. In: the driver collects the bytes that come, and hands each whole
// message to MsgToMta. The receive task gives it to the end point.

#include "frameworkStep2/message_ring.h"

#include <array>

class SmpteCep;
struct DevDrvrParam;

// As the board's serial driver takes them.
struct TPortDrvParam {
    u8 parity = 0;  // two codes of 4 bits
    u8 stopBits = 1;
    u8 dataBits = 3;
    s32 baudRate = 9600;
    u8 open = 0;
    u8 trep = 1;  // the transmitter's mode, negated
    u8 autoRts = 0, autoCts = 0;
    u8 autoBreak = 0;  // each message follows a break
    u8 rxBreak = 0;
};

// A message without bytes whose first byte says what to do.
enum PortControl : u8 {
    TX_MESSAGE_CLEAR_TIMEOUT = 0xFC,
    TX_MESSAGE_SENDS = 0xFD,
    TX_MESSAGE_DOES_NOT_SEND = 0xFE,  // the driver answers later, so the next message need not wait for this one
    TX_NOP = 0xFF,                    // wakes the transmit task
};

class CPortDrv {
public:
    static constexpr u32 PORTS = 6;

    static CPortDrv* GetInstance(u32 portRef, SmpteCep* cep);  // makes and opens it
    static CPortDrv* GetInstance(u32 portRef);                 // or null

    int InitPort(u8 open);  // settings reach the line here
    const TPortDrvParam& GetPortParam() const { return settings; }
    int SetPortParam(const TPortDrvParam& changed);
    int SetParity(u8 value) { return set(&TPortDrvParam::parity, value); }
    int SetStopbits(u8 value) { return set(&TPortDrvParam::stopBits, value); }
    int SetDatabits(u8 value) { return set(&TPortDrvParam::dataBits, value); }
    int SetBaudrate(int value) { return set(&TPortDrvParam::baudRate, value); }
    int SetTrep(u8 value) { return set(&TPortDrvParam::trep, value); }
    int SetAutoRts(u8 value) { return set(&TPortDrvParam::autoRts, value); }
    int SetAutoCts(u8 value) { return set(&TPortDrvParam::autoCts, value); }
    int SetAutoBreak(u8 value) { return set(&TPortDrvParam::autoBreak, value); }
    int SetRxBreak(u8 value) { return set(&TPortDrvParam::rxBreak, value); }

    // 0, or -1 when the message is lost.
    int MsgToPort(const u8* msg, int length);
    int MsgToMta(const u8* msg, int length);
    int OutMsgToPort(const u8* msg, int length) { return TransferMsgToPort(msg, length, settings.autoBreak); }
    int OutMsgWithBreakToPort(const u8* msg, int length) { return TransferMsgToPort(msg, length, 1); }
    int OutMsgWithoutBreakToPort(const u8* msg, int length) { return TransferMsgToPort(msg, length, 0); }
    int TransferMsgToPort(const u8* msg, int length, u8 withBreak);  // at once, if the last one has left

    static int PortDrvCallback(DevDrvrParam* event);  // of the board's serial driver
    static void ShowStatus();

private:
    CPortDrv(u32 itsPort, SmpteCep* cep) : portRef(itsPort), endPoint(cep) {}

    template <class T>
    int set(T TPortDrvParam::*setting, T value)
    {
        settings.*setting = value;
        return 0;
    }
    void operate(int code, int value = 0);
    int control(u8 code);
    void supply(DevDrvrParam& request);
    void receive(const DevDrvrParam& event);
    void setReady();
    void transmit();
    void deliver();
    static void TxTask();
    static void RxTask();

    static constexpr std::size_t BUFFER = 256;

    const u32 portRef;
    SmpteCep* const endPoint;
    TPortDrvParam settings;
    std::array<u8, BUFFER> trmBuf;
    std::span<const u8> unsent;  // of trmBuf
    bool trmReady = true;        // trmBuf is free
    bool handshakes = true;      // the transmit task waits until it is
    u8 waits = 0;
    CMsgQueue trmQueue{5, 512}, rcvQueue{20, 1024};
};
