// Macros that are attached to keys. They play before or after what the key does itself, or in place of it, as the
// operator likes. A key has its attachments while it works on one object, and others on another object.
//
// The table lies in a file, sorted by key and object.

#pragma once

#include "com/core/scheduler.h"
#include "panel/hardware/section.h"

#include <vector>

class CMaKEMemoAttachment final : public CObject {
public:
    static constexpr std::size_t MOST = 1000;
    static constexpr u8 NO_MACRO = 255;
    enum When : u8 { BEFORE, AFTER };

    static CMaKEMemoAttachment* GetInstance();

    // False: nothing has changed.
    bool InsertAttachment(unsigned key, const TDelegation& object, int macro, When when);
    bool DeleteAttachment(unsigned key, const TDelegation& object, When when);
    void ClearAllAttachments();
    u8 GetAttachment(unsigned key, const TDelegation& object, When when) const;  // NO_MACRO

    bool LoadFile();  // without a file there are none
    bool SaveFile();  // and tells the side panel
    void FeedbackAttachments() const;

    void FlashMacroButtons(bool on);  // the keys that have some blink,
    void draw();                      // whatever they begin to work on meanwhile

    // What the key does with them.
    void play(unsigned key, const TDelegation& object, When when);
    bool replaces(unsigned key, const TDelegation& object) const;

    const char* GetName() const override { return "MAKEMEMOATTACH"; }
    bool OnShowState() override;

private:
    CMaKEMemoAttachment();

    struct AttachmentStruct {
        Stored<u16> key = 0xFFFF;
        TDelegation object;
        u8 macros[2] = {NO_MACRO, NO_MACRO};  // by When

        bool isEmpty() const { return macros[BEFORE] == NO_MACRO && macros[AFTER] == NO_MACRO; }
        bool operator<(const AttachmentStruct& other) const
        {
            return key != other.key ? key < other.key : object < other.object;
        }
    };
    static_assert(sizeof(AttachmentStruct) == 9);

    const AttachmentStruct* find(unsigned key, const TDelegation& object) const;
    void blink(Arg, Arg, Arg);
    void endBlink(Arg, Arg, Arg);
    std::vector<unsigned> shownKeys() const;

    std::vector<AttachmentStruct> table;
    std::vector<unsigned> flashing;  // these keys
    bool isFlashing = false;
};
