"""What the include check refuses, and what it lets pass."""
import pathlib
import subprocess
import sys
import tempfile

CHECK = pathlib.Path(__file__).resolve().parents[2] / "tools" / "check_includes.py"
CASES = [  # file, what it includes, whether that is allowed
    ("com/core/a.h", "platform/kernel/k.h", True),
    ("com/core/a.h", "com/core/b.h", True),
    ("com/core/a.h", "com/model/m.h", False),
    ("com/core/a.cpp", "com/model/m.h", True),
    ("com/core/a.cpp", "panel/state/s.h", False),
    ("panel/state/s.h", "panel/areas/aux/x.h", False),
    ("panel/areas/aux/x.h", "panel/areas/y.h", True),
    ("platform/io/i.cpp", "platform/net/n.h", False),
    ("platform/io/i.cpp", "n.h", False),
    ("menu/runtime/r.cpp", "menu/widgets/w.h", True),
    ("menu/widgets/w.cpp", "menu/runtime/r.h", False),
    ("menu/widgets/w.cpp", "com/core/b.h", False),
    ("tests/com/t.cpp", "menu/runtime/r.h", True),
]
FILES = ["platform/kernel/k.h", "platform/net/n.h", "com/core/b.h", "com/model/m.h", "panel/state/s.h",
         "panel/areas/aux/x.h", "panel/areas/y.h", "menu/runtime/r.h", "menu/widgets/w.h"]

failed = 0
for file, included, allowed in CASES:
    with tempfile.TemporaryDirectory() as folder:
        root = pathlib.Path(folder)
        for name in FILES + [file]:
            (root / name).parent.mkdir(parents=True, exist_ok=True)
            (root / name).write_text("")
        (root / file).write_text(f'\n#include "{included}"\n')
        run = subprocess.run([sys.executable, CHECK, root], capture_output=True, text=True, check=False)
        if (run.returncode == 0) != allowed or (not allowed and f"{file}:2: " not in run.stdout):
            failed += 1
            print(f"{file} includes {included}: answered {run.returncode}, {run.stdout}")
print(f"{len(CASES) - failed} passed, {failed} failed")
sys.exit(failed != 0)
