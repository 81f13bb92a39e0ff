#include "com/effects/dve_effects.h"

#include "com/effects/dve_channel.h"
#include "panel/areas/wipe/wipe_section.h"

// The tricks of the wipe section turn to the effect that the channel runs.
void CDVxCommon::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw == CurrentEffects)
        for (int channel = 0; channel < CDVxEffect::CHANNEL_LINES; ++channel)
            followPattern({CD_DVE, static_cast<u8>(CDVxChannel::FIRST + channel)});
}
