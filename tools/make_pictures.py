#!/usr/bin/env python3
"""Draws the pictures of the touch screen's menus and packs them: make_pictures.py PACKAGE [FOLDER]

FOLDER gets them as single files too.

All buttons come from one function, so that every state looks the same everywhere:

    released  slate: white captions stand out on it, and it stands out from the blue of pages and frames
    on        amber, like a lit key of the panel; only switches can be on
    chosen    blue in a white ring: one of several, as the page that is shown or the group that is open; or touched
    disabled  flat and pale, without an edge: not now, or not with this switcher

A package is a gzipped archive of 24-bit BMP files. The menu turns colours into entries of a palette of 256, and the
board unpacks the package in a RAM disk of 8 MB, archive and files side by side: both limits are checked here.
"""
import gzip
import io
import math
import pathlib
import struct
import sys
import tarfile

TRANSPARENT = (0, 128, 128)
# Soft edges fade to this colour. It lies between that of pages, (90, 159, 228), and of frames, (30, 106, 183): a button
# may stand on both.
BETWEEN = (60, 132, 205)
WHITE = (255, 255, 255)
MOST_COLOURS = 200
MOST_BYTES = 4_000_000


def mix(a, b, share):
    return tuple(x + (y - x) * share for x, y in zip(a, b))


class Picture:
    """Pixels with soft edges. A shape tells how far a point lies outside it, negative inside."""

    def __init__(self, width, height, behind=BETWEEN):
        self.width, self.height, self.behind = width, height, behind
        self.pixels = [[(behind, 0.0)] * width for _ in range(height)]

    def draw(self, shape, colour):
        """`colour` is one, or a function of the line."""
        for y, row in enumerate(self.pixels):
            shade = colour(y) if callable(colour) else colour
            for x, (under, opaque) in enumerate(row):
                # Few steps here as well: each may need a colour of the palette.
                cover = round(3 * min(max(0.5 - shape(x + 0.5, y + 0.5), 0.0), 1.0)) / 3
                if cover > 0:
                    row[x] = (mix(under, shade, cover), opaque + (1 - opaque) * cover)
        return self

    def paste(self, other, left, top):
        for y, row in enumerate(other.pixels):
            for x, (colour, opaque) in enumerate(row):
                if opaque > 0.1:
                    self.pixels[top + y][left + x] = (colour, 1.0)
        return self

    def bmp(self):
        """Colours keep five bits each, which the screen shows and which keeps their number small."""
        rows = []
        for row in reversed(self.pixels):
            line = bytearray()
            for colour, opaque in row:
                shown = [min(int(value) + 4, 255) & 0xF8 for value in colour] if opaque > 0.1 else TRANSPARENT
                line += bytes(reversed(tuple(shown)))
            rows.append(bytes(line) + bytes(-len(line) % 4))
        data = b"".join(rows)
        return struct.pack("<2sIHHIIiiHHIIiiII", b"BM", 54 + len(data), 0, 0, 54, 40, self.width, self.height, 1, 24, 0,
                           len(data), 0, 0, 0, 0) + data


# --- shapes ---

def box(left, top, right, bottom, radius=0.0):
    def shape(x, y):
        dx = max(left + radius - x, x - right + radius)
        dy = max(top + radius - y, y - bottom + radius)
        return math.hypot(max(dx, 0), max(dy, 0)) + min(max(dx, dy), 0) - radius
    return shape


def circle(cx, cy, radius):
    return lambda x, y: math.hypot(x - cx, y - cy) - radius


def ring(cx, cy, radius, width):
    return lambda x, y: abs(math.hypot(x - cx, y - cy) - radius) - width / 2


def polygon(*points, radius=0.0):
    """Corners clockwise; convex."""
    edges = []
    for (x1, y1), (x2, y2) in zip(points, points[1:] + points[:1]):
        length = math.hypot(x2 - x1, y2 - y1)
        edges.append((x1, y1, (y2 - y1) / length, -(x2 - x1) / length))
    return lambda x, y: max((x - px) * nx + (y - py) * ny for px, py, nx, ny in edges) - radius


