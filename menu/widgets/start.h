// What both menus do before their first page: the one of the panel and the maintenance menu.
#pragma once

#include "platform/kernel/kernel.h"

struct ugl_event_q;
struct ugl_input_service;

// Makes the RAM disks "/errtxt" and "/bitmaps" and unpacks the newest package of pictures of that directory. Without
// one the menu starts all the same.
void prepareMenuDisks(const char* packages);

// Writes the contents of a compressed file into another one, or to the console when that is null or empty. 0, or -1 on
// any failure.
int zcat(const char* source, const char* destination);

// Puts the stored calibration of the touch screen in force, or the usual limits when there is no sound one.
void loadTouchCalibration();

// Finds the input service and gives it a queue. The semaphore is given at every press of the right button.
SEM_ID watchRightButton(ugl_input_service*& service, ugl_event_q*& queue);

// Starts the task of a menu. 0, or -1 on failure.
int startMenuTask(int (*body)());

// "SW4440.693, Feb  7 2008, 15:02:08" when all of it fits, else the version alone, cut if need be.
void copyVersion(char* buffer, unsigned long size, const char* version, const char* date);
