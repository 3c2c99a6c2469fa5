#!/usr/bin/env python3
"""A kernel that evaluates Python. It needs nothing but this file.

Evaluation > Kernels... > Add... takes it as the kernel program, once it may be executed (chmod +x python-kernel.py). For
another language change evaluate() and FORMULAS; the rest is what every kernel has to say.
"""
import ast
import builtins
import contextlib
import hmac
import io
import keyword
import os
import queue
import re
import signal
import socket
import struct
import sys
import threading
import time


class Symbol(str):
    """A name; other texts are strings."""


class Expression:
    """Head[part, part...]. Lists of Python are lists there."""

    def __init__(self, head, *parts):
        self.head, self.parts = head, parts


class Link:
    """Frames of 8 bytes (kind, length) and their contents, among them tokens: a letter for the kind, and a value."""

    HELLO, PROOF, DATA, MESSAGE, ABANDON, CLOSE = range(1, 7)

    def __init__(self, on_message):
        self.lock = threading.Lock()
        self.on_message = on_message
        self.arrived, self.position = b"", 0
        self.is_sending = self.wants_stop = False
        signal.signal(signal.SIGINT, self.stop)
        self.socket, key = self.connect()
        own = b"SYLK" + struct.pack("<HH", 1, 1) + os.urandom(32)
        self.send_frame(self.HELLO, own)
        peer = self.take(8 + len(own))[8:]
        if key:
            self.send_frame(self.PROOF, hmac.digest(key, b"C" + own + peer, "sha256"))
            if not hmac.compare_digest(self.take(8 + 32)[8:], hmac.digest(key, b"L" + peer + own, "sha256")):
                sys.exit("This is not the program that has started the kernel.")

    @staticmethod
    def connect():
        if "SYNAPTOR_LINK" in os.environ:
            return socket.socket(fileno=int(os.environ.pop("SYNAPTOR_LINK"))), None
        # On another machine: python-kernel.py ... -linkname 4711@127.0.0.1, and the key in the standard input.
        port, host = sys.argv[sys.argv.index("-linkname") + 1].split("@")
        connected = socket.create_connection((host, port))
        connected.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
        return connected, bytes.fromhex(sys.stdin.readline())

    # What is sent.

    def send_frame(self, kind, contents):
        self.socket.sendall(struct.pack("<II", kind, len(contents)) + contents)

    def send(self, expression):
        tokens = bytearray()
        self.write(expression, tokens)
        with self.lock:
            self.is_sending = True
            for start in range(0, len(tokens), 262144):
                self.send_frame(self.DATA, tokens[start:start + 262144])
            self.is_sending = False
        if self.wants_stop:
            self.stop()

    def stop(self, *_):
        """Not in the middle of a packet."""
        self.wants_stop = self.is_sending
        if not self.is_sending:
            raise KeyboardInterrupt

    def write(self, value, tokens):
        if isinstance(value, (list, tuple)):
            value = Expression("List", *value)
        if isinstance(value, Expression):
            tokens += b"F" + self.number(len(value.parts))
            for part in (Symbol(value.head), *value.parts):
                self.write(part, tokens)
        elif isinstance(value, (Symbol, bool)):
            name = str(value).encode("ascii")
            tokens += b"#" + self.number(len(name)) + name
        elif isinstance(value, str):
            is_narrow = all(character < "\u0100" for character in value)
            text = value.encode("latin-1") if is_narrow else value.encode("utf-16-le", "surrogatepass")
            tokens += b'"' + self.number(len(text)) if is_narrow else b"U" + self.number(len(text) // 2)
            tokens += text
        elif isinstance(value, int) and -2**63 <= value < 2**63:
            tokens += b"+" + self.number(2 * value if value >= 0 else -2 * value - 1)
        elif isinstance(value, int):
            tokens += b"I" + self.number(len(str(value))) + str(value).encode()
        else:
            tokens += b"*" + struct.pack("<d", value)

    @staticmethod
    def number(value):
        written = bytearray()
        while value >= 128:
            written.append(value % 128 + 128)
            value //= 128
        return bytes(written) + bytes([value])

    # What comes. Messages arrive between the frames of packets.

    def take(self, size):
        taken = bytearray()
        while len(taken) < size:
            part = self.socket.recv(min(size - len(taken), 1 << 16))
            if not part:
                raise EOFError
            taken += part
        return bytes(taken)

    def read_bytes(self, size):
        while len(self.arrived) < self.position + size:
            kind, length = struct.unpack("<II", self.take(8))
            contents = self.take(length)
            if kind == self.DATA:
                self.arrived, self.position = self.arrived[self.position:] + contents, 0
            elif kind == self.MESSAGE:
                self.on_message(struct.unpack("<i", contents[:4])[0])
            elif kind == self.ABANDON:
                raise InterruptedError
            else:
                raise EOFError
        self.position += size
        return self.arrived[self.position - size:self.position]

    def read_number(self):
        value = shift = 0
        while True:
            byte = self.read_bytes(1)[0]
            value += byte % 128 << shift
            shift += 7
            if byte < 128:
                return value

    def read(self):
        kind = self.read_bytes(1)
        if kind == b"*":
            return struct.unpack("<d", self.read_bytes(8))[0]
        if kind == b"A":
            return self.read_array()
        number = self.read_number()
        if kind == b"F":
            head, *parts = [self.read() for _ in range(number + 1)]
            return list(parts) if head == "List" else Expression(head, *parts)
        if kind == b"+":
            return -(number + 1) // 2 if number % 2 else number // 2
        if kind == b"U":
            return self.read_bytes(2 * number).decode("utf-16-le", "replace")
        text = self.read_bytes(number).decode("latin-1")
        return {b"#": Symbol, b"I": int}.get(kind, str)(text)

    def read_array(self):
        kind, depth = self.read_bytes(2)
        dimensions = [self.read_number() for _ in range(depth)]
        letter = {"4": "i", "8": "q", "d": "d"}[chr(kind)]

        def part(level):
            if level == depth - 1:
                count = dimensions[level]
                return list(struct.unpack(f"<{count}{letter}", self.read_bytes(count * struct.calcsize("<" + letter))))
            return [part(level + 1) for _ in range(dimensions[level])]

        return part(0)

    def receive(self):
        while True:
            try:
                return self.read()
            except InterruptedError:  # the program has thought better of it
                self.arrived, self.position = b"", 0


# What formulas mean. The program itself would write x^2, which is another thing in Python.
FORMULAS = {
    "FormBox": "{0}", "StyleBox": "{0}", "FractionBox": "(({0})/({1}))", "SuperscriptBox": "(({0})**({1}))",
    "SqrtBox": "(({0})**0.5)", "RadicalBox": "(({0})**(1/({1})))"}


def has_formula(box):
    if isinstance(box, (list, tuple)):
        return any(map(has_formula, box))
    return isinstance(box, Expression) and (box.head in FORMULAS or has_formula(box.parts))


def write_formula(box):
    if isinstance(box, str):
        return box
    if isinstance(box, list):
        return "\n".join(map(write_formula, box))
    if box.head != "RowBox":
        return FORMULAS[box.head].format(*map(write_formula, box.parts))
    row = ""
    for part in map(write_formula, box.parts[0]):
        row += " " * bool(part[:1].isalnum() and re.search(r"\b[^\W\d]\w*$", row)) + part
    return row


class Output(io.TextIOBase):
    """What is printed goes into the notebook."""

    def __init__(self, kernel):
        self.kernel = kernel

    def write(self, text):
        if text:
            self.kernel.send("TextPacket", text)
        return len(text)


class Kernel:
    TERMINATE, INTERRUPT, ABORT = 1, 2, 3

    def __init__(self):
        self.names = {"__name__": "__main__"}
        self.count = 1
        self.is_running = False  # a message that comes later than its evaluation is not meant for the next
        self.is_at_menu = False
        self.last_abort = 0
        self.packets = queue.Queue()
        self.link = Link(self.hear)
        threading.Thread(target=self.listen, daemon=True).start()
        sys.stdout = Output(self)
        builtins.input = self.ask

    def send(self, head, *parts):
        self.link.send(Expression(head, *parts))

    # On a thread of its own, so that the user is heard while Python works.

    def listen(self):
        try:
            while True:
                packet = self.link.receive()
                if isinstance(packet, str):  # what was chosen at the menu
                    self.is_at_menu = False
                    if packet == "a":
                        self.hear(self.ABORT)
                else:
                    self.packets.put(packet)
        finally:
            os._exit(0)  # the program has gone

    def hear(self, message):
        if message == self.TERMINATE:
            os._exit(0)
        elif message == self.ABORT and self.is_running and time.monotonic() > self.last_abort + 1:
            self.last_abort = time.monotonic()  # the input may catch it, and is stopped again
            signal.pthread_kill(threading.main_thread().ident, signal.SIGINT)
        elif message == self.INTERRUPT and self.is_running and not self.is_at_menu:
            self.is_at_menu = True
            self.send("MenuPacket", 1, "Interrupt> ")

    # What is asked.

    def ask(self, question=""):
        self.send("InputStringPacket", str(question))
        return self.packets.get().parts[0]

    def call(self, request):
        """What the program answers. It may ask in turn before it does."""
        self.send("CallPacket", request)
        while (packet := self.packets.get()).head.split("`")[-1] == "EvaluatePacket":
            self.send("ReturnPacket", self.answer_request(packet.parts[0]))
        return packet.parts[0] if packet.parts else None

    def show(self, result):
        self.send("OutputNamePacket", f"Out[{self.count}]= ")
        if isinstance(result, Expression):  # boxes: Expression("FractionBox", "1", "2")
            self.send("ReturnExpressionPacket", Expression("BoxData", result, Symbol("StandardForm")))
        else:
            self.send("ReturnInputFormPacket", repr(result))

    def answer_request(self, asked):
        head = str(getattr(asked, "head", "")).split("`")[-1]  # that of a button is a function
        if head == "CallFrontEnd":  # the kernel shall ask the program: so it says that it is ready for requests
            self.call(asked.parts[0])
        elif head == "FC":  # which names begin so?
            names = {*self.names, *dir(builtins), *keyword.kwlist}
            self.send("CompletionsListPacket", sorted(name for name in names if name.startswith(asked.parts[0])))
        elif head == "SetEvaluationNotebookFileName":  # files beside the notebook are found by their names alone
            if not isinstance(asked.parts[0], Symbol):
                with contextlib.suppress(OSError):
                    os.chdir(os.path.dirname(asked.parts[0]))
        elif head == "ConvertForm" and asked.parts[2] == "InputForm" and has_formula(asked.parts[0]):
            with contextlib.suppress(KeyError):  # what has no meaning here
                return write_formula(asked.parts[0].parts[0])
            return Symbol("$Failed")
        else:
            return Symbol("$Failed")
        return Symbol("Null")

    def evaluate(self, text):
        """The value of the last line; None for nothing to show."""
        program = ast.parse(text.strip(), "input")
        last = program.body.pop() if program.body and isinstance(program.body[-1], ast.Expr) else None
        exec(compile(program, "input", "exec"), self.names)
        return last and eval(compile(ast.Expression(last.value), "input", "eval"), self.names)

    def answer(self, text):
        try:
            self.is_running, self.is_at_menu = True, False
            try:
                if text is None:
                    raise ValueError("A formula. Cell > Convert To > Text Form makes a text of it.")
                result = self.evaluate(text)
            finally:
                self.is_running = False
            if result is not None:
                self.show(result)
        except KeyboardInterrupt:
            self.send("ReturnInputFormPacket", "$Aborted")
        except BaseException as error:
            self.send("MessagePacket", Symbol("Python"), "error")
            self.send("TextPacket", f"{type(error).__name__}: {error}")

    def run(self):
        self.names.update(Expression=Expression, Symbol=Symbol)
        while True:
            self.send("InputNamePacket", f"In[{self.count}]:= ")
            self.answer(self.next_input())
            self.count += 1

    def next_input(self):
        while True:
            try:
                packet = self.packets.get()
            except KeyboardInterrupt:  # it came too late
                continue
            head = packet.head.split("`")[-1]
            if head == "EvaluatePacket":
                self.send("ReturnPacket", self.answer_request(packet.parts[0]))
            elif head == "EnterTextPacket":
                return packet.parts[0]
            elif head == "EnterExpressionPacket":
                return None


if __name__ == "__main__":
    if "SYNAPTOR_LINK" not in os.environ and "-linkname" not in sys.argv:
        sys.exit("This is a kernel: Evaluation > Kernels... > Add... takes it, and the program starts it.")
    Kernel().run()
