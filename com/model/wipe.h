// The pattern generators of wipes and pattern keys. Each M/E has two for its transitions and one for each keyer.

#pragma once

#include "com/messages/video_object.h"
#include "com/model/mainframe.h"

// The instance codes of an M/E's generators: of its transitions, and of its keyers.
inline constexpr u8 FIRST_WIPE = 0x10, FIRST_KEY_WIPE = 0x18;
constexpr bool isTransitionWipe(int instance) { return instance == FIRST_WIPE || instance == FIRST_WIPE + 1; }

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
        PatternNo = 1, PatternNoCombine = 2, PatternNoUser = 3, ModifiersAvailable = 4, ResetModifiers = 5,
        SoftnessOn = 6, Softness = 7, SoftnessSymetry = 8, BorderOn = 9, BorderWidth = 10, BorderOpacity = 11,
        RotationOn = 12, RotationMode = 13, RotationCouple = 14, RotationAngle = 15, RotationSpeed = 16,
        PositionOn = 17, ExtPositionOn = 18, PositionCouple = 19, PositionH = 20, PositionV = 21, PositionCenter = 22,
        Size = 23, PatterNoBasic = 24, PatternMemoryOn = 25, CpPositionOn = 26, CpExtPositionOn = 27,
        VideoInBorderOn = 28, MultiOn = 32, OMulti = 33, HMulti = 34, VMulti = 35, XMulti = 36, AspectOn = 37,
        Ratio = 38, StretchH = 39, StretchV = 40, ModulationFrequency = 41, ModulationOn = 42, ModulationLock = 43,
        ModulationShape = 45, ModulationShift = 46, ModulationSpeed = 47, ModulationAmplitude = 48,
        ModulationDirection = 49, MatrixModifOn = 50, MatrixHMulti = 51, MatrixVMulti = 52, MatrixBlockSize = 53,
        NormalReverse = 56, Reverse = 57, DirectionWipe = 58, TextureOn = 59, TextureGrab = 60, UserWipeName = 61,
        StoreUserWipe = 62, DeleteUserWipe = 63, UndoRecall = 64, Combine = 66, CombineMode = 67, CombineOn = 68,
        FileSize = 71, Format16To9 = 72, ModulationOnV = 73, ModulationLockV = 74, ModulationFrequencyV = 75,
        ModulationAmplitudeV = 76, ModulationShapeV = 77, ModulationShiftV = 78, ModulationSpeedV = 79,
        DrvActualClip = 80, DrvBendClip = 81, DrvBendSize = 82, SplitOn = 84, SplitOffset = 85, InitPatternList = 96,
        ColBorderLimit = 112, ColBorderLimitOn = 113, ColBorderFloat = 114, ColBorderSoft = 115,
        ColBorderPosition = 116, ColBorderAngle = 117, ColBorder1Hue = 118, ColBorder1Chroma = 119, ColBorder1Lum = 120,
        ColBorder1Illegal = 121, ColBorder2Hue = 122, ColBorder2Chroma = 123, ColBorder2Lum = 124,
        ColBorder2Illegal = 125,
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
};
