// What the panel adds to an application, as text and back.

#include "com/files/object_file.h"
#include "panel/state/assignment.h"
#include "tests/panel/panel_objects.h"

#include <random>

namespace {

class PanelApplicationFile : public BoardTest {
protected:
    static constexpr char PATH[] = "/appli/current/appli_cp.ini";

    void runWith16Keys(const std::function<void(TAssignTable&, TGPOApplication&)>& body)
    {
        run([&] {
            board::set("type", "10");
            createSemaphores();
            CDataBase& database = *CDataBase::GetInstance();
            auto* const assignment = CAssign::GetInstance();
            auto* const output = new CGPO;
            database.Register({CD_PANEL, 0x10}, "CPASSIGN", assignment);
            database.Register({CD_GPO, 0x82}, "PGO2", output);
            database.EndRegister();
            database.InitAllObjects();
            const CObjectFile file({PATH, "APPLI_CP"});
            body(assignment->record<TAssignTable>(), output->record<TGPOApplication>());
            CDataBase::DeleteInstance();
        });
    }
    static std::string load(const std::string& text)
    {
        EXPECT_EQ(io::writeWhole(PATH, "DEVICE:VQ70\r\nAPPLI_CP\r\nASCII\r\nVERSION: 1.0\r\n" + text), OK);
        return contents(PATH);
    }
};

TEST_F(PanelApplicationFile, BringsBackTheKeysOfThePanel)
{
    runWith16Keys([](TAssignTable& table, TGPOApplication& output) {
        std::minstd_rand chance(5);
        const std::span<u8> bytes(reinterpret_cast<u8*>(&table), sizeof table);
        for (u8& input : bytes)
            input = static_cast<u8>(chance() >> 8);
        output.name[0] = 4;
        std::memcpy(output.name + 1, "Tape", 4);
        output.trigger = {{CD_PP, 3}, 7, 0, 0x1234, 5};
        const std::string text = contents(PATH);
        const std::vector<u8> before(bytes.begin(), bytes.end());
        std::ranges::fill(bytes, u8{0});
        output = {};

        EXPECT_EQ(io::writeWhole(PATH, text), OK);
        EXPECT_EQ(contents(PATH), text);
        for (std::size_t i = 0; i < bytes.size(); ++i)  // of each level of 32 keys the panel has the last 16
            ASSERT_EQ(bytes[i], i % 32 < 16 ? TAssignTable::NO_INPUT : before[i]) << i;
        EXPECT_EQ(output.name[4], 'e');
        EXPECT_EQ(output.trigger.value1, 0x1234);
        EXPECT_NE(text.find("[PGpo2]\r\nName = \"Tape\"\r\nEvent = \"07 00 03 1234 0005\"\r\n"), text.npos);
    });
}

TEST_F(PanelApplicationFile, SingleBusesCountMoreThanTheGeneralOnes)
{
    runWith16Keys([](TAssignTable& table, TGPOApplication&) {
        load("[DefaultBusAssign]\r\nKEY17 = 5\r\nKEY1 = 6\r\nKEY49 = 7\r\nKEY2 = 256\r\n"
             "[AllAuxAssign]\r\nKEY17 = 8\r\n[Aux3Assign]\r\nKEY17 = 9");
        constexpr int KEY_17 = 48, KEY_1 = 16, KEY_2 = 17, KEY_48 = 95;
        EXPECT_EQ(table.defaultBus[KEY_17], 5);
        EXPECT_EQ(table.meSection[17][KEY_17], 5);
        EXPECT_EQ(table.auxSection[0][KEY_17], 8);
        EXPECT_EQ(table.auxSection[2][KEY_17], 9);
        EXPECT_EQ(table.auxSection[67][KEY_1], 6);
        EXPECT_EQ(table.defaultAuxBus[KEY_17], 8);
        EXPECT_EQ(table.defaultBus[KEY_2], TAssignTable::NO_INPUT);  // no input has that number
        EXPECT_EQ(table.defaultBus[KEY_48], 7);                      // the panel has no 49th key
    });
}

}  // namespace
