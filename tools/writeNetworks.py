#!/usr/bin/env python3
"""python3 tools/writeNetworks.py FOLDER: writes a small ONNX network for each choice of the step "DNN inference".

They stand in for trained networks: they take and give matrices of the same shapes, but have learned nothing. Feature c is
the mean colour around a place, its channels weighted by cos c, cos 2c and cos 3c, or 0 where that is negative. Files that
are there already stay as they are.
"""
import math
import os
import struct
import sys

IMAGE_SIZE = 224
NETWORKS = {  # features, and their places along each side of the image
    "model_topless": (512, 7),
    "model_early_b5": (512, 14),
    "model_early_b4": (512, 28),
    "model_early_b3": (256, 56),
    "model_early_b2": (128, 112),
    "model_early_b1": (64, 224),
}
FLOAT, INTS = 1, 7  # as the format numbers types


def number(value):
    """Seven bits to a byte; the eighth tells that more follow."""
    head = b""
    while value > 127:
        head += bytes([value & 127 | 128])
        value >>= 7
    return head + bytes([value])


def message(*fields):
    """Pairs of a field's number in the format and its value."""
    encoded = b""
    for key, value in fields:
        if isinstance(value, int):
            encoded += number(key << 3) + number(value)
        else:
            value = value.encode() if isinstance(value, str) else value
            encoded += number(key << 3 | 2) + number(len(value)) + value
    return encoded


def node(operation, inputs, output, **attributes):
    described = [(5, message((1, name), *((8, entry) for entry in entries), (20, INTS)))
                 for name, entries in attributes.items()]
    return 1, message(*((1, name) for name in inputs), (2, output), (3, output), (4, operation), *described)


def matrix(name, sizes):
    shape = message(*((1, message((1, size))) for size in sizes))
    return message((1, name), (2, message((1, message((1, FLOAT), (2, shape))))))


def network(features, places):
    pixels = IMAGE_SIZE // places
    weights = [math.cos(feature * (channel + 1)) for feature in range(features) for channel in range(3)]
    graph = message(
        node("AveragePool", ["image"], "means", kernel_shape=[pixels, pixels], strides=[pixels, pixels]),
        node("Conv", ["means", "weights"], "sums", kernel_shape=[1, 1]),
        node("Relu", ["sums"], "features"),
        (2, "network"),
        (5, message(*((1, size) for size in (features, 3, 1, 1)), (2, FLOAT), (8, "weights"),
                    (9, struct.pack(f"<{len(weights)}f", *weights)))),
        (11, matrix("image", [1, 3, IMAGE_SIZE, IMAGE_SIZE])),
        (12, matrix("features", [1, features, places, places])))
    return message((1, 7), (7, graph), (8, message((2, 11))))


def main():
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    os.makedirs(sys.argv[1], exist_ok=True)
    for name, shape in NETWORKS.items():
        try:
            with open(os.path.join(sys.argv[1], name + ".onnx"), "xb") as file:
                file.write(network(*shape))
        except FileExistsError as error:
            print(f"{error.filename} stays as it is.")


if __name__ == "__main__":
    main()
