// A directory that is written, replaced or withdrawn is there whole or not at all, whenever the power goes.
//
//     SEEDS=10000 ./test -R WholeDirectories

#include "platform/io/file_set.h"
#include "platform/io/listing.h"
#include "tests/platform/io/board.h"
#include "tests/platform/io/forgetful_disk.h"
#include "tests/setting.h"

namespace {

using Files = ForgetfulDisk::Files;

// A null pointer stands for a directory and a string for a file's contents. The parent "apps"
// isn't part of the tree, so each test adds it before it makes a disk of this.
Files tree(const char* first, const char* second)
{
    const auto text = [](const char* contents) { return std::make_shared<const std::string>(contents); };
    return {{"apps/show", nullptr},
            {"apps/show/list", text(first)},
            {"apps/show/cp1", nullptr},
            {"apps/show/cp1/macros", text(second)}};
}

// Gives one line for each entry, such as "apps/show/" for a directory and "apps/show/list = old
// list" for a file, so whole trees can be compared as text and a failure can be read. No files
// give an empty text, which the cases use for a directory that isn't there.
std::string told(const Files& files)
{
    std::string text;
    for (const auto& [path, contents] : files)
        text += path + (contents ? " = " + *contents : "/") + '\n';
    return text;
}

class WholeDirectories : public Board {
protected:
    // What the next start finds. The power may go again while it puts that in order.
    static std::string afterStart(Files found, std::mt19937& chance)
    {
        // The draw is 0, 1 or 2, and the loop runs once more than that. With 2, the first two
        // starts may be cut short and the third runs to its end, because only the last pass takes
        // the disk's own files.
        for (int cuts = static_cast<int>(chance() % 3); cuts >= 0; --cuts) {
            const auto disk = std::make_shared<ForgetfulDisk>(found);
            unsigned left = chance() % 20;
            // The count passes zero once and then wraps to a huge number, so a start is cut at
            // most once. If the start needs fewer steps than were drawn, found stays as it was and
            // the next pass begins from the same files.
            disk->beforeStep = [&] {
                if (left-- == 0)
                    found = disk->cut(chance);
            };
            io::volumeAdd("/left", disk);
            io::settleDrafts("/left");
            io::volumeRemove("/left");
            if (cuts == 0)
                found = disk->files();
        }
        // Only the parent is left out of the comparison. A draft or an old directory that the
        // start left behind would still show in the text.
        found.erase("apps");
        return told(found);
    }

    static bool write()
    {
        // The new directory is built under its draft's name, and the chain stops at the first
        // failure, so it is placed only when it is complete. "names" is written and unlinked
        // again, which makes the result equal to tree("new list", "new").
        const std::string draft = io::draftOf("/disk/apps/show");
        return io::beginDirectory("/disk/apps/show") == 0 && io::mkdir((draft + "/cp1").c_str()) == 0 &&
               io::writeWhole((draft + "/list").c_str(), "new list") == 0 &&
               io::writeSet(draft + "/cp1", std::vector<io::NamedContents>{{"macros", "new"}, {"names", "new"}}) == 0 &&
               io::unlink((draft + "/cp1/names").c_str()) == 0 && io::placeDirectory("/disk/apps/show") == 0;
    }
    static bool withdraw()
    {
        // The answer is settled before the tree under the draft's name is removed, so trouble with
        // that removal doesn't change it.
        const bool isGone = io::withdrawDirectory("/disk/apps/show") == 0;
        io::removeTree(io::draftOf("/disk/apps/show"));
        return isGone;
    }
};

}  // namespace

TEST_F(WholeDirectories, OutliveEachPowerCut)
{
    const std::string old = told(tree("old list", "old")), fresh = told(tree("new list", "new"));
    struct Case {
        const char* what;
        bool isThere;
        bool (*change)();
        std::string before, after;
        bool hasRest = false;  // of one that was replaced before, and couldn't be removed
    };
    const Case cases[]{{"written", false, write, "", fresh},
                       {"replaced", true, write, old, fresh},
                       {"replaced once more", true, write, old, fresh, true},
                       {"withdrawn", true, withdraw, old, ""}};
    for (unsigned seed = 1, last = setting("SEEDS", 100u); seed <= last && !HasFailure(); ++seed)
        for (const auto& [what, isThere, change, before, after, hasRest] : cases) {
            SCOPED_TRACE(std::string(what) + ", SEEDS from " + std::to_string(seed));
            std::mt19937 chance(seed);
            Files first = isThere ? tree("old list", "old") : Files();
            first["apps"] = nullptr;
            if (hasRest)
                first["apps/show.~old"] = nullptr;
            const auto disk = std::make_shared<ForgetfulDisk>(first);
            std::vector<Files> cuts;
            // A cut is taken before each step while the change goes on, so one run yields an
            // outcome for each moment at which the power could go.
            disk->beforeStep = [&] { cuts.push_back(disk->cut(chance)); };
            io::volumeAdd("/disk", disk);
            EXPECT_TRUE(change());
            // From here on the change has been reported as done, so the last cut is kept apart
            // from the others: it must show the new state, while those may show either.
            disk->beforeStep = [] {};
            const std::string kept = afterStart(disk->cut(chance), chance);
            EXPECT_EQ(kept, after) << "it was told to be so";
            io::volumeRemove("/disk");
            for (const Files& cut : cuts) {
                const std::string left = afterStart(cut, chance);
                EXPECT_TRUE(left == before || left == after) << left;
            }
        }
}

// The disk is full, or was pulled.
TEST_F(WholeDirectories, StayAsTheyWereWhenTheNewOneFails)
{
    const std::string old = told(tree("old list", "old")), fresh = told(tree("new list", "new"));
    std::mt19937 chance(1);
    int written = 0;
    for (int steps = 0; steps < 200; ++steps)
        for (const bool isFull : {true, false}) {
            Files first = tree("old list", "old");
            first["apps"] = nullptr;
            const auto disk = std::make_shared<ForgetfulDisk>(first);
            int left = steps;
            // Room grows from 0 to 1990 by tens. In the other mode the disk is pulled before the
            // step with this number, counted from zero, and the |= keeps it pulled.
            if (isFull)
                disk->room = steps * 10;
            else
                disk->beforeStep = [&] { disk->isPulled |= left-- == 0; };
            io::volumeAdd("/disk", disk);
            const bool isWritten = write();
            written += isWritten;
            io::volumeRemove("/disk");
            const std::string found = afterStart(disk->cut(chance), chance);
            // A failed write may still leave the new directory whole, but a successful one must
            // never leave the old.
            EXPECT_TRUE(found == fresh || (found == old && !isWritten)) << isFull << ' ' << steps << '\n' << found;
        }
    // Of the 400 runs more than half must succeed, so the test can't pass just because each write
    // fails.
    EXPECT_GT(written, 200);
}
