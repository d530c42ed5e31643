/*
 * Checks RPC calls, plain `ipc.invoke` calls and pushed messages from end to end against a running
 * backend. All tests share one `ipc`, one `client` and the static registries of the RPC classes,
 * so listeners are removed again and a failed call must leave the connection usable. The last test
 * ends the backend process and starts another, which the same `ipc` and `client` then go on to
 * use.
 */
import type { ChildProcess } from "node:child_process";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { WebSocket } from "ws";
import { IpcWebSocketFrontend } from "#common/ipc/IpcWebSocketFrontend.ts";
import { IpcWebSocketTransport } from "#common/ipc/IpcWebSocketTransport.ts";
import { rebuildIpcError, type SerializedError } from "#common/ipc/ipcErrors.ts";
import { aggregateLoad } from "#common/rpc/aggregateLoad.ts";
import { RpcManager } from "#common/rpc/RpcManager.ts";
import { RpcOperation } from "#common/rpc/RpcOperation.ts";
import { RpcRequest, RpcRequestEvent } from "#common/rpc/RpcRequest.ts";
import { RpcRoutingToken } from "#common/rpc/RpcRoutingToken.ts";
import { EchoRpcInterface, type FailureKind, LateRpcInterface } from "#common/rpc/testing/EchoRpcInterface.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { startRpcBackend } from "#testing/startRpcBackend.ts";
import { initializeRpcOverIpc } from "./initializeIpc.ts";
import { RpcPushChannel } from "./RpcPushChannel.ts";
import { SessionConfiguration } from "./SessionProtocol.ts";

// A real web socket to a backend in a process of its own, which has its own registry.

let backend: ChildProcess;
let ipc: IpcWebSocketFrontend;
let client: EchoRpcInterface;

/**
 * Runs once before the tests and again after the backend has died. It doesn't wait for the web
 * socket to open, so calls may be made while it is still connecting. `backend` is assigned anew,
 * so `afterAll` kills the process that was started last.
 */
async function startBackend(): Promise<void> {
  let port: number;
  ({ backend, port } = await startRpcBackend());
  IpcWebSocketTransport.connect(new WebSocket(`ws://127.0.0.1:${port}/ipc`));
}

beforeAll(async () => {
  await startBackend();
  ipc = new IpcWebSocketFrontend();
  initializeRpcOverIpc(ipc, [EchoRpcInterface]);
  client = EchoRpcInterface.getClientForRouting(RpcRoutingToken.generate("ipc"));
});

afterAll(async () => {
  backend.kill();
});

