// An object whose class is still to come. It is there under its name and address, and ignores its messages.

#pragma once

#include "com/messages/video_object.h"

class StandIn : public CVideoObject {
public:
    explicit StandIn(const char* newClassName) : CVideoObject(noRows()), className(newClassName) {}

    void ParseMessage(CVideoObjectMsg& msg) override { msg.returnValue = CHK_UNSUPPORTED; }

    const char* const className;

private:
    static const KeywordTable& noRows()
    {
        static constexpr KeywordTable table(records<>(), {}, 0);
        return table;
    }
};
