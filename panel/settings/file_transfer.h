// A keyword of the panel's object: copies one file between the panel and a server of the network, by TFTP or FTP, in a
// task of its own. The menu moves clips and stills this way, and follows the copy in what the panel remembers.

#pragma once

#include "com/messages/keywords.h"

struct FileCopy {
    enum Mode : u8 { IDLE = 0, TFTP_GET = 1, TFTP_PUT = 2, FTP_GET = 3, FTP_PUT = 4, ABORT = 0xFF };
};

void transferFile(CMessageTarget& panel, CVideoObjectMsg& msg, const Keyword& row);
