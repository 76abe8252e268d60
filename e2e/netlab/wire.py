"""The cable between home and router: carries frames from one device to the other, and breaks as a file tells.

    wire.py DEVICE DEVICE FILE    until it is ended
    wire.py DEVICE                makes a device send whole packets with their checksums, as a cable carries them
"""
import array
import fcntl
import heapq
import json
import os
import random
import select
import socket
import struct
import sys
import time

EVERY_PROTOCOL = 3
ETHERNET_HEADER = 14
SIOCETHTOOL = 0x8946
# Checksums in both directions, and the joining of packets in three ways.
OFFLOADS = (0x15, 0x17, 0x1F, 0x24, 0x2C)


def send_as_carried(device):
    control = socket.socket(socket.AF_INET, socket.SOCK_DGRAM)
    for command in OFFLOADS:
        value = array.array("B", struct.pack("II", command, 0))
        try:
            fcntl.ioctl(control, SIOCETHTOOL, struct.pack("16sP", device.encode(), value.buffer_info()[0]))
        except OSError:
            pass  # This device never does it.


def open_device(device):
    send_as_carried(device)
    opened = socket.socket(socket.AF_PACKET, socket.SOCK_RAW, socket.htons(EVERY_PROTOCOL))
    opened.bind((device, 0))
    opened.setblocking(False)
    return opened


class Faults:
    def __init__(self, file):
        self.file = file
        self.changed_at = None
        self.now = {}

    def read(self):
        changed_at = os.stat(self.file).st_mtime_ns
        if changed_at != self.changed_at:
            try:
                with open(self.file) as text:
                    self.now = json.load(text)
                self.changed_at = changed_at
            except ValueError:
                pass  # Somebody is writing it.
        return self.now


def carry(one, other, faults):
    ends = {one: other, other: one}
    frames = 0
    on_their_way = []
    while True:
        wait = max(0, on_their_way[0][0] - time.monotonic()) if on_their_way else None
        readable, _, _ = select.select(list(ends), [], [], wait)
        broken = faults.read()
        for end in readable:
            try:
                frame, (_, _, kind, *_) = end.recvfrom(65536)
            except OSError:
                continue  # The cable was pulled.
            if kind == socket.PACKET_OUTGOING:
                continue
            frames += 1
            if frames % broken.get("losesOneIn", frames + 1) == 0:
                continue
            if len(frame) > broken.get("largest", len(frame)) + ETHERNET_HEADER:
                continue
            delay = broken.get("delayMs", 0) + random.random() * broken.get("jitterMs", 0)
            heapq.heappush(on_their_way, (time.monotonic() + delay / 1000, frames, frame, ends[end]))
        while on_their_way and on_their_way[0][0] <= time.monotonic():
            _, _, frame, end = heapq.heappop(on_their_way)
            try:
                end.send(frame)
            except OSError:
                pass


if len(sys.argv) == 2:
    send_as_carried(sys.argv[1])
else:
    first, second, file = sys.argv[1:]
    ends = open_device(first), open_device(second)
    print("wire ready", flush=True)
    carry(*ends, Faults(file))
