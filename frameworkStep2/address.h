#pragma once

// Where messages go: a mailbox of the message kernel, or one of its end points.

#include "platform/kernel/numbers.h"

class CsmAddr {
public:
    constexpr CsmAddr() = default;  // the null address
    constexpr CsmAddr(u8 itsDomain, u8 itsNode, u16 itsCep) : domain(itsDomain), node(itsNode), cep(itsCep) {}
    constexpr explicit CsmAddr(u32 number) : cep(static_cast<u16>(number)) {}

    constexpr CsmAddr& operator=(u32 number) { return *this = CsmAddr(number); }  // 0 clears it
    constexpr void SetDomain(u8 value) { domain = value; }
    constexpr void SetNode(u8 value) { node = value; }
    constexpr void SetCep(u16 value) { cep = value; }
    constexpr void SetAddr(u8 itsDomain, u8 itsNode, u16 itsCep) { *this = CsmAddr(itsDomain, itsNode, itsCep); }
    constexpr u8 GetDomain() const { return domain; }
    constexpr u8 GetNode() const { return node; }
    constexpr u16 GetCep() const { return cep; }
    constexpr u32 GetAddr() const { return u32(domain) << 24 | u32(node) << 16 | cep; }

    constexpr void MaskAddr(const CsmAddr& mask)
    {
        *this = CsmAddr(domain & mask.domain, node & mask.node, cep & mask.cep);
    }
    constexpr bool matches(CsmAddr wanted, const CsmAddr& mask) const
    {
        CsmAddr own = *this;
        own.MaskAddr(mask);
        wanted.MaskAddr(mask);
        return own == wanted;
    }

    constexpr bool operator==(const CsmAddr&) const = default;
    constexpr bool operator==(u32 number) const { return GetAddr() == number; }

private:
    u8 domain = 0;  // the environment; there is one
    u8 node = 0;    // the mailbox
    u16 cep = 0;    // its end point, 0 the mailbox itself
};

inline constexpr CsmAddr NODE_MASK{0xFF, 0xFF, 0};

// What protocol modules say of their end points; the kernel keeps and lists it.
enum CepType : u32 {};
enum CepProtocol : u32 {};
