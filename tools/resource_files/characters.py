"""resources/characters.tsv and the characters of operators.tsv as three resources: what a character is called
and how it takes part in syntax, which font draws it, and which characters show a private one."""
import re
import subprocess

from .sections import ResourceError

# The places of the fonts in the list of UnicodeFontMapping.tr.
PLAIN_FONT, FORMULA_FONT, FORMULA_GLYPHS, PRIVATE_SHAPES = 1, 2, 3, 4
FORMULA_RANGE = range(0x2100, 0x2C00)
PRIVATE_USE = range(0xE000, 0xF900)
TYPE_WORDS = {"prefix": "Prefix", "infix": "Infix", "postfix": "Postfix", "open": "Open", "close": "Close",
              "infix-open": "InfixOpen", "matchfix": "Matchfix", "whitespace": "Whitespace"}
# What is never drawn, unless the table says as what.
INVISIBLE_KINDS = {"spacing", "internal", "box operator", "template operator", "matchfix"}


def code(text):
    if not re.fullmatch(r"U\+[0-9A-F]{4,5}", text):
        raise ResourceError(f"characters.tsv: {text} is no character code")
    return int(text[2:], 16)


class Character:
    """One row. Its class is a word, or stands among the operators: then it has a line for each of them."""

    def __init__(self, line, operators):
        self.code, self.name, short, self.kind, word, drawn_as, stretches, self.note = line.split("\t")
        self.code = code(self.code)
        self.short_names = short.split()
        self.classes = [[word]] if word else operators.get(self.code, [])
        self.drawn_as = [code(word) for word in drawn_as.split()]
        self.stretches = [words.split() for words in stretches.split(", ")] if stretches else []

    def __str__(self):
        return f"characters.tsv: U+{self.code:04X} {self.name}"


def read_operators(path):
    """The rows of operators.tsv that characters have, as the words of a resource line."""
    lines = [line.split("\t") for line in path.read_text(encoding="utf-8").splitlines()]
    found = {}
    for row in (dict(zip(lines[0], line)) for line in lines[1:]):
        if row["where"] != "table":
            continue
        words = [("LargeOp-" if row["marks"] == "large" else "") + TYPE_WORDS[row["form"]],
                 row["precedence"], row["grouping"], row["left space"], row["right space"]]
        partner = re.search(r"partner (U\+\w+)", row["note"])
        if partner:
            words.append("0x%04X" % code(partner[1]))
        found.setdefault(code(row["token"].split()[0]), []).append(words)
    return found


def read_characters(path, operators):
    return [Character(line, operators) for line in path.read_text(encoding="utf-8").splitlines()[1:]]


def unicode_characters(characters):
    """0x03B1 \\[Alpha] ( $alpha$ ) Letter; a second class gets a line of its own without names."""
    lines = []
    for character in characters:
        names = f"\\[{character.name}] ( {' '.join(character.short_names)} )".replace("(  )", "( )")
        for words in character.classes:
            lines.append(f"0x{character.code:04X} {names} {' '.join(words)}")
            names = "\\[] $$"
    return "\n".join(lines) + "\n"


def private_shapes(characters):
    lines = [" ".join(["0x%04X" % character.code] + ["0x%04X" % shape for shape in character.drawn_as])
             for character in characters if character.drawn_as]
    return "\n".join(lines) + "\n"


def installed_characters(family):
    """The characters that the installed font of this family has."""
    found = subprocess.run(["fc-match", "-f", "%{family}\n%{charset}", family],
                           check=True, capture_output=True, text=True).stdout.split("\n")
    if family not in found[0].split(","):
        raise ResourceError(f"the font {family} is not installed; tools/packages.txt names its package")
    have = set()
    for part in found[1].split():
        first, _, last = part.partition("-")
        have.update(range(int(first, 16), int(last or first, 16) + 1))
    return have


class FontMapping:
    """The lines behind the font list: first how characters stretch, then who draws each by itself."""

    def __init__(self, characters, font_list):
        self.characters = characters
        families = re.findall(r"^Quorvelline: (?:\((\S+) \S+\)|(\S+)) \S+", font_list, re.MULTILINE)
        self.fonts = [(pair[0] or pair[1]).replace("_", " ") for pair in families]
        self.plain = installed_characters(self.fonts[PLAIN_FONT])
        self.formula = installed_characters(self.fonts[FORMULA_FONT])

    def font_of(self, character):
        """The font that a mapping line names, or None when text fonts and the system's draw it."""
        if character.drawn_as:
            return PRIVATE_SHAPES
        if character.kind in INVISIBLE_KINDS or character.code in PRIVATE_USE:
            return None
        if character.code in FORMULA_RANGE and character.code in self.formula:
            return -FORMULA_FONT
        return PLAIN_FONT if character.code in self.plain else None

    def text(self):
        return "\n".join(self.stretched() + self.ranges()) + "\n"

    def stretched(self):
        lines = []
        for character in self.characters:
            for direction, *served_by in character.stretches:
                glyph = code(served_by[0]) if served_by else character.code
                lines.append(f"0x{character.code:04X} {direction} {FORMULA_GLYPHS} 0x{glyph:04X} 0 0 0 0")
        return lines

    def ranges(self):
        runs = []
        for character in sorted(self.characters, key=lambda each: each.code):
            font = self.font_of(character)
            if font is None:
                continue
            if runs and runs[-1][1] + 1 == character.code and runs[-1][2] == font:
                runs[-1][1] = character.code
            else:
                runs.append([character.code, character.code, font])
        return [f"0x{first:04X}{f'-0x{last:04X}' if last > first else ''} N {font} 0x{first:04X}"
                for first, last, font in runs]
