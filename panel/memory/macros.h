// The panel's 96 macros: what an operator does is recorded as the commands that the panel sends, and played again.
//
// Each macro has a file. A recording is kept in memory until it ends, and then takes the place of the file in one step:
// whatever happens meanwhile, the macro is the old one or the whole new one. A macro that plays was read as a whole
// before, and leaves in datagrams, one with each tick. So the keys work on, however long it is.
//
// All of it works under the model mutex. Macros are numbered from 0 here, and from 1 in messages and on displays.

#pragma once

#include "com/core/scheduler.h"
#include "com/messages/messages.h"
#include "com/messages/numbering.h"
#include "panel/hardware/section.h"
#include "panel/memory/macro_file.h"
#include "platform/io/file_set.h"

class CMaKEMemo : public CObject {
public:
    static constexpr int MACROS = 96, NONE = 255;
    static constexpr char DIRECTORY[] = "/appdisk/upk";

    static CMaKEMemo* GetInstance();

    // Learns anew which macros there are. What is being recorded ends, and so does what plays.
    void InitButtons();
    void ForgetRecording();  // its macro stays as it is

    // --- recording. Answers 1, or -1 when it can't be done now ---

    enum Recorder : bool { END, BEGIN };
    int ActivateRecorder(int macro, Recorder recorder);
    bool IsRecordOn() const { return isRecording; }
    int GetRecordButtonNo() const { return recorded; }    // the last one, or NONE
    int Record(int macro, std::span<const u8> messages);  // also at the end of a macro that is not being recorded
    int InsertPause(int macro, u8 tenths);                // of a second

    // --- playing ---

    // Ends the macro when it is being played or recorded. While another one is recorded, it becomes a part of that.
    int Play(int macro);
    void StopPlay();
    int GetPlayButtonNo() const { return played; }  // NONE: none plays
    int GetLastPlayButtonNo() const { return lastPlayed; }

    // --- the macros. None can be changed while one plays ---

    int GetMacroSize(int macro) const;  // of its file; 0: there is none
    std::string_view GetMaKEMemoName(int macro) const;
    Lamp lampOf(int macro) const;  // of a key that stands for it: it is being recorded, plays, or was played last
    int Rename(int macro, std::string_view name);  // 0 or -1
    int Delete(int macro);                         // 1 or -1
    void DeleteAllMaKEMemoFiles();
    int Copy(int source, int target);  // 0 or -1
    int Swap(int first, int second);   // 1 or -1
    static u32 FreeSpace();

    // For whoever makes something else of a macro's commands, one after the other. The last one is followed by nothing.
    bool OpenMacroForExtraction(int macro);
    std::span<const u8> GetNextMacroCommand() { return extracted.next(); }

    const char* GetName() const override { return "MAKEMEMODRV"; }
    bool OnShowState() override;

private:
    CMaKEMemo();

    struct Macro {
        std::string name;
        int size = 0;
    };
    struct File {
        std::string text;
        MacroHead head;
    };
    std::optional<File> read(int macro) const;
    static bool write(std::span<const io::NamedContents> files);  // or none of them
    bool write(int macro, const std::string& text);
    void learn(int macro);
    int Remove(int macro);
    void AnswerButton(int macro) const;

    void PlayTask(Arg, Arg, Arg);
    bool countsAsEndless();
    bool playCommand(std::span<const u8> command);
    bool goOnAfter(u32 ticks);
    bool SendCommand(std::span<const u8> command);
    void FlushCommand();
    void endPlay(const char* reason);

    std::array<Macro, MACROS> macros;

    bool isRecording = false;
    int recorded = NONE;
    std::string recording;  // its file, as far as it has come
    std::size_t room = 0;   // for it, on the volume

    int played = NONE, lastPlayed = NONE;
    MacroReader player;
    s64 ended = 0;         // the tick at which the last one did
    int withoutPause = 0;  // so many have followed each other
    JobHandle nextStep = 0;
    static constexpr std::size_t DATAGRAM = 1384;
    std::array<u8, DATAGRAM> waiting{};  // commands that leave together
    std::size_t waitingBytes = 0;
    std::size_t ownBytes = 0;  // of the commands that this step has given to the panel itself
    bool isSent = false;       // the command before was one for the mainframe
    CMessageGenerate numbering{0x3522};

    MacroReader extracted;
};
