#!/usr/bin/env python3
"""Checks the rules of the house over all includes; prints file, line and the better way for each that breaks them.

A header includes only its own folder and what stands above it. A source file may also include any header of its own
layer. Tests, benchmarks and the folders at the end may include everything above them.

The product sees the machine's files through platform/io alone: most calls of <filesystem> throw.
"""
import pathlib
import re
import sys

HOUSE = """
platform/kernel platform/io platform/net platform/board platform/electronics platform/graphics platform/toolkit
installation/transport installation/master installation/slave menu/widgets menu/device_control kernelmenu frameworkStep2
com/core com/messages com/logs com/state com/settings com/files com/network com/model
com/devices com/memory com/effects com/tally com/remote com/system
panel/hardware panel/state panel/areas panel/settings panel/memory panel/remote panel/system panel/drive panel/start
menu/runtime menu/params menu/controls menu/pages
board peers tests bench fuzz
""".split()
LAYERS = ("com", "panel", "menu")
# The maintenance menu runs without the panel's software, and so does what it is made of.
PLAIN = ("menu/widgets/", "menu/device_control/")
INCLUDE = re.compile(r'^\s*#\s*include\s*"([^"]+)"')
THROWING = re.compile(r"^\s*#\s*include\s*<filesystem>")
MAY_THROW = ("platform/io/", "tests/", "bench/", "fuzz/")


def place(path):
    """The folder of the house that a path lies in: its index, or None."""
    for index, folder in enumerate(HOUSE):
        if path.startswith(folder + "/"):
            return index
    return None


def fault(path, included, exists):
    own, other = place(path), place(included)
    if other is None:
        if exists(included):
            return f'"{included}" lies in no folder of the house'
        return f'write the path from the top of the project instead of "{included}"'
    if not exists(included):
        return f'there is no "{included}"'
    if own is None or other <= own:
        return None
    layer = path.split("/")[0]
    if path.endswith(".cpp") and layer in LAYERS and included.split("/")[0] == layer and not path.startswith(PLAIN):
        return None
    if path.endswith(".h"):
        return f"{HOUSE[other]} stands below {HOUSE[own]}: declare what you need, and include it in the source file"
    return f"{HOUSE[other]} stands below {HOUSE[own]}: let the lower folder call or attach itself"


def check(root):
    faults = []
    files = [path for folder in sorted({name.split("/")[0] for name in HOUSE})
             for path in sorted((root / folder).rglob("*")) if path.suffix in (".h", ".cpp")]
    for file in files:
        path = file.relative_to(root).as_posix()
        for number, line in enumerate(file.read_text(encoding="utf-8", errors="replace").splitlines(), 1):
            include = INCLUDE.match(line)
            message = include and fault(path, include[1], lambda name: (root / name).is_file())
            if THROWING.match(line) and not path.startswith(MAY_THROW):
                message = "most calls of <filesystem> throw: platform/io/host_files.h has those that don't"
            if message:
                faults.append(f"{path}:{number}: {message}")
    return faults


if __name__ == "__main__":
    found = check(pathlib.Path(sys.argv[1] if len(sys.argv) > 1 else "."))
    print("\n".join(found), end="\n" if found else "")
    sys.exit(1 if found else 0)
