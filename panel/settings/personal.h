// The object "CPPSETTINGS": how the operator likes his panel. He can carry it to another one on a stick.

#pragma once

#include "com/messages/video_object.h"
#include "panel/state/records.h"

class CMpCpPersonalSettings : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_PANEL, 5};
    // clang-format off
    enum Kw : u8 {
        EnableBeeper = 1, KeyClickOn = 3, LowLight = 7, TrackballGain = 8, DigipotGain = 9, EnableAsync = 27,
        EnablePPKeyLevelFollowBgdLevel = 28, MaKEMemoAttachmentPlayMode = 29, EnableFastCopy = 30,
        EnableSourceHunting = 31, EnableXBarToSPDelegation = 32, EnableTransiDVEToSPDelegation = 33,
        EnableTransiKeyerToSPDelegation = 34, EnableTransiMEToSPDelegation = 35, EnableTransiWipeToSPDelegation = 36,
        EnableXBarToAUXDelegation = 37, EnableAUXDoubleClickMenu = 38, EnableSatPanelToCPDelegation = 39,
        EnablePgmPstLevelSwitch = 40, EnableCPanelToSPMasterDelegation = 41, EnableSPToCPanelMasterDelegation = 42,
        MomentaryMode = 43, ShiftButtonsPerBusRow = 44, BusLevelDelAssignment = 45, BusLevelDelDefaultAssignment = 46,
        MacroEditButtons = 47, MaKEMemoAttachmentBlinking = 48, SimulcastUPKMode = 49, HiddenSourceBlinking = 50,
        OnAirHighlightMode = 51, AskEditModeLeaveAMM = 52, LCDContrast = 53, MLCDContrast = 54,
        TFTBacklightIntensity = 55, LCDBacklightIntensity = 56,
    };
    // clang-format on
    CMpCpPersonalSettings();
    static CMpCpPersonalSettings* find();  // null: there is none

    bool Init(TCmdDestObj newAddress) override;
    int RecallExtra(std::span<const u8> stored, unsigned modifiers) override;  // no memory carries these settings
    using CVideoObject::RecallExtra;

    bool WriteToFile(const char* path) const;  // false: it is as it was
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
    std::string fileText() const;

    void checkAssignment(CVideoObjectMsg& msg, const Keyword& row);
    void placeShiftButtons(CVideoObjectMsg& msg, const Keyword& row);
    void answerShiftButtons(CVideoObjectMsg& msg, const Keyword&);

    Shift shift;
};
