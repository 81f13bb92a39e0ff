// The object "CPAPPLI": what belongs to the panel and goes with an application.

#pragma once

#include "com/messages/video_object.h"
#include "panel/state/records.h"

class CMpCpApplication : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_PANEL, 4};
    enum Kw : u8 { OnAirORedWithCoupledAux = 5, LogoOnAir = 14, MEDelEnableMask = 20, MachineCtrlAssign = 21 };
    CMpCpApplication() : CVideoObject(keywords()) {}

    bool Init(TCmdDestObj newAddress) override;
    void InitApplicationSettings() override;
    std::span<const TextLine> applicationLines(std::string_view file) const override;
    void prepareSettings(std::span<u8> settings) const override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    bool isOfPanel() const override { return true; }
    void drive(const CVideoObjectMsg& msg) override;

    void warn(CVideoObjectMsg&, const Keyword&);
    void assignMachine(CVideoObjectMsg& msg, const Keyword&);
    void checkMachines(CVideoObjectMsg& msg, const Keyword&);
};