# --- buttons ---

EDGE = (16, 24, 36)
SLATE = ((72, 88, 112), (40, 56, 80))
AMBER = ((176, 80, 0), (208, 112, 32))
BLUE = ((0, 56, 128), (0, 72, 152))
PALE = (96, 120, 152)
LAMP_OFF, LAMP_ON, LAMP_OTHER = (24, 34, 48), (255, 224, 140), (140, 232, 255)


def button(width, height, state, marked=False, radius=9):
    picture = Picture(width, height)
    if state == "disabled":
        return picture.draw(box(1, 1, width - 1, height - 1, radius), PALE)
    top, bottom = {"released": SLATE, "on": AMBER, "chosen": BLUE}[state]
    picture.draw(box(0, 0, width, height, radius), EDGE)
    edge = 2
    if state == "chosen":
        picture.draw(box(1, 1, width - 1, height - 1, radius - 1), WHITE)
        edge = 4
    # In steps that the screen shows evenly: 8 in each colour.
    picture.draw(box(edge, edge, width - edge, height - edge, radius - edge),
                 lambda y: mix(top, bottom, round(4 * y / height) / 4))
    if state == "chosen":
        return picture
    light = mix(top, WHITE, 0.28) if state == "released" else mix(top, EDGE, 0.55)
    picture.draw(box(radius, 2, width - radius, 3), light)
    if marked:
        inner = box(4, 4, width - 4, height - 4, radius - 4)
        picture.draw(lambda x, y: abs(inner(x, y)) - 1, WHITE)
    return picture


def lamp(picture, colour):
    """A switch carries a lamp at its top, so that it doesn't look like a button that only does something."""
    middle = picture.width / 2
    return picture.draw(box(middle - 14, 4.5, middle + 14, 8.5, 2), colour)


def arrow(picture, colour):
    """More opens below."""
    x, y = picture.width / 2, picture.height - 10
    return picture.draw(polygon((x - 6, y), (x + 6, y), (x, y + 5)), colour)


def standard_buttons():
    for kind in range(4):
        for size, width in enumerate((70, 90)):
            for pressed, state in enumerate(("released", "on" if kind < 2 else "chosen")):
                for flag in range(2):
                    picture = button(width, 70, state, marked=flag)
                    if kind < 2:
                        lamp(picture, LAMP_OFF if not pressed else LAMP_OTHER if kind else LAMP_ON)
                    if kind == 3:
                        arrow(picture, WHITE)
                    yield f"ybutton{kind}{pressed}{flag}{size}", picture
            disabled = button(width, 70, "disabled")
            if kind == 3:
                arrow(disabled, mix(PALE, WHITE, 0.4))
            yield f"ybutton{kind}d{size}", disabled


def other_buttons():
    sizes = {"v": ((70, 64), (70, 82), (70, 100), (70, 46)), "k": ((64, 64), (128, 64), (192, 64))}
    for pressed, state in enumerate(("released", "chosen")):
        for size, (width, height) in enumerate(sizes["v"]):
            for style in range(2):
                yield f"ybutton_v{pressed}{style}{size}", button(width, height, state, marked=style)
        for size, (width, height) in enumerate(sizes["k"]):
            yield f"ybutton_k{pressed}{size}", button(width, height, state)
        yield f"ybutton_enter{pressed}", button(90, 230, state)
    for family, each in sizes.items():
        for size, (width, height) in enumerate(each):
            yield f"ybutton_{family}d{size}", button(width, height, "disabled")
    yield "ybutton_enterd", button(90, 230, "disabled")


# --- icons, for white titles and tables ---

INK = (40, 52, 70)


def warning(colour, mark):
    return (Picture(32, 30, WHITE)
            .draw(polygon((16, 6.5), (25, 23.5), (7, 23.5), radius=2.2), INK)
            .draw(polygon((16, 8.5), (23.5, 22.5), (8.5, 22.5), radius=1.2), colour)
            .draw(box(14.7, 11.5, 17.3, 18, 1), mark)
            .draw(circle(16, 20.8, 1.6), mark))


