/*
 * Starts a backend on a port of this machine, connects to it over a WebSocket and calls an RPC
 * method while the request context offers a token promise that never settles.
 */
import { expect, onTestFinished, test } from "vitest";
import { WebSocket } from "ws";
import { IpcWebSocketFrontend } from "#common/ipc/IpcWebSocketFrontend.ts";
import { IpcWebSocketTransport } from "#common/ipc/IpcWebSocketTransport.ts";
import { initializeRpcOverIpc } from "#common/rpc/ipc/initializeIpc.ts";
import { EchoRpcInterface } from "#common/rpc/testing/EchoRpcInterface.ts";
import { startRpcBackend } from "#testing/startRpcBackend.ts";
import { setRpcRequestContext } from "./requestContext.ts";

test("the backend answers although no access token can be had", async () => {
  const { backend, port } = await startRpcBackend();
  onTestFinished(() => void backend.kill());
  IpcWebSocketTransport.connect(new WebSocket(`ws://127.0.0.1:${port}/ipc`));
  initializeRpcOverIpc(new IpcWebSocketFrontend(), [EchoRpcInterface]);
  // A `serialize` that awaited `getAccessToken` for this interface would hang here, and the call
  // below would fail by timeout.
  const { promise: never } = Promise.withResolvers<string>();
  setRpcRequestContext({ applicationId: "", applicationVersion: "", sessionId: "", getAccessToken: () => never });
  expect(await EchoRpcInterface.getClient().bytes(3)).toHaveLength(3);
});
