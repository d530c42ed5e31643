import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { WebSocket } from "ws";
import { createCaller } from "#common/host/createCaller.ts";
import { createSender } from "#common/host/createSender.ts";
import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import { backendChannel, rootChannel } from "#common/host/hostChannels.ts";
import type { LogRecordProps } from "#common/host/LogRecordProps.ts";
import type { RootToBackendEvents } from "#common/host/RootToBackend.ts";
import type { IpcAppFunctions } from "#common/ipc/IpcAppFunctions.ts";
import { IpcWebSocketFrontend } from "#common/ipc/IpcWebSocketFrontend.ts";
import { IpcWebSocketTransport } from "#common/ipc/IpcWebSocketTransport.ts";
import { ipcAppStrings } from "#common/ipc/ipcChannels.ts";
import { createMessageLink } from "#common/ipc/MessageLink.ts";
import { PresentationRpcInterface } from "#common/presentation/PresentationRpcInterface.ts";
import { initializeRpcOverIpc } from "#common/rpc/ipc/initializeIpc.ts";
import { VarnixReadRpcInterface } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { VarnixTileRpcInterface } from "#common/rpc/model/VarnixTileRpcInterface.ts";

/** A backend process as the host runs it. The test is its root and its page. */
export class BackendUnderTest {
  readonly cacheDir: string;
  readonly profileName: string;
  /** The files that pages may open. */
  readonly modelFolder: string;
  /** What it has logged. */
  readonly logRecords: LogRecordProps[] = [];
  readonly ipc = new IpcWebSocketFrontend();
  readonly app = createCaller<IpcAppFunctions>((methodName, ...args) =>
    this.ipc.invoke(ipcAppStrings.functionChannel, methodName, ...args),
  );
  readonly methods = createCaller<FrontendToBackendMethods>((methodName, ...args) =>
    this.ipc.invoke(backendChannel, methodName, ...args),
  );
  private process: ChildProcess | undefined;
  /** Hands web sockets on, as the root does. */
  private readonly server = createServer().on("upgrade", ({ url, headers }, socket, head) => {
    this.process?.send({ upgrade: { url, headers, head } }, socket as Socket);
  });
  private quit: RootToBackendEvents["onQuitRequest"] = () => {};

  /** Several can have profiles in one cache folder. */
  constructor(profileName = "test", cacheDir = mkdtempSync(join(tmpdir(), "backend-"))) {
    this.profileName = profileName;
    this.cacheDir = cacheDir;
    this.modelFolder = join(cacheDir, "profiles", profileName, "Models");
  }

  /** Starts the process and opens a page; once more after its end, with the same files. */
  async start(): Promise<void> {
    const { cacheDir, profileName } = this;
    const initState = JSON.stringify({ versions: { lumaro: "0.0.0" }, cacheDir, profileName });
    const child = fork(join(import.meta.dirname, "../backend/main.ts"), ["--initState", initState], {
      serialization: "advanced",
      execArgv: [],
    });
    this.process = child;
    const link = createMessageLink((text) => child.send({ link: text }), console.error);
    link.handle(rootChannel, async (_methodName, record) => {
      this.logRecords.push(record as LogRecordProps);
      return { result: undefined };
    });
    child.on("message", (message: { readonly link?: string }) => message.link && link.receive(message.link));
    this.quit = createSender<RootToBackendEvents>((event, ...args) => link.send(event, ...args)).onQuitRequest;

    if (!this.server.listening) await once(this.server.listen(0, "127.0.0.1"), "listening");
    await this.openPage();
  }

  /** Another page takes the place of the one before. */
  async openPage(): Promise<void> {
    const socket = new WebSocket(`ws://127.0.0.1:${(this.server.address() as AddressInfo).port}`);
    IpcWebSocketTransport.connect(socket);
    initializeRpcOverIpc(this.ipc, [VarnixReadRpcInterface, VarnixTileRpcInterface, PresentationRpcInterface]);
    await once(socket, "open");
  }

  /** Ends it as a closed window does. Returns the exit code. */
  async end(): Promise<number> {
    const exit = once(this.process as ChildProcess, "exit");
    this.quit(false);
    return (await exit)[0];
  }

  /** Ends it in the middle of what it does. */
  async kill(): Promise<void> {
    const exit = once(this.process as ChildProcess, "exit");
    this.process?.kill("SIGKILL");
    await exit;
  }

  async dispose(): Promise<void> {
    if (this.process?.exitCode === null && this.process.signalCode === null) await this.kill();
    this.server.close();
    rmSync(this.cacheDir, { recursive: true, force: true });
  }
}
