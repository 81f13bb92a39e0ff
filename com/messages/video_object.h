// An object of the switcher's or the panel's model: it has a name, keeps its state in the state areas, and its state is
// checked at the start, kept in memories and carried in files.

#pragma once

#include "com/messages/keywords.h"

struct Setting;
struct TextLine;

class CVideoObject : public CMessageTarget {
public:
    using CMessageTarget::CMessageTarget;

    int GetRuntimeType() const override { return 15; }
    const char* GetName() const override { return objectName.data(); }
    bool SetName(const char* newName) override;  // up to 15 characters

    // --- the start, in this order ---

    bool Init(TCmdDestObj newAddress) override;  // finds the records in the state areas; false: one has no room
    virtual void InitEnvironmentSettings();      // defaults, or what the panel's environment file says
    virtual void InitApplicationSettings();      // binds the record that is part of the application's settings,
    void bindIn(std::span<u8> settings);         // wherever these lie
    virtual void DriveEnvirAndAppli() {}         // shows the settings

    // Checks all values with this letter: 1 they are sound, 0 they were not and are defaults now, -1 there are none.
    int CheckStateData(char type);
    int CheckStateDataRange(char type);  // the sound ones in percent, -1: there are none
    void SetStateDataToDefault(char type);
    virtual bool CheckStateDataConsistence(bool /*andInit*/) { return true; }  // between values

    // --- memories and state files: the operational record, as it is ---

    virtual int SaveExtra(std::span<u8> to) const;  // answers the size, 0 when there is no room
    // Takes a stored record. One of an earlier version may be shorter: the values beyond its end stay. A memory leaves
    // some values as they are; a file brings them all.
    static constexpr unsigned FROM_FILE = 0x40;
    virtual int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0);
    virtual int RecallExtra(std::span<const u8> stored, unsigned modifiers, TCmdDestObj /*source*/)
    {
        return RecallExtra(stored, modifiers);
    }
    // Checks and repairs a stored record where it lies. Bits: 1 a value was wrong, 2 defaults were set, 4 it is shorter
    // than today's, 16 it was changed.
    virtual unsigned CheckExtra(std::span<u8> stored, bool andInit);
    unsigned CheckExtra(bool andInit);  // the live record: 1 or 2

    virtual int RecallEnvironment(std::span<const u8> stored, unsigned version);

    // --- files ---

    // An object of the panel's own may have settings in the environment file. Saving them writes a section of the file:
    // 1 it is written, 0 the object has no settings, -1 it failed.
    virtual std::span<const Setting> settings() const;
    virtual int SaveEnvironmentSettings(std::FILE* file);

    // An object may add files to an application. It names them for the operator, and copies them to the directory of
    // the panel's unit on a server, or back. The copies answer 0 or -1, but a load that has come answers an open file: the
    // object has what is in it once that is closed, and is told so.
    virtual std::string_view GetApplicationFilesTitle(u8 /*application*/) const { return {}; }
    virtual int SaveApplicationFiles(u8 /*application*/, const char* /*server*/, const char* /*unitPath*/) { return 0; }
    virtual int LoadApplicationFiles(u8, const char*, const char*) { return -1; }
    virtual void ApplicationFilesLoaded() {}

    // An object may have a section of its own in an application's file: these lines describe its application record. A
    // load fills a fresh record, prepared with what stands for keys that the file lacks, and hands it to the object.
    virtual std::span<const TextLine> applicationLines(std::string_view file) const;
    virtual void prepareSettings(std::span<u8> /*zeros*/) const {}
    virtual void takeSettings(std::span<const u8> settings);

    // --- in operation ---

    void ParseMessage(CVideoObjectMsg& msg) override;
    virtual void AnnounceEnvSettings();          // settings of the installation are new: the panel saves its own
    void DriveState();                           // shows the whole state
    void SetFeedbacksForKeywordType(char type);  // all values with this letter go out as feedback

protected:
    // The application's settings hold several records of a kind. This is the place of the object's own.
    virtual int settingsIndex() const { return address.co - 1; }

private:
    std::array<char, 16> objectName{};
};

int CheckRegDbg(int level);  // shell: how much is told of stored records that are repaired

extern int global_LogDetailedCheckResults;  // shell: wrong values go 1 to the console, 2 into the error log
