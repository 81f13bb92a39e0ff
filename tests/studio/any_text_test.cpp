// Texts that people and devices give come back letter by letter, from a stored production or installation, or are refused:
// names of all that the mainframe keeps, and of the productions themselves.
//
//     SEED=7 ROUNDS=100 ./test -R AnyText      other names

#include "com/core/tasks.h"
#include "com/core/text.h"
#include "panel/settings/application_store.h"
#include "tests/panel/random_hands.h"
#include "tests/panel/values.h"
#include "tests/studio/production.h"
#include "tests/ticks.h"

#include <map>
#include <sstream>

namespace {

// Gives random names to the texts the mainframe keeps and compares them later with what the
// objects hold. A Texts map joins each Place to the text expected there; textsOf fills it from the
// present state, nameAll with new names, and changed reads the places again and tells the
// differences.
class AnyText : public RunningPanel {
protected:
    AnyText()
    {
        setup.type = 0x84;
        setup.report = [](const std::string&) {};  // some names belong to devices that aren't there
    }

    // A panel with a stick, beside a mainframe that has its usual values.
    void work(const std::function<void(peer::Mainframe&)>& body)
    {
        live([&](peer::Mainframe& mainframe) {
            mainframe.restart();
            taskDelay(10);
            // A failed ASSERT leaves only this lambda: body isn't run when the panel doesn't come
            // back.
            ASSERT_TRUE(mainframe.waitForPanel(MINUTE));
            production::plugStick(folder);
            stopMachines(mainframe);
            body(mainframe);
        });
    }

    // One text in four fills the room exactly, the others have any length from none up to it. The
    // parts may overshoot by a letter, which substr cuts: with room for 3, "%d" and "\\n" make
    // four letters and the last is dropped.
    std::string anyText(std::size_t room)
    {
        constexpr std::string_view PARTS[] = {"%d", "%s", "%n", "\\n", "\\", "=", ";", "#", "[", "]",
                                              " ",  "  ", ",",  "'",   "/",  ".", "A", "b", "0", "-1",
                                              "%",  "{",  "~",  "?",   "*",  "&", "<", "|"};
        std::string text;
        const std::size_t wanted = chance() % 4 == 0 ? room : chance() % (room + 1);
        while (text.size() < wanted)
            text += PARTS[chance() % std::size(PARTS)];
        return text.substr(0, wanted);
    }

    // Where one text lies: the object, its row in the table and the index within the row. It is
    // the key of the map, hence the comparison, which orders the pointers by their address.
    struct Place {
        const CMessageTarget* object;
        const Keyword* row;
        int index;
        auto operator<=>(const Place& other) const = default;

        // Reads the object anew at each call, so it gives the present text and not the one of the
        // time when the Place was made.
        std::string text() const { return std::string(textIn(object->bytes(row->place(), index))); }
    };
    using Texts = std::map<Place, std::string>;

    // Some texts are commands, or lie in a place that several objects have.
    static bool isKept(const CMessageTarget& object)
    {
        constexpr std::string_view OTHERS[] = {"SIDEPANEL", "SYSTEM", "FLK1"};
        return !object.isOfPanel() && std::ranges::count(OTHERS, std::string_view(object.GetName())) == 0;
    }

    // Each text that the mainframe keeps, by the tables of the classes.
    static Texts textsOf(const peer::Mainframe& mainframe, std::string_view letters)
    {
        constexpr int LAST_OF_PLACE = 5;  // the production's own name, and where it lies
        Texts all;
        for (const TCmdDestObj address : mainframe.objects()) {
            const CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(address);
            const int first = address == TCmdDestObj{CD_APPLICATION, 0} ? LAST_OF_PLACE + 1 : 1;
            // An int counts here, since a u8 would wrap from 255 to 0 and never pass a last of
            // 255. For an object that isn't kept the loop ends before its first row.
            for (int kw = first; isKept(*object) && kw <= object->keywordTable().last; ++kw) {
                const Keyword* const row = object->row(static_cast<u8>(kw));
                // A keyword without a row is left out first, as the other conditions look into the
                // row. Rows with an actuate function don't count, nor do those whose letter wasn't
                // asked for.
                const bool isMeant = row && row->rule.kind == Rule::text && row->special.actuate == nullptr &&
                                     letters.find(mainframe.unit(address).letter(row->kw)) != letters.npos;
                // A row with a count of 3 gives three places, with the indices 0 to 2.
                for (int i = 0; isMeant && i < row->place().count; ++i) {
                    const Place place{object, row, i};
                    all[place] = place.text();
                }
            }
        }
        return all;
    }

