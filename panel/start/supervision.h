// Watches over all tasks, from below all of them. One that has come to a stop means that the panel no longer does what
// the operator sees: its state and logs are saved, and the board starts anew.

#pragma once

void InstallCheck();
void DeInstallCheck();

// The board calls it about once a second.
void MainSelfCheck();
void MainTaskCheck();

// What was saved after the first failure, for whoever looks into it. It stays until it is removed.
void EmergencySave();
bool EmergencyFileAvailable();
void RemoveEmergencyFiles();

int localCopy(const char* source, const char* target);  // the bytes copied, 0 on any failure
