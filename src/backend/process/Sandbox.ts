import { once } from "node:events";
import { connect, type Socket } from "node:net";
import type { MessageLink } from "#common/ipc/MessageLink.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { createSocketLink } from "./createSocketLink.ts";
import { callRoot } from "./rootConnection.ts";

/** The channel on which a sandbox takes the address of a module, the name of its function, and arguments. */
export const sandboxChannel = "sandbox";

export type SandboxAnswer =
  { readonly result: unknown } | { readonly error: { readonly message: string; readonly stack?: string } };

/** Where the sandboxes listen that the root has started, by their ids. */
const ports = new Map<GuidString, PromiseWithResolvers<string>>();

process.on("message", ({ type, args, port }: { type?: unknown; args?: unknown[]; port?: unknown }) => {
  if (type === "onSandboxCreated") expectPort(String(args?.[0])).resolve(String(port));
});

function expectPort(sandboxId: GuidString): PromiseWithResolvers<string> {
  const port = ports.get(sandboxId) ?? Promise.withResolvers<string>();
  ports.set(sandboxId, port);
  return port;
}

/**
 * A process for work that takes long, or that may fail badly: the backend goes on meanwhile, also when the process ends.
 *
 *     using sandbox = await createSandbox();
 *     const clashes = await sandbox.run(import.meta.url, "findClashes", path);
 */
export class Sandbox implements Disposable {
  readonly id: GuidString;
  private readonly socket: Socket;
  private readonly link: MessageLink;

  constructor(id: GuidString, socket: Socket) {
    this.id = id;
    this.socket = socket;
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
    this.socket.destroy();
  }
}

/** Starts a process beside the backend. It ends with the backend at the latest. */
export async function createSandbox(): Promise<Sandbox> {
  const id = await callRoot.createSandbox();
  const port = await expectPort(id).promise;
  ports.delete(id);
  const socket = connect(port);
  await once(socket, "connect");
  return new Sandbox(id, socket);
}
