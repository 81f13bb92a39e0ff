// The object "CPENVIR": how this panel is installed. What an operator or an engineer changes here goes into the
// environment file a second later.

#pragma once

#include "com/core/shared_numbers.h"
#include "com/messages/video_object.h"
#include "panel/state/records.h"

class CMpCpEnvironment : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS = PanelEnvironment::ADDRESS;
    // clang-format off
    enum Kw : u8 {
        PgmPstMode = 4, LoadEnvironment = 6, StoreEnvironment = PanelEnvironment::StoreEnvironment, CutRight = 10,
        NumShiftButtons = 11,
        SimulcastMode = 23, SimulcastAddress = 24, EnableXBarMemo = 25, FaderAdjust = PanelEnvironment::FaderAdjust,
        PPDSKTransDelMode = 27, UserProgrammableKey = 28, GangModeSelectionMode = 32, DskDelegation = 33,
        EnableDskDelegation = 34, NonMEUPK = 35, KeyDel1234 = 36, JoystickAdjust = PanelEnvironment::JoystickAdjust,
        KeyDelPPShiftable = 38, MEDelAssignment = 39,
    };
    // clang-format on
    CMpCpEnvironment();

    bool Init(TCmdDestObj newAddress) override;
    std::span<const Setting> settings() const override;
    int SaveEnvironmentSettings(std::FILE* file) override;
    void AnnounceEnvSettings() override;
    void DriveEnvirAndAppli() override;
    bool OnShowState() override;

    void RequestSimulcastInit() const;

private:
    struct Simulcast {
        static constexpr State state = State::own;
        u8 mode = 1;  // 0 as usual, 1 the mainframe, 2 its second, 3 both
    };

    static const KeywordTable& keywords();
    bool isOfPanel() const override { return true; }
    u8 variant() const override;
    void drive(const CVideoObjectMsg& msg) override;

    void setXBarMemo(CVideoObjectMsg& msg, const Keyword& row);
    void answerXBarMemo(CVideoObjectMsg& msg, const Keyword&);
    void adjust(CVideoObjectMsg& msg, const Keyword& row);
    void answerAdjust(CVideoObjectMsg& msg, const Keyword& row);
    void setKeyFunction(CVideoObjectMsg& msg, const Keyword& row);
    void answerKeyFunctions(CVideoObjectMsg& msg, const Keyword&);
    void setMEAssignment(CVideoObjectMsg& msg, const Keyword& row);

    Simulcast simulcast;
};
