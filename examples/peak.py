"""Prints where the peak is that an architecture sends to port 50000, or to the given one; or the position that it sends."""
import contextlib
import socket
import struct
import sys


def describe(values):
    if len(values) == 1:
        return f"position {values[0]:.0f}"
    return f"peak at {values.index(max(values))}" if max(values) > 0.5 else "no peak"


last = "no peak"
server = socket.create_server(("127.0.0.1", int(sys.argv[1]) if sys.argv[1:] else 50000))
while True:
    connection, data = server.accept()[0], b""
    with contextlib.suppress(ConnectionError):  # the sender may go at any time
        while chunk := connection.recv(65536):
            *frames, data = (data + chunk).split(b"E-N-D!")
            if not frames:
                continue
            connection.sendall(b"alive")  # else the sender takes us for dead
            header, _, elements = frames[-1].partition(b"\n")  # a header is "Mat,CV_32F,50,1,compact"
            number = int(header.split(b",")[2])
            values = struct.unpack(f"<{number}f", elements[: 4 * number])
            if describe(values) != last:
                last = describe(values)
                print(last, flush=True)
