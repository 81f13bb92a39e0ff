// Objects by address and application.

#include "com/core/database.h"
#include "com/model/crossbar.h"
#include "com/system/mainframe_misc.h"
#include "tests/com/core/board_test.h"

namespace {

using DatabaseTest = BoardTest;

TEST_F(DatabaseTest, FindsObjectsAndTurnsThemIntoWhatTheyAre)
{
    run([&] {
        CDataBase& database = *CDataBase::GetInstance();
        EXPECT_EQ(database.Register({1, 1}, "FIRST", new CCrossbar), 0);
        CCrossbar* const second = new CCrossbar;
        EXPECT_EQ(database.Register({1, 1}, "SECOND", second), 1);
        EXPECT_EQ(database.Register({5, 3}, "A NAME THAT IS TOO LONG", new CMFMisc), 2);
        EXPECT_EQ(database.Register({6, 0}, "NONE", nullptr), -1);
        database.EndRegister();

        CCrossbar* const crossbar = database.GetEntry({1, 1});
        EXPECT_EQ(crossbar, second);  // of two at one address, the later
        EXPECT_STREQ(database.GetEntry({5, 3})->GetName(), "A NAME THAT IS ");
        EXPECT_FALSE(database.GetEntry({5, 9}));
        EXPECT_FALSE(database.GetEntry({7, 0}));
        EXPECT_TRUE(database.GetEntryWithIndex(2));
        EXPECT_FALSE(database.GetEntryWithIndex(3));
        EXPECT_FALSE(database.GetEntryWithIndex(-1));

        CMFMisc* const none = database.GetEntry({1, 1});
        EXPECT_EQ(none, nullptr);
        EXPECT_NE(contents("/ramdisk/error.log").find("operator CMFMisc *() \"FALSE\""), std::string::npos);

        while (database.GetEntries().size() < E_MAX_VID_OBJECTS)
            database.Register({9, 9}, "MORE", new CMFMisc);
        CMFMisc oneMore;
        EXPECT_EQ(database.Register({9, 9}, "ONE MORE", &oneMore), -1);
        CDataBase::DeleteInstance();
    });
}

TEST_F(DatabaseTest, KeepsTheObjectsOfAnMeInOneApplication)
{
    run([&] {
        CDataBase& database = *CDataBase::GetInstance();
        for (const TCmdDestObj address : {TCmdDestObj{2, 1}, {2, 2}, {5, 1}, {5, 2}})
            database.Register(address, "", new CMFMisc);
        database.Register({2, 3}, "", new CMFMisc, CDataBase::ALL_APPLICATIONS);
        database.EndRegister();

        EXPECT_TRUE(database.SetApplication({2, 1}, 7));
        EXPECT_EQ(database.GetApplication({2, 2}), 7u);
        EXPECT_EQ(database.GetApplication({2, 3}), 0xFFu);
        EXPECT_TRUE(database.SetApplication({5, 1}, 8));
        EXPECT_EQ(database.GetApplication({5, 2}), 0u);
        EXPECT_FALSE(database.SetApplication({0xFF, 4}, 1));
        EXPECT_FALSE(database.SetApplication({6, 1}, 1));

        EXPECT_FALSE(database.IsValidCommandTarget({5, 1}));
        EXPECT_TRUE(database.IsValidCommandTarget({5, 2}));
        EXPECT_TRUE(database.IsValidCommandTarget({2, 3}));
        EXPECT_TRUE(database.IsValidCommandTarget({99, 1}));  // the mainframe may have it
        EXPECT_FALSE(database.HasVideoObjectInAppli({99, 1}));
        EXPECT_TRUE(database.SetApplication({0xFF, 0xFF}, 1));
        EXPECT_EQ(database.GetApplication({5, 1}), 1u);

        takeConsole();
        const auto traced = [&](u32 level) {
            database.SetDebugLevel(level);
            database.GetEntry({5, 1});
            database.GetEntry({5, 9});
            database.GetEntryWithApplicationMask({5, 1}, 2);
            database.SetApplication({2, 0}, 1);
            database.SetApplication({5, 9}, 1);
            return takeConsole();
        };
        EXPECT_EQ(traced(0), "");
        EXPECT_EQ(traced(3), "Database::GetEntry Cd=0x5 Co=0x9 not found !!!\n"
                             "Database->Get Cd=0x5 Co=0x1 has not the right AppNo !!!\n"
                             "Database->SetApplication Cd=0x5 Co=0x9 not found !!!\n");
        EXPECT_TRUE(traced(1).starts_with("Database::GetEntry Cd=0x5 Co=0x1\n"));
        CDataBase::DeleteInstance();
    });
}

TEST_F(DatabaseTest, ObjectsAreFoundFromTheOldestToTheNewest)
{
    CObject first;
    auto second = std::make_unique<CObject>(first);
    CObject third;
    EXPECT_EQ(first.GetNextObject(), second.get());
    second.reset();
    EXPECT_EQ(first.GetNextObject(), &third);
    EXPECT_EQ(third.GetPreviousObject(), &first);
    EXPECT_EQ(CObject::GetLastObject(), &third);
}

}  // namespace
