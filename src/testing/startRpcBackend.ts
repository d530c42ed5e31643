import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";

/** Starts `rpcBackend.ts` as a process of its own, which ends with this one. */
export async function startRpcBackend(): Promise<{ readonly backend: ChildProcess; readonly port: number }> {
  const backend = fork(join(import.meta.dirname, "rpcBackend.ts"), { execArgv: [] });
  const [port] = await once(backend, "message");
  return { backend, port };
}
