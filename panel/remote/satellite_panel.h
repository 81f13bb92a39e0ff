// The object "SAT_PANEL": a small panel on a serial port, whose buttons, displays, digipots and faders stand for controls
// of this one. What it has learned lies in scripts, which the operator saves and loads.
//
// The satellite says what was touched; that goes the way of the panel's own controls. Five times in two seconds it is
// shown what has changed on the lamps and displays that it stands for.

#pragma once

#include "com/remote/session.h"
#include "panel/hardware/router.h"
#include "panel/remote/satellite_map.h"

#include <map>

struct TEnvSatPanel {
    static constexpr State state = State::environment;
    u8 protocol[32];
    u8 port, reserved[3];
};
struct TAppSatPanel {
    static constexpr State state = State::application;
    u8 script[68];  // the path of what was loaded last
};
static_assert(sizeof(TEnvSatPanel) == 36 && sizeof(TAppSatPanel) == 68);

class CSatPanel : public CRseSession, public ControlLearner {
public:
    static constexpr TCmdDestObj ADDRESS{CD_SATELLITE_PANEL, 1};
    enum Kw : u8 { Port = 1, Type = 2, StartMacro = 3, MacroList = 4, MacroText = 5, LAST_KW_SATPANEL = 16 };
    static constexpr const char* DIRECTORY = "/appdisk/satpanel";  // of what operators have saved
    CSatPanel() : CRseSession(keywords(), {"/satpanel/", "SatPanel", Port, Type}) {}

    static CSatPanel* find();                                     // null: there is none
    static bool isHeld(unsigned key, const TDelegation& object);  // the button that stands for this key

    // --- what it has learned. Used under the model mutex ---

    const std::vector<std::string>& scripts() const { return scriptFiles; }  // their paths, sorted
    void RefreshMacroList();
    bool LoadLearned(std::string_view path);  // soon: a task reads the file. False: the path is too long
    bool loadListed(std::string_view path);   // False: it is none of the scripts
    bool SaveLearned(std::string_view fileName, std::string_view name, std::string_view title);
    void clear();

    CSatProtIfc& map() { return satellite; }

    // --- what it shows ---

    void SetLamp(u8 group, u8 button, bool isLit);  // the satellite's own, not the map's
    void SetAllLamps(bool isOn);
    void SendButtonBitmap();
    void WriteDisplay(u8 group, u8 display, std::string_view text, bool isKept = true);
    void WriteAllDisplays(std::string_view text);
    void RefreshState();  // takes all from the main panel

    // The task that mirrors the panel and loads scripts.
    static void run();

    const char* GetName() const override { return "SATPANEL1"; }
    bool Init(TCmdDestObj newAddress) override;
    void takeSettings(std::span<const u8> settings) override;
    std::span<const Setting> settings() const override;
    std::span<const TextLine> applicationLines(std::string_view file) const override;
    std::string_view GetApplicationFilesTitle(u8) const override { return "SatPanel Macros"; }
    int SaveApplicationFiles(u8 application, const char* server, const char* unitPath) override;
    int LoadApplicationFiles(u8 application, const char* server, const char* unitPath) override;
    void ApplicationFilesLoaded() override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    bool isOfPanel() const override { return true; }

    void startScript(CVideoObjectMsg& msg, const Keyword&);
    void answerScripts(CVideoObjectMsg& msg, const Keyword&);

    std::string_view protocolName() const override { return textValue(Type); }
    std::string GetMenuType() const override { return "SatPanel"; }
    bool endsSession(std::string_view name) const override  // the beginning of "none" is enough
    {
        return isNone(name) || std::string_view("none").starts_with(name);
    }
    void SessionInitCallback() override { askNext(); }
    void SessionStopCallback() override;
    void SessionMsgCallback(std::span<const u8> data) override;

    void askNext();
    void takeConfiguration(std::span<const u8> data);
    void press(CSatProtIfc::Place place, bool isPressed);
    void letGo(CSatProtIfc::Place place);
    void letGoAll();
    void letGoForgotten();
    void turn(SatKind kind, CSatProtIfc::Place place, int value);
    void learn(electronics::Kind control, unsigned address, const TDelegation& object, int value) override;
    void changeLearnMode(bool isLearning);
    void beep(u16 duration);

    void update();
    void mirror();
    void showAllDisplays();
    static bool readScript(const std::string& path, std::string& script);
    void execute(std::string_view script);

    struct HeldButton {
        CSatProtIfc::Place place;
        SatElement button;  // as it was pressed. Its place may show another page since
    };

    CSatProtIfc satellite;
    std::vector<HeldButton> heldButtons;
    std::map<CSatProtIfc::Place, Contact> contacts;
    std::map<CSatProtIfc::Place, s64> heldSince;  // each button that was pressed and not released, in ticks
    std::vector<std::string> scriptFiles;
    std::optional<std::string> waitingScript;  // its path
    static void showMap(int);                  // for the shell
    CShellObject mapAtShell{"SATPROT_IFC", showMap};
    int lastFader = 0;
    bool hasNewPage = false;
};
