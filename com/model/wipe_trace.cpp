#include "com/model/wipe_trace.h"

#include "platform/io/io.h"
#include "platform/kernel/shell.h"

static struct {
    bool isOn = false;
    int kw = 0, argumentClass = 0;  // 0: all
} filter;

void traceWipe(const CVideoObjectMsg& msg, TCmdDestObj address)
{
    static constexpr const char* CLASSES[] = {"RESERVD", "ABS    ", "INCR   ", "READ   ",
                                              "ANSWER ", "ABS INT", "INC INT", "EVENT  "};
    if (!filter.isOn || (filter.kw != 0 && filter.kw != msg.kw) ||
        (filter.argumentClass != 0 && filter.argumentClass != msg.argumentClass))
        return;
    const auto flag = [](bool isSet, char letter) { return isSet ? letter : ' '; };
    io::printf("cd co %02x, %02x KW %02x  %c %c %c        %s  ", address.cd, address.co, msg.kw,
               flag(msg.bfd.check, 'C'), flag(msg.bfd.actuate, 'A'), flag(msg.bfd.drive, 'D'),
               msg.argumentClass < std::size(CLASSES) ? CLASSES[msg.argumentClass] : "ILLEGAL");
    if (msg.bfd.actuate)
        for (const u8 byte : msg.data)
            io::printf("%02x ", byte);
    io::printf("\n");
}

static int WipeTrc(int no, int kw, int ac)
{
    if (no == 0 && !filter.isOn)
        io::printf("WipeTrc [no][kw][ac]  :  shows all msg with specified keyword\n"
                   "wipe number --------------------------------------\n"
                   "   no = 1 => pp  wipe1     no = 5 => pp  wipe1\n"
                   "   no = 2 => pp  wipe2     no = 6 => pp  wipe2\n"
                   "   no = 3 => me1 wipe1     no = 7 => pp  wipe1\n"
                   "   no = 4 => me1 wipe2     no = 8 => pp  wipe2\n"
                   "                           no = 9 => all wipes\n"
                   "keyword ------------------------------------------\n"
                   "   kw = x => spec KW       kw = 0 => all keywords\n"
                   "argument class -----------------------------------\n"
                   "   ac = 9 => RESERVD       ac = 4 => ANSWER \n"
                   "   ac = 1 => ABS           ac = 5 => ABS INT\n"
                   "   ac = 2 => INCR          ac = 6 => INC INT\n"
                   "   ac = 3 => READ          ac = 7 => EVENT  \n"
                   "                           ac = 0 => all classes\n"
                   "Flags: A=Acutuate C=Check D=Drive U=FB-Unicast M=FB_Multicast\n");
    filter = {no != 0, no != 0 ? kw : 0, no != 0 ? ac : 0};
    return 0;
}
SHELL_COMMAND(WipeTrc);

static void WipeShowVersion() { io::printf("Compilation time : %s - %s\n", __DATE__, __TIME__); }
SHELL_COMMAND(WipeShowVersion);

static void WipeHelp()
{
    static constexpr const char* LINE =
        "-------------------------------------------------------------------------------\n";
    io::printf("%s"
               "WipeShowVersion                       shows the compilation time\n"
               "WipeAssignWipe [logWipe][me][Wipe]    assign a wipe*\n"
               "WipeAssignMattes                      assign all wipe mattes*\n"
               "WipeSetHAdjust [value(info=999)]      set the horizontal pattern adjustment)\n"
               "WipeSetVAdjust [value(info=999)]      set the vertical pattern adjustment)\n"
               "WipeTrc [no][kw][ac]                  shows all msg with specified keyword\n"
               "WipeClearState                        clear the wipe state after next start up\n"
               "\n* for detailed help type command without parameters\n# parameter is a option\n%s",
               LINE, LINE);
}
SHELL_COMMAND(WipeHelp);
