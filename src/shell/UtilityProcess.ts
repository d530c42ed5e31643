import { type ChildProcess, fork } from "node:child_process";
import type { Socket } from "node:net";
import { createMessageLink, type MessageLink, type MessageLinkEnd } from "#common/ipc/MessageLink.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { DetachedSocket, SocketUpgrade } from "./PageServer.ts";
import type { SingleInstance } from "./SingleInstance.ts";

export interface UtilityProcessOptions {
  readonly args?: readonly string[];
  /** The root's unless given. */
  readonly env?: NodeJS.ProcessEnv;
  /** Options of Node itself, besides those of the root. */
  readonly execArgv?: readonly string[];
  /** Its socket file goes away even when the root is killed. */
  readonly instance?: SingleInstance;
}

/** The operating system's side of a socket. Closing it twice does no harm. */
interface Connection {
  close(): void;
  /** Leaves what arrives from now on to other processes. */
  readStop(): void;
}

/** A Node process that helps the root and ends with it. */
export class UtilityProcess {
  readonly messages: MessageLink;
  /** What the process sends besides the traffic of `messages`. */
  readonly onMessage = new QoEvent<(message: unknown) => void>();
  /** With the exit code, or `undefined` when it was killed. */
  readonly onExit = new QoEvent<(code: number | null) => void>();
  private readonly child: ChildProcess;
  private readonly link: MessageLinkEnd;
  /** The sockets that are on their way to the process, the oldest first. */
  private readonly connections = new Set<Connection>();
  private isGone = false;

  /** Starts the module `file`. */
  constructor(file: string, { args = [], env = process.env, execArgv = [], instance }: UtilityProcessOptions = {}) {
    const socketFile = process.platform === "win32" ? undefined : instance?.socketPath;
    const watch = `(${endWithParent})(${JSON.stringify(socketFile)})`;
    this.child = fork(file, args, {
      env,
      serialization: "advanced",
      execArgv: [...process.execArgv, ...execArgv, "--import", `data:text/javascript,${encodeURIComponent(watch)}`],
    });
    this.link = createMessageLink((text) => this.post({ link: text }), UnexpectedErrors.handle);
    this.messages = this.link;
    this.child.on("message", (message: unknown) => {
      const text = typeof message === "object" && message !== null && "link" in message ? message.link : undefined;
      if (typeof text === "string") this.link.receive(text);
      else this.onMessage.raiseEvent(message);
    });
    // The process has the oldest one, and this side of it is closed.
    this.child.on("internalMessage", ({ cmd }: { readonly cmd?: string }) => {
      const [oldest] = this.connections;
      if (cmd === "NODE_HANDLE_ACK" && oldest) this.connections.delete(oldest);
    });
    // After "exit" there may still be messages on their way; a process that never started has "error" only.
    this.child.once("close", (code) => this.end(code));
    this.child.once("error", (error) => {
      UnexpectedErrors.handle(error);
      if (this.child.pid === undefined) this.end(null);
    });
  }

  get pid(): number | undefined {
    return this.child.pid;
  }

  get hasExited(): boolean {
    return this.isGone;
  }

  /** Any structured-clonable message, if need be with a socket as port; its `upgrade` says how to go on with that. */
  postMessage(message: object, port?: DetachedSocket): void {
    if (port) this.post({ ...message, upgrade: port.upgrade }, port);
    else this.post(message);
  }

  /** Hands a page's web socket on. The page is refused when the process has ended. */
  adoptSocket(upgrade: SocketUpgrade): void {
    if (this.child.connected) this.postMessage({}, upgrade.detach());
    else upgrade.refuse();
  }

  /** Hands a connection on from which nothing was read. It ends when the process has ended. */
  adoptConnection(socket: Socket): void {
    if (this.child.connected) this.post({}, { socket });
    else socket.destroy();
  }

  kill(): void {
    this.child.kill("SIGKILL");
  }

  private post(message: object, port?: Pick<DetachedSocket, "socket">): void {
    if (!this.child.connected) throw new Error("The utility process has ended");
    // Sending takes the connection out of the socket, which can't close it any more.
    const connection = (port?.socket as { readonly _handle?: Connection } | undefined)?._handle;
    if (connection) {
      // Both processes have it for a moment. What this one reads then is lost, and the page waits for ever for an answer.
      connection.readStop();
      this.connections.add(connection);
    }
    // It may end while we send: its exit tells the callers.
    this.child.send(message, port?.socket, () => {});
  }

  private end(code: number | null): void {
    if (this.isGone) return;
    this.isGone = true;
    // Sockets that it never received would stay open, and their pages would wait for ever.
    for (const connection of this.connections) connection.close();
    this.link.disconnect("The utility process has ended");
    this.onExit.raiseEvent(code);
  }
}

/**
 * Runs in the new process before its own code, sent there as source text.
 * When the root is gone the process may tidy up for a moment, and then ends whatever still keeps it busy.
 */
function endWithParent(socketFile: string | undefined): void {
  const { mkdirSync, rmdirSync, rmSync } = process.getBuiltinModule("node:fs");
  const { connect } = process.getBuiltinModule("node:net");
  const root = process.ppid;
  process.once("disconnect", () => {
    setTimeout(() => process.exit(), 2_500).unref();
    if (socketFile !== undefined) removeWhenStale(socketFile);
  });

  function removeWhenStale(file: string): void {
    // A process gives up its sockets one by one while it dies, and its children last.
    if (process.ppid === root) {
      setTimeout(removeWhenStale, 20, file);
      return;
    }
    // The lock of a start that replaces the file: then it isn't ours to remove.
    const lock = `${file}.lock`;
    try {
      mkdirSync(lock);
    } catch {
      return;
    }
    const socket = connect(file, () => socket.destroy());
    socket.on("error", () => rmSync(file, { force: true }));
    socket.on("close", () => rmdirSync(lock));
  }
}
