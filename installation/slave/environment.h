// The settings files of a device, which new software takes over: kept on a RAM disk while their partition is emptied.

#pragma once

class SavedEnvironment {
public:
    // Of the running partition, for new software in the target. Older software doesn't understand newer files, so they
    // stay where they are.
    SavedEnvironment(int running, int target, int runningVersion, int newVersion);
    ~SavedEnvironment();
    SavedEnvironment(const SavedEnvironment&) = delete;
    SavedEnvironment& operator=(const SavedEnvironment&) = delete;

    void restoreTo(int target) const;

private:
    bool isSaved = false;
    int emptied =
        -1;  // the partition that runs, when it is the one that is emptied: it gets its files back in any case
};

// The newest environment may be on the RAM disk, and the partition that runs only has an older one.
void moveEnvironmentTo(int partition);
