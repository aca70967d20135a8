"""Sends a peak to port 50000, or to the given one, at each place from 0 to 49 that the user types."""
import math
import socket
import struct
import sys


def checksum(data):
    value = 0xFFFFFFFF
    for byte in data[::2]:  # Lirka passes over every other byte, and takes bytes for signed numbers.
        value ^= byte if byte < 128 else byte | 0xFFFFFF00
        for _ in range(8):
            value = value >> 1 ^ (0xEDB88320 if value & 1 else 0)
    return value ^ 0xFFFFFFFF


def frame(values):
    matrix = f"Mat,CV_32F,{len(values)},1,compact\n".encode() + struct.pack(f"<{len(values)}f", *values)
    return matrix + f"CHK-SM{checksum(matrix)}E-N-D!".encode()


def reach(connection):
    """Lirka hangs up whenever users pause or reset it, and listens again."""
    try:
        while connection.recv(1000, socket.MSG_DONTWAIT):
            pass  # Lirka answers what it has read, and now and then when there was nothing.
    except BlockingIOError:
        return connection
    except ConnectionResetError:
        pass
    return connect()


def connect():
    return socket.create_connection(("127.0.0.1", int(sys.argv[1]) if sys.argv[1:] else 50000))


connection = connect()
for line in sys.stdin:
    try:
        place = float(line.replace(",", "."))
    except ValueError:
        print("Type a number, such as 12.5.")
        continue
    try:
        connection = reach(connection)
        connection.sendall(frame([math.exp(-((i - place) ** 2) / 18) for i in range(50)]))
        connection.recv(1000)
    except ConnectionError:
        print("Lirka does not listen. Start the architecture, then type the number again.")
