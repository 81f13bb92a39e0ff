#!/usr/bin/env python3
"""Checks that the formatter would change no source file, and names those that it would. With --fix it changes them.

    tools/check_format.py [--fix] [STAMP]

STAMP is a file that tells when all was well: those that haven't changed since aren't looked at again.
"""
import os
import pathlib
import subprocess
import sys
import time

FORMATTER = "clang-format-14"
ROOT = pathlib.Path(__file__).resolve().parent.parent


def sources():
    for folder in sorted(ROOT.iterdir()):
        if folder.is_dir() and folder.name != "build" and not folder.name.startswith("."):
            yield from (path for path in sorted(folder.rglob("*")) if path.suffix in (".h", ".cpp"))


def changed(files, stamp):
    if stamp is None or not stamp.exists():
        return files
    last = stamp.stat().st_mtime
    if (ROOT / ".clang-format").stat().st_mtime >= last:
        return files
    return [file for file in files if file.stat().st_mtime >= last]


def run(files, *options):
    calls = [subprocess.Popen([FORMATTER, *options, *files[i::os.cpu_count()]], stderr=subprocess.PIPE, text=True)
             for i in range(min(os.cpu_count(), len(files)))]
    return "".join(call.communicate()[1] for call in calls)


def main(arguments):
    fixes = "--fix" in arguments
    names = [argument for argument in arguments if argument != "--fix"]
    stamp = pathlib.Path(names[0]) if names else None
    start = time.time()
    files = [str(file) for file in changed(list(sources()), stamp)]
    told = run(files, "-i") if fixes else run(files, "--dry-run")
    wrong = sorted({line.split(":")[0] for line in told.splitlines() if "[-Wclang-format-violations]" in line})
    for file in wrong:
        print(f"{os.path.relpath(file)}: the formatter would change it. tools/check_format.py --fix does")
    if stamp and not wrong:
        stamp.touch()
        os.utime(stamp, (start, start))  # somebody may have saved a file meanwhile
    return 1 if wrong else 0


if __name__ == "__main__":
    sys.exit(main(sys.argv[1:]))
