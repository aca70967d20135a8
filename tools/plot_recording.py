#!/usr/bin/env python3
"""plot_recording.py [FOLDER]: shows the newest recording below the folder in a browser.

Each file becomes a picture over time: curves of few values, else an image with one row for each value, or with the
highest value of each column of a large matrix.
"""
import glob
import json
import math
import os
import subprocess
import sys

MOST_CURVES = 10
MOST_SAMPLES = 1000  # as many as a screen shows
MOST_ROWS = 240  # as many as the image is high

PAGE = """<!DOCTYPE html><meta charset="utf-8"><title>Recording</title>
<style>body { font: 14px sans-serif; margin: 20px } canvas { border: 1px solid #888 }</style>
<script>
function draw(name, period, times, rows, low, high, isImage) {
  const title = document.body.appendChild(document.createElement("h3"));
  title.textContent = name;
  const canvas = document.body.appendChild(document.createElement("canvas"));
  const width = canvas.width = 1000, height = canvas.height = 240, pen = canvas.getContext("2d");
  const text = document.body.appendChild(document.createElement("p"));
  text.textContent = period + ", values from " + low + " to " + high;
  const span = times[times.length - 1] || 1, range = high - low || 1;
  const x = i => times[i] / span * width;
  rows.forEach((values, row) => {
    pen.strokeStyle = "hsl(" + 360 * row / rows.length + ", 80%, 40%)";
    pen.beginPath();
    values.forEach((value, i) => {
      if (value === null) return;
      if (!isImage) return pen.lineTo(x(i), height - 5 - (value - low) / range * (height - 10));
      pen.fillStyle = "hsl(" + 240 * (1 - (value - low) / range) + ", 90%, 50%)";
      const end = i + 1 < times.length ? x(i + 1) : width;
      pen.fillRect(x(i), row / rows.length * height, end - x(i) + 1, height / rows.length + 1);
    });
    pen.stroke();
  });
}
</script><body><script>
"""


def number(text):
    """None for what is no number, or none that can be drawn."""
    try:
        value = float(text)
    except ValueError:
        return None
    return value if math.isfinite(value) else None


def choose(extreme, values):
    return extreme((value for value in values if value is not None), default=None)


def condense(values, columns):
    """No peak may fall between the rows of the image."""
    if len(values) <= MOST_ROWS:
        return values
    parts = columns if columns > 1 else len(values)
    size = len(values) // parts * math.ceil(parts / MOST_ROWS)
    return [choose(max, values[i:i + size]) for i in range(0, len(values), size)]


def count_columns(path):
    """Of the last matrix; data of other kinds have one."""
    with open(path) as file:
        headers = [line.split(",") for line in file if line.startswith("Mat,")]
    return int(headers[-1][3]) if headers else 1


def read_samples(path):
    with open(path) as file:
        yield from (line for line in file if line.split(",", 1)[0].endswith(" s"))


def read(path):
    """Groups of the samples that have the last one's number of values: a matrix may change its size.

    They come one by one, since films would fill the memory. Of these, some pictures are left out: all would take minutes.
    """
    sizes = [line.count(",") for line in read_samples(path)]
    fitting = [i for i, size in enumerate(sizes) if size == sizes[-1]]
    length = math.ceil(len(fitting) / MOST_SAMPLES)
    if sizes and sizes[-1] > MOST_ROWS:
        fitting, length = fitting[::length], 1
    shown, group = set(fitting), []
    for i, line in enumerate(read_samples(path)):
        if i in shown:
            time, *values = line.rstrip("\n").split(",")
            group.append((number(time[:-2]), list(map(number, values))))
            if len(group) == length or i == fitting[-1]:
                yield group
                group = []


def pass_resets(times):
    """When this was recorded, and how long after the first sample each was: a reset sets the clock back."""
    period, passed = f"{times[0]} s", [0]
    for former, time in zip(times, times[1:]):
        if time < former:
            period += f" to {former} s, then {time} s"
        passed.append(passed[-1] + (time if time < former else time - former))
    return f"{period} to {times[-1]} s", passed


def combine(group, columns):
    """Curves show the lowest and the highest values, or pulses would fall between the samples."""
    rows = list(zip(*(condense(values, columns) for _, values in group)))
    extremes = (min, max) if len(group) > 1 and len(rows) <= MOST_CURVES else (max,)
    return [[choose(extreme, row) for row in rows] for extreme in extremes]


def describe(path):
    times, samples, limits, columns = [], [], [], count_columns(path)
    for group in read(path):
        limits += [choose(extreme, values) for _, values in group for extreme in (min, max)]
        for sample in combine(group, columns):
            times.append(group[0][0])
            samples.append(sample)
    low, high = choose(min, limits), choose(max, limits)
    if low is None:
        return ""
    rows = list(zip(*samples))
    arguments = (os.path.basename(path), *pass_resets(times), rows, low, high, len(rows) > MOST_CURVES)
    return "draw(" + ", ".join(map(json.dumps, arguments)).replace("<", "\\u003c") + ");\n"


def is_recording(path):
    """People keep tables of their own beside them."""
    with open(path, errors="replace") as file:
        return file.read(4) == "Mat,"


def find_recorded(folder):
    """In that of all recordings, of an architecture's or of a single one, whose trials lie deeper."""
    depths = [os.path.join(glob.escape(folder), *["*"] * depth, "*" + ending)
              for depth in range(4) for ending in (".csv", ".data")]
    files = [file for pattern in depths for file in glob.glob(pattern)]
    # Snapshots are no recordings: they hold one moment.
    return [file for file in files if "/Snapshots/" not in file[len(folder):] and is_recording(file)]


def main():
    folder = os.path.abspath(sys.argv[1] if len(sys.argv) > 1 else ".")
    files = find_recorded(folder)
    if not files:
        sys.exit(f"There is no recording in {folder}.")
    newest = os.path.dirname(max(files, key=os.path.getmtime))
    tables = sorted(glob.glob(glob.escape(newest) + "/*.csv"))
    if not tables:  # An older one in its place would be taken for it.
        sys.exit(f"The last recording, {newest}, cannot be shown: its format is \"Compact\", not \"CSV\".")
    page = os.path.join(newest, "plots.html")
    with open(page, "w") as file:
        file.write(PAGE + "".join(map(describe, tables)) + "</script>")
    try:
        subprocess.Popen(["xdg-open", page], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    except OSError:
        sys.exit(f"No browser could be opened. The plots are in {page}.")


main()
