/*
 * Declares the call by which devices_V1Start() brings up the bus application.
 */
#pragma once

void startBusApplication();
