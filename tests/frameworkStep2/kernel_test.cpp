// The message kernel with its pools, mailboxes and names, and what all tasks of the environment share.
#include "frameworkStep2/basic_application.h"
#include "frameworkStep2/events.h"
#include "frameworkStep2/kernel.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/protocol_driver.h"
#include "frameworkStep2/trace.h"
#include "platform/kernel/shell.h"
#include "tests/frameworkStep2/environment.h"

#include <numeric>
#include <random>

namespace {

// Tests the message kernel and the helpers around it: log, trace, timers, events and port drivers.
// Scenes about messages start through liveWithKernel, which brings up kernel and pool first; the
// others need just a living board. A message is taken from the pool, filled, sent by a Party to an
// address and released by whoever receives it. Since the pool is shared and small, several scenes
// end with expectWholePool, which fails if a message or block was not given back.
class RemoteServicesKernel : public EnvironmentTest {
protected:
    void liveWithKernel(const std::function<void()>& scene)
    {
        live([&] {
            CsmStart();
            InitCsmPool();
            // The tick gives the kernel time to come up. If it is not ready, the ASSERT leaves
            // this lambda and the scene is not run.
            taskDelay(1);
            ASSERT_TRUE(Csm_is_ready_);
            scene();
        });
    }
};

// Counts 1, 2, 3 and so on, and wraps from 255 to 0.
std::vector<u8> bytesTo(std::size_t size)
{
    std::vector<u8> bytes(size);
    std::iota(bytes.begin(), bytes.end(), u8(1));
    return bytes;
}

std::vector<u8> contentsOf(const CsmMsg& msg)
{
    // Offers five bytes more than needed: count goes in as the room and must come back as the true
    // length, or the comparison in the caller fails.
    std::vector<u8> bytes(msg.GetContentsLen() + 5);
    auto count = u32(bytes.size());
    EXPECT_EQ(msg.GetContents(bytes.data(), count), RV_OK);
    bytes.resize(count);
    return bytes;
}

// Empties the pool until CsmNewMsg returns null. The caller owns the messages and must release
// them.
std::vector<CsmMsg*> takeAll()
{
    std::vector<CsmMsg*> taken;
    while (CsmMsg* const msg = CsmNewMsg())
        taken.push_back(msg);
    return taken;
}

// Counting the messages is not enough, as blocks could be lost separately. So each of the 63 is
// also filled with 1024 bytes, one block, while the others still hold theirs.
void expectWholePool()
{
    const auto taken = takeAll();
    EXPECT_EQ(taken.size(), 63u);
    std::vector<u8> fill(1024);
    for (CsmMsg* const msg : taken) {
        u32 count = 1024;
        EXPECT_EQ(msg->PutContents(fill.data(), count), RV_OK);
    }
    for (CsmMsg* const msg : taken)
        msg->Release();
}

// A mailbox with one end point.
struct Party {
    // Activate comes first, since it gives the mailbox the number that becomes part of the address
    // filled in by RegisterCep.
    explicit Party(const char* name)
    {
        EXPECT_EQ(mailbox.Activate(), RV_OK);
        EXPECT_EQ(mailbox.RegisterCep(name, address, CepType{}, CepProtocol{}, 0), RV_OK);
    }
    // After success the message belongs to the receiving mailbox. After a failure it is still the
    // sender's and has to be released here, or the pool would shrink with each refused message.
    RetVal send(CsmAddr to, u32 code, u8 priority = 1)
    {
        CsmMsg* const msg = mailbox.NeedNewMsg();
        msg->SetCode(code);
        msg->SetPriority(priority);
        const RetVal result = mailbox.SendMsg(msg, to, address, address);
        if (result != RV_OK)
            msg->Release();
        return result;
    }

    CsmMsn mailbox;
    CsmAddr address;
};

}  // namespace

