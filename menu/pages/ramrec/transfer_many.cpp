// Many clips or stills at once: the operator marks them, and sees where each one will go before it goes.
#include "menu/controls/kinds.h"
#include "menu/pages/ramrec/transfer.h"
#include "menu/runtime/changes.h"

#include <algorithm>
#include <cerrno>
#include <map>
#include <ranges>
#include <set>
#include <utility>

// --- where they go ---------------------------------------------------------------------------------------------------

Targets targetsOf(const std::vector<int>& chosen, ETransferMode mode, int last,
                  const std::function<bool(int)>& isOccupied)
{
    // Files are served in the order of `chosen`, and what one has been given is barred to those
    // after it. With last = 9, nothing occupied and the wishes 5, 5, 6, TM_NEXT_FREE gives 5, 7,
    // 6. TM_SKIP gives 5, TPOS_SKIPPED, 6. TM_OVERWRITE gives 5, TPOS_NO_SLOT, 6, and that isn't
    // possible.
    Targets targets;
    auto& positions = targets.positions;
    const auto isGiven = [&](int position) { return std::ranges::count(positions, position) > 0; };
    for (auto own = chosen.begin(); own != chosen.end(); ++own) {
        // What a later file has been given by the operator stays free for it.
        const auto isWanted = [&](int position) {
            // The file's own wish doesn't count as wanted by others. Otherwise, of two files that
            // wish for 5, the first would be pushed off a free 5.
            return position != *own && std::find(own + 1, chosen.end(), position) != chosen.end();
        };
        int position = *own;
        // A file without a wish gets no position, not even in TM_NEXT_FREE. Its TPOS_NONE makes
        // the whole choice impossible.
        if (position < 0) {
            position = TPOS_NONE;
        } else if (mode == TM_NEXT_FREE) {
            // The bound is tested first. When nothing is free, the search stops at last + 1, which
            // becomes TPOS_NO_SLOT below.
            while (position <= last && (isOccupied(position) || isGiven(position) || isWanted(position)))
                ++position;
        } else if (isGiven(position) || (mode == TM_SKIP && isOccupied(position))) {
            position = mode == TM_SKIP ? TPOS_SKIPPED : TPOS_NO_SLOT;
        }
        positions.push_back(position > last ? TPOS_NO_SLOT : position);
        // A skipped file is no obstacle, while TPOS_NONE and TPOS_NO_SLOT are.
        targets.isPossible &= positions.back() >= 0 || positions.back() == TPOS_SKIPPED;
    }
    return targets;
}

// In TM_SKIP a file that meets an occupied position is dropped, and the next file gets the
// position behind it. With start = 3, three files, last = 5 and 4 occupied, TM_OVERWRITE gives 3,
// 4, 5, TM_SKIP gives 3, TPOS_SKIPPED, 5, and TM_NEXT_FREE gives 3, 5, TPOS_NO_SLOT.
Targets targetsFrom(int start, std::size_t count, ETransferMode mode, int last,
                    const std::function<bool(int)>& isOccupied)
{
    Targets targets;
    for (int position = start; targets.positions.size() < count; ++position) {
        while (mode == TM_NEXT_FREE && position <= last && isOccupied(position))
            ++position;
        const bool isSkipped = mode == TM_SKIP && position <= last && isOccupied(position);
        // Behind `last` the loop goes on with TPOS_NO_SLOT, so that there is one entry for each
        // file. FindTargets pairs files and entries by their index.
        targets.positions.push_back(position > last ? TPOS_NO_SLOT : isSkipped ? TPOS_SKIPPED : position);
        targets.isPossible &= position <= last;
    }
    return targets;
}

