#pragma once

// Which mailboxes there are, and their end points by name. It hands out the addresses: numbers go up from 1, and round
// again when they end, leaving out those that still belong to somebody.

#include "frameworkStep2/address.h"
#include "frameworkStep2/types.h"

#include <array>

class CsmNode;

inline constexpr int CEP_NAME = 64;  // with its zero

class CsmRegistry {
public:
    RetVal Register(CsmNode* node, CsmAddr& addr);
    RetVal Unregister(CsmNode* node);  // its end points are still found by name until another takes its place
    RetVal Register(CsmNode* node, const char* name, CepType type, CepProtocol protocol, u32 options, CsmAddr& addr);
    RetVal Unregister(const char* name);

    RetVal ResolveCepByName(const char* name, CsmAddr& addr) const;
    RetVal ResolveCepByAddr(char* name, const CsmAddr& addr) const;
    RetVal ResolveMsnByRef(const CsmNode* node, CsmAddr& addr);
    CsmNode* ResolveMsnByAddr(const CsmAddr& addr) const;  // also of an end point that was never registered
    void ShowCeps() const;

private:
    struct Cep {
        bool active = false;
        char name[CEP_NAME] = "";
        CsmAddr address;
        CepType type{};
        CepProtocol protocol{};
        u32 options = 0;
    };
    struct Msn {
        CsmNode* node = nullptr;  // null: free
        CsmAddr address;
        u16 lastCep = 0;
        std::array<Cep, 19> ceps;
    };

    Msn* find(const CsmNode* node);

    std::array<Msn, 40> mailboxes;
    u8 lastNode = 0;
};
