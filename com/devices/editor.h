// Four ports for editors, which work the switcher from an edit suite. An editor has numbers of its own for M/Es, aux
// buses and sources; maps say what they mean here.

#pragma once

#include "com/devices/device_port.h"
#include "com/messages/video_object.h"

struct TVsdCtl {
    static constexpr State state = State::operational;
    u8 enable, reserved[3];
};
struct TVsdCtlEnvironment {
    static constexpr State state = State::environment;
    u8 type[32];
    u8 port, delay;
    Stored<u32> options;
    u8 optionsVersion, reserved;
};
struct TVsdCtlApplication {
    static constexpr State state = State::application;
    u8 meMap[5], auxMap[48], isInputMapOn, inputMap[80], dskMap, auxPreviewMode, reserved[2];
};
static_assert(sizeof(TVsdCtlEnvironment) == 40 && sizeof(TVsdCtlApplication) == 138 &&
              offsetof(TVsdCtlApplication, dskMap) == 134);

// What the source numbers of each family of editors mean unless an editor has a map of its own.
class EditorInputMap {
public:
    static constexpr int SOURCES = 80;
    static constexpr u8 NO_INPUT = 0xFF;
    enum Family : u8 { NATIVE, HXL100, HXL200, FAMILIES };

    static std::span<u8, SOURCES> of(Family family);
    static bool isMarked(Family family, int source);  // the family knows it; a partial reset takes these alone
    // Lines such as "map 9 -> 0x90", and comments after '#'. False: there is no such file.
    static bool load(const char* file, Family family);
};

class CVsdCtl : public CVideoObject, public DevicePort {
public:
    // clang-format off
    enum Kw : u8 {
        Port = 1, Type = 2, Delay = 3, OptionList = 4, SetOption = 5, MeMapping = 8, AuxBusMapping = 9,
        InputMappingEnab = 10, InputMapping = 11, HxlDskMapping = 12, AuxPvwMode = 13, InputMappingDefault = 14,
        Enable = 16,
    };
    // clang-format on
    CVsdCtl() : CVideoObject(keywords()) {}

    enum Extent : bool { all, markedOnes };
    void AssignInputMap(EditorInputMap::Family family, Extent extent);

    int SaveExtra(std::span<u8>) const override { return 0; }  // in no memory
    std::span<const TextLine> applicationLines(std::string_view file) const override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    void setMapped(CVideoObjectMsg& msg, const Keyword& row);
    void answerMapped(CVideoObjectMsg& msg, const Keyword& row);
    void setInput(CVideoObjectMsg& msg, const Keyword& row);
    void checkInputs(CVideoObjectMsg& msg, const Keyword& row);
};