namespace {

// --- the dialog ------------------------------------------------------------------------------------------------------

// clang-format off
constexpr CYMPopupElement s_popupOverwriteMode[]{
    {"Over-\nwrite", "Over-\nwrite", 0, TM_OVERWRITE}, {"Skip", "Skip", 0, TM_SKIP}, {"Next Free", "Next Free", 0, TM_NEXT_FREE}, {},
};
// clang-format on

class ActButton : public CYMButton {
public:
    ActButton(int x, int y, const char* text, EButtonSize size, std::function<void()> newAct)
        : CYMButton(x, y, new ZafStringData(text), 0, nullptr, TYPE_PLAIN, size, size == SIZE_90 ? FONT_18 : FONT_14),
          act(std::move(newAct))
    {
    }
    void ButtonPressed() override { act(); }

private:
    const std::function<void()> act;
};

class ModeButton : public CYMPopupButton {
public:
    ModeButton(int x, int y, std::function<void(ETransferMode)> newChoose)
        : CYMPopupButton(x, y, "Transfer mode (ID conflict resolution)", s_popupOverwriteMode, SIZE_70, FONT_14,
                         CYMPopupWindow::POPUP_CLOSES, FONT_18),
          chooseMode(std::move(newChoose))
    {
        // Calls the version of the base class, so that chooseMode stays silent. It would run
        // Update while `ok` hasn't been made yet. The value is the one `mode` starts with.
        CYMPopupButton::SetNumValue(TM_OVERWRITE);
    }
    void SetNumValue(int mode) override
    {
        CYMPopupButton::SetNumValue(mode);
        chooseMode(static_cast<ETransferMode>(mode));
    }

private:
    const std::function<void(ETransferMode)> chooseMode;
};

class MarkTable : public LinesTable {
public:
    using LinesTable::LinesTable;
    void SelectionChanged() override;
};

// Marks, conflicts, wishes and targets are kept by line, not by row, so that they survive sorting.
// Conflicts, targets and the state of OK are derived from the marks and wishes in Update, so
// whatever changes a mark, a wish or the mode has to end with it.
class CYMStillClipMultiSelectDlg : public CYMDialogBase, CYMSubscriber {
public:
    CYMStillClipMultiSelectDlg(Images newImages, bool isIntoRAM);
    ~CYMStillClipMultiSelectDlg() override;

    // Lines stand for files, or for numbers of the recorder.
    int Count() const;
    Line At(int row) const;
    std::string TargetText(int line) const;
    void ShowPositionButton();  // for the selected line

    // The callbacks of the table are plain functions that know no dialog, and find it here. One
    // dialog at a time can run.
    static CYMStillClipMultiSelectDlg* running;

private:
    static const Item& TableFor(Images images, bool isIntoRAM);
    void AddButtons();
    void AddHeadings();
    void receiveAd(EPublisherType, unsigned) override { Update(); }

    int LineOf(int row) const { return isToRAM ? serverFiles::lineAt(images, row) : row; }
    // Gives -1 for a line that the table doesn't show. MarkFromHere and MarkToHere count on that.
    int RowOf(int line) const
    {
        int row = Count() - 1;
        while (row >= 0 && LineOf(row) != line)
            --row;
        return row;
    }
    int SelectedLine() const { return list->HasSelected() ? LineOf(list->GetSelection()) : NO_LINE; }
    bool IsMarked(int line) const { return marked.contains(line); }
    // Where this is false, `individual` and `position` stay null and `targets` stays empty.
    bool HasPositions() const { return isToRAM && (images.areStills || isHDMainframe()); }
    const std::vector<ServerFile>& files() const { return serverFiles::of(images); }
    std::vector<int> MarkedLines() const;  // in the order of the table
    int ChosenFor(int line) const;

    void Mark(int line) { marked.emplace(line, images).first->second.choose(line); }
    void MarkRange(int first, int last, bool isOn = true);
    void MarkFromHere();
    void MarkToHere();
    void Toggle();
    void ChoosePosition();
    void Rename();
    void Update();
    void FindConflicts();
    void FindTargets();
    void Start();
    void StartIntoRAM();
    bool StartOutOfRAM();  // false: the operator has to look again

    const Images images;
    const bool isToRAM;
    LinesTable* list;
    CYMButton *individual = nullptr, *position = nullptr, *ok = nullptr;

