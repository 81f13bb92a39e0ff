// The pattern generators of wipes and pattern keys. Each M/E has two for its transitions and one for each keyer.

#pragma once

#include "com/messages/video_object.h"
#include "com/model/mainframe.h"

// The instance codes of an M/E's generators: of its transitions, and of its keyers.
inline constexpr u8 FIRST_WIPE = 0x10, FIRST_KEY_WIPE = 0x18;

struct TWipe {
    static constexpr State state = State::operational;
    Stored<s16> colBorder1Hue, colBorder1Chroma, colBorder1Lum, colBorder2Hue, colBorder2Chroma, colBorder2Lum;
    Stored<s16> colBorderLimit, colBorderSoft, colBorderPosition, colBorderAngle;
    u8 reserved1[2], colBorderFloat, colBorderLimitOn, colBorder1Illegal, colBorder2Illegal, reserved2[2];
    Stored<u16> patNo, patNoComb;
    Stored<s16> soft, softSym, brdWidth, brdOpac, rotCouple, rotAngle, rotSpeed, posH, posV, patSize;
    Stored<s16> oMulti;  // or the offset of a split
    Stored<s16> hMulti, vMulti, xMulti, ratio, stretchH, stretchV, modMulti;
    u8 modShape[2];  // one number; of a Norvex mainframe the horizontal and the vertical shape
    Stored<s16> modShift, modSpeed, modFreq, modAmpl, mtxHMulti, mtxVMulti, mtxBlkSize, combine;
    u8 reserved3[6];
    Stored<s16> limSize, limClip, bendSize, bendClip, modShiftV, modSpeedV, modFreqV, modAmplV;
    u8 brdOn, softOn, rotOn, posOn, extPosOn, posCouple, multiOn, aspectOn, modOn, modLock, mtxModifOn, combOn;
    u8 normalRev, reverse, dirWipe, textureOn, format16To9, patMemOn, limitOn, VidbrdOn, modOnV, modLockV, splitOn;
    u8 reserved4[2], patNoUser, rotMode, modDir, combMode, reserved5[15];
    Stored<s16> delta;
    u8 reserved6[2];
};
static_assert(sizeof(TWipe) == 156 && offsetof(TWipe, patNo) == 0x1C && offsetof(TWipe, modShape) == 0x44 &&
              offsetof(TWipe, limSize) == 0x5C && offsetof(TWipe, brdOn) == 0x6C &&
              offsetof(TWipe, patNoUser) == 0x85 && offsetof(TWipe, delta) == 0x98);

class CWipe : public CVideoObject {
public:
    // clang-format off
    enum Kw : u8 {
        PatternNo = 1, PatternNoCombine, PatternNoUser, ModifiersAvailable, ResetModifiers, SoftnessOn, Softness,
        SoftnessSymetry, BorderOn, BorderWidth, BorderOpacity, RotationOn, RotationMode, RotationCouple, RotationAngle,
        RotationSpeed, PositionOn, ExtPositionOn, PositionCouple, PositionH, PositionV, PositionCenter, Size,
        PatterNoBasic, PatternMemoryOn, CpPositionOn, CpExtPositionOn, VideoInBorderOn, MultiOn = 32, OMulti, HMulti,
        VMulti, XMulti, AspectOn, Ratio, StretchH, StretchV, ModulationFrequency, ModulationOn, ModulationLock,
        ModulationShape = 45, ModulationShift, ModulationSpeed, ModulationAmplitude, ModulationDirection, MatrixModifOn,
        MatrixHMulti, MatrixVMulti, MatrixBlockSize, NormalReverse = 56, Reverse, DirectionWipe, TextureOn, TextureGrab,
        UserWipeName, StoreUserWipe, DeleteUserWipe, UndoRecall, Combine = 66, CombineMode, CombineOn, FileSize = 71,
        Format16To9, ModulationOnV, ModulationLockV, ModulationFrequencyV, ModulationAmplitudeV, ModulationShapeV,
        ModulationShiftV, ModulationSpeedV, DrvActualClip, DrvBendClip, DrvBendSize, SplitOn = 84, SplitOffset,
        InitPatternList = 96, ColBorderLimit = 112, ColBorderLimitOn, ColBorderFloat, ColBorderSoft, ColBorderPosition,
        ColBorderAngle, ColBorder1Hue, ColBorder1Chroma, ColBorder1Lum, ColBorder1Illegal, ColBorder2Hue,
        ColBorder2Chroma, ColBorder2Lum, ColBorder2Illegal,
    };
    // clang-format on
    CWipe() : CVideoObject(keywords()) {}

    static bool IsPosAvail(int pattern);  // whether it can be moved; one that doesn't exist is reported

    void ParseMessage(CVideoObjectMsg& msg) override;
    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    using CVideoObject::RecallExtra;
    bool OnShowState() override;

private:
    enum Variant : u8 { FIXED = 8, EXTERNAL = 16 };  // how it is positioned, besides the kind of mainframe

    static const KeywordTable& keywords();
    u8 variant() const override;

    void setPattern(CVideoObjectMsg& msg, const Keyword& row);
    void markAll(CVideoObjectMsg&, const Keyword&) { feedbackBits.SetAllBits(); }
    void resetModifiers(CVideoObjectMsg&, const Keyword&);
    void checkSize(CVideoObjectMsg& msg, const Keyword& row);
    void nameUserWipe(CVideoObjectMsg& msg, const Keyword&);
    void drive(const CVideoObjectMsg& msg) override;
};
