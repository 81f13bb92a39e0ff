#include "com/settings/application_settings.h"

#include "com/core/text.h"
#include "platform/io/io.h"

static std::string shown(std::span<const u8> field)
{
    std::string text(textIn(field));
    for (char& character : text)
        if (character < ' ' || character == 0x7F)
            character = '.';
    return text;
}

static void showPanels(const TAppSet& settings)
{
    io::printf("\nALLOCATED PANELS (IPs,Typ,UnitNo.[hex])");
    for (int i = 0; const TPanelAllocation& panel : settings.aPanel)
        io::printf("%s%08x %02x %02x   ", i++ % 4 == 0 ? "\n" : "", panel.address + 0, panel.deviceType,
                   panel.unitIndex);
}

static void showGlobals(const TAppSet& s)
{
    // clang-format off
    io::printf("\n\nSETTINGS:\n"
               "GpiEnable    = 0x%4x\t\tEditEnable   = 0x%4x\n"
               "VtrEnable    = 0x%4x\t\tGpoEnable    = 0x%4x\n"
               "AuxEnable    = 0x%4x\t\tDskOption    = 0x%4x\n"
               "ColorLimit   = 0x%4x\t\tColorLimitOn = 0x%4x\n"
               "FieldDominan.= 0x%4x\t\tFormat16To9  = 0x%4x\n"
               "AuxPvwBus    = 0x%4x\t\tAuxPvwMode   = 0x%4x\n"
               "VInterBlack  = 0x%4x\t\tReplaceAsync = 0x%4x\n"
               "VInterBlackHD= 0x%8x 0x%8x\n"
               "KeyMemAutoSav= 0x%4x\n"
               "AkaAutoColor = 0x%4x\t\tAkaAlignMode = 0x%4x\n"
               "HalfMeCouple = 0x%4x\t\tHalfMeCplTo  = 0x%4x\n"
               "NorvexPolymixMode =0x%4x\n",
               s.gpiEnable, s.editEnable, s.vtrEnable, s.gpoEnable, s.auxEnable, s.dskOptionEnable, s.colorLimit + 0,
               s.colorLimitOn, s.fieldDominance, s.format16To9, s.auxPvwBus, s.auxPvwMode, s.vIntervalBlack,
               s.replaceAsync, s.vIntervalBlackHD[0] + 0, s.vIntervalBlackHD[1] + 0, s.keyMemoryAutoSave,
               s.akaAutoColor, s.akaAlignMode, s.halfMeCoupleMode, s.halfMeCoupledTo, s.norvexPolymixMode);
    // clang-format on
    static constexpr const char* edges[] = {"4To3Left  ", "4To3Right ", "4To3Top   ", "4To3Bottom",
                                            "16To9Left ", "16To9Right", "16To9Top  ", "16To9Bottm"};
    for (int i = 0; i < 8; ++i)
        io::printf("ProdCrop%s  = %f\n", edges[i], static_cast<double>(s.productionCrop[i]));
}

static void showTime(const char* name, const TBinaryTime& time)
{
    io::printf(" %s=%i:%i:%i:%i", name, time.hours, time.minutes, time.seconds, time.fields);
}

static void showEffects(const TAppSet& settings)
{
    for (int i = 1; const TAppSetDve& dve : settings.dve) {
        io::printf("DVE%i:\n", i++);
        for (int number = 1; const effectInfoType& effect : dve.effects) {
            io::printf("%02i ident=%s", number++, shown(effect.identifier).c_str());
            io::printf(" dveEffNo=%i reverse=%i", effect.assignment + 0, effect.reverse);
            showTime("start", effect.start);
            showTime("end", effect.end);
            io::printf("\n");
        }
    }
}

static void showMisc(const TAppSet& settings)
{
    for (int i = 0; const TMeMiscApplication& misc : settings.misc) {
        i == 0 ? io::printf("\nMiscPP:\n") : io::printf("\nMiscME%i:\n", i);
        ++i;
        io::printf("OperationMode=%i ReentryFeed=%i DefaultPreview=%i LookAheadPvw=%i Clean2Out=%i KeyDrop=%i "
                   "MeCoupleTo=%i\n",
                   misc.operationMode, misc.reEntryFeed, misc.defaultPreview, misc.lookAheadPreview, misc.clean2Out,
                   misc.keyDrop, misc.meCoupleTo);
    }
}

static void showGpis(const TAppSet& settings)
{
    for (int i = 1; const TGPIApplication& gpi : settings.gpi) {
        io::printf("\nGPI_%i: length %#x\n%s\n Command =", i++, gpi.name[0], shown(gpi.name).c_str());
        for (const u8 byte : gpi.command)
            io::printf(" %2x", byte);
        io::printf("\n Function =%i\n", gpi.function + 0);
    }
}

bool CAppSettings::OnShowState()
{
    constexpr const char* LINE = "--------------------------------------------------------------------------\n";
    const TAppSet& settings = appSet();
    io::printf("%s\n\nMODULE: APPSET CD=0x%x  CO=0x%x  ptAppSet=0x%p\n", LINE, address.cd, address.co,
               static_cast<const void*>(&settings));
    io::printf("\nAPP_NAME = %s\nSTOR_LOC = %s\n", shown(settings.name).c_str(),
               shown(settings.storageLocation).c_str());
    io::printf("SERVER_SP = 0x%08x\tREPORT_SP = 0x%08x\n", settings.serverAddress + 0, settings.reportAddress + 0);
    showPanels(settings);
    showGlobals(settings);
    showEffects(settings);
    showMisc(settings);
    showGpis(settings);
    for (int i = 1; const TVtrCtlApplication& folder : settings.vtrCtl)
        io::printf("\nVTRCTL%d\n WorkingFolder=%s\n", i++, shown(folder.workingFolder).c_str());
    io::printf("%s", LINE);
    return true;
}
