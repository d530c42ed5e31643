import { once } from "node:events";
import type { IncomingMessage } from "node:http";
import { Worker } from "node:worker_threads";
import { type PublicCall, type Routes, ServiceError } from "#localServices/createRequestListener.ts";

const files = new Map<string, Promise<Uint8Array | undefined>>();

/** Made when somebody first asks for it. That takes seconds, in which a thread of its own keeps the services free. */
function getCloudFile(name: string): Promise<Uint8Array | undefined> {
  let file = files.get(name);
  if (!file) {
    file = once(new Worker(findThread(), { workerData: name }), "message").then(([bytes]) => bytes);
    files.set(name, file);
    file.catch(() => files.delete(name));
  }
  return file;
}

/**
 * Returns the path of the thread's script: beside this file in the sources; in the built host, in the folder `threads`.
 */
function findThread(): URL {
  return new URL(import.meta.url.endsWith(".ts") ? "cloudThread.ts" : "../threads/clouds.js", import.meta.url);
}

/** Point clouds, whole or by ranges of bytes. */
export const cloudRoutes: Routes<PublicCall> = {
  "GET /maps/clouds/{name}": (call) => sendFile(call, true),
  "HEAD /maps/clouds/{name}": (call) => sendFile(call, false),
};

async function sendFile({ request, response, params }: PublicCall, withBody: boolean): Promise<void> {
  const file = await getCloudFile(params.name);
  if (!file) throw new ServiceError(404, "NoCloud", "There is no such point cloud");
  const range = readRange(request, file.length);
  const part = range ? file.subarray(range.start, range.end) : file;
  const headers = {
    ...{ "content-type": "application/octet-stream", "content-length": part.length, "accept-ranges": "bytes" },
    ...(range && { "content-range": `bytes ${range.start}-${range.end - 1}/${file.length}` }),
  };
  response.writeHead(range ? 206 : 200, headers);
  response.end(withBody ? part : undefined);
}

function readRange({ headers }: IncomingMessage, length: number): { start: number; end: number } | undefined {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(headers.range ?? "") ?? [];
  if (first === undefined) return undefined;
  const start = Number(first);
  const end = Math.min(length, last ? Number(last) + 1 : length);
  if (start < end) return { start, end };
  throw new ServiceError(416, "NoSuchRange", `The file has ${length} bytes`);
}