describe("RPC over a web socket", () => {
  test("values arrive as they were sent", async () => {
    // The list of 2500 has `undefined` at 0, 999 and 1998, and a byte array as long as its index
    // elsewhere: 2497 arrays with 3,120,753 bytes in one call. `toEqual` tells `undefined` from
    // `null` inside a list, so a plain trip through JSON would fail.
    const values = [
      undefined,
      { list: [1, undefined, null, "ä€😀"], bytes: Uint8Array.of(1, 2), large: new Uint8Array(70_000).fill(7) },
      new Float64Array([1.5, Number.NaN]),
      { $wire: 0, "": { $wire: null } },
      Array.from({ length: 2500 }, (_, i) => [i, i % 999 === 0 ? undefined : { bytes: new Uint8Array(i) }]),
      Array.from({ length: 1001 }, (_, i) => i),
    ];
    expect(await client.echo(...values)).toEqual(values);
  });

  test("an interface that is added later is served beside the others", async () => {
    // No socket is passed here: the added interface has to run over the one that `beforeAll` set
    // up. The echo afterwards shows that the second `initialize` left the first interface working.
    RpcManager.initialize(SessionConfiguration, [LateRpcInterface]);
    expect(await LateRpcInterface.getClientForRouting(RpcRoutingToken.generate("ipc")).light("hall")).toBe(
      "hall is lit",
    );
    expect(await client.echo(1)).toEqual([1]);
  });

  test("the process knows when it last asked, and was answered", async () => {
    const start = Date.now();
    await client.echo(1);
    const { lastRequest, lastResponse } = aggregateLoad;
    // Comparing both results as a pair shows in a failure which one was wrong. Equal times pass,
    // since a call can be over within a millisecond.
    expect([lastRequest >= start, lastResponse >= lastRequest]).toEqual([true, true]);
  });

  test.each<[FailureKind, object]>([
    ["status", { errorNumber: VarnixStatus.DuplicateName, name: "DuplicateName", message: "There is one already" }],
    ["identity", { daxelErrorId: { scope: "lamps", key: "broken" }, message: "It broke" }],
    ["text", { message: "just a text" }],
    ["noJson", { message: expect.stringContaining("BigInt") }],
    ["notFound", { errorNumber: VarnixStatus.NotFound, message: "The model is not open" }],
    ["noContent", { errorNumber: VarnixStatus.NoContent }],
  ])("the caller gets the backend's error: %s", async (kind, expected) => {
    // `toMatchObject` looks only at the fields in the table, so the error may carry others.
    await expect(client.fail(kind)).rejects.toMatchObject(expected);
  });

  // The calls are wrapped in functions because this table is built before `beforeAll` has assigned
  // `client` and `ipc`. The long list has 5000 texts of 10,000 characters: no item is large, but
  // together they make 50 million.
  test.each<[string, () => Promise<unknown>, string]>([
    ["an operation that nobody implements", () => client.missing(), 'does not implement operation "missing"'],
    ["50 MB to the backend", () => client.echo(new Uint8Array(50_000_000)), "too large"],
    ["50 MB of text to the backend", () => client.echo("x".repeat(50_000_000)), "too large"],
    ["50 MB in a long list", () => client.echo(new Array(5000).fill("x".repeat(10_000))), "too large"],
    ["50 MB from the backend", () => client.bytes(50_000_000), "too large"],
    ["a value without a JSON form", () => client.echo(1n), "BigInt"],
    ["a channel without a handler", () => ipc.invoke("nobody", "light").then(throwAnswer), "nobody"],
    ["a method that every object has", () => ipc.invoke("lamps", "toString").then(throwAnswer), "not available"],
    ["a method that the handler lacks", () => ipc.invoke("lamps", "dim").then(throwAnswer), '"Object.dim" not found'],
  ])("an error to its caller alone: %s", async (_, call, message) => {
    // These two are sent before the failing call, so they are under way beside it; the echo at the
    // end shows that the connection outlived the error. `call()` has to return a rejected promise,
    // as an error thrown at once would fail the test.
    const others = Promise.all([client.echo(1), client.echo(2)]);
    await expect(call()).rejects.toThrow(message);
    expect(await others).toEqual([[1], [2]]);
    expect(await client.echo(3)).toEqual([3]);
  });

  test("a pending operation is asked again until it is done", async () => {
    // The policy belongs to the operation and not to one call, so the short interval also holds
    // for later calls of `fail`.
    RpcOperation.lookup(EchoRpcInterface, "fail").policy.retryInterval = () => 1;
    const result = client.fail("pendingTwice");
    const progress: (string | undefined)[] = [];
    // Taken right after the call, before any await, while this request is the latest one. The
    // listener below hears the events of all requests, but reads the progress from this one.
    const request = RpcRequest.current(client);
    const remove = RpcRequest.events.addListener((event) => {
      if (event === RpcRequestEvent.PendingUpdateReceived) progress.push(request?.extendedStatus);
    });
    expect(await result).toBe("done");
    remove();
    expect(progress).toEqual(["step 1", "step 2"]);
  });

  test("a not-found handler sends the request again, once", async () => {
    let resubmitted = 0;
    const remove = RpcRequest.notFoundHandlers.addListener((_request, response, resubmit, reject) => {
      expect(response).toMatchObject({ message: "The model is not open" });
      // Counts the not-found answers. The first finds 0 and sends the request again, where a
      // second `resubmit` must throw; the answer to the repeated request finds 1 and rejects,
      // which leaves the count at 2.
      if (resubmitted++ > 0) return reject(new Error("gave up"));
      resubmit();
      expect(resubmit).toThrow("Already resubmitted using this handler.");
    });
    await expect(client.fail("notFound")).rejects.toThrow("gave up");
    remove();
    expect(resubmitted).toBe(2);
  });

  test("the backend pushes messages", async () => {
    // The promise subscribes as soon as it is made, so the subscription is in place before the
    // backend is asked to push.
    const received = new Promise((resolve) => RpcPushChannel.obtain("news").subscribe(resolve));
    ipc.send("push", { lamp: "hall" });
    expect(await received).toEqual({ lamp: "hall" });
  });

  test("a backend that dies fails the calls under way, and the next one serves", async () => {
    // The exit is asked for last, so the other two calls are already made when the process ends. A
    // call that never settled would hold up `allSettled` until the test times out.
    const calls = [client.fail("never"), ipc.invoke("lamps", "wait"), client.fail("exit")];
    for (const call of await Promise.allSettled(calls)) expect(call).toMatchObject({ status: "rejected" });
    await expect(client.echo(1)).rejects.toThrow("closed");
    await startBackend();
    expect(await client.echo(2)).toEqual([2]);
    expect(await ipc.invoke("lamps", "light", "hall")).toEqual({ result: "hall is lit" });
  });
});

/**
 * `ipc.invoke` resolves with an `error` field when the backend reports a failure. Throwing the
 * rebuilt error lets the table above expect a rejection from these calls, as from those of
 * `client`.
 */
function throwAnswer(answer: unknown): never {
  throw rebuildIpcError((answer as { error: SerializedError }).error);
}
