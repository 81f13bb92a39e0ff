// Sends a few commands to the first keyer, as if they had been received: whether the panel handles and shows them.

#pragma once

#include "com/core/objects.h"

class CSoftwareSelftest : public CObject {
public:
    CSoftwareSelftest();
    ~CSoftwareSelftest() override;

    static void Start();
    static void DeleteInstance();
    const char* GetName() const override { return "SWSLFTST"; }
};