    // Answers what each text should be now.
    Texts nameAll(const peer::Mainframe& mainframe)
    {
        // Only the places matter here; the texts found are replaced below by the new ones.
        Texts all = textsOf(mainframe, "OAE");
        for (int count = 0; auto& [place, text] : all) {
            // One byte is left for the ending zero: a size of 9 takes up to 8 letters.
            text = anyText(place.row->place().size - 1u);
            // What is sent is also what the caller expects back, so a blank text is replaced
            // before both.
            if (place.row->rule.flags == neverBlank && !hasVisible(text))
                text = "-";
            std::vector<u8> data;
            // The index goes ahead of the text only where a row has several places; with a single
            // one the data begins with the text.
            if (place.row->place().count > 1)
                data.push_back(static_cast<u8>(place.index));
            putText(data, text);
            {
                // The block ends the lock before taskDelay, so that this task doesn't hold it
                // while it sleeps.
                const ModelLock model;
                CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, place.object->GetCmdDestObj(), place.row->kw,
                                      std::span<const u8>(data));
            }
            // A pause of one tick after the 4th, 8th, 12th command and so on, instead of sending
            // them all at once.
            if (++count % 4 == 0)
                taskDelay(1);
        }
        taskDelay(SECOND);
        return all;
    }

    // Empty when each text is still the one in before; otherwise one line for each difference, so
    // that a failed test shows all of them.
    static std::string changed(const Texts& before)
    {
        std::ostringstream text;
        for (const auto& [place, name] : before)
            if (const std::string now = place.text(); now != name)
                text << place.object->GetName() << ' ' << int{place.row->kw} << '[' << place.index << "]: '" << name
                     << "' became '" << now << "'\n";
        return text.str();
    }

    std::mt19937 chance{static_cast<unsigned>(setting("SEED", 1))};
};

}  // namespace

TEST_F(AnyText, ComesBackWithAProductionAndAnInstallation)
{
    work([&](peer::Mainframe& mainframe) {
        for (int round = setting("ROUNDS", 1); round > 0; --round) {
            EXPECT_EQ(changed(nameAll(mainframe)), "");
            const Texts production = textsOf(mainframe, "OA"), installation = textsOf(mainframe, "E");
            // An empty map would make the comparisons below succeed without having compared
            // anything.
            EXPECT_FALSE(production.empty() || installation.empty());
            EXPECT_EQ(production::save("SHOW"), "");
            production::storeInstallation();
            // Overwrites everything once more. Without it the old names would still be there, and
            // the loads below would prove nothing.
            nameAll(mainframe);
            EXPECT_EQ(production::load("SHOW"), "");
            taskDelay(SECOND);
            // Only the production can be compared yet; the texts of the installation keep their
            // second names until it is loaded, too.
            EXPECT_EQ(changed(production), "");
            production::loadInstallation();
            EXPECT_EQ(changed(installation), "");
        }
    });
}

// What is listed can be loaded, renamed and deleted, whoever has given the name.
TEST_F(AnyText, IsTheNameOfAProductionOrRefused)
{
    using Store = CAppArchiveCPStoreSupport;
    // Sends a command to the panel's own store, with one name or, for RenameApplication, the old
    // and the new one. It doesn't wait, so a delay follows each call before the result is looked
    // at.
    const auto tell = [](Store::Kw kw, const auto&... names) {
        const ModelLock model;
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, Store::ADDRESS, kw, std::string_view(names)...);
    };
    const auto stored = [this](const std::string& name) {
        return std::filesystem::path(folder + "/stick/appli") / name;
    };
    work([&](peer::Mainframe&) {
        // Tried in each run, even with ROUNDS=0: its "%d" would show if a name were ever taken as
        // a format.
        std::vector<std::string> names{"50%dve"};
        for (int left = setting("ROUNDS", 1); left > 0; --left)
            names.push_back(anyText(40));
        for (const std::string& name : names) {
            SCOPED_TRACE(testing::PrintToString(name));
            // isNewName decides what to expect, and the test checks that the store acts
            // accordingly: a refused name gives a message and leaves no production, another one
            // goes through the whole life below.
            if (!Store::isNewName(name)) {
                // Takes away what was said before, so that the message found below belongs to this
                // command.
                takeConsole();
                tell(Store::StoreApplication, name);
                taskDelay(SECOND);
                EXPECT_NE(takeConsole().find("can't be the name of an application"), std::string::npos);
                EXPECT_EQ(production::all().size(), 0u);
                continue;
            }
            EXPECT_EQ(production::save(name), "");
            EXPECT_EQ(production::load(name), "");
            EXPECT_EQ(production::all(), std::vector{name});

            // The c is written as \x63 because it is a hexadecimal digit itself and would be read
            // as part of \xBC. With its two bytes for the umlaut the name has 47 bytes, more than
            // the 40 that anyText gives.
            const std::string foreign = "K\xC3\xBC\x63he " + std::string(40, 'x');  // as a PC may have named it
            std::filesystem::rename(stored(name), stored(foreign));
            EXPECT_EQ(production::all(), std::vector{foreign});
            EXPECT_EQ(production::load(foreign), "");
            tell(Store::RenameApplication, foreign, "Kitchen");
            taskDelay(SECOND);
            EXPECT_EQ(production::all(), std::vector<std::string>{"Kitchen"});
            // Back to the foreign name behind the store's back, since deleting has to cope with it
            // as well as renaming.
            std::filesystem::rename(stored("Kitchen"), stored(foreign));
            tell(Store::DeleteApplication, foreign);
            taskDelay(SECOND);
            // The next name relies on this: it expects a list with nothing or only itself in it.
            EXPECT_EQ(production::all().size(), 0u);
        }
    });
}
