// The window that lies below all pages, with a button for each family of them. It also leads from page to page, and
// does what the panel's menu buttons ask for.
#pragma once

#include "com/core/shared_numbers.h"
#include "menu/controls/digipots.h"
#include "menu/widgets/page_window.h"
#include "menu/widgets/publisher.h"

#include <map>
#include <memory>
#include <optional>

class CYMMOMenu;

class CYMenuHome : public CYMWindowBase, public CYMMenuHost, public CYMSubscriber {
public:
    static CYMenuHome* GetInstance();
    ~CYMenuHome() override;

    const char* GetDlgTitle() override;
    void receiveAd(EPublisherType publisher, unsigned key) override;

    // --- from page to page ---

    // As soon as no handler runs and no dialog waits for its answer; the last of several requests counts.
    void GotoDialogDelayed(int page, Asker who = BY_OPERATOR, int part = -1) override;
    // Has the page that is shown built anew.
    void ReInitCurrentDialog(Asker who) { GotoDialogDelayed(m_current, who); }
    // The page with the switcher's question stays until it is answered.
    void SetWarningMenuLock(bool isLocked) { m_warningLock = isLocked; }
    bool HasPage(int page) const override;
    bool IsSubpage() const override { return m_isSubpage; }
    void GotoLastMenu() override;
    void ToggleLiveMode();
    void ToggleMenuLock();
    EWarning Warning() override;
    bool MeansAnother() override;
    // Without a mainframe there is none, and the page that is shown stays.
    void ShowDiagnosis() override
    {
        if (AllowedFor(MID_INSTALL_DIAGNOSIS))
            GotoDialogDelayed(MID_INSTALL_DIAGNOSIS, BY_PANEL);
    }

    int GetCurrentDlgID() const { return m_current & MID_PAGE; }
    // Null when none, or a window of another kind, is shown.
    CYMMOMenu* GetPage() const;
    CYMWindowBase* GetWindow() const { return m_page.get(); }

    // Keeps a picture of the screen on the flash disk.
    void Screenshot();

private:
    class Watch;

    CYMenuHome();
    void OpenSuddenly(int page);
    void GotoDialog(int id, Asker who, int part);
    int Resolve(int id) const;
    std::optional<int> AllowedFor(int id) const;
    void Look();

    void StickChanged();
    void PanelChanged(unsigned char kw);
    void WarningChanged(unsigned char kw);
    void PanelButtons();
    void PanelButtonPressed(int button, bool isPressed);
    void PanelButtonsHeld();
    void FollowPanel();
    void FollowDelegation();
    void DriveButtonLamps();
    void UpdateButtonState();
    void UpdateState();

    struct Request {
        int id = -1, part = -1;
        Asker who = BY_PANEL;
        bool isSudden = false;  // the operator hasn't asked for it
    };
    Request m_pending;
    PanelTableDigipots m_digipots;
    std::unique_ptr<CYMWindowBase> m_page;
    std::unique_ptr<Watch> m_watch;
    int m_current = MID_HOME, m_lastFamily = 0;
    void (*m_closed)() = nullptr;   // of the current page, which may be hidden while there is no mainframe
    std::vector<int> m_visited[2];  // pages, the last one first; what is shown in live mode is remembered by itself
    std::map<int, CYMButton*> m_families;  // by the page that the button opens
    std::array<u8, 12> m_buttonCounts{};
    unsigned m_consumed = 0;  // menu buttons whose release belongs to a combination
    bool m_liveMode = false, m_menuLock = false, m_isSubpage = false, m_warningLock = false;
    int m_beforeWarning = MID_HOME;
};
