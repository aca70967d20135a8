"""Prints where the peak is that examples/sender.json sends. Start this first."""
import socket
import struct

server = socket.create_server(("127.0.0.1", 50000))
while True:
    connection, _ = server.accept()
    data = b""
    while chunk := connection.recv(65536):
        data += chunk
        *frames, data = data.split(b"E-N-D!")
        for frame in frames[-1:]:
            header, _, elements = frame.partition(b"\n")  # such as "Mat,CV_32F,50,1,compact"
            number = int(header.split(b",")[2])
            values = struct.unpack(f"<{number}f", elements[: 4 * number])
            if max(values) > 0.5:
                print("peak at", values.index(max(values)), flush=True)
        if frames:
            connection.sendall(b"alive")  # else the sender takes us for dead
