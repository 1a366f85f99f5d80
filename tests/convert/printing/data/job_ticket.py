"""job_ticket.py PORT JOB prints the attributes of a print job, one a line: name=value, collections in braces."""
import http.client
import struct
import sys


def attribute(tag, name, value):
    return struct.pack(">BH", tag, len(name)) + name + struct.pack(">H", len(value)) + value


GET_JOB_ATTRIBUTES = b"\x02\x00\x00\x09\x00\x00\x00\x01\x01"
server = http.client.HTTPConnection("127.0.0.1", int(sys.argv[1]))
server.request("POST", "/", GET_JOB_ATTRIBUTES + attribute(0x47, b"attributes-charset", b"utf-8") +
               attribute(0x48, b"attributes-natural-language", b"en") +
               attribute(0x45, b"job-uri", b"ipp://localhost/jobs/" + sys.argv[2].encode()) + b"\x03",
               {"Content-Type": "application/ipp"})
answer = server.getresponse()
answer.read(8)
while (tag := answer.read(1)[0]) != 3:
    if tag < 0x10:
        continue
    name, value = (answer.read(int.from_bytes(answer.read(2), "big")) for _ in range(2))
    if tag in (0x21, 0x23, 0x33):
        text = "-".join(str(number) for number, in struct.iter_unpack(">i", value))
    else:
        text = value.decode(errors="replace")
    text = {0x34: "{", 0x37: "}", 0x4A: f" {text}="}.get(tag, text)
    sys.stdout.buffer.write((f"\n{name.decode()}={text}" if name else text).encode())
print()
