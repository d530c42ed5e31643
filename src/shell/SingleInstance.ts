import { chmod, mkdir, rm } from "node:fs/promises";
import { connect, createServer, type Server, type Socket } from "node:net";
import { dirname } from "node:path";
import { createInterface } from "node:readline";
import { setTimeout as sleep } from "node:timers/promises";
import { lock } from "proper-lockfile";
import { QoEvent } from "#core/events/QoEvent.ts";

/** How long a running instance may take to answer another start. */
const answerTimeout = 5_000;

/**
 * The lock of the one process that runs an instance: a local socket that only the current user can use.
 * Another start sends its message there, as a line of JSON, and gets a line back.
 */
export class SingleInstance {
  readonly socketPath: string;
  /** Another start of the same instance, with its message. The first listener also gets those before it. */
  readonly onSecondStart: QoEvent<SecondStartListener> = new SecondStartEvent();
  private readonly connections = new Set<Socket>();
  private readonly server: Server;

  private constructor(socketPath: string) {
    this.socketPath = socketPath;
    this.server = createServer((socket) => this.receive(socket));
  }

  /**
   * The lock, or `undefined` when another process holds it: that one then has `message` (plain JSON).
   * Takes over what a killed process left. Rejects when the holder doesn't answer.
   */
  static async acquire(socketPath: string, message: unknown): Promise<SingleInstance | undefined> {
    if (await handOver(socketPath, message)) return undefined;
    const isPipe = process.platform === "win32";
    if (!isPipe) await mkdir(dirname(socketPath), { recursive: true, mode: 0o700 });
    // The system drops a pipe with its process. A socket file stays, and only one start at a time may replace it.
    const release = isPipe ? undefined : await lockFile(socketPath);
    try {
      if (await handOver(socketPath, message)) return undefined;
      if (!isPipe) await rm(socketPath, { force: true });
      const instance = new SingleInstance(socketPath);
      await instance.listen();
      if (!isPipe) await chmod(socketPath, 0o600);
      return instance;
    } catch (error) {
      // Another process took the pipe between our check and our start.
      if (isPipe && codeOf(error) === "EADDRINUSE" && (await handOver(socketPath, message))) return undefined;
      throw error;
    } finally {
      await release?.();
    }
  }

  async release(): Promise<void> {
    const closed = new Promise<void>((resolve) => this.server.close(() => resolve()));
    for (const socket of this.connections) socket.destroy();
    await closed;
  }

  private listen(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.server.once("error", reject).listen(this.socketPath, resolve);
    });
  }

  private receive(socket: Socket): void {
    this.connections.add(socket);
    socket.on("error", () => socket.destroy());
    socket.on("close", () => this.connections.delete(socket));
    createInterface({ input: socket }).once("line", (line) => {
      let message: unknown;
      try {
        message = JSON.parse(line);
      } catch {
        // Not a start of ours.
        socket.destroy();
        return;
      }
      socket.end('{"received":true}\n');
      this.onSecondStart.raiseEvent(message);
    });
  }
}

type SecondStartListener = (message: unknown) => void;

/** Other starts may come before the winner has even learnt that it won. */
class SecondStartEvent extends QoEvent<SecondStartListener> {
  private early: unknown[] = [];

  override raiseEvent(message: unknown): void {
    if (this.numberOfListeners === 0) this.early.push(message);
    else super.raiseEvent(message);
  }

  override addListener(listener: SecondStartListener, scope?: object): () => void {
    const remove = super.addListener(listener, scope);
    for (const message of this.early.splice(0)) super.raiseEvent(message);
    return remove;
  }
}

/** Waits while others hold the lock of a file, for 10 s at most. */
async function lockFile(path: string): Promise<() => Promise<void>> {
  for (let pauses = 0; ; pauses++)
    try {
      return await lock(path, { realpath: false, stale: 3_000 });
    } catch (error) {
      // A folder that can't be written won't get better.
      if (pauses === 200 || ["EACCES", "EPERM", "EROFS", "ENOSPC"].includes(codeOf(error) ?? "")) throw error;
      await sleep(50);
    }
}

/** Whether a running instance took the message. */
function handOver(socketPath: string, message: unknown): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const socket = connect(socketPath, () => socket.write(`${JSON.stringify(message)}\n`));
    socket.setTimeout(answerTimeout, () => {
      reject(new Error(`The running instance doesn't answer on ${socketPath}`));
      socket.destroy();
    });
    socket.on("data", () => {
      resolve(true);
      socket.destroy();
    });
    socket.on("error", (error) => {
      // No process is there, or one that is ending; anything else (rights, a path too long) won't get better.
      if (["ENOENT", "ECONNREFUSED", "ECONNRESET", "EPIPE"].includes(codeOf(error) ?? "")) resolve(false);
      else reject(error);
    });
    socket.on("close", () => resolve(false));
  });
}

function codeOf(error: unknown): string | undefined {
  return (error as NodeJS.ErrnoException).code;
}
