#!/usr/bin/env python3
"""plot_recording.py [FOLDER]: shows the newest recording below the folder in a browser.

Each file becomes a picture over time: curves of few values, else an image with one row for each value.
"""
import glob
import json
import math
import os
import subprocess
import sys

MOST_CURVES = 10
MOST_SAMPLES = 1000  # as many as a screen shows
MOST_ROWS = 400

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


def thin(entries, most):
    return entries[::max(1, math.ceil(len(entries) / most))]


def read_samples(path):
    with open(path) as file:
        yield from (line for line in file if line.split(",", 1)[0].endswith(" s"))


def read(path):
    """The samples that have the last one's number of values: a matrix may change its size.

    They come one by one, since films would fill the memory.
    """
    sizes = [line.count(",") for line in read_samples(path)]
    shown = set(thin([i for i, size in enumerate(sizes) if size == sizes[-1]], MOST_SAMPLES))
    for i, line in enumerate(read_samples(path)):
        if i in shown:
            time, *values = line.rstrip("\n").split(",")
            yield number(time[:-2]), list(map(number, values))


def pass_resets(times):
    """When this was recorded, and how long after the first sample each was: a reset sets the clock back."""
    period, passed = f"{times[0]} s", [0]
    for former, time in zip(times, times[1:]):
        if time < former:
            period += f" to {former} s, then {time} s"
        passed.append(passed[-1] + (time if time < former else time - former))
    return f"{period} to {times[-1]} s", passed


def describe(path):
    times, samples, limits = [], [], []
    for time, values in read(path):
        finite = [value for value in values if value is not None]
        times.append(time)
        samples.append(thin(values, MOST_ROWS))
        if finite:
            limits += [min(finite), max(finite)]
    if not limits:
        return ""
    rows = list(zip(*samples))
    arguments = (os.path.basename(path), *pass_resets(times), rows, min(limits), max(limits), len(rows) > MOST_CURVES)
    return "draw(" + ", ".join(map(json.dumps, arguments)).replace("<", "\\u003c") + ");\n"


def find_recorded(workspace):
    """The files of trials lie deeper. Snapshots are no recordings: they hold one moment."""
    recordings = os.path.join(glob.escape(workspace), "*", "*")
    files = glob.glob(os.path.join(recordings, "*.csv")) + glob.glob(os.path.join(recordings, "*", "*.csv"))
    return [file for file in files if "/Snapshots/" not in file[len(workspace):]]


def main():
    workspace = os.path.abspath(sys.argv[1] if len(sys.argv) > 1 else ".")
    files = find_recorded(workspace)
    if not files:
        sys.exit(f"There is no recording in {workspace}. Only those in the format CSV can be shown.")
    folder = os.path.dirname(max(files, key=os.path.getmtime))
    page = os.path.abspath(os.path.join(folder, "plots.html"))
    with open(page, "w") as file:
        file.write(PAGE + "".join(describe(path) for path in sorted(glob.glob(glob.escape(folder) + "/*.csv"))) + "</script>")
    try:
        subprocess.Popen(["xdg-open", page], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    except OSError:
        sys.exit(f"No browser could be opened. The plots are in {page}.")


main()
