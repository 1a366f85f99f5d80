#!/usr/bin/env python3
"""convert.py IN OUT [OPTIONS]

Makes a PDF of a document, with ctypes and nothing else. vexa/convert.h lists the options. The library is
looked for as the system does, or where the environment variable VEXA_LIBRARY says.
"""
import ctypes
import os
import sys
import threading

SOURCE_IS_FILE = 1
READ_IN_PART = "Read only in part: "
LogCallback = ctypes.CFUNCTYPE(None, ctypes.c_void_p, ctypes.c_char_p)

vexa = ctypes.CDLL(os.environ.get("VEXA_LIBRARY", "libvexa.so"))
vexa.vexa_SetLog.argtypes = [LogCallback, ctypes.c_void_p]
vexa.vexa_CreatePDFFromFile.argtypes = [ctypes.c_char_p, ctypes.c_int32, ctypes.c_char_p, ctypes.c_char_p,
                                        ctypes.c_int32]
vexa.vexa_CreatePDFFromFile.restype = ctypes.c_ssize_t


# There is one log for the process. A line comes on the thread on which it arises.
lines = threading.local()


@LogCallback
def remember(_, line):
    if hasattr(lines, "of_this_thread"):
        lines.of_this_thread.append(line.decode(errors="replace"))


vexa.vexa_SetLog(remember, None)


def wide(text):
    """The library takes UTF-16, which c_wchar_p is not on Linux."""
    return (text + "\0").encode("utf-16-le")


def convert(source, pdf, options="CidFontMode=1"):
    """Returns a line for each document that could be read only in part. Raises an OSError with the library's
    reason. Any number of threads may convert at the same time."""
    lines.of_this_thread = []
    done = vexa.vexa_CreatePDFFromFile(wide(source), 0, wide(options), wide(pdf), SOURCE_IS_FILE)
    log = lines.of_this_thread
    if not done:
        raise OSError(log[-1] if log else "the conversion failed")
    return [line for line in log if line.startswith(READ_IN_PART)]


if __name__ == "__main__":
    if len(sys.argv) not in (3, 4):
        sys.exit("usage: convert.py IN OUT [OPTIONS]")
    try:
        for warning in convert(*sys.argv[1:]):
            print(f"convert.py: {warning}", file=sys.stderr)
    except OSError as error:
        sys.exit(f"convert.py: {error}")
