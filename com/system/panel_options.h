// The object "CPSYSTEM": what the panel's own hardware can do, for the mainframe and the other panels. It is one byte.

#pragma once

#include "com/messages/video_object.h"

class CMpCpSystem : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_SYSTEM, 6};
    enum Kw : u8 { SysOptions = 1 };
    enum Option : u8 { ONAIR_HIGHLIGHTING };

    static CMpCpSystem* GetInstance();  // made with the first call; the object database takes it over

    // Whoever stores another value raises EV_SYSTEM_OPTION_INDEX, and all panels hear of it.
    void SetSOVec(u8 newOptions) { options = newOptions; }
    u8 GetSOVecIdx(unsigned option) const { return option == ONAIR_HIGHLIGHTING ? options : u8{0}; }

    bool Init(TCmdDestObj newAddress) override;
    bool OnShowState() override;

private:
    CMpCpSystem() : CVideoObject(keywords()) {}
    ~CMpCpSystem() override;
    static const KeywordTable& keywords();
    void answerOptions(CVideoObjectMsg& msg, const Keyword&);
    void tellPanels(Arg, Arg, Arg);

    u8 options = 0;
};
