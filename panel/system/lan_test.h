// Loads the network between panel and mainframe with large messages. The mainframe answers each of them to all panels,
// and both ends count what is missing.

#pragma once

#include "com/core/objects.h"

class CLanTest : public CObject {
public:
    static CLanTest* GetInstance();  // the first call starts the test
    static int DeleteInstance();     // ends it. 0: there was none

    const char* GetName() const override { return "LANTEST"; }

private:
    CLanTest();
    ~CLanTest() override;

    struct Message;
    static void LanTestTask();

    int task = 0;
};

void LanTestHelp();
