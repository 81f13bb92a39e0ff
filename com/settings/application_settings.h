// The object "DEFAULT": the settings of the application that is loaded. They are the mainframe's; the panel takes them
// from its answers and from the application's file. Each other object has its part of the record, and events tell when
// it changes.

#pragma once

#include "com/messages/video_object.h"
#include "com/settings/application_record.h"

#include <memory>
#include <vector>

class CObjectFile;
enum EGlobalEvent : int;

class CAppSettings : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_APPLICATION, 0};
    // clang-format off
    enum Kw : u8 {
        ApplicationName = 1, StorageLocation = 2, ReportSP = 3, ServerSP = 4, AllocateDevice = 5,
        GpiEnable = 16, EditEnable = 17, VtrEnable = 18, GpoEnable = 19, AuxCPEnable = 20,
        NorvexPolymixMode = 32, ColorLimit = 33, ColLimitOn = 34, FieldDominance = 35, Format16To9 = 36, AuxPvwBus = 37,
        AuxPvwMode = 38, VIntervalBlack = 39, ReplaceAsync = 40, AkaColor = 41, AkaMode = 42, KeyMemoryAutoSave = 43,
        VIntervalBlackHD = 44, DskOptionEnable = 45, HalfMeCoupleMode = 46, HalfMeCoupledTo = 47,
        ProductionCrop4To3Left = 48, ProductionCrop4To3Right = 49, ProductionCrop4To3Top = 50,
        ProductionCrop4To3Bottom = 51, ProductionCrop16To9Left = 52, ProductionCrop16To9Right = 53,
        ProductionCrop16To9Top = 54, ProductionCrop16To9Bottom = 55, ProductionCropUnity = 56,
    };
    // clang-format on
    CAppSettings() : CVideoObject(keywords()) {}

    TAppSet& appSet() const { return record<TAppSet>(); }
    bool IsRunning() const { return appSet().name[0] != 0; }  // an application is loaded

    enum EClearSettings { ALL, CONTENT };  // what a file carries
    static void ClearAppSettings(TAppSet& settings, EClearSettings what);
    void ClearSettings();

    void DriveSettingsLoad(const TAppSet& loaded);  // from a file

    // The files of the application, which the mainframe reads and writes. They bear its present name, and there are none
    // without one.
    void CreateApplicationFiles();
    void DeleteApplicationFiles();

    std::string_view GetAppName() const;

    void ParseMessage(CVideoObjectMsg& msg) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void checkName(CVideoObjectMsg& msg, const Keyword& row);
    void setLocation(CVideoObjectMsg& msg, const Keyword& row);
    void setBlackMask(CVideoObjectMsg& msg, const Keyword&);
    void answerLocation(CVideoObjectMsg& msg, const Keyword& row);
    void answerBlackMask(CVideoObjectMsg& msg, const Keyword&);
    void findPartner(CVideoObjectMsg&, const Keyword&);
    void leavePartner(CVideoObjectMsg&, const Keyword&);

    void tell(EGlobalEvent event) const;

    std::vector<std::shared_ptr<CObjectFile>> files, panelFiles;  // of the application; of this panel
};

// Of an object for a device: after new settings of that application it takes over whether such devices work at all.
// True when they did not agree.
bool takeSwitch(CVideoObject& device, Arg application, u8 TAppSet::*setting, u8& isOn);