def panel():
    picture = Picture(30, 30, WHITE).draw(box(2, 6, 28, 24, 2), INK)
    for row in range(3):
        for column in range(5):
            left, top = 4.5 + column * 4.4, 9 + row * 4.6
            picture.draw(box(left, top, left + 3.2, top + 3.2, 0.5), (255, 176, 64) if row == column == 1 else WHITE)
    return picture


def frame():
    picture = Picture(30, 30, WHITE).draw(box(2, 4, 28, 26, 2), INK)
    for slot in range(6):
        left = 4.5 + slot * 3.6
        picture.draw(box(left, 7, left + 2.4, 20, 0.3), (168, 184, 204))
    return picture.draw(box(4.5, 22, 14, 23.6), (64, 200, 96))


def ram_recorder():
    picture = Picture(30, 30, WHITE)
    for pin in range(5):
        for top in (3, 23):
            picture.draw(box(6.5 + pin * 4, top, 8.5 + pin * 4, top + 4), INK)
    return picture.draw(box(3, 6, 27, 24, 2), INK).draw(circle(15, 15, 4.5), (232, 48, 48))


def audio():
    return (Picture(20, 30, WHITE)
            .draw(box(2, 12, 6, 18), INK)
            .draw(polygon((5, 12), (10, 7.5), (10, 22.5), (5, 18)), INK)
            .draw(lambda x, y: max(ring(9, 15, 5, 1.6)(x, y), 11.5 - x), INK)
            .draw(lambda x, y: max(ring(9, 15, 8.5, 1.6)(x, y), 12.5 - x), INK))


def scroll_arrows():
    corners = ((12, 5), (21, 17), (3, 17))
    turns = {"up": lambda x, y: (x, y), "down": lambda x, y: (x, 22 - y),
             "left": lambda x, y: (y - 1, x), "right": lambda x, y: (24 - y, x)}
    for name, turn in turns.items():
        points = [turn(*point) for point in corners]
        if name in ("down", "left"):
            points.reverse()
        yield f"scroll{name}", Picture(24, 24, SLATE[0]).draw(polygon(*points, radius=1), WHITE)


def background():
    """Calm: a little lighter at the top, where the title is. Neighbouring pixels mix the steps."""
    steps = 6
    shades = [mix((100, 168, 232), (78, 146, 216), step / steps) for step in range(steps + 1)]
    order = ((0, 8, 2, 10), (12, 4, 14, 6), (3, 11, 1, 9), (15, 7, 13, 5))
    picture = Picture(640, 480)
    for y, row in enumerate(picture.pixels):
        for x in range(picture.width):
            row[x] = (shades[int(steps * y / picture.height + order[y % 4][x % 4] / 16)], 1.0)
    return picture


# --- wipe patterns: the new picture is white and has come halfway ---

WIDTH, HEIGHT = 48, 36
OLD, NEW = (28, 38, 54), (232, 240, 248)


def star(points, inner):
    """Radius 1 at the tips, `inner` between them; the first tip is at the top."""
    def shape(x, y):
        part = math.pi / points
        angle = math.atan2(x, -y) % (2 * part)
        angle = min(angle, 2 * part - angle)
        # The edge runs from the tip to the inner corner.
        tip, corner = (1, 0), (inner * math.cos(part), inner * math.sin(part))
        px, py = math.hypot(x, y) * math.cos(angle), math.hypot(x, y) * math.sin(angle)
        return (corner[0] - tip[0]) * (py - tip[1]) - (corner[1] - tip[1]) * (px - tip[0]) > 0
    return shape


def regular(corners, turn=0.0):
    def shape(x, y):
        part = 2 * math.pi / corners
        angle = (math.atan2(x, -y) - turn) % part - part / 2
        return math.hypot(x, y) * math.cos(angle) < math.cos(part / 2)
    return shape


def zoomed(shape, zoom):
    return lambda x, y: shape(x / zoom, y / zoom)


