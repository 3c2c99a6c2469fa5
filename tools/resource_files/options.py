"""How code names the options of resources/commands/options.tsv."""
import re


def option_identifier(row):
    """Internal names begin with colons and lack letters: their own part is what follows "Options"."""
    name = row["name"]
    if not name.startswith(":"):
        return name
    own = re.sub(r"^.*Options", "", name) if "Options" in name else name
    own = "".join(word[0].upper() + word[1:] for word in re.split(r"[: ]+", own) if word)
    return row["group"] + own
