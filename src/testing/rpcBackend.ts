/*
 * Registers the implementations first, then opens them to IPC and HTTP, and last of all listens on
 * a free port of the loopback address. The port goes to the parent as a message, so whoever forks
 * this process can wait for that message before connecting. WebSocket connections share the HTTP
 * server and are told apart by their path.
 */
import type { AddressInfo } from "node:net";
import { WebSocketServer } from "ws";
import { rpcHttpSteps } from "#backend/host/rpcHttpSteps.ts";
import { createIpcDispatcher } from "#common/ipc/createIpcDispatcher.ts";
import { IpcWebSocketBackend } from "#common/ipc/IpcWebSocketBackend.ts";
import { IpcWebSocketTransport } from "#common/ipc/IpcWebSocketTransport.ts";
import { CorvaneCloudRpcConfiguration } from "#common/rpc/http/CorvaneCloudRpcProtocol.ts";
import { createRpcHttpHandler } from "#common/rpc/http/createRpcHttpHandler.ts";
import { BackendIpcTransport } from "#common/rpc/ipc/BackendIpcTransport.ts";
import { initializeRpcOverIpc } from "#common/rpc/ipc/initializeIpc.ts";
import { SessionConfiguration } from "#common/rpc/ipc/SessionProtocol.ts";
import { RpcConfiguration } from "#common/rpc/RpcConfiguration.ts";
import { NoContentError, RpcPendingResponse, VarnixNotFoundResponse } from "#common/rpc/RpcControlResponse.ts";
import { RpcManager } from "#common/rpc/RpcManager.ts";
import { EchoRpcInterface, type FailureKind, LateRpcInterface } from "#common/rpc/testing/EchoRpcInterface.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DaxelError } from "#core/errors/DaxelError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { createTestServer } from "./createTestServer.ts";

// Serves `EchoRpcInterface` in a process of its own, which sends its port: over HTTP, over IPC on the path /ipc, and
// on /bare, for comparison, an echo or as many bytes as the message says.

const forever = new Promise(() => {});

/**
 * The last array made. Requests for the same size in a row get this very array, so nobody may
 * write to it.
 */
let madeBytes = new Uint8Array();

function makeBytes(size: number): Uint8Array {
  if (madeBytes.length !== size) {
    madeBytes = new Uint8Array(size);
    // Values wrap at 256: index 255 holds 255, and index 257 holds 1.
    for (let i = 0; i < size; i++) madeBytes[i] = i;
  }
  return madeBytes;
}

class EchoRpcImpl extends EchoRpcInterface {
  private pendingCalls = 0;

  override async nothing(): Promise<void> {}

  override async echo(...values: unknown[]): Promise<unknown[]> {
    return values;
  }

  override async bytes(size: number): Promise<Uint8Array> {
    return makeBytes(size);
  }

  override async fail(kind: FailureKind): Promise<unknown> {
    switch (kind) {
      case "status":
        throw new VarnixError(VarnixStatus.DuplicateName, "There is one already", { name: "hall" });
      case "identity":
        return DaxelError.throwError({ daxelErrorId: { scope: "lamps", key: "broken" }, message: "It broke" });
      case "text":
        throw "just a text";
      case "noJson":
        // `JSON.stringify` throws on a bigint, so this result fails only when it is turned into
        // JSON, after the call itself has succeeded.
        return { big: 1n };
      case "notFound":
        throw new VarnixNotFoundResponse();
      case "noContent":
        throw new NoContentError();
      case "pendingTwice":
        // The count outlives the call: the first call throws `step 1`, the second `step 2`, the
        // third returns, and a fourth begins again with `step 1`.
        if (++this.pendingCalls % 3 !== 0) throw new RpcPendingResponse(`step ${this.pendingCalls % 3}`);
        return "done";
      case "never":
        return forever;
      case "exit":
        return process.exit();
    }
  }

  /**
   * A field of the instance hides the inherited method, so the interface knows this operation but
   * a call finds no function.
   */
  override missing = undefined as never;
}

RpcManager.registerImpl(EchoRpcInterface, EchoRpcImpl);

const ipc = new IpcWebSocketBackend();
// `dispatchLamps` is defined below. The arrow function reads it only when a call arrives, and by
// then it is set.
ipc.handle("lamps", (_event, method, ...args) => dispatchLamps(method, ...args));
const dispatchLamps = createIpcDispatcher(
  { light: (lamp: string) => `${lamp} is lit`, wait: () => forever },
  "lamps",
  false,
);

const transport = initializeRpcOverIpc(ipc, [EchoRpcInterface]);
if (transport instanceof BackendIpcTransport)
  ipc.addListener("push", (_event, content) => transport.push("news", content));

class LateRpcImpl extends LateRpcInterface {
  override async light(lamp: string): Promise<string> {
    return `${lamp} is lit`;
  }
}
RpcManager.registerImpl(LateRpcInterface, LateRpcImpl);
RpcManager.initialize(SessionConfiguration, [LateRpcInterface]);

const { protocol } = RpcConfiguration.obtain(CorvaneCloudRpcConfiguration);
const server = createTestServer(createRpcHttpHandler(protocol, rpcHttpSteps));
const sockets = new WebSocketServer({ server });
sockets.on("connection", (socket, request) => {
  if (request.url === "/bare")
    socket.on("message", (content) => {
      // The text "1000" gets 1000 bytes as a binary message. "hello" gives `NaN` and "0" gives 0;
      // neither counts as a size, so both come back unchanged as text.
      const size = Number(content);
      socket.send(size ? makeBytes(size) : content, { binary: size > 0 });
    });
  else IpcWebSocketTransport.connect(socket);
});
server.listen(0, "127.0.0.1", () => process.send?.((server.address() as AddressInfo).port));
// The listening server would otherwise keep this process alive after its parent has gone.
process.once("disconnect", () => process.exit());
