#include "menu/widgets/page_window.h"

#include "tests/menu/look.h"
#include "tests/menu/widgets/page.h"

namespace {

struct Host : CYMMenuHost {
    Host() { s_host = this; }
    ~Host() override { s_host = nullptr; }
    void GotoDialogDelayed(int page, Asker who, int) override
    {
        asked += std::to_string(page) + (who == BY_OPERATOR ? "u " : " ");
    }
    bool HasPage(int) const override { return true; }
    bool IsSubpage() const override { return false; }
    void GotoLastMenu() override { asked += "last "; }
    EWarning Warning() override { return warning; }
    bool MeansAnother() override { return false; }
    void ShowDiagnosis() override { asked += "diagnosis "; }
    std::string take() { return std::exchange(asked, ""); }

    std::string asked;
    EWarning warning = NO_WARNING;
};

struct Diagnosed : CYMWindowBase {
    Diagnosed() { UpdateDlgTitle(); }
    const char* GetDlgTitle() override { return "ME1 Key 2 - Mode - Fixed Linear Key"; }
};

}  // namespace

TEST(PageWindow, AsksItsHostForOtherPages)
{
    onMenu([](ZafApplication& application) {
        Diagnosed page;
        for (const long code : {10000L, 26384L})
            EXPECT_EQ(page.Event(ZafEventStruct(code)), code) << "without a host nothing happens";
        Host host;
        for (const long code : {10000L, 26384L, 9999L})
            page.Event(ZafEventStruct(code));
        EXPECT_EQ(host.take(), "0u 16384u ");

        application.windowManager->Add(&page);
        const auto tapTitle = [&] {
            screen::touch(400, 25);
            screen::lift();
            settle(application);
            return host.take();
        };
        EXPECT_EQ(tapTitle(), "");
        host.warning = CYMMenuHost::FATAL_ERRORS;
        page.UpdateWarning();
        EXPECT_EQ(tapTitle(), "diagnosis ");
        EXPECT_LOOK("warning");
        application.windowManager->Subtract(&page);
    });
}

TEST(PageWindow, CopiesTheScreenWithTheMousesPointer)
{
    onMenu([](ZafApplication& application) {
        Diagnosed page;
        application.windowManager->Add(&page);
        settle(application);
        const screen::Picture before = screen::picture();
        const auto update = [&] {
            taskDelay(6);
            settle(application);
            CYMWindowBase::UpdateGraphics();
            return screen::picture();
        };
        taskDelay(10);
        CYMWindowBase::UpdateGraphics();
        EXPECT_EQ(update(), before) << "nothing is lost when the menu takes the screen over";
        const unsigned copies = screen::copies();
        update();
        EXPECT_EQ(screen::copies(), copies);

        board::mouse(5, 5, 0);
        EXPECT_NE(update(), before) << "a mouse has a pointer";
        screen::tap(10, 400);
        EXPECT_EQ(update(), before) << "a finger needs none";
        application.windowManager->Subtract(&page);
    });
}
