// An application that says of itself whether the environment is as it was.
#include "tests/protocols/interface.h"

#include <string>

namespace {

class Echo;
// Grows in the order of the calls. When each call in tryMailbox answers as expected it begins with
// ARNrWSCTGFEUD, and an exclamation mark in place of a letter tells which step went wrong. After
// that come the a and d of Application.
std::string found;

class Application final : public CBasicAppIfc {
public:
    using CBasicAppIfc::CBasicAppIfc;

    s32 HandleActivateSessionMsg(CsmMsg* msg) override
    {
        // Noted before the base works on the message, so that whatever the base sets off already
        // finds the letter.
        found += 'a';
        return CBasicAppIfc::HandleActivateSessionMsg(msg);
    }
    s32 HandleDataMsg(CsmMsg* msg) override
    {
        found += 'd';
        return CBasicAppIfc::HandleDataMsg(msg);
    }
};

class Echo final : public CBasicAppObj {
public:
    void HandlePortData(u8* data, u8 length) override { tell("port " + std::string(data, data + length)); }
    void HandleHostData(u8* data, u8 length) override
    {
        // The first byte decides: a question mark is answered to the host with the letters so far,
        // anything else goes on to the port unchanged.
        if (*data != '?')
            owner->SendMessageToPort(this, data, length);
        else
            tell(found + (IsActivate() && IsNew() ? " active" : " idle"));
    }
    // The factory in echo_V1Start makes these with new, so the object ends itself here and nobody
    // may use it afterwards.
    void Terminate() override { delete this; }
    int Reserved1() override { return 0; }
    int Reserved2() override { return 0; }
    const char* GetDriverName() override { return "PLAIN"; }

private:
    void tell(const std::string& text)
    {
        owner->SendMessageToHost(this, reinterpret_cast<const u8*>(text.data()), u8(text.size()));
    }
};

// Each call of a mailbox by its place.
void tryMailbox()
{
    CsmMsn mailbox;
    CsmAddr own, other, resolved;
    const auto note = [](char letter, bool isRight) { found += isRight ? letter : '!'; };
    note('A', mailbox.Activate() == 0);
    note('R', mailbox.RegisterCep("/test/echo", own, CepType{}, CepProtocol{}, 0) == 0);
    mailbox.RegisterCep("/test/other", other, CepType{}, CepProtocol{}, 0);
    note('N', mailbox.ResolveCepByName("/test/echo", resolved) == 0 && resolved.cep == own.cep);
    char cep[64];
    note('r', mailbox.ResolveCepByAddr(cep, own) == 0 && std::string(cep) == "/test/echo");
    // An empty mailbox has to answer with a null pointer.
    note('W', !mailbox.MsgAvail() && !mailbox.GetNextMsg());
    note('S', mailbox.SendMsg(mailbox.NeedNewMsg(), own, other, other) == 0);
    note('C', mailbox.NumOfMsgsAvail() == 1 && mailbox.MsgAvailFor(own) && mailbox.MsgAvailFrom(other) &&
                  !mailbox.MsgAvailNotFrom(other));
    // One message waits, but for own. Asking for other must find nothing and leave it there for
    // the next call.
    note('T', !mailbox.GetNextMsg(other));
    CsmMsg* const msg = mailbox.GetNextMsg(own);
    // Release comes last, after the addresses have been read; a null msg ends the chain early and
    // gives an exclamation mark.
    note('G', msg && msg->destination.cep == own.cep && msg->source.cep == other.cep && msg->Release() == 0);
    note('F', mailbox.FlushMsgs() == 0);
    note('E', mailbox.SetEventNoticeCallback(nullptr) == -1 && mailbox.SetEventNoticeType(CsmNode::CALLBACK) == 0 &&
                  mailbox.SetEventNoticeCallback(nullptr, nullptr) == 0);
    note('U', mailbox.UnregisterCep("/test/echo", own) == 0 && mailbox.UnregisterCep("/test/other", own) == 0);
    note('D', mailbox.Deactivate() == 0);
}

}  // namespace

// A const at this level would be local to the file; extern "C" makes it visible under its plain
// name, and the attribute keeps it although nothing here refers to it.
extern "C" [[gnu::used]] const char echoInformation[] =
    "37re37tr91221cs6#/test/echo#echo#/app/echo#1#2026#/drv/plain#&";

void echo_V1Start()
{
    tryMailbox();
    // The lambda names its return type because it has to become a plain pointer to a function that
    // returns CBasicAppObj*, not Echo*.
    new Application([]() -> CBasicAppObj* { return new Echo; }, 2, "/app/echo", CepType{}, nullptr);
}
