import { expect, test } from "vitest";
import { LocalhostIpcApp } from "./LocalhostIpcApp.ts";

test.each([
  ["http://example.com/host/", undefined, "ws://example.com/host/ipc"],
  ["http://example.com:3000", "a/b", "ws://example.com:3000/a/b"],
  // A page that came encrypted may open no other socket.
  ["https://example.com//host", undefined, "wss://example.com/host/ipc"],
])("the socket of %s is found", (base, path, socket) => {
  expect(LocalhostIpcApp.buildUrlForSocket(new URL(base), path).href).toBe(socket);
});
