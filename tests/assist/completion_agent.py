#!/usr/bin/python3
"""Plays the completion agent: its answer repeats the word at the text cursor.

AGENT_DOES tells how it misbehaves. What it reads goes to the file agent_input in XDG_DATA_HOME.
"""
import json
import os
import signal
import sys
import time

does = os.environ.get("AGENT_DOES", "")


def write(data):
    sys.stdout.buffer.write(data)
    sys.stdout.buffer.flush()


def say(**message):
    text = json.dumps(message, ensure_ascii=False, separators=(",", ":"))
    data = f"SM-MESSAGE {text}\n".encode()
    in_a_character = next((i + 1 for i, byte in enumerate(data) if byte > 127), 0)
    write(data[:in_a_character])
    time.sleep(0.02)
    write(data[in_a_character:])


def begin():
    if does == "leaves at once":
        sys.exit()
    if does == "talks nonsense":
        write(b"SM-MESSAGE {\xff\n\nSM-MESSAGE 5\n{}\n" * 10)
    if does == "wants an activation":
        for address in "file:///bin/sh", "https://example.com/?a=b", "https://example.com/?a=b":
            say(kind="activation_request", activateUrl=address)
        time.sleep(1)
    if does != "is silent":
        say(kind="connection_status", is_connected=True)


def answer(request):
    cursor, file = request["updates"]
    before = file["content"].encode()[: cursor["offset"]].decode()
    number = request["newId"]

    def respond(*items, number=number):
        say(kind="response", stateId=number, items=items)

    if does == "leaves when asked":
        sys.exit(1)
    while does == "writes lines for ever":
        write(b'SM-MESSAGE {"kind":"status","text":"%s"}\n' % (b"x" * 10_000) * 10)
    while does == "writes one line for ever":
        write(b"SM-MESSAGE " * 100)
    while does == "answers for ever":
        respond({"kind": "text", "text": "again and " * 100})
    if does == "is slow":
        time.sleep(0.2)
    respond({"kind": "text", "text": "old"}, number=str(int(number) - 1))
    write(b"SM-MESSAGE {unreadable\n")
    respond({"kind": "text", "text": "答案 "}, {"kind": "barrier"})
    end = [] if does else [{"kind": "end"}, {"kind": "text", "text": "no"}]
    respond({"kind": "dedent", "text": "no"}, {"kind": "text", "text": before.split()[-1]}, *end)
    if does == "is slow":
        respond({"kind": "finish_edit"})


if does == "stays":
    signal.signal(signal.SIGTERM, signal.SIG_IGN)
with open(os.environ["XDG_DATA_HOME"] + "/agent_input", "wb", buffering=0) as agent_input:
    for line in sys.stdin.buffer:
        agent_input.write(line)
        message = json.loads(line)
        if message["kind"] == "inform_file_changed":
            begin()
        if message["kind"] == "state_update":
            answer(message)
