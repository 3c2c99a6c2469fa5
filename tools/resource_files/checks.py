"""What the build refuses in the tables and texts of resources/. Every fault names its row."""
import re
from collections import Counter

from .characters import FORMULA_FONT, INVISIBLE_KINDS, PRIVATE_USE
from .sections import ResourceError, section_names

MAY_BE_EMPTY = {"localLoginScript", "cellLabelPlain0"}
PLACEHOLDER = re.compile(r"%(?:\.\d)?(l?[dfgs])")
TEMPLATE_PLACEHOLDER = re.compile(r"`[a-z]+`")
LONGEST_STATUS = 105  # on the one line at the bottom of a new window
BEGINS_OPERAND = {"Prefix", "Open", "Matchfix"}
# Rules and lines that the font layer makes itself.
MADE_GLYPHS = {0x2500, 0x2502, 0xF3A5}


def check(source, messages, characters, operators, mapping, texts):
    faults = [*check_messages(messages, texts), *check_characters(characters, operators),
              *check_mapping(characters, mapping), *check_names(source, characters),
              *check_menu_keys(texts["MenuSetup.tr"])]
    if faults:
        raise ResourceError("\n       ".join(faults))


def doubles(values):
    return [value for value, times in Counter(values).items() if times > 1]


def check_messages(messages, texts):
    rows = messages.rows
    for value in doubles(row.number for row in rows) + doubles(row.name for row in rows):
        yield f"messages.tsv: {value} stands there twice"
    supplied = Counter(name for text in texts.values() for name in section_names(text))
    supplied.update(name[:-3] for name, text in texts.items() if not section_names(text))
    known = {row.name for row in rows}
    for name in supplied:
        if name not in known:
            yield f"TextResources: messages.tsv has no row for {name}"
    for row in rows:
        place = f"messages.tsv: {row.number} {row.name}"
        if row.number < 1:
            yield f"{place}: numbers begin with 1"
        if not re.fullmatch(r"[A-Za-z][A-Za-z0-9]*", row.name):
            yield f"{place}: a name is letters and digits"
        if supplied[row.name] != 1:
            yield f"{place}: {supplied[row.name]} files supply its text"
        if row.file:
            continue
        if not row.text and row.name not in MAY_BE_EMPTY:
            yield f"{place}: the text is empty"
        if row.kind == "status" and len(row.text) > LONGEST_STATUS:
            yield f"{place}: the text has {len(row.text)} characters, and {LONGEST_STATUS} fit"
        yield from check_placeholders(row, place)


def check_placeholders(row, place):
    """The column `arguments` says what the callers pass; a text may leave out the last ones."""
    passed = []
    for times, kind in re.findall(r"(?:\b(four|eight) )?%(l?[dfgs])", row.arguments):
        passed += [kind] * {"": 1, "four": 4, "eight": 8}[times]
    taken = PLACEHOLDER.findall(row.text.replace("%%", ""))
    if passed and taken != passed[:len(taken)]:
        yield f"{place}: takes {' '.join(taken)}, and its callers pass {' '.join(passed)}"
    for placeholder in set(TEMPLATE_PLACEHOLDER.findall(row.text)) - set(TEMPLATE_PLACEHOLDER.findall(row.arguments)):
        yield f"{place}: nobody fills in {placeholder}"


def check_characters(characters, operators):
    by_code = {character.code: character for character in characters}
    for code in operators.keys() - by_code.keys():
        yield f"operators.tsv: characters.tsv has no row for U+{code:04X}"
    for value in doubles(f"U+{character.code:04X}" for character in characters):
        yield f"characters.tsv: {value} stands there twice"
    for value in doubles([character.name for character in characters]) + \
            doubles([name for character in characters for name in character.short_names]):
        yield f"characters.tsv: two characters are called {value}"
    for character in characters:
        if character.code > 0xFFFF:
            yield f"{character}: the code does not fit 16 bits"
        if not re.fullmatch(r"[A-Za-z0-9]{1,127}", character.name):
            yield f"{character}: a name is at most 127 letters and digits"
        for name in character.short_names:
            if not re.fullmatch(r"\$[^\s]{1,65}\$", name):
                yield f"{character}: {name} is no short name"
        if not character.classes:
            yield f"{character}: it has no class, and operators.tsv has no row for it"
        yield from check_classes(character, by_code)


def check_classes(character, by_code):
    words = [words[0].removeprefix("LargeOp-") for words in character.classes]
    if len(words) > 2 or len(words) == 2 and (words[0] in BEGINS_OPERAND) == (words[1] in BEGINS_OPERAND):
        yield f"{character}: two classes must be one before an operand and one behind it"
    for word, *numbers in character.classes:
        if not numbers:
            continue
        precedence, group, left, right, *partner = numbers
        if int(precedence) < -1000 or group not in "LRN" or max(abs(int(left)), abs(int(right))) > 127:
            yield f"{character}: a number is out of range"
        if word in ("Open", "InfixOpen"):
            closing = by_code.get(int(partner[0], 16)) if partner else None
            if not closing or closing.classes[0][0] != "Close":
                yield f"{character}: no closing bracket is its partner"


def check_mapping(characters, mapping):
    """Whatever is drawn is drawn by a font of the list; only a few rare signs are left to the system's."""
    left_to_system = 0
    for character in characters:
        for direction, *served_by in character.stretches:
            glyph = int(served_by[0][2:], 16) if served_by else character.code
            if glyph not in mapping.formula and glyph not in MADE_GLYPHS:
                yield f"{character}: {mapping.fonts[FORMULA_FONT]} cannot stretch it"
        if mapping.font_of(character) is None and character.kind not in INVISIBLE_KINDS:
            if character.code in PRIVATE_USE:
                yield f"{character}: nothing says how it is drawn"
            left_to_system += 1
    if left_to_system > 25:
        yield f"characters.tsv: the fonts lack {left_to_system} characters"


def check_menu_keys(menus):
    """A key that two items have would choose neither."""
    keys = re.findall(r'"Key" -> "((?:\w+-)*)([^"\\]\w*|\\.)"', menus)
    for modifiers, key in doubles(("".join(sorted(re.findall(r"\w+-", modifiers))), key) for modifiers, key in keys):
        yield f"MenuSetup.tr: two items have the key {modifiers}{key}"


def check_names(source, characters):
    """A name that no character has would be shown as it is written."""
    known = {character.name for character in characters}
    for path in sorted(source.rglob("*")):
        if path.suffix not in (".tr", ".nb", ".box"):
            continue
        for name in set(re.findall(r"\\\[([A-Za-z0-9]+)\]", path.read_text(encoding="utf-8"))) - known:
            yield f"{path}: no character is called {name}"
