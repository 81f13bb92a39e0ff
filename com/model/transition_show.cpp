#include "com/core/paging.h"
#include "com/model/transition.h"
#include "platform/io/io.h"

template <class Value>
static void print(const char* title, const Value (&values)[VID_COMP_COUNT])
{
    io::printf("\n %s (0-15):", title);
    for (int i = 0; i < VID_COMP_COUNT; i += 8)
        io::printf("\n %0#6x : %0#6x : %0#6x : %0#6x :: %0#6x : %0#6x : %0#6x : %0#6x ", values[i] + 0,
                   values[i + 1] + 0, values[i + 2] + 0, values[i + 3] + 0, values[i + 4] + 0, values[i + 5] + 0,
                   values[i + 6] + 0, values[i + 7] + 0);
}

bool CTransi::OnShowState()
{
    constexpr u32 ADDRESSES = 0x8000;
    const TTransi& t = record<TTransi>();
    io::printf("\n----------------- Transition state ----------------------");
    if (traces(ADDRESSES))
        io::printf("\nCTransi :: OnShowState : this=%p\nCTransiBase :: OnShowState : m_ptTransi=%p\n"
                   "CTransiBase :: OnShowState : m_ptTransi->videoComponentAmount=%p\n"
                   "CTransiBase :: OnShowState : m_ptTransi->videoComponentPrev=%p\n",
                   static_cast<const void*>(this), static_cast<const void*>(&t),
                   static_cast<const void*>(t.videoComponentAmount), static_cast<const void*>(t.videoComponentPrev));
    io::printf("CTransiBase :: OnShowState : m_ptTransi=%p\n\n ME = %#x, nTB = %#x, transition = %#x, limit = %#x",
               static_cast<const void*>(&t), address.cd, t.nTB + 0, t.transition + 0, t.limit + 0);
    print("videoComponentAmounts", t.videoComponentAmount);
    print("videoComponentPrev", t.videoComponentPrev);
    print("autoTime", t.autoTime);
    print("countdown", t.countdown);
    print("type", t.type);
    print("FxComponenten", t.FxComponenten);
    print("transitionDirection", t.transitionDirection);
    if (PressQEnterToQuit() != 0)
        return false;

    io::printf("\n transPrevDir (0-15):");
    for (int i = 0; i < 2; ++i)
        io::printf("\n xxxx : xxxx : xxxx : xxxx  ::  xxxx : xxxx : xxxx : xxxx ");
    io::printf("\n fader = %#x, faderDirection = %#x, faderActive = %#x\n layered = %#x, nonLayeredKey3 = %#x, "
               "virtSetMode = %#x\n method[0] = %#x , method[1] = %#x , vFadeVia = %#x , curve = %#x",
               lever.position + 0, lever.direction, t.faderActive, t.layered, t.nonLayeredKey3, t.virtSetMode,
               t.method[0], t.method[1], t.vFadeVia, t.curve);
    io::printf("\n layerPriority (0-3):\n %0#6x  :  %0#6x  :  %0#6x  :  %0#6x ", t.layerPriority[0], t.layerPriority[1],
               t.layerPriority[2], t.layerPriority[3]);
    io::printf("\n keyPriority (0-2):\n %0#6x  :  %0#6x  :  %0#6x , limitOn = %#x, bgndDveDefault = %#x",
               t.keyPriority[0], t.keyPriority[1], t.keyPriority[2], t.limitOn, t.bgndDveDefault);
    io::printf(
        "\n extra = %#x, loop = %#x, loopedComp = %#x, blackPsttPhase = %#x\n miscFct[0] = %#x , miscFct[1] = %#x, "
        "transitionPvw = %#x, thePvwMode = %#x",
        t.extra, t.loop, t.loopedComp, t.blackPsttPhase, t.miscFct[0], t.miscFct[1], t.transitionPvw, t.thePvwMode);
    for (int slot = 0; slot < 2; ++slot)
        io::printf("%s miscFctExt[%d] = %#x %#x %#x %#x %#x ", slot == 0 ? "\n" : ",", slot, t.miscFctExt[slot][0],
                   t.miscFctExt[slot][1], t.miscFctExt[slot][2], t.miscFctExt2[slot][0], t.miscFctExt2[slot][1]);
    io::printf("\n savedLayA = %#x , savedLayB = %#x, pgmPstSwapped = %#x ", t.savedLayA, t.savedLayB, t.pgmPstSwapped);
    return true;
}