TEST_F(RemoteServicesKernel, MessagesKeepTheirContentsAndThePoolItsBlocks)
{
    liveWithKernel([] {
        CsmMsg* const msg = CsmNewMsg();
        // The sizes lie around the border of a block: 1024 just fills one, 1025 needs a second and
        // 5000 needs five.
        for (const u32 size : {1u, 1024u, 1025u, 5000u}) {
            u32 count = size;
            EXPECT_EQ(msg->PutContents(bytesTo(size).data(), count), RV_OK);
            EXPECT_EQ(count, size);
            EXPECT_EQ(contentsOf(*msg), bytesTo(size));
            EXPECT_EQ(contentsOf(*msg), bytesTo(size)) << "reads as often as wanted";
            for (const u8 byte : bytesTo(size))
                ASSERT_EQ(msg->GetNextContentsByte(), byte);
            EXPECT_EQ(msg->GetNextContentsByte(), 0);
        }
        // While it is locked, Release must fail and leave the contents alone; only after Unlock
        // does the message go back.
        msg->Lock();
        EXPECT_EQ(msg->Release(), RV_FAILED);
        EXPECT_EQ(msg->GetContentsLen(), 5000u);
        msg->Unlock();
        EXPECT_EQ(msg->Release(), RV_OK);

        const auto all = takeAll();
        EXPECT_EQ(all.size(), 63u) << "the last one stays";
        // Takes 61 of the 63 blocks in one message, which leaves two for the next steps.
        u32 count = 61 * 1024;
        EXPECT_EQ(all[0]->PutContents(bytesTo(count).data(), count), RV_OK);
        // 3000 bytes need three blocks. The call fails at the third but keeps the two it has got,
        // so that not even 10 bytes fit into the next message. Releasing the messages brings the
        // blocks back.
        count = 3000;
        EXPECT_EQ(all[1]->PutContents(bytesTo(count).data(), count), RV_FAILED) << "two blocks are left";
        EXPECT_EQ(count, 0u);
        count = 10;
        EXPECT_EQ(all[2]->PutContents(bytesTo(count).data(), count), RV_FAILED) << "no block is left";
        EXPECT_EQ(count, 10u);
        for (CsmMsg* const each : all)
            each->Release();
        expectWholePool();
    });
}

TEST_F(RemoteServicesKernel, AddressesAreHandedOutOnce)
{
    liveWithKernel([] {
        Party first("/first"), second("/second");
        // The upper half holds the number of the mailbox, the lower half that of the end point
        // within it.
        EXPECT_EQ(first.address.GetAddr(), 0x00010001u);
        EXPECT_EQ(second.address.GetAddr(), 0x00020001u);
        CsmAddr found, other;
        EXPECT_EQ(CsmResolveCepByName("/second", found), RV_OK);
        EXPECT_EQ(found, second.address);

        // A name is cut to 63 characters when it is registered but not when it is looked up. The
        // full 70 therefore find nothing, while the first 63 do.
        const std::string longName(70, 'x');
        EXPECT_EQ(second.mailbox.RegisterCep(longName.c_str(), other, CepType{}, CepProtocol{}, 5), RV_OK);
        EXPECT_EQ(other.GetCep(), 2);
        EXPECT_EQ(CsmResolveCepByName(longName.c_str(), found), RV_FAILED);
        EXPECT_EQ(CsmResolveCepByName(longName.substr(0, 63).c_str(), found), RV_OK);
        // With "/second" and the long name these 17 make 19 end points, and a mailbox takes no
        // more. The same name may be registered repeatedly. The refused call clears the address it
        // was given.
        for (int more = 3; more <= 19; more++)
            EXPECT_EQ(second.mailbox.RegisterCep("/more", other, CepType{}, CepProtocol{}, 0), RV_OK);
        EXPECT_EQ(second.mailbox.RegisterCep("/more", other, CepType{}, CepProtocol{}, 0), RV_FAILED);
        EXPECT_EQ(other, CsmAddr());

        // More sessions than there are numbers: no end point gets the number of a living one, or of the mailbox itself.
        for (int session = 0; session < 70000; session++) {
            ASSERT_EQ(first.mailbox.RegisterCep("/session", other, CepType{}, CepProtocol{}, 0), RV_OK);
            ASSERT_NE(other.GetCep(), 0);
            ASSERT_NE(other, first.address);
            // Giving the end point back at once keeps the mailbox below its limit while the 16
            // bits of the number run round.
            ASSERT_EQ(first.mailbox.UnregisterCep("/session", other), RV_OK);
        }
        // 600 lives are more than the 8 bits of a mailbox number can tell apart, so numbers are
        // used again. The message is never read: the mailbox must release it when it ends, or the
        // pool would run dry.
        for (int life = 0; life < 600; life++) {
            Party passing("/passing");
            ASSERT_NE(passing.address.GetNode(), 0);
            ASSERT_NE(passing.address.GetNode(), first.address.GetNode());
            ASSERT_EQ(first.send(passing.address, 1), RV_OK) << "its mailbox takes the message along";
        }
        expectWholePool();

        std::vector<std::unique_ptr<CsmMsn>> mailboxes;
        // Together with the two parties these make 40 mailboxes, and the next one is refused.
        while (mailboxes.size() < 38)
            EXPECT_EQ(mailboxes.emplace_back(std::make_unique<CsmMsn>())->Activate(), RV_OK);
        EXPECT_EQ(CsmMsn().Activate(), RV_FAILED);
    });
}

