// What the mainframe tells of a source reaches the on-air lamps that stand for it.

#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/messages/drive_demon.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "panel/areas/on_air.h"
#include "panel/settings/personal.h"
#include "tests/com/core/all_objects.h"
#include "tests/com/core/board_test.h"
#include "tests/com/messages/tell.h"

namespace {

TEST_F(BoardTest, OnAirLampsKnowTheirSources)
{
    constexpr TCmdDestObj DETECTOR{CD_MAINFRAME, 0x11}, PERSONAL{CD_PANEL, 5};
    constexpr bool OnAirSource::*ASYNC = &OnAirSource::isAsync, OnAirSource::*YUV = &OnAirSource::isUncalibratedYuv,
                   OnAirSource::*RGB = &OnAirSource::isUncalibratedRgb, OnAirSource::*VIDEO = &OnAirSource::hasVideo,
                   OnAirSource::*BUS = &OnAirSource::isBusActive;
    const struct {
        TCmdDestObj object;
        u8 kw;
        std::vector<u8> data;
        int me, source;
        bool OnAirSource::*what;
        bool after;
    } cases[] = {
        {{CD_ME3, 2}, 7, {1, 1}, 3, 2, YUV, false},  // uncalibrated, but without a lamp
        {{CD_ME3, 2}, 7, {1, 3}, 3, 2, YUV, true},
        {{CD_ME3, 2}, 7, {6, 2}, 4, 83, YUV, true},
        {{CD_ME3, 2}, 7, {7, 2}, 4, 87, YUV, true},
        {{CD_HALF_ME, 2}, 7, {6, 2}, 4, 84, YUV, false},  // program/preset's second special bus
        {{CD_AUX_CORRECTION, 48}, 7, {2}, 4, 63, YUV, true},
        {{CD_ME2, 4}, 23, {3, 2}, 2, 4, RGB, true},  // blue alone
        {{CD_ME2, 4}, 23, {3, 0}, 2, 4, RGB, false},
        {{CD_ME1, 8}, CTransi::VCAmount, {4, 1, 0}, 1, 4, VIDEO, true},
        {{CD_ME1, 8}, CTransi::VCAmount, {9, 1, 0}, 1, 99, VIDEO, true},
        {{CD_ME1, 8}, CTransi::VCAmount, {4, 0, 0}, 1, 95, VIDEO, false},
        {{CD_ME1, 8}, CTransi::VisibleComponente, {16, 0}, 1, 4, VIDEO, false},  // only a Norvex mainframe says so
        {{CD_ME1, 0x21}, CKey::FillMatte, {1}, 1, 4, BUS, true},
        {{CD_ME1, 0x21}, CKey::KeyMode, {CKey::PATTERN_KEY_1}, 1, 95, BUS, false},
        {DETECTOR, 1, {2, 0, 1}, 0, 2, ASYNC, true},
        {PERSONAL, CMpCpPersonalSettings::EnableAsync, {0}, 0, 2, ASYNC, false},
        {PERSONAL, CMpCpPersonalSettings::EnableAsync, {1}, 0, 2, ASYNC, true},
    };
    run([&] {
        createSemaphores();
        createAllObjects();
        operationPhase = OP_NORMAL;
        for (const auto& one : cases) {
            tell(*CDataBase::GetInstance()->GetEntryVideoObject(one.object), one.kw, one.data, AC_SET_ABSOLUTE,
                 Tell::driven);
            driveMarkedObjects();
            EXPECT_EQ(onAirSource(one.me, one.source).*one.what, one.after)
                << "object " << int{one.object.cd} << ',' << int{one.object.co} << ", data "
                << testing::PrintToString(one.data);
        }
        attachTo(NORVEX_HD_MAINFRAME);
        EXPECT_TRUE(onAirSource(1, 4).hasVideo) << "a Norvex mainframe has said so before it told its kind";
        CDataBase::DeleteInstance();
    });
}

}  // namespace
