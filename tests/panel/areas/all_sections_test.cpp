// What holds for every section of every panel, whatever its keys do. A new section joins by existing.

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/effects/dve_effects.h"
#include "com/messages/video_object.h"
#include "panel/areas/section.h"
#include "panel/hardware/router.h"
#include "tests/panel/story.h"

namespace {

class AllSections : public PanelStory, public testing::WithParamInterface<int> {
protected:
    AllSections() : PanelStory(GetParam()) {}

    static void forEach(const std::function<void(CControlAreaGroup&)>& function)
    {
        for (unsigned id = 0; id < 0x60; ++id)
            if (auto* const section = dynamic_cast<CControlAreaGroup*>(panelRouter().GetGroupFromLogAddr(id << 8)))
                function(*section);
    }
};
INSTANTIATE_TEST_SUITE_P(On, AllSections, testing::Values(16, 17, 20, 28, 26, 30, 31));

// Does what a command asks for, as its object would hold it then. False: there is nothing to hold.
bool obey(const Command& command)
{
    CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(command.destination);
    const Keyword* const row = object != nullptr ? object->row(command.kw) : nullptr;
    if (command.how != AC_SET_ABSOLUTE || row == nullptr || row->field.size == 0)
        return false;
    if (command.destination == CDVxCommon::ADDRESS)  // its channels tell themselves what they run
        return false;
    const bool hasIndex = row->field.count > 1;
    Number value = command.toggles ? 1 : 0;
    for (std::size_t i = hasIndex; !command.toggles && i < command.size && i - hasIndex < row->field.size; ++i)
        value |= Number{command.data[i]} << 8 * (i - hasIndex);
    const bool isShiftKey = isSpecialInput(static_cast<u8>(value));
    if (isShiftKey && (row->rule.kind == Rule::input || (row->rule.kind == Rule::range && value > row->rule.high)))
        return false;
    object->store(row->field, hasIndex ? command.data[0] : 0, value);
    return true;
}

}  // namespace

// Once the mainframe has done what a key asks for, its lamp is lit: each key, and each function of a programmable one, in
// each delegation.
TEST_P(AllSections, LightEachKeyOnceItIsDone)
{
    work([](peer::Mainframe&) {
        int keys = 0;
        forEach([&](const CControlAreaGroup& section) {
            for (int delegation = 0; delegation < section.GetNumDelegations(); ++delegation)
                for (int key = 0; key < 2 * FUNCTIONS; ++key)
                    if (obey(section.command(key, delegation))) {
                        EXPECT_EQ(section.GetLamp(key, delegation), Lit)
                            << section.GetName() << " key 0x" << std::hex << key << " in delegation " << std::dec
                            << delegation;
                        ++keys;
                    }
        });
        EXPECT_GT(keys, 100);
    });
}
