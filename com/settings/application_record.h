// The settings of one application, as the mainframe and its panels share them: one record in a state area. The object
// "DEFAULT" holds the record. Other objects have their part of it, one of several alike, and the application's file
// carries nearly all of it as text.

#pragma once

#include "com/core/timecode.h"
#include "com/messages/keywords.h"

// --- the parts of other objects ----------------------------------------------------------------------------------

struct ApplicationPart {
    static constexpr State state = State::application;
};

struct effectInfoType {  // an effect of an external DVE, as an editor calls it
    u8 identifier[12];
    TBinaryTime start, end;
    Stored<u16> assignment;
    u8 reverse, keyBusCoupled, reserved[4];
};
struct TAppSetDve : ApplicationPart {
    static constexpr u16 inSettings = 294;
    effectInfoType effects[99];
    u8 auxBusMap[48];
    u8 keyBusCoupled;
};

struct TGPIApplication : ApplicationPart {
    static constexpr u16 inSettings = 5936;
    u8 name[32];
    u8 command[32];  // a message; zeros: none
    Stored<u16> function;
    u8 reserved[2];
};

struct UCdCoPlus {  // something that happens to an object; with the address 0xFF, 0xFF to none
    TCmdDestObj source;
    u8 code, reserved;
    Stored<u16> value1, value2;
};
struct TGPOApplication : ApplicationPart {
    static constexpr u16 inSettings = 8112;
    u8 name[32];
    UCdCoPlus trigger, represented;
};

struct TMeMiscApplication : ApplicationPart {
    static constexpr u16 inSettings = 14256;
    u8 reEntryFeed, lookAheadPreview, operationMode, keyDrop, blackPstAbort, transitionAbort, ftbCancel, clean2Out;
    u8 defaultPreview;
    u8 meCoupleTo;  // 255: to none
    u8 meCoupleSubstPgmPst, meCoupleSubstKey;
    u8 out[9];
    u8 autoAbort;
    u8 enableBusEvent, enableCutBusEvent;  // a bit for each event
    u8 halfMeCoupleMode, halfMeCoupledTo;
    u8 cascadeConfig[4][8];  // of each row the first six count
    u8 pvwAssignment[2];
    u8 reserved[2];
};

struct TVideoInputApplication : ApplicationPart {
    static constexpr u16 inSettings = 14566;
    u8 shortIdent[5], longIdent[9];
    u8 coupledKey, realInput;
    u8 reserved[4];
};

struct TAuxCoupled {
    TCmdDestObj bus;  // 0, 0 with keyword 0: none
    u8 keyword, substTable;
};
struct TAuxBusApplication : ApplicationPart {
    static constexpr u16 inSettings = 18146;
    TAuxCoupled coupled;
    u8 coupleMode, reserved;
    u8 titleOn, centerCrossOn;
    Stored<s16> titleLeft, titleRight, titleTop, titleBottom;
    Stored<s16> centerCrossHPos, centerCrossVPos;
};

struct TDVxChannelApplication : ApplicationPart {
    static constexpr u16 inSettings = 19106;
    u8 identifier[12];
    TBinaryTime start, end;
    Stored<u16> assignment;
    u8 reverse, keyBusCoupled, reserved[4];
};

struct TTallyApplication : ApplicationPart {
    static constexpr u16 inSettings = 19246;
    Stored<u32> indexes[6];
};

struct TVtrCtlApplication : ApplicationPart {
    static constexpr u16 inSettings = 19366;
    u8 workingFolder[128];
};

struct TVideoStoreApplication : ApplicationPart {
    static constexpr u16 inSettings = 19878;
    Stored<u16> vkLevel;
};

// --- the whole ---------------------------------------------------------------------------------------------------

struct TPanelAllocation {
    Stored<u32> address;  // in network order; 0: the entry is free
    u8 unitIndex;         // 1 to 16; 0: not yet numbered
    u8 deviceType;
    u8 reserved[2];
};

struct TAppSet : ApplicationPart {
    u8 name[32];  // empty: no application is loaded
    u8 storageLocation[80];
    Stored<u32> serverAddress, reportAddress;  // in network order
    TPanelAllocation aPanel[16];               // those in use stand in front
    Stored<s16> colorLimit;
    u8 reserved1[17];
    u8 norvexPolymixMode, colorLimitOn, format16To9, auxPvwMode, vIntervalBlack, replaceAsync;
    u8 gpiEnable, editEnable, vtrEnable, gpoEnable;
    u8 fieldDominance, auxPvwBus, keyMemoryAutoSave, akaAutoColor, akaAlignMode, auxEnable, dskOptionEnable;
    u8 halfMeCoupleMode, halfMeCoupledTo;  // 255: to none
    // Bits 0 to 19 are AUX1 to AUX20, 20 to 31 program, preview and clean of PP and ME1 to ME3, 32 to 49 AUX21 to
    // AUX38.
    Stored<u32> vIntervalBlackHD[2];
    TAppSetDve dve[2];
    TGPIApplication gpi[32];
    TGPOApplication gpo[128];
    TMeMiscApplication misc[5];  // PP, ME1, ME2, ME3, half M/E
    TVideoInputApplication inputs[179];
    TAuxBusApplication auxBus[48];
    TDVxChannelApplication dvxChannels[5];
    TTallyApplication tally[5];
    TVtrCtlApplication vtrCtl[4];
    TVideoStoreApplication videoStore;
    u8 reserved2[2];
    Stored<float> productionCrop[8];  // 4:3 left, right, top, bottom, then 16:9
};

static_assert(sizeof(TAppSet) == 19914 && Plain<TAppSet>);
static_assert(offsetof(TAppSet, aPanel) == 120 && offsetof(TAppSet, colorLimit) == 248 &&
              offsetof(TAppSet, norvexPolymixMode) == 267 && offsetof(TAppSet, gpoEnable) == 276 &&
              offsetof(TAppSet, halfMeCoupledTo) == 285 && offsetof(TAppSet, productionCrop) == 19882);
static_assert(offsetof(TAppSet, dve) == TAppSetDve::inSettings &&
              offsetof(TAppSet, gpi) == TGPIApplication::inSettings &&
              offsetof(TAppSet, gpo) == TGPOApplication::inSettings &&
              offsetof(TAppSet, misc) == TMeMiscApplication::inSettings &&
              offsetof(TAppSet, inputs) == TVideoInputApplication::inSettings &&
              offsetof(TAppSet, auxBus) == TAuxBusApplication::inSettings &&
              offsetof(TAppSet, dvxChannels) == TDVxChannelApplication::inSettings &&
              offsetof(TAppSet, tally) == TTallyApplication::inSettings &&
              offsetof(TAppSet, vtrCtl) == TVtrCtlApplication::inSettings &&
              offsetof(TAppSet, videoStore) == TVideoStoreApplication::inSettings);
static_assert(sizeof(TGPIApplication) == 68 && sizeof(TGPOApplication) == 48 && sizeof(TMeMiscApplication) == 62 &&
              sizeof(TVideoInputApplication) == 20 && sizeof(TAuxBusApplication) == 20);
