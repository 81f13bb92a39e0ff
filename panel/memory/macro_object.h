// The object "MPMAKEMEMO", through which the menu, the side panel and the panel's keys command the macros and their
// attachments to keys. It also carries them as a part of an application.

#pragma once

#include "com/messages/video_object.h"

class CMpMaKEMemo : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_PANEL, 2};
    // clang-format off
    enum Kw : u8 {
        Row = 1, Free = 2, Button = 3, Size = 4, Record = 5, Swap = 6, Delete = 7, Copy = 8,
        RecordMode = 16, RecordPause = 17, RecordCmd = 18, Play = 19, InitDirectory = 20,
        AttachmentClearAll = 32, AttachmentSet = 33, AttachmentDelete = 34, ShowButtonAttachments = 35,
    };
    // clang-format on
    static constexpr int OTHER_THAN_MACROS = 0x1000;  // a value of Row: that the first key row serves this destination
    static constexpr u16 rowServing(int destination)
    {
        return static_cast<u16>(destination == 0 ? 0 : OTHER_THAN_MACROS + destination);
    }

    CMpMaKEMemo();

    bool isOfPanel() const override { return true; }
    bool OnShowState() override;

    std::string_view GetApplicationFilesTitle(u8) const override { return "MaKE-Memo"; }
    int SaveApplicationFiles(u8 application, const char* server, const char* unitPath) override;
    int LoadApplicationFiles(u8 application, const char* server, const char* unitPath) override;
    void ApplicationFilesLoaded() override;

private:
    static const KeywordTable& keywords();

    void setRow(CVideoObjectMsg& msg, const Keyword&);
    void answerRow(CVideoObjectMsg& msg, const Keyword&);
    void answerFree(CVideoObjectMsg& msg, const Keyword&);
    void rename(CVideoObjectMsg& msg, const Keyword&);
    void answerName(CVideoObjectMsg& msg, const Keyword&);
    void answerSize(CVideoObjectMsg& msg, const Keyword&);
    void record(CVideoObjectMsg& msg, const Keyword&);
    void answerRecorder(CVideoObjectMsg& msg, const Keyword&);
    void changeFiles(CVideoObjectMsg& msg, const Keyword&);
    void recordPause(CVideoObjectMsg& msg, const Keyword&);
    void recordCommand(CVideoObjectMsg& msg, const Keyword&);
    void play(CVideoObjectMsg& msg, const Keyword&);
    void tellAll(CVideoObjectMsg& msg, const Keyword&);
    void clearAttachments(CVideoObjectMsg& msg, const Keyword&);
    void changeAttachment(CVideoObjectMsg& msg, const Keyword&);
    void checkAttachments(CVideoObjectMsg& msg, const Keyword&);
    void answerAttachments(CVideoObjectMsg& msg, const Keyword&);
    void showAttachments(CVideoObjectMsg& msg, const Keyword&);

    template <class... Values>
    void tell(u8 kw, const Values&... values) const;

    struct TMacros {
        static constexpr State state = State::operational;
        u8 reserved[4];
    };
    struct TEditor {
        static constexpr State state = State::own;
        u8 recordMode, pause, showsAttachments;
        u8 macro;  // that pauses and single commands go to, from 1 on
    } editor{};
};