TEST_F(RemoteServicesKernel, MessagesComeByPriorityAndThenInTheirOrder)
{
    liveWithKernel([] {
        // The fixed seed gives the same mixture of priorities in each run.
        std::mt19937 chance(7);
        Party from("/from"), to("/to");
        for (int round = 0; round < 200; round++) {
            std::vector<u32> normal, high;
            for (u32 code = 0; code < 20; code++) {
                const bool isHigh = chance() % 4 == 0;
                (isHigh ? high : normal).push_back(code);
                ASSERT_EQ(from.send(to.address, code, isHigh ? 2 : 1), RV_OK);
            }
            // The expected order: first the high ones, then the normal ones, each group as it was
            // sent.
            high.insert(high.end(), normal.begin(), normal.end());
            for (const u32 code : high) {
                CsmMsg* const msg = to.mailbox.GetNextMsg();
                ASSERT_EQ(msg->GetCode(), code);
                msg->Release();
            }
            ASSERT_EQ(to.mailbox.GetNextMsg(), nullptr);
        }
        // The mailbox exists but has no end point 7. Sending looks only for the mailbox, so the
        // message is accepted and lies there unclaimed.
        CsmAddr unknown(0, to.address.GetNode(), 7);
        EXPECT_EQ(from.send(unknown, 3), RV_OK) << "the mailbox tells its end points apart";
        EXPECT_EQ(from.send(to.address, 4), RV_OK);
        // Asking for one address passes over the older message with code 3, which then remains for
        // FlushMsgs.
        CsmMsg* const its = to.mailbox.GetNextMsg(to.address);
        EXPECT_EQ(its->GetCode(), 4u);
        its->Release();
        EXPECT_EQ(to.mailbox.NumOfMsgsAvail(), 1u);
        EXPECT_EQ(to.mailbox.FlushMsgs(), RV_OK);
        EXPECT_EQ(from.send(CsmAddr(0, 99, 1), 5), RV_FAILED);
        expectWholePool();
    });
}

TEST_F(RemoteServicesKernel, ATaskWaitsForItsMessage)
{
    liveWithKernel([] {
        Party asking("/asking"), answering("/answering");
        taskSpawnJob("answer", 50, 10000, [&] {
            CsmMsg question;
            while (answering.mailbox.GetNextMsgWait(&question, 1000) == RV_OK) {
                taskDelay(10);
                answering.send(question.GetSourceAddr(), question.GetCode() + 1);
                question.ClearContents();
            }
        });
        CsmMsg answer;
        u32 start = tickGet();
        EXPECT_EQ(asking.mailbox.GetNextMsgWait(&answer, 20), RV_FAILED);
        EXPECT_EQ(tickGet() - start, 20u);

        start = tickGet();
        CsmMsg* const question = CsmNewMsg();
        question->SetCode(41);
        // Returns as soon as the answer has arrived, after the 10 ticks the other task sleeps and
        // not after the 100 allowed. The answer stays in the mailbox and is fetched below.
        EXPECT_EQ(asking.mailbox.SendMsgWait(question, answering.address, asking.address, asking.address, 100), RV_OK);
        EXPECT_EQ(tickGet() - start, 10u);
        // The 0 leaves the end point out of the comparison, so whatever comes from the answering
        // mailbox matches. NotFrom must therefore pass over the answer that From then finds.
        CsmAddr mask(0xFF, 0xFF, 0);
        EXPECT_EQ(asking.mailbox.GetNextMsgNotFrom(&answer, answering.address, mask), RV_FAILED);
        EXPECT_EQ(asking.mailbox.GetNextMsgFrom(&answer, answering.address, mask), RV_OK);
        EXPECT_EQ(answer.GetCode(), 42u);
        answer.ClearContents();
        expectWholePool();
    });
}

