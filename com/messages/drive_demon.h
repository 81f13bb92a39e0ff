// Shows on the panel what changed in the model. Handlers only mark their keywords; the DriveDemon task comes by later,
// lets each marked object drive lamps and displays, and lets more urgent tasks in between.

#pragma once

void driveMarkedObjects();  // under the model mutex