    std::map<int, ChosenImage> marked;   // lines; what is meant in the recorder may go, and another one take its number
    std::set<int> conflicts;             // are marked, and would have the name of another one
    // A wish in `chosen` outlives its mark, so a line that is marked again still has its position.
    // `targets` is made anew by FindTargets.
    std::map<int, int> chosen, targets;  // positions, by line
    std::set<int> range;                 // lines that were marked, or not, in a row: from this one to that
    // Both ends are lines, so they mean the same files after the table has been sorted. RowOf
    // finds their rows again.
    int rangeStart = NO_LINE, rangeEnd = NO_LINE, start = 0;
    bool isIndividual = true, isPossible = false;
    ETransferMode mode = TM_OVERWRITE;
};
CYMStillClipMultiSelectDlg* CYMStillClipMultiSelectDlg::running = nullptr;

void MarkTable::SelectionChanged()
{
    LinesTable::SelectionChanged();
    // With individual positions the button belongs to the selected line, so it has to follow the
    // selection.
    if (CYMStillClipMultiSelectDlg::running)
        CYMStillClipMultiSelectDlg::running->ShowPositionButton();
}

constexpr Lines lines{
    .count = [] { return CYMStillClipMultiSelectDlg::running->Count(); },
    .at = [](int row) { return CYMStillClipMultiSelectDlg::running->At(row); },
};
constexpr Behaviour fileTarget{.show = [](Look& cell, const Control& control) {
    cell.text = CYMStillClipMultiSelectDlg::running->TargetText(control.line);
}};

const Item& CYMStillClipMultiSelectDlg::TableFor(Images images, bool isIntoRAM)
{
    constexpr static Bounds PLACE{110, 68, 500, 306};
    static constexpr Item clipFilesHD{table(PLACE, lines), clipFileColumnsHD<fileTarget>},
        clipFilesSD{table(PLACE, lines), clipFileColumnsSD<fileTarget>},
        stillFiles{table(PLACE, lines), stillFileColumns<fileTarget>};
    static constexpr Item ramClipsHD{table(PLACE, lines), clipColumnsHD},
        ramClipsSD{table(PLACE, lines), clipColumnsSD}, ramStills{table(PLACE, lines), stillColumns};
    return isIntoRAM ? (images.areStills  ? stillFiles
                        : isHDMainframe() ? clipFilesHD
                                          : clipFilesSD)
                     : (images.areStills  ? ramStills
                        : isHDMainframe() ? ramClipsHD
                                          : ramClipsSD);
}

CYMStillClipMultiSelectDlg::CYMStillClipMultiSelectDlg(Images newImages, bool isIntoRAM)
    : CYMDialogBase(10, 10, 620, 460, newImages.areStills ? "Select Stills" : "Select Clips"),
      images(newImages),
      isToRAM(isIntoRAM)
{
    // Set before the table is made, as the table's callbacks use it without a check. The
    // subscription comes last, because receiveAd calls Update, which needs `list` and `ok`.
    running = this;
    Add(list = new MarkTable(TableFor(images, isToRAM)));
    AddButtons();
    AddHeadings();
    Update();
    CYMMsgDispatcher::GetInstance()->subscribe(this, CYMMsgDispatcher::ANY_CHANGE);
}

CYMStillClipMultiSelectDlg::~CYMStillClipMultiSelectDlg()
{
    // `running` is cleared after this, so that a callback of the table during Destroy still finds
    // the dialog.
    Destroy();
    running = nullptr;
}

void CYMStillClipMultiSelectDlg::AddButtons()
{
    const auto add = [this](int x, int y, const char* text, CYMButton::EButtonSize size, std::function<void()> act) {
        auto* const button = new ActButton(x, y, text, size, std::move(act));
        Add(button);
        return button;
    };
    using enum CYMButton::EButtonSize;
    // Asked when a button is pressed, so that files listed since the dialog opened are included.
    const auto last = [this] { return Count() - 1; };
    add(10, 68, "Select\nAll", SIZE_90, [=, this] { MarkRange(0, last()); });
    add(10, 146, "Deselect\nAll", SIZE_90, [=, this] { MarkRange(0, last(), false); });
    add(10, 224, "Start\nSelection", SIZE_90, [this] { MarkFromHere(); });
    add(10, 302, "End\nSelection", SIZE_90, [this] { MarkToHere(); });
    add(10, 380, "Toggle\nSelected", SIZE_90, [this] { Toggle(); });
    add(110, 380, "Rename", isToRAM ? SIZE_70 : SIZE_90, [this] { Rename(); });
    if (HasPositions()) {
        individual = add(188, 380, "Individ.\npositions", SIZE_70, [this] {
            isIndividual = !isIndividual;
            Update();
        });
        // The text stays empty here. The constructor's Update fills it in through
        // ShowPositionButton.
        position = add(266, 380, "", SIZE_70, [this] { ChoosePosition(); });
        Add(new ModeButton(344, 380, [this](ETransferMode newMode) {
            mode = newMode;
            Update();
        }));
    }
    ok = add(422, 380, "OK", SIZE_90, [this] { Start(); });
    Add(new CYMButton(520, 380, new ZafStringData("Cancel"), S_DLG_CANCEL, nullptr, CYMButton::TYPE_PLAIN, SIZE_90,
                      FONT_18));
}

void CYMStillClipMultiSelectDlg::AddHeadings()
{
    struct Heading {
        int x;
        const char* text;
        bool exists;
    };
    const bool isHD = isHDMainframe(), areClips = !images.areStills;
    // The headings begin at 48 and are 19 high, so they end at 67, just above the table at 68.
    constexpr int ABOVE_TABLE = 19;
    for (const auto& [x, text, exists] :
         {Heading{110, "No.", true}, Heading{160, areClips ? "Clip Name" : "Still Name", true},
          Heading{350, "Frms", isToRAM && areClips && !isHD}, Heading{300, "Frms", isToRAM && areClips && isHD},
          Heading{350, "V+K", isToRAM && (!areClips || isHD)}, Heading{460, "Frames", !isToRAM && areClips && !isHD},
          Heading{390, "Frames", !isToRAM && areClips && isHD}, Heading{460, "V+K", !isToRAM && areClips && isHD},
          Heading{450, "V+K", !isToRAM && !areClips}, Heading{400, "Format", isToRAM},
          Heading{480, "Tgt pos", HasPositions()}})
        if (exists) {
            auto* const heading =
                new CYMLabel(x, 48, 100, FONT_14, text, false, ZAF_CLR_WHITE, GetColor(COLOR_FRAME), hzLeft, false);
            heading->SetHeight(ABOVE_TABLE);
            Add(heading);
        }
}

// --- what it shows ---------------------------------------------------------------------------------------------------

int CYMStillClipMultiSelectDlg::Count() const
{
    // Out of the recorder a row is a position, and may be empty. For clips the table ends with
    // images.last().
    return isToRAM ? static_cast<int>(files().size()) : images.areStills ? images.count() : images.last() + 1;
}

Line CYMStillClipMultiSelectDlg::At(int row) const
{
    const int line = LineOf(row);
    const auto target = targets.find(line);
    // A line without a target counts as 0, which is neither wrong nor skipped. At most one of the
    // three flags below is set, and a conflict goes before a skip.
    const int goesTo = target == targets.end() ? 0 : target->second;
    const bool isSkipped = goesTo == TPOS_SKIPPED, isWrong = conflicts.contains(line) || (goesTo < 0 && !isSkipped);
    return {.value = line,
            .isMarked = IsMarked(line) && !isWrong && !isSkipped,
            .isLit = IsMarked(line) && !isWrong && isSkipped,
            .isWrong = IsMarked(line) && isWrong};
}

std::string CYMStillClipMultiSelectDlg::TargetText(int line) const
{
    const int wish = ChosenFor(line);
    if (conflicts.contains(line))
        return "name!";
    if (!HasPositions())
        return "";
    const auto target = targets.find(line);
    // A marked line shows what FindTargets found, another one its wish. When the wish 7 can't be
    // met, the cell reads "7!", and a marked file without a wish reads "pos?".
    const int goesTo = IsMarked(line) && target != targets.end() ? target->second : wish;
    return goesTo == TPOS_SKIPPED   ? "skip"
           : goesTo == TPOS_NO_SLOT ? std::to_string(wish) + "!"
           : goesTo >= 0            ? std::to_string(goesTo)
           : IsMarked(line)         ? "pos?"
                                    : "";
}

int CYMStillClipMultiSelectDlg::ChosenFor(int line) const
{
    // The operator's choice goes before the file's own id. -1 stands for no wish, and targetsOf
    // makes TPOS_NONE of it.
    const auto wish = chosen.find(line);
    const ServerFile* const file = serverFiles::find(images, line);
    return wish != chosen.end() ? wish->second : file ? file->id : -1;
}

std::vector<int> CYMStillClipMultiSelectDlg::MarkedLines() const
{
    std::vector<int> all;
    // Goes through the rows, because `marked` is sorted by line. The order matters: positions are
    // given out and transfers are queued in it, so sorting the table changes which file gets the
    // start position.
    for (int row = 0; row < Count(); ++row)
        if (IsMarked(LineOf(row)))
            all.push_back(LineOf(row));
    return all;
}

void CYMStillClipMultiSelectDlg::Update()
{
    // A mark falls when its file is gone, or when its image no longer stands at that number. So it
    // can't pass to another picture that came there.
    for (auto mark = marked.begin(); mark != marked.end();) {
        auto& [line, image] = *mark;
        const bool isThere =
            isToRAM ? serverFiles::find(images, line) != nullptr : images.has(line) && image.follow() == line;
        mark = isThere ? std::next(mark) : marked.erase(mark);
    }
    // FindTargets reads `conflicts`, and OK depends on both, so the order is fixed.
    FindConflicts();
    FindTargets();
    ok->SetDisabled(marked.empty() || !isPossible);
    list->LookAgain();
    ShowPositionButton();
}

void CYMStillClipMultiSelectDlg::ShowPositionButton()
{
    if (!position)
        return;
    individual->SetPressedState(isIndividual ? CYMButton::PRESSED : CYMButton::RELEASED);
    position->SetText(isIndividual ? "Change\nposition" : "Set\nstart\nposition");
    // An individual position needs a marked line to belong to. A start position can be set without
    // one.
    position->SetDisabled(isIndividual && !IsMarked(SelectedLine()));
}

// In the recorder, or as files. There may be thousands: each name is looked at once.
void CYMStillClipMultiSelectDlg::FindConflicts()
{
    conflicts.clear();
    if (isToRAM) {
        // The name is cut the way PutToRAM cuts it, as that is the name the recorder would get.
        for (const int line : std::views::keys(marked))
            if (const ServerFile* const file = serverFiles::find(images, line);
                file && images.has(std::string_view(file->name).substr(0, LONGEST_NAME)))
                conflicts.insert(line);
        return;
    }
    const FileServer& server = CYMRamTransferHandler::GetInstance()->server;
    std::map<std::string, int> owners;  // how many have this name
    for (const ServerFile& file : files())
        ++owners[lowerCase(file.name)];
    // Marked images are counted along with the files, so a name that is used once has 1. With a
    // file "Logo" and a marked image "LOGO" it is 2, and the image is in conflict. Two marked
    // images with the same name both are.
    for (const int number : std::views::keys(marked))
        ++owners[lowerCase(images.name(number))];
    // A name that can't be made into a path on the server is a conflict too.
    for (const int number : std::views::keys(marked))
        if (const std::string name = images.name(number);
            owners[lowerCase(name)] > 1 || server.file(images, name).empty())
            conflicts.insert(number);
}

void CYMStillClipMultiSelectDlg::FindTargets()
{
    const std::vector<int> all = MarkedLines();
    const auto isOccupied = [this](int place) { return images.has(place); };
    const int last = images.count() - 1;
    targets.clear();
    // With a start position, names that the recorder already has don't hold up OK, and their files
    // get positions as well. Otherwise a single conflict blocks it.
    isPossible = (isToRAM && !isIndividual) || conflicts.empty();
    if (!HasPositions())
        return;
    // Where a name is in the way, no position is found.
    std::vector<int> wanted, wishes;
    for (const int line : all)
        if (!isIndividual || !conflicts.contains(line)) {
            // Both lists grow together, so found.positions[i] belongs to wanted[i].
            wanted.push_back(line);
            wishes.push_back(ChosenFor(line));
        }
    const Targets found = isIndividual ? targetsOf(wishes, mode, last, isOccupied)
                                       : targetsFrom(start, wanted.size(), mode, last, isOccupied);
    for (std::size_t i = 0; i < wanted.size(); ++i)
        targets[wanted[i]] = found.positions[i];
    isPossible &= found.isPossible;
}

// --- what the operator does ------------------------------------------------------------------------------------------

// In place of the range that was marked last. What was marked by itself stays.
void CYMStillClipMultiSelectDlg::MarkRange(int first, int last, bool isOn)
{
    // After the rows 2 to 5, a new range from 4 to 8 takes the marks off 2 and 3. The exchange
    // leaves `range` empty for the new lines.
    for (const int line : std::exchange(range, {}))
        marked.erase(line);
    rangeStart = LineOf(first);
    rangeEnd = LineOf(last);
    for (int row = first; row <= last; ++row) {
        const int line = LineOf(row);
        // Also lines that lose their mark or are empty positions belong to the range. Erasing them
        // later does no harm.
        range.insert(line);
        if (!isOn)
            marked.erase(line);
        else if (isToRAM || images.has(line))
            Mark(line);
    }
    Update();
}

// The list may have been sorted since the other end was chosen.
void CYMStillClipMultiSelectDlg::MarkFromHere()
{
    // The range runs to the end that was chosen before. If that lies above this row, or isn't in
    // the table (-1), it runs to the last row. With the end at 5, starting at 3 marks 3 to 5, and
    // starting at 7 marks 7 to the last.
    const int here = list->GetSelection(), end = RowOf(rangeEnd);
    if (list->HasSelected())
        MarkRange(here, end < here ? Count() - 1 : end);
}
void CYMStillClipMultiSelectDlg::MarkToHere()
{
    // The mirror image: a start below this row, or one that isn't found, is replaced by row 0.
    const int here = list->GetSelection(), begin = RowOf(rangeStart);
    if (list->HasSelected())
        MarkRange(begin > here ? 0 : std::max(begin, 0), here);
}

void CYMStillClipMultiSelectDlg::Toggle()
{
    const int line = SelectedLine();
    // erase tells whether there was a mark to take away. An empty position of the recorder is
    // marked here for a moment, and Update drops it again.
    if (line >= 0 && marked.erase(line) == 0)
        Mark(line);
    Update();
}

void CYMStillClipMultiSelectDlg::ChoosePosition()
{
    const int line = SelectedLine();
    // -1 for no wish isn't a position, so the picker then opens at 0. If nothing is picked, the
    // old value stays.
    const auto place = pickImage(isIndividual ? "Select target position" : "Select start position", images,
                                 isIndividual ? std::max(ChosenFor(line), 0) : start);
    if (place)
        (isIndividual ? chosen[line] : start) = *place;
    Update();
}

void CYMStillClipMultiSelectDlg::Rename()
{
    const int line = SelectedLine();
    isToRAM ? renameFile(images, line) : renameImage(images, line);
}

void CYMStillClipMultiSelectDlg::Start()
{
    if (isToRAM)
        StartIntoRAM();
    else if (!StartOutOfRAM())
        return;
    eventManager->Put(ZafEventStruct(S_DLG_OK));
}

void CYMStillClipMultiSelectDlg::StartIntoRAM()
{
    CYMRamTransferHandler& queue = *CYMRamTransferHandler::GetInstance();
    // Collected first and queued afterwards: the first PutToRAM may start its transfer at once,
    // and by then the counters must know the number of files.
    std::vector<CYMRamTransferHandler::ToRAM> all;
    int count = 0;
    for (const int line : MarkedLines()) {
        // at() relies on OK being disabled while a marked line has no target. Negative is a
        // skipped file here. Without positions, 0 is passed on for the number.
        const int place = HasPositions() ? targets.at(line) : 0;
        if (place < 0)
            continue;
        const ServerFile& file = *serverFiles::find(images, line);
        // No client is given, so a refusal by the recorder counts as a failure and nobody is
        // asked.
        all.push_back({.images = images,
                       .localName = file.name,
                       .remoteName = file.name,
                       .number = place,
                       .frames = images.areStills ? 1 : file.frames,
                       .forceOverwrite = true,
                       .hasKey = file.hasKey});
        count += queue.filesOf(images, file.hasKey);
    }
    queue.setItemCount(count);
    for (const auto& transfer : all)
        queue.PutToRAM(transfer);
}

bool CYMStillClipMultiSelectDlg::StartOutOfRAM()
{
    CYMRamTransferHandler& queue = *CYMRamTransferHandler::GetInstance();
    const std::vector<int> all = MarkedLines();
    // Nothing is queued then, but the dialog still closes.
    if (!prepareDirectory(images))
        return true;
    // The list may be older than a file, or not be read yet. Nobody has agreed to lose that file. A server that doesn't
    // answer is asked only once.
    const auto mayBeThere = [&](int number) {
        struct stat info {};
        // Anything but a clear ENOENT counts as there, also a server that fails to answer.
        return io::stat(queue.server.file(images, images.name(number)).c_str(), &info) == OK || errno != ENOENT;
    };
    // One such file holds back the whole transfer. The list is read again, so that the dialog,
    // which stays open, can show the conflict.
    if (std::ranges::any_of(all, mayBeThere)) {
        serverFiles::read();
        return false;
    }
    int count = 0;
    for (const int number : all)
        count += queue.filesOf(images, images.hasKey(number));
    queue.setItemCount(count);
    for (const int number : all)
        queue.GetFromRAM(images, images.name(number), number);
    return true;
}

}  // namespace

void transferMany(Images images, bool isToRAM)
{
    serverFiles::visit();
    // The dialog is a temporary. It is destroyed at the end of this statement, before the second
    // visit.
    CYMStillClipMultiSelectDlg(images, isToRAM).Control();
    serverFiles::visit();
}
