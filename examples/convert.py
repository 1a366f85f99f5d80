#!/usr/bin/env python3
"""convert.py IN OUT [OPTIONS]

Makes a PDF of a document, with ctypes and nothing else. vexa/convert.h lists the options. The library is
looked for as the system does, or where the environment variable VEXA_LIBRARY says.
"""
import ctypes
import os
import sys

SOURCE_IS_FILE = 1
LogCallback = ctypes.CFUNCTYPE(None, ctypes.c_void_p, ctypes.c_char_p)

vexa = ctypes.CDLL(os.environ.get("VEXA_LIBRARY", "libvexa.so"))
vexa.vexa_SetLog.argtypes = [LogCallback, ctypes.c_void_p]
vexa.vexa_CreatePDFFromFile.argtypes = [ctypes.c_char_p, ctypes.c_int32, ctypes.c_char_p, ctypes.c_char_p,
                                        ctypes.c_int32]
vexa.vexa_CreatePDFFromFile.restype = ctypes.c_ssize_t


def wide(text):
    """The library takes UTF-16, which c_wchar_p is not on Linux."""
    return (text + "\0").encode("utf-16-le")


def convert(source, pdf, options="CidFontMode=1"):
    """Raises an OSError with the library's reason."""
    log = ["the conversion failed"]
    remember = LogCallback(lambda _, line: log.append(line.decode(errors="replace")))
    vexa.vexa_SetLog(remember, None)
    done = vexa.vexa_CreatePDFFromFile(wide(source), 0, wide(options), wide(pdf), SOURCE_IS_FILE)
    vexa.vexa_SetLog(LogCallback(), None)
    if not done:
        raise OSError(log[-1])


if __name__ == "__main__":
    if len(sys.argv) not in (3, 4):
        sys.exit("usage: convert.py IN OUT [OPTIONS]")
    try:
        convert(*sys.argv[1:])
    except OSError as error:
        sys.exit(f"convert.py: {error}")