def heart(x, y):
    x, y = x / 0.62, -y / 0.62 + 0.15
    return (x * x + y * y - 1) ** 3 - x * x * y ** 3 < 0


def zigzag(value):
    return abs((value * 2.5) % 1 - 0.5) * 0.5 - 0.12


# x runs from -4/3 to 4/3 and y from -1 to 1, downwards.
SHAPES = {
    1: lambda x, y: x < 0,
    2: lambda x, y: y < 0,
    3: lambda x, y: x < 0.1 and y < 0.1,
    4: lambda x, y: x > -0.1 and y < 0.1,
    5: lambda x, y: x > -0.1 and y > -0.1,
    6: lambda x, y: x < 0.1 and y > -0.1,
    7: lambda x, y: abs(x) > 0.6 and abs(y) > 0.45,
    21: lambda x, y: abs(x) < 0.6,
    22: lambda x, y: abs(y) < 0.45,
    41: lambda x, y: x / 1.33 + y < 0,
    42: lambda x, y: x / 1.33 - y > 0,
    44: lambda x, y: abs(x) - 0.45 > abs(y) * 0.7,
    47: lambda x, y: abs(abs(x / 1.33) - abs(y)) < 0.35,
    61: lambda x, y: y < 0.45 - abs(x) * 0.8,
    62: lambda x, y: x < 0.45 - abs(y) * 0.8,
    63: lambda x, y: y > abs(x) * 0.8 - 0.45,
    64: lambda x, y: x > abs(y) * 0.8 - 0.45,
    71: lambda x, y: x < zigzag(y),
    72: lambda x, y: y < zigzag(x),
    101: lambda x, y: abs(x) < 0.75 and abs(y) < 0.56,
    103: lambda x, y: abs(x) < (y + 0.7) * 0.65 and y < 0.6,
    107: lambda x, y: abs(x) < (y + 0.75) * 0.65 and y < 0.65 - 0.5 * (1 - abs(x) / 0.9),
    112: zoomed(regular(5, math.pi), 0.78),
    113: zoomed(regular(6, math.pi / 2), 0.8),
    119: lambda x, y: math.hypot(x, y) < 0.7,
    122: lambda x, y: math.hypot(x, abs(y) + 0.65) < 1.2,
    127: zoomed(star(4, 0.42), 0.9),
    128: zoomed(star(5, 0.4), 0.9),
    129: zoomed(star(6, 0.56), 0.9),
    130: heart,
}

COLUMNS, ROWS = 8, 6


def snake(order):
    """A snake fills the fields of a matrix one after the other, and has done half of them."""
    def shape(x, y):
        column = min(int((x / 1.3334 + 1) / 2 * COLUMNS), COLUMNS - 1)
        row = min(int((y + 1) / 2 * ROWS), ROWS - 1)
        return order(column, row) < 0.5
    return shape


def there_and_back(position, count, line):
    return position if line % 2 == 0 else count - 1 - position


SHAPES |= {
    301: snake(lambda c, r: (r * COLUMNS + there_and_back(c, COLUMNS, r) - 3) / (COLUMNS * ROWS)),
    302: snake(lambda c, r: (c * ROWS + there_and_back(r, ROWS, c) - 2) / (COLUMNS * ROWS)),
    303: snake(lambda c, r: ((c + r) + there_and_back(r, ROWS, c + r) / ROWS - 0.5) / (COLUMNS + ROWS)),
    323: snake(lambda c, r: (min(c, 7 - c) * ROWS + there_and_back(5 - r if c < 4 else r, ROWS, min(c, 7 - c)) - 2) / 24),
    326: snake(lambda c, r: (min(r, 5 - r) * COLUMNS + there_and_back(c if r < 3 else 7 - c, COLUMNS, min(r, 5 - r)) - 3)
                / 24),
    344: snake(lambda c, r: (min(c, 7 - c) * 3 + there_and_back(min(r, 5 - r), 3, min(c, 7 - c)) - 1) / 12),
    345: snake(lambda c, r: (min(r, 5 - r) * 4 + there_and_back(min(c, 7 - c), 4, min(r, 5 - r)) - 1) / 12),
}

