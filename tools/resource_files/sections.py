"""Text resources as files: sections of ASCII text, each under the name of its resource."""
import contextlib
import io
import pathlib
import re

RAW_KINDS = {"PostScript", "file text"}  # written to other files as they stand, so they hold no escapes


class ResourceError(Exception):
    pass


def to_ascii(text):
    """Writes every character above 126 as "\\:" and four digits, those beyond 16 bits as their two halves."""
    def escape(match):
        units = match[0].encode("utf-16-be")
        return "".join("\\:%04X" % int.from_bytes(units[at:at + 2], "big") for at in range(0, len(units), 2))
    return re.sub(r"[^\n\t -~]", escape, text)


def write_if_changed(path, text):
    """A file that stays the same keeps its time, and so what was made of it."""
    if not path.exists() or path.read_text(encoding="ascii") != text:
        path.write_text(text, encoding="ascii")


@contextlib.contextmanager
def changed_file(path):
    """The same for a file that is written bit by bit."""
    text = io.StringIO()
    yield text
    write_if_changed(pathlib.Path(path), text.getvalue())


def section(name, text, raw=False):
    """One section. Its text ends at the line break before the closing line."""
    if raw and not text.isascii():
        raise ResourceError(f"{name}: a text that is written as it stands must be ASCII")
    text = to_ascii(text)
    if re.search(r"^@", text, re.MULTILINE):
        raise ResourceError(f"{name}: a line begins with @")
    return f"@@resource {name}\n{text}\n@|\n" if text else f"@@resource {name}\n@|\n"


def section_names(text):
    return re.findall(r"^@@resource (\S+)", text, re.MULTILINE)


class Messages:
    """resources/messages.tsv: every numbered text by number, name and kind."""

    def __init__(self, path):
        self.rows = []
        lines = path.read_text(encoding="utf-8").splitlines()
        for line in lines[1:]:
            number, name, kind, text, arguments = line.split("\t")
            self.rows.append(Message(int(number), name, kind, text.replace("\\n", "\n"), arguments))
        self.last = max(row.number for row in self.rows)

    def file_text(self):
        own = [row for row in self.rows if not row.file]
        return "".join(section(row.name, row.text, row.kind in RAW_KINDS) for row in own)


class Message:
    def __init__(self, number, name, kind, text, arguments):
        self.number, self.name, self.kind, self.text, self.arguments = number, name, kind, text, arguments

    @property
    def file(self):
        """The file among resources/TextResources that holds the text, or None when the table does."""
        return self.text[1:] if self.text.startswith("@") else None
