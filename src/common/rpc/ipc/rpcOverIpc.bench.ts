/*
 * Measures what RPC costs over a web socket by putting the same load on `client` and on a bare
 * socket to the same backend process. One load is small calls that each wait for the one before,
 * the other is large answers with a fixed number of requests under way. `beforeAll` opens both
 * connections and the runs share them, so a run has to take in all its answers before the next one
 * starts.
 */
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { afterAll, beforeAll, test } from "vitest";
import { WebSocket } from "ws";
import { IpcWebSocketFrontend } from "#common/ipc/IpcWebSocketFrontend.ts";
import { IpcWebSocketTransport } from "#common/ipc/IpcWebSocketTransport.ts";
import { EchoRpcInterface } from "#common/rpc/testing/EchoRpcInterface.ts";
import { startRpcBackend } from "#testing/startRpcBackend.ts";
import { initializeRpcOverIpc } from "./initializeIpc.ts";

let backend: ChildProcess;
let client: EchoRpcInterface;
let bare: WebSocket;

beforeAll(async () => {
  let port: number;
  ({ backend, port } = await startRpcBackend());
  IpcWebSocketTransport.connect(new WebSocket(`ws://127.0.0.1:${port}/ipc`));
  initializeRpcOverIpc(new IpcWebSocketFrontend(), [EchoRpcInterface]);
  client = EchoRpcInterface.getClient();
  bare = new WebSocket(`ws://127.0.0.1:${port}/bare`);
  await once(bare, "open");
});

afterAll(async () => {
  bare.close();
  backend.kill();
});

/**
 * The test titles spell these numbers out, so they change together. A run of large answers moves
 * 2000 × 50,000 bytes, or 100 MB.
 */
const calls = 100;
const size = 50_000;
const count = 2000;

async function callOneByOne(): Promise<void> {
  for (let i = 0; i < calls; i++) await client.nothing();
}

async function echoOneByOne(): Promise<void> {
  for (let i = 0; i < calls; i++) {
    bare.send("0");
    await once(bare, "message");
  }
}

/** Keeps this many calls under way at any time. */
async function callTogether(concurrency: number): Promise<void> {
  let left = count;
  let received = 0;
  const callOnAndOn = async () => {
    // No await separates the check from the decrement, so the loops share `left` and make exactly
    // 2000 calls together.
    while (left-- > 0) {
      const bytes = await client.bytes(size);
      received += bytes.length;
    }
  };
  await Promise.all(Array.from({ length: concurrency }, callOnAndOn));
  if (received !== size * count) throw new Error(`Received ${received} bytes`);
}

function receiveTogether(concurrency: number): Promise<void> {
  return new Promise((resolve) => {
    let sent = 0;
    let received = 0;
    const listener = () => {
      received++;
      // With 20 under way, the first 1980 answers each send another request and the last 20 send
      // none. With 2000, the loop below has already sent them all.
      if (sent < count) bare.send(String(size));
      sent++;
      if (received < count) return;
      bare.off("message", listener);
      resolve();
    };
    bare.on("message", listener);
    for (; sent < concurrency; sent++) bare.send(String(size));
  });
}

test("100 empty calls, one after the other", async ({ bench }) => {
  // Both ends take thousands of calls until their code is compiled.
  for (let i = 0; i < 100; i++) await callOneByOne();
  await bench.compare(bench("RPC", callOneByOne), bench("peer: echo of a bare web socket", echoOneByOne));
});

test.for([20, count])("2,000 answers of 50 KB, %i under way at a time", async (concurrency, { bench }) => {
  await bench.compare(
    bench("RPC", () => callTogether(concurrency)),
    bench("peer: bare web socket", () => receiveTogether(concurrency)),
  );
});
