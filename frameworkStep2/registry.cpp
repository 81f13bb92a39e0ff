#include "frameworkStep2/registry.h"

#include "platform/io/io.h"

#include <algorithm>
#include <cstring>

CsmRegistry::Msn* CsmRegistry::find(const CsmNode* node)
{
    const auto found = std::ranges::find(mailboxes, node, &Msn::node);
    return node && found != mailboxes.end() ? &*found : nullptr;
}

RetVal CsmRegistry::Register(CsmNode* node, CsmAddr& addr)
{
    const auto free = std::ranges::find(mailboxes, nullptr, &Msn::node);
    if (free == mailboxes.end())
        return RV_FAILED;
    const auto isTaken = [this](u8 number) {
        return number == 0 || std::ranges::any_of(mailboxes, [=](const Msn& mailbox) {
                   return mailbox.node && mailbox.address.GetNode() == number;
               });
    };
    do
        ++lastNode;
    while (isTaken(lastNode));
    addr = CsmAddr(0, lastNode, 0);
    free->node = node;
    free->address = addr;
    free->ceps = {};
    return RV_OK;
}

RetVal CsmRegistry::Unregister(CsmNode* node)
{
    Msn* const mailbox = find(node);
    if (!mailbox) {
        io::printf("\n-ERROR-Could not Unregister MSN");
        return RV_FAILED;
    }
    mailbox->node = nullptr;
    mailbox->address = CsmAddr();
    return RV_OK;
}

RetVal CsmRegistry::Register(CsmNode* node, const char* name, CepType type, CepProtocol protocol, u32 options,
                             CsmAddr& addr)
{
    Msn* const mailbox = find(node);
    if (!mailbox) {
        io::printf("\n-ERROR-:Could not find MSN entry");
        return RV_BAD_PARAM;
    }
    const auto free = std::ranges::find(mailbox->ceps, false, &Cep::active);
    if (free == mailbox->ceps.end()) {
        addr = CsmAddr();
        return RV_FAILED;
    }
    const auto isTaken = [mailbox](u16 number) {
        return number == 0 || std::ranges::any_of(mailbox->ceps, [=](const Cep& cep) {
                   return cep.active && cep.address.GetCep() == number;
               });
    };
    do
        ++mailbox->lastCep;
    while (isTaken(mailbox->lastCep));
    addr = CsmAddr(0, mailbox->address.GetNode(), mailbox->lastCep);
    *free = {.active = true, .address = addr, .type = type, .protocol = protocol, .options = options};
    std::snprintf(free->name, sizeof free->name, "%s", name);
    return RV_OK;
}

RetVal CsmRegistry::Unregister(const char* name)
{
    for (Msn& mailbox : mailboxes)
        for (Cep& cep : mailbox.ceps)
            if (mailbox.node && cep.active && !std::strcmp(cep.name, name)) {
                cep = {};
                return RV_OK;
            }
    io::printf("\n-ERROR-Could not Unregister CEP");
    return RV_FAILED;
}

RetVal CsmRegistry::ResolveCepByName(const char* name, CsmAddr& addr) const
{
    for (const Msn& mailbox : mailboxes)
        for (const Cep& cep : mailbox.ceps)
            if (cep.active && !std::strcmp(cep.name, name)) {
                addr = cep.address;
                return RV_OK;
            }
    io::printf("\n-*****ERROR-Could not Resolve CEP by name:\"%s\"", name);
    addr = CsmAddr();
    return RV_FAILED;
}

RetVal CsmRegistry::ResolveCepByAddr(char* name, const CsmAddr& addr) const
{
    for (const Msn& mailbox : mailboxes)
        for (const Cep& cep : mailbox.ceps)
            if (mailbox.node && cep.active && cep.address == addr) {
                std::snprintf(name, CEP_NAME, "%s", cep.name);
                return RV_OK;
            }
    io::printf("\n-ERROR-Could not Resolve CEP by address");
    *name = '\0';
    return RV_FAILED;
}

RetVal CsmRegistry::ResolveMsnByRef(const CsmNode* node, CsmAddr& addr)
{
    if (const Msn* const mailbox = find(node)) {
        addr = mailbox->address;
        return RV_OK;
    }
    io::printf("\n-ERROR-Could not Resolve MSN by Ref:node_p=0x%X", u32(reinterpret_cast<std::uintptr_t>(node)));
    addr = CsmAddr();
    return RV_FAILED;
}

CsmNode* CsmRegistry::ResolveMsnByAddr(const CsmAddr& addr) const
{
    for (const Msn& mailbox : mailboxes)
        if (mailbox.node && mailbox.address.matches(addr, NODE_MASK))
            return mailbox.node;
    io::printf("\n*****ERROR-Could not Resolve MSN by addr:0x%2.2X:%2.2X:%4.4X", addr.GetDomain(), addr.GetNode(),
               addr.GetCep());
    return nullptr;
}

void CsmRegistry::ShowCeps() const
{
    io::printf("\n\n****************** registered CEPs ***********************\n addr     type prot  options     name");
    for (const Msn& mailbox : mailboxes)
        for (const Cep& cep : mailbox.ceps)
            if (mailbox.node && cep.active)
                io::printf("\n%8X   %2X   %2X    %8X  %s", cep.address.GetAddr(), cep.type, cep.protocol, cep.options,
                           cep.name);
    io::printf("\n");
}
