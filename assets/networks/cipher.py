"""Enciphers models in layout 2 of docs/vision.md. As a program, cipher.py FILE writes a new key table."""
import json
import pathlib
import secrets
import string
import struct
import sys

import numpy
from cryptography.hazmat.primitives.ciphers import Cipher, algorithms, modes

ALPHABETS = {"digit_shift": string.digits, "lower_shift": string.ascii_lowercase,
             "upper_shift": string.ascii_uppercase}
KEY_COUNT, KEY_LENGTH = 6, 32
BLOCK = 16
REGION = 2000
LAYOUT_2 = 0x80


def new_key_table():
    characters = "".join(ALPHABETS.values())
    keys = ["".join(secrets.choice(characters) for _ in range(KEY_LENGTH)) for _ in range(KEY_COUNT)]
    return {"keys": keys} | {shift: secrets.randbelow(len(alphabet)) for shift, alphabet in ALPHABETS.items()}


def read_keys(file):
    """The keys of a table, with their characters shifted back."""
    table = json.loads(pathlib.Path(file).read_text())
    back = {ord(character): alphabet[(i - table[shift]) % len(alphabet)]
            for shift, alphabet in ALPHABETS.items() for i, character in enumerate(alphabet)}
    return [key.translate(back).encode() for key in table["keys"]]


def encipher(model, keys, index):
    key = keys[index]
    head, rest = model[:REGION], model[REGION:]
    middle, tail = numpy.frombuffer(rest[:-REGION], numpy.uint8), rest[-REGION:]
    masked = middle ^ numpy.resize(numpy.frombuffer(key, numpy.uint8), middle.size)
    head, tail = _region(head, key), _region(tail, key)
    return head + masked.tobytes() + tail + struct.pack("<iiB", len(head), len(tail), LAYOUT_2 + index)


def _region(plain, key):
    padding = -len(plain) % BLOCK
    return bytes([padding]) + Cipher(algorithms.AES(key), modes.ECB()).encryptor().update(plain + bytes(padding))


if __name__ == "__main__":
    pathlib.Path(sys.argv[1]).write_text(json.dumps(new_key_table(), indent=4) + "\n")
