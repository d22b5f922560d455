#!/usr/bin/python3
"""Plays an S3 service that checks every signature, and the server agent that answers there.

It writes how it is reached, as the lines of a relay.txt and an empty one; then each call, such as
"PUT 200 KEY", and each question that the agent has read, as "question TEXT". To try the real program
with it, name the program's relay.txt, which it writes, too:

    tests/assist/played_store.py dromble_resource/Plenwick_res/relay.txt

It takes these lines, and ends with its input:

    answer TEXT        to the next question, or to the one that waits
    say TEXT           without a question, to whoever has asked last
    raw TEXT           like "answer", but not encrypted
    be HOW [METHOD]    to all calls or to those of a method: well, refusing, busy (503),
                       silent, away, breaking, which cuts what it gives in half, or ahead, with
                       a clock that shows tomorrow
"""
import datetime
import hashlib
import http.server
import os
import re
import sys
import threading
import time
import urllib.parse

from botocore.auth import S3SigV4Auth
from botocore.awsrequest import AWSRequest
from botocore.credentials import Credentials
from cryptography.fernet import Fernet

cipher_key = "rAI0e-k7QZ1YnTpv6SYqVMTy1HkhYkN1uItECTz14Jg="
fernet = Fernet(cipher_key)
signer = S3SigV4Auth(Credentials("KeyId7", "Secret/+7="), "s3", "cn-north-7")
objects = {}
answers = []
behaviour = ["well"]
lock = threading.RLock()


def write(line):
    with lock:
        os.write(1, line.encode() + b"\n")


class Agent:
    asker = None
    waits = False  # the asker, for an answer

    def read(self, client, token):
        self.asker, self.waits = client, True
        write("question " + fernet.decrypt(token).decode())
        self.answer()

    def answer(self):
        if self.waits and answers:
            self.waits = False
            self.say(answers.pop(0))

    def say(self, content):
        objects[f"for_client/{self.asker}/{self.asker}.txt"] = content


agent = Agent()


class Handler(http.server.BaseHTTPRequestHandler):
    def now(self):
        is_ahead = behaviour[0] == "ahead"
        return datetime.datetime.now(datetime.timezone.utc) + datetime.timedelta(days=is_ahead)

    def date_time_string(self, timestamp=None):
        return super().date_time_string(self.now().timestamp())

    def is_in_time(self):
        sent = self.headers.get("X-Amz-Date", "19700101T000000Z")
        sent = datetime.datetime.strptime(sent + "+0000", "%Y%m%dT%H%M%SZ%z")
        return abs(self.now() - sent) < datetime.timedelta(minutes=15)

    def is_signed(self, content):
        time_stamp = self.headers.get("X-Amz-Date", "19700101T000000Z")
        path = urllib.parse.quote(urllib.parse.unquote(self.path))
        request = AWSRequest(self.command, f"http://{self.headers['Host']}{path}", data=content)
        for name, value in self.headers.items():
            if name.lower() == "host" or name.lower().startswith("x-amz-"):
                request.headers[name] = value
        del request.headers["X-Amz-Content-SHA256"]
        request.headers["X-Amz-Content-SHA256"] = hashlib.sha256(content).hexdigest()
        request.context["timestamp"] = time_stamp
        text = signer.string_to_sign(request, signer.canonical_request(request))
        names = signer.signed_headers(signer.headers_to_sign(request))
        return (
            self.headers.get("Authorization")
            == f"AWS4-HMAC-SHA256 Credential={signer.scope(request)}, "
            f"SignedHeaders={names}, Signature={signer.signature(text, request)}"
        )

    def outcome(self, key, content, how):
        if how == "busy":
            return 503, b"<Error><Code>SlowDown</Code></Error>"
        if how == "refusing" or not self.is_signed(content):
            return 403, b"<Error><Code>AccessDenied</Code></Error>"
        if not self.is_in_time():
            return 403, b"<Error><Code>RequestTimeTooSkewed</Code></Error>"
        if self.command == "PUT":
            objects[key] = content
            if client := re.fullmatch("for_fuwuqi/(.+)_to_server_text.txt", key):
                agent.read(client[1], content)
            return 200, b""
        if self.command == "DELETE":
            objects.pop(key, None)
            return 204, b""
        if key not in objects:
            return 404, b"<Error><Code>NoSuchKey</Code></Error>"
        return 200, objects[key]

    def serve(self):
        content = self.rfile.read(int(self.headers.get("Content-Length", 0)))
        key = urllib.parse.unquote(self.path).removeprefix("/relay/")
        with lock:
            how = behaviour[0] if behaviour[1:] in ([], [self.command]) else "well"
            if how == "away":  # since the call has come in
                return
            if how != "silent":
                status, body = self.outcome(key, content, how)
                write(f"{self.command} {status} {key}")
        if how == "silent":
            write(f"{self.command} 0 {key}")
            while behaviour[0] == "silent":
                time.sleep(0.01)
            return
        self.send_response(status)
        self.send_header("Content-Length", len(body))
        self.end_headers()
        self.wfile.write(body[: len(body) // 2] if how == "breaking" else body)

    do_GET = do_PUT = do_DELETE = serve

    def log_message(self, *_):
        pass


class Store:
    """Keeps its port while it is away."""

    def __init__(self):
        self.port = 0
        self.open()

    def open(self):
        self.server = http.server.ThreadingHTTPServer(("127.0.0.1", self.port), Handler, False)
        self.server.server_bind()
        self.port = self.server.server_port

    def come(self):
        self.server.server_activate()
        threading.Thread(target=self.server.serve_forever, args=[0.01], daemon=True).start()

    def go(self):
        self.server.shutdown()
        self.server.server_close()
        self.open()


def obey(command, text):
    if command == "answer":
        answers.append(fernet.encrypt(text.encode()))
    elif command == "raw":
        answers.append(text.encode())
    elif command == "say":
        agent.say(fernet.encrypt(text.encode()))
    elif command == "be":
        was_away = behaviour[0] == "away"
        behaviour[:] = text.split()
        if was_away and behaviour[0] != "away":
            store.come()
        if not was_away and behaviour[0] == "away":
            store.go()
    agent.answer()


store = Store()
store.come()
relay = f"""\
endpoint http://127.0.0.1:{store.port}
region cn-north-7
bucket relay
access_key_id KeyId7
access_key_secret Secret/+7=
cipher_key {cipher_key}
"""
for path in sys.argv[1:]:
    with open(path, "w") as file:
        file.write(relay)
write(relay)
for line in sys.stdin.buffer:
    command, _, text = line.decode().rstrip("\n").partition(" ")
    with lock:
        obey(command, text)
    write("done")
os._exit(0)  # the threads may still be at work, and can crash an interpreter that ends
