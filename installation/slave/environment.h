// The settings files of a device, which new software takes over: kept on a RAM disk while their partition is emptied.

#pragma once

class SavedEnvironment {
public:
    // Saves the files of the running partition for the new software in the target. Older software doesn't understand
    // a newer environment file, so that one stays where it is.
    SavedEnvironment(int running, int target, int runningVersion, int newVersion);
    ~SavedEnvironment();
    SavedEnvironment(const SavedEnvironment&) = delete;
    SavedEnvironment& operator=(const SavedEnvironment&) = delete;

    void restoreTo(int target) const;

private:
    bool isSaved = false;
    // The running partition gets its files back in any case when it is the one that is emptied. -1: it isn't.
    int emptied = -1;
};

// The newest environment may be on the RAM disk, and the partition that runs only has an older one.
void moveEnvironmentTo(int partition);