TEST_F(RemoteServicesKernel, TheShellMayAskBeforeTheServicesRun)
{
    live([this] {
        takePrinted();
        // ShowAllCeps comes last so that its list ends the printed text, and first to be asked
        // while nothing has run yet.
        for (const char* const command : {"ShowAllCeps", "ShowCsmPoolContents", "ShowRSESessions", "ShowHostTrace",
                                          "ShowPortDrv", "ShowPlugIn 1", "ModMgrShow", "MpkShowDev", "ShowAllCeps"})
            shellCall(command);
        EXPECT_TRUE(takePrinted().ends_with("/mta/mpk\n"));
    });
}

TEST_F(RemoteServicesKernel, ThePanelHearsAnApplicationWhoseSessionsAreAllTaken)
{
    liveWithKernel([] {
        Party panel(HOST_CEP);
        // The factory yields no object, so there is no session to name. With a null session, data
        // for the port is refused but data for the panel must still get through.
        CBasicAppIfc application([]() -> CBasicAppObj* { return nullptr; }, 0, "/app/busy", CepType{}, "tBusy");
        taskDelay(1);
        const std::vector<u8> data = bytesTo(3);
        EXPECT_EQ(application.SendMessageToPort(nullptr, data.data(), 3), RV_FAILED);
        ASSERT_EQ(application.SendMessageToHost(nullptr, data.data(), 3), RV_OK);
        CsmMsg* const heard = panel.mailbox.GetNextMsg();
        EXPECT_EQ(contentsOf(*heard), data);
        heard->Release();
    });
}

TEST_F(RemoteServicesKernel, AProtocolDriverMayKeepMessagesForItself)
{
    struct Keeping final : CProtocolDrv {
        using CProtocolDrv::CProtocolDrv;
        // Returning the full length tells the port that the bytes are dealt with, although nothing
        // goes out on the line.
        u16 TxMessage(u8* msg, u8 length) override
        {
            kept.insert(kept.end(), msg, msg + length);
            return length;
        }
        std::string kept;
    };
    live([] {
        CPortDrv* const port = CPortDrv::GetInstance(5, nullptr);
        const auto* const driver = new Keeping(5, "KEEPING");
        // Holds back the port's task until the three messages are queued, so that it finds them
        // together and must pass on each in order.
        taskLock();
        for (const u8 byte : {u8('a'), u8('b'), u8('c')})
            EXPECT_EQ(port->MsgToPort(&byte, 1), 0);
        taskUnlock();
        taskDelay(5);
        EXPECT_EQ(driver->kept, "abc");
    });
}

TEST_F(RemoteServicesKernel, TheLogSaysWhatItLost)
{
    live([this] {
        // Makes the buffer look filled up to the last few characters, without writing them.
        const auto fill = [](int free) {
            logBufferRdPt = 0;
            logBufferWrPt = LOG_SIZE - free;
        };
        EXPECT_EQ(logBufferEntry("0123456789"), RV_OK);
        EXPECT_EQ(logBufferWrPt, 10);
        fill(100);
        EXPECT_EQ(logBufferEntry(std::string(150, 'a').c_str()), RV_OK);
        // The 150 characters do not fit into 100, but the notice does. It has 41 characters, and
        // the pointer moves by 42, past the closing zero.
        EXPECT_EQ(logBufferWrPt, LOG_SIZE - 100 + 42);
        EXPECT_STREQ(logBuffer + LOG_SIZE - 100, "*** buffer overflow - lost characters ***");
        // Now there is no room even for the notice. The buffer starts again at the front, and the
        // text is kept behind another notice although the call reports a failure.
        fill(30);
        EXPECT_EQ(logBufferEntry(std::string(50, 'b').c_str()), RV_FAILED);
        EXPECT_EQ(std::string(logBuffer, std::size_t(logBufferWrPt)),
                  " *** buffer overflow - cleared *** " + std::string(50, 'b'));

        // Starting the task must also drop what the steps above left in the buffer, for none of it
        // may be printed below.
        StartLoggingTask();
        taskDelay(1);
        logPrintf("first %d", 1);
        taskDelay(5);
        EXPECT_EQ(takePrinted(), "");
        logPrintEnable();
        logPrintf(", then %s", std::string(300, 'c').c_str());
        taskDelay(5);
        // What was logged before printing was enabled comes out too. An entry is cut at 200
        // characters: 7 for ", then " leave 193.
        EXPECT_EQ(takePrinted(), "first 1, then " + std::string(193, 'c'));
    });
}

