// What stands in the files that a panel fetches.

#include "com/core/database.h"
#include "com/core/text.h"
#include "com/devices/ram_recorder.h"
#include "com/files/file_header.h"
#include "com/messages/video_object.h"
#include "com/settings/application_settings.h"
#include "com/settings/application_text.h"
#include "com/state/state_area.h"
#include "peers/mainframe/effects.h"
#include "peers/mainframe/mainframe.h"
#include "peers/mainframe/memories.h"

namespace peer {

static std::string header(const char* type, u32 objects, const char* hardware = "DEVICE:VQ70")
{
    TFileHeader head{hardware, type, "BIN_OBJECT", {"VERSION: 1.0"}};
    head.isBinary = true;
    return GenerateHeader(head, objects);
}

static std::string afterLength(const auto& table)
{
    const Stored<u32> length = static_cast<u32>(sizeof table);
    return std::string(reinterpret_cast<const char*>(&length), sizeof length) +
           std::string(reinterpret_cast<const char*>(&table), sizeof table);
}

// A recorder has its files from the start, a store only when somebody has put them there.
std::string Mainframe::makeFile(const std::string& path)
{
    const std::string directory = "/appli/" + applicationName() + '/';
    const bool hasRecorder = setup.type >> 4 >= 7;
    if (path == directory + "appli.ini")
        return makeApplicationFile();
    if (path == directory + "state.bin")
        return makeStateFile(State::operational, "STATE_MF");
    if (path == "/envir_mf.bin")
        return makeStateFile(State::environment, "ENVIR_MF_BIN");
    if (path == "reglst.bin")
        return header("TMEM_REGLST_MF", 0) + registerList(*this);
    if (path.starts_with("/fr_meta"))
        return header("VIDEO_STORE1_BIN", 0) + std::string(sizeof(u32), '\0');  // a table of no length
    if (path == "/rr_meta.bin" && hasRecorder) {
        const TRamRecTables& tables = unit(CRamRecCommon::ADDRESS).record<TRamRecTables>();
        return header("RAM_REC_BIN", 0, "YSD1") + afterLength(tables.virtualStills) + afterLength(tables.clips) +
               afterLength(tables.clipLengths) + afterLength(tables.stills);
    }
    if (path.starts_with("/tl_eff") && hasRecorder)
        return effectHeaders(*this, static_cast<u8>(path.back() - '0'));
    return {};
}

std::string Mainframe::applicationName()
{
    Unit* const application = find(CAppSettings::ADDRESS);
    return application != nullptr ? std::string(textIn(application->record<TAppSet>().name)) : setup.application;
}

// Most objects have their settings of the application in one record, beside those of all others. The rest have a
// section of their own in the file.
std::string Mainframe::makeApplicationFile()
{
    constexpr const char* FILE = "appli.ini";
    constexpr TCmdDestObj APPLICATION = CAppSettings::ADDRESS;
    std::string sections;
    CDataBase::GetInstance()->forEach<CVideoObject>([&](const CVideoObject& original) {
        if (const auto lines = original.applicationLines(FILE); !original.isOfPanel() && !lines.empty())
            sections += std::string("[") + original.GetName() + "]\r\n" +
                        textOf(lines, unit(original.GetCmdDestObj()).record(State::application)) + "\r\n";
    });
    const TAppSet& settings = unit(APPLICATION).record<TAppSet>();
    const TFileHeader head{"DEVICE:VQ70", "APPLI_MF", "ASCII", {"VERSION: 1.0"}};
    return GenerateHeader(head, 0) + applicationText(settings, 0) + sections;
}

// The records of all objects that live in the mainframe.
std::string Mainframe::makeStateFile(State state, const char* type)
{
    std::string records;
    u32 count = 0;
    CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& original) {
        if (original.isOfPanel() || original.keywordTable().records.of[static_cast<u8>(state)].size == 0)
            return;
        const auto record = unit(original.GetCmdDestObj()).record(state);
        const TStateRecordHeader head{original.GetCmdDestObj(), static_cast<u32>(record.size())};
        records.append(reinterpret_cast<const char*>(&head), sizeof head);
        records.append(reinterpret_cast<const char*>(record.data()), record.size());
        ++count;
    });
    return header(type, count) + records;
}

}  // namespace peer
