import { once } from "node:events";
import { connect, type Socket } from "node:net";
import { removeWithApp } from "#backend/apps/AppBackends.ts";
import type { MessageLink } from "#common/ipc/MessageLink.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { createSocketLink } from "./createSocketLink.ts";
import { callRoot } from "./rootConnection.ts";
import { type SandboxAnswer, sandboxChannel } from "./sandboxChannel.ts";

interface SandboxProcess {
  readonly pid: number;
  /** Where it listens. */
  readonly port: string;
}

/** The processes that the root has started, by the ids of their sandboxes. */
const started = new Map<GuidString, PromiseWithResolvers<SandboxProcess>>();

process.on("message", ({ type, args, ...message }: { type?: unknown; args?: unknown[] } & SandboxProcess) => {
  if (type === "onSandboxCreated") expectProcess(String(args?.[0])).resolve(message);
});

function expectProcess(sandboxId: GuidString): PromiseWithResolvers<SandboxProcess> {
  const expected = started.get(sandboxId) ?? Promise.withResolvers<SandboxProcess>();
  started.set(sandboxId, expected);
  return expected;
}

/**
 * A process for work that takes long, or that may fail badly: the backend goes on meanwhile, also when the process ends.
 *
 *     using sandbox = await createSandbox();
 *     const clashes = await sandbox.run(import.meta.url, "findClashes", path);
 */
export class Sandbox implements Disposable {
  readonly id: GuidString;
  private readonly pid: number;
  private readonly socket: Socket;
  private readonly link: MessageLink;

  constructor(id: GuidString, pid: number, socket: Socket) {
    this.id = id;
    this.pid = pid;
    this.socket = socket;
    socket.once(
      "close",
      removeWithApp(() => this[Symbol.dispose]()),
    );
    this.link = createSocketLink(socket);
  }

  /**
   * Calls a function that a module exports, such as the app's own backend part. Arguments and results are JSON, dates and
   * bytes. Rejects with what the function throws, and when the process ends.
   */
  async run(module: string | URL, functionName: string, ...args: unknown[]): Promise<unknown> {
    const answer = (await this.link.invoke(sandboxChannel, String(module), functionName, ...args)) as SandboxAnswer;
    if ("error" in answer) throw Object.assign(new Error(answer.error.message), answer.error);
    return answer.result;
  }

  /** Ends the process, whatever it is at. */
  [Symbol.dispose](): void {
    // Once it has ended, another process may have its id.
    if (!this.socket.closed) process.kill(this.pid, "SIGKILL");
  }
}

/** Starts a process beside the backend. It ends with the app at the latest. */
export async function createSandbox(): Promise<Sandbox> {
  const id = await callRoot.createSandbox();
  const { pid, port } = await expectProcess(id).promise;
  started.delete(id);
  const socket = connect(port);
  await once(socket, "connect");
  return new Sandbox(id, pid, socket);
}