TEST_F(RemoteServicesKernel, TheTraceShowsTheNewestMessages)
{
    live([this] {
        // The trace keeps 30 bytes of contents and at most 15 of one message. The last message has
        // 20 and is cut to 15, and the five before it with 3 each fill the rest: 15 + 5 * 3 = 30.
        // So 19 is the oldest one shown.
        CMsgTrace trace(10, 30, 15);
        trace.InfoFormat(1, "a long title", " <%d>");
        EXPECT_EQ(trace.Write("off", {}, {}), RV_FAILED);
        trace.Enable();
        // Sets the clock to zero so that the times in the expected text are known.
        tickSet(0);
        for (int number = 0; number < 25; number++)
            trace.Write("in", {0x10, number}, bytesTo(number == 24 ? 20 : 3));
        takePrinted();
        trace.Show();
        const std::string shown = takePrinted();
        EXPECT_NE(shown.find(" info a long ti message\n  0      0  in         10   <24>0102030405060708090A0B0C0D0E0F\n"
                             "  1      0  in         10   <23>010203\n"),
                  shown.npos)
            << shown;
        EXPECT_NE(shown.find("<19>"), shown.npos);
        EXPECT_EQ(shown.find("<18>"), shown.npos) << "newer messages have taken the place of its bytes";
    });
}

TEST_F(RemoteServicesKernel, TimersCallBackOnce)
{
    live([] {
        // Static because the timers take a plain function pointer, so the lambda cannot capture
        // anything.
        static int called = 0;
        const auto callback = +[](int argument) { return called += argument; };
        std::vector<u32> ids;
        // The number 0 means that no timer is left, which ends the loop.
        while (const u32 id = TsmAcquireWdogTimer(10, callback, 1))
            ids.push_back(id);
        EXPECT_EQ(ids.size(), 31u);
        EXPECT_EQ(TsmStartWdogTimer(ids[4]), RV_OK);
        EXPECT_EQ(TsmStartWdogTimer(ids[5], 20), RV_OK);
        EXPECT_EQ(TsmStartWdogTimer(ids[6]), RV_OK);
        EXPECT_EQ(TsmStopWdogTimer(ids[6]), RV_OK);
        // By now only the timer with the 10 ticks it was acquired with has run out. The one
        // started with 20 follows later, and the stopped one never calls.
        taskDelay(15);
        EXPECT_EQ(called, 1);
        taskDelay(100);
        EXPECT_EQ(called, 2);
        EXPECT_EQ(TsmReleaseWdogTimer(ids[4]), RV_OK);
        EXPECT_EQ(TsmStartWdogTimer(ids[4]), RV_BAD_PARAM);
        // The timer just released is the only free one, so its number comes back, now with
        // argument 10. Calling its expiry directly raises the sum from 2 to 12 without a start.
        EXPECT_EQ(TsmAcquireWdogTimer(10, callback, 10), ids[4]);
        EXPECT_EQ(TsmWdogTimerExpired(ids[4]), RV_OK);
        EXPECT_EQ(called, 12);
    });
}

TEST_F(RemoteServicesKernel, AFullRingOfEventsKeepsWhatItHas)
{
    live([] {
        EventQueue events;
        TaskEvent::Type type;
        u16 id = 0;
        EXPECT_EQ(events.PopNextEvent(type, id), RV_FAILED);
        for (u16 round = 0; round < 3; round++) {
            for (u16 next = 0; next < 30; next++)
                EXPECT_EQ(events.PostEvent(TaskEvent::Type{101}, next), RV_OK);
            // The 31st event is refused and must not push out an older one, so the numbers below
            // still begin at 0.
            EXPECT_EQ(events.PostEvent(TaskEvent::Type{101}, 99), RV_FAILED);
            // The later rounds leave one and two events behind. Flush has to remove them, or the
            // next round could not post 30 again.
            for (u16 next = 0; next < 30 - round; next++) {
                events.WaitForEvent();
                EXPECT_EQ(events.PopNextEvent(type, id), RV_OK);
                EXPECT_EQ(id, next);
            }
            events.Flush();
        }
        EXPECT_EQ(events.NumOfEventsAvail(), 0u);
    });
}
