// The mainframe tells its settings: what becomes of each message, and who hears of it.

#include "com/core/event_manager.h"
#include "com/settings/environment_file.h"
#include "tests/com/core/all_objects.h"
#include "tests/com/core/board_test.h"

namespace {

class SettingsTest : public BoardTest {
protected:
    void runModel(const std::function<void(CAppSettings&, CMfEnvironment&)>& body)
    {
        run([&] {
            createAllObjects();
            CAppSettings* const application = CDataBase::GetInstance()->GetEntry({CD_APPLICATION, 0});
            CMfEnvironment* const environment = CDataBase::GetInstance()->GetEntry({CD_MAINFRAME, 1});
            environment->InitEnvironmentSettings();
            body(*application, *environment);
            CDataBase::DeleteInstance();
        });
    }

    static void send(CVideoObject& object, u8 kw, std::vector<u8> data, EArgClass argumentClass = AC_ANSWER)
    {
        take(object, kw, data, argumentClass);
    }
};

TEST_F(SettingsTest, TheApplicationFollowsTheMainframe)
{
    using A = CAppSettings;
    struct Case {
        u8 kw;
        std::vector<u8> data;
        long (*value)(const TAppSet&);
        long expected;
    };
    const Case cases[] = {
        {A::ColorLimit, {0xFF, 0x7F}, [](auto& s) -> long { return s.colorLimit; }, 4095},
        {A::ColorLimit, {0xFF, 0xFF}, [](auto& s) -> long { return s.colorLimit; }, 0},
        {A::FieldDominance, {9}, [](auto& s) -> long { return s.fieldDominance; }, 2},
        {A::StorageLocation, {10, 1, 2, 3, 2, 'A', 'B'}, [](auto& s) -> long { return s.storageLocation[2]; }, 'B'},
        {A::VIntervalBlackHD, {0x0F, 0, 0, 0, 5, 0, 0, 0}, [](auto& s) -> long { return s.vIntervalBlackHD[0]; }, 5},
        {A::VIntervalBlackHD,
         {1, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0},
         [](auto& s) -> long { return s.vIntervalBlackHD[0] * 10 + s.vIntervalBlackHD[1]; },
         42},
        {A::HalfMeCoupleMode, {2}, [](auto& s) -> long { return s.halfMeCoupledTo; }, CD_PP},
        {A::HalfMeCoupledTo, {255}, [](auto& s) -> long { return s.halfMeCoupleMode; }, 0},
        {A::HalfMeCoupledTo, {2}, [](auto& s) -> long { return s.halfMeCoupleMode; }, 1},
        {A::HalfMeCoupleMode, {5}, [](auto& s) -> long { return s.halfMeCoupleMode; }, 1},
        {A::ProductionCrop4To3Left,
         {0, 0, 0xA0, 0xC0},
         [](auto& s) { return static_cast<long>(s.productionCrop[0] * 1000); },
         -4318},
        {A::ApplicationName, {0}, [](auto& s) -> long { return s.name[0]; }, 0},
        {A::GpiEnable, {0}, [](auto& s) -> long { return s.gpiEnable; }, 1},  // no application is loaded
    };
    runModel([&](CAppSettings& application, CMfEnvironment&) {
        for (const Case& one : cases) {
            send(application, one.kw, one.data);
            EXPECT_EQ(one.value(application.appSet()), one.expected) << "keyword " << int{one.kw};
        }
        send(application, A::ApplicationName, {4, 'N', 'E', 'W', 'S'});
        send(application, A::ColLimitOn, {0}, AC_SET_ABSOLUTE);  // only the mainframe decides
        EXPECT_EQ(application.appSet().colorLimitOn, 1);
        EXPECT_EQ(application.GetAppName(), "NEWS");

        // An edge that can't be one starts anew.
        application.appSet().productionCrop[1] = 0;
        CVideoObjectMsg check;
        check.kw = A::ProductionCrop4To3Right;
        check.bfd.check = true;
        application.ParseMessage(check);
        EXPECT_EQ(check.returnValue, CHK_NOK);
        EXPECT_FLOAT_EQ(application.appSet().productionCrop[1], 4.18F);
    });
}

TEST_F(SettingsTest, AFileReplacesWhatItCarries)
{
    runModel([](CAppSettings& application, CMfEnvironment&) {
        CVideoObject* const output = CDataBase::GetInstance()->GetEntry({CD_GPO, 1});
        output->record<TGPO>().enabled = 1;
        TAppSet loaded{};
        CAppSettings::ClearAppSettings(loaded, CAppSettings::CONTENT);
        EXPECT_EQ(std::tuple(loaded.misc[4].cascadeConfig[3][7], loaded.videoStore.vkLevel + 0), std::tuple(1, 400));
        loaded.colorLimit = 7;
        application.DriveSettingsLoad(loaded);
        EXPECT_EQ(application.GetAppName(), "default");  // the file names none
        EXPECT_EQ(application.appSet().colorLimit, 7);
        EXPECT_EQ(output->record<TGPO>().enabled, 0) << "who uses the settings hears of them";
    });
}

TEST_F(SettingsTest, AFileOfThePanelMayBeWrittenByHand)
{
    run([] {
        io::writeWhole("/ramdisk/envir_cp.ini",
                       "\xEF\xBB\xBF[satpanel1]\r\ntype = serial ; the new one\r\nPORT=1\r\ntype = other\r\n");
        InvalidateEnvironmentCache();
        EXPECT_EQ(GetEnvironmentProfile("SATPANEL1", "Type"), "serial");
        EXPECT_EQ(GetEnvironmentProfile("SATPANEL1", "Port"), "1");
        EXPECT_EQ(GetEnvironmentProfile("SATPANEL2", "Port"), "");
    });
}

TEST_F(SettingsTest, TheEnvironmentIsAMirror)
{
    using E = CMfEnvironment;
    using R = TMfEnvrnmEnvironment;
    struct Case {
        u8 kw;
        std::vector<u8> data;
        long (*value)(const R&);
        long expected;
        EArgClass argumentClass = AC_ANSWER;
    };
    const Case cases[] = {
        {E::Standard, {0x0C}, [](const R& r) -> long { return r.standard; }, 0x0C},
        {E::Standard, {2, 1}, [](const R& r) -> long { return r.standard; }, 0x102},
        {E::Standard, {3, 0}, [](const R& r) -> long { return r.standard; }, 0x102},
        {E::Standard, {1, 0}, [](const R& r) -> long { return r.standard; }, 0x025, AC_INCREMENT},
        {E::InputPatchPanelSet, {0, 5}, [](const R& r) -> long { return r.patchPanel[0]; }, 0},
        {E::InputPatchPanelSet, {4, 200}, [](const R& r) -> long { return r.patchPanel[4]; }, 96},
        {E::InputPatchPanelSetAll,
         {3, 9, 7, 200},
         [](const R& r) -> long { return r.patchPanel[1] * 100 + r.patchPanel[2]; },
         702},
        {E::InputPatchPanelSetAll, {250, 9}, [](const R& r) -> long { return r.patchPanel[96]; }, 96},
        {E::InputSubstitutionArray, {3, 1}, [](const R& r) -> long { return r.substitution[3]; }, 0, AC_INCREMENT},
        {E::InputSubstitutionArray, {0, 15}, [](const R& r) -> long { return r.substitution[0]; }, 15},
        {E::InputSubstitutionArray, {0, 1}, [](const R& r) -> long { return r.substitution[0]; }, 0, AC_INCREMENT},
        {E::InputSubstitutionArray, {9, 1}, [](const R& r) -> long { return r.reserved4; }, 0},
        {E::SerialTallyOutAssign, {1, 7, 0, 0xFF, 1}, [](const R& r) -> long { return r.tallyOut[1][7]; }, 511},
        {E::SerialTallyOutAssignAll,
         {1, 2, 0, 5, 0, 88, 2},
         [](const R& r) -> long { return r.tallyOut[1][0] * 100 + r.tallyOut[1][1]; },
         501},
        {E::SerialTallyOutAssignAll, {1, 0, 0}, [](const R& r) -> long { return r.tallyOut[1][7]; }, 7},
        {E::SerialTallyInAssign, {2, 3, 0, 0xFE, 1}, [](const R& r) -> long { return r.tallyIn[2][3]; }, 3},
        {E::SerialTallyInAssignAll, {2, 1, 0, 0xFE, 1}, [](const R& r) -> long { return r.tallyIn[2][0]; }, 510},
        {E::SerialTallyInAssignAll, {2, 0, 0}, [](const R& r) -> long { return r.tallyIn[2][39]; }, 27},
    };
    runModel([&](CAppSettings&, CMfEnvironment& environment) {
        R& record = environment.record<R>();
        EXPECT_EQ(std::tuple(record.ppWipeGeneratorMissing[0], record.autoStandardPreselectIsHD, record.substitution[0],
                             record.substitution[7], record.patchPanel[96], record.tallyOut[2][119] + 0),
                  std::tuple(1, 1, 0, 16, 96, 119));
        for (const Case& one : cases) {
            send(environment, one.kw, one.data, one.argumentClass);
            EXPECT_EQ(one.value(record), one.expected) << "keyword " << int{one.kw};
        }
        send(environment, E::CurrentStandard, {0x0C, 0});
        EXPECT_EQ(std::pair(GetCurrentStandard(), TBinaryTime::FieldsPerSecond()), std::pair(EVideoStandard(0x0C), 60));
        send(environment, E::Timing, {1, 0, 2, 0}, AC_INCREMENT);
        EXPECT_EQ(environment.status().timingHorizontal, 0);
        send(environment, E::Timing, {1, 0, 2, 0});
        EXPECT_EQ(environment.status().timingHorizontal, 2);

        std::vector<u8> stored(2000, 5);
        EXPECT_EQ(environment.RecallEnvironment(stored, 0), 1134);
        EXPECT_EQ(std::pair(record.patchPanel[0], record.patchPanel[1]), std::pair(u8{0}, u8{5}));
    });
}

}  // namespace