# Patterns of the switcher's own, beyond the common numbers: they show their number.
NUMBERED = (9, 20, 80, 85, 86, 87, 132, 191, 261, *range(501, 514))

DIGITS = {
    "0": "0110 1001 1001 1001 1001 1001 0110", "1": "0010 0110 0010 0010 0010 0010 0111",
    "2": "0110 1001 0001 0010 0100 1000 1111", "3": "1110 0001 0001 0110 0001 0001 1110",
    "4": "0010 0110 1010 1010 1111 0010 0010", "5": "1111 1000 1110 0001 0001 1001 0110",
    "6": "0110 1000 1000 1110 1001 1001 0110", "7": "1111 0001 0010 0010 0100 0100 0100",
    "8": "0110 1001 1001 0110 1001 1001 0110", "9": "0110 1001 1001 0111 0001 0001 0110",
}


def tile(inside):
    picture = Picture(WIDTH, HEIGHT)
    samples = (0.17, 0.5, 0.83)
    for y in range(HEIGHT):
        for x in range(WIDTH):
            if x in (0, WIDTH - 1) or y in (0, HEIGHT - 1):
                picture.pixels[y][x] = (NEW, 1.0)
                continue
            hits = sum(inside((x + dx) / WIDTH * 8 / 3 - 4 / 3, (y + dy) / HEIGHT * 2 - 1)
                       for dx in samples for dy in samples)
            picture.pixels[y][x] = (mix(OLD, NEW, round(hits / 9 * 4) / 4), 1.0)
    return picture


def numbered(number):
    picture = tile(lambda x, y: False)
    text = str(number)
    left, top = (WIDTH - len(text) * 10 + 2) // 2, (HEIGHT - 14) // 2
    for position, digit in enumerate(text):
        for row, dots in enumerate(DIGITS[digit].split()):
            for column, dot in enumerate(dots):
                for pixel in range(4) if dot == "1" else ():
                    x, y = left + position * 10 + column * 2 + pixel % 2, top + row * 2 + pixel // 2
                    picture.pixels[y][x] = (NEW, 1.0)
    return picture


def pictures():
    yield from standard_buttons()
    yield from other_buttons()
    yield "bgnd", background()
    yield "warning", warning((255, 200, 40), INK)
    yield "warningRed", warning((224, 40, 40), WHITE)
    yield "panel", panel()
    yield "frame", frame()
    yield "ramrec", ram_recorder()
    yield "audio", audio()
    yield from scroll_arrows()
    for number, inside in SHAPES.items():
        yield f"wipe{number}", tile(inside)
    for number in NUMBERED:
        yield f"wipe{number}", numbered(number)


def main(package, folder=None):
    files = {f"{name}.bmp": picture.bmp() for name, picture in pictures()}
    colours = set()
    for data in files.values():
        width, = struct.unpack_from("<i", data, 18)
        stride = (width * 3 + 3) // 4 * 4
        for row in range(54, len(data), stride):
            colours.update(data[at:at + 3] for at in range(row, row + width * 3, 3))
    archive = io.BytesIO()
    with tarfile.open(fileobj=archive, mode="w", format=tarfile.USTAR_FORMAT) as tar:
        for name, data in files.items():
            entry = tarfile.TarInfo(name)
            entry.size = len(data)
            tar.addfile(entry, io.BytesIO(data))
    size = len(archive.getvalue())
    if len(colours) > MOST_COLOURS or size > MOST_BYTES:
        sys.exit(f"{len(colours)} colours (at most {MOST_COLOURS}), {size} bytes (at most {MOST_BYTES})")
    pathlib.Path(package).write_bytes(gzip.compress(archive.getvalue(), mtime=0))
    if folder:
        for name, data in files.items():
            (pathlib.Path(folder) / name).write_bytes(data)
    return len(files), len(colours), size


if __name__ == "__main__":
    if len(sys.argv) < 2:
        sys.exit(__doc__.splitlines()[0])
    print("%d pictures, %d colours, %d bytes unpacked" % main(*sys.argv[1:]))
