// The object "CPPSETTINGS": how the operator likes his panel. He can carry it to another one on a stick.

#pragma once

#include "com/messages/video_object.h"
#include "panel/state/records.h"

class CMpCpPersonalSettings : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        EnableBeeper = 1, KeyClickOn = 3, LowLight = 7, TrackballGain, DigipotGain, EnableAsync = 27,
        EnablePPKeyLevelFollowBgdLevel, MaKEMemoAttachmentPlayMode, EnableFastCopy, EnableSourceHunting,
        EnableXBarToSPDelegation, EnableTransiDVEToSPDelegation, EnableTransiKeyerToSPDelegation,
        EnableTransiMEToSPDelegation, EnableTransiWipeToSPDelegation, EnableXBarToAUXDelegation,
        EnableAUXDoubleClickMenu, EnableSatPanelToCPDelegation, EnablePgmPstLevelSwitch,
        EnableCPanelToSPMasterDelegation, EnableSPToCPanelMasterDelegation, MomentaryMode, ShiftButtonsPerBusRow,
        BusLevelDelAssignment, BusLevelDelDefaultAssignment, MacroEditButtons, MaKEMemoAttachmentBlinking,
        SimulcastUPKMode, HiddenSourceBlinking, OnAirHighlightMode, AskEditModeLeaveAMM, LCDContrast, MLCDContrast,
        TFTBacklightIntensity, LCDBacklightIntensity,
    };
    // clang-format on
    CMpCpPersonalSettings();
    static CMpCpPersonalSettings* find();  // null: there is none

    bool Init(TCmdDestObj newAddress) override;
    int RecallExtra(std::span<const u8> stored, unsigned modifiers) override;  // no memory carries these settings
    using CVideoObject::RecallExtra;

    void WriteToFile(const char* path) const;
    void ReadFromFile(const char* path);

    // Where the shift buttons stand in the rows of source keys: 0 nowhere, 1 left, 2 right, 3 at both ends.
    u8 GetBusLevelDefaultAssignment() const;
    void DriveShiftButtons();

    bool OnShowState() override;

private:
    struct Shift {
        static constexpr State state = State::own;
        u8 mode = 0;
    };

    static const KeywordTable& keywords();
    bool isOfPanel() const override { return true; }
    u8 variant() const override;
    void drive(const CVideoObjectMsg& msg) override;

    void checkAssignment(CVideoObjectMsg& msg, const Keyword& row);
    void placeShiftButtons(CVideoObjectMsg& msg, const Keyword& row);
    void answerShiftButtons(CVideoObjectMsg& msg, const Keyword&);

    Shift shift;
};
