import { createWriteStream, openAsBlob } from "node:fs";
import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import {
  assertFileNotEmpty,
  assertLocalPath,
  createTransferTypeError,
  type TransferData,
  type TransferResults,
  type TransferType,
} from "./objects.ts";

/** Joins all that a stream brings. */
export function streamToBuffer(stream: Readable): Promise<Buffer> {
  return buffer(stream);
}

/** Writes a stream to a file, in folders that are made where they are missing. */
export async function streamToLocalFile(stream: Readable, destinationPath: string): Promise<void> {
  await mkdir(dirname(destinationPath), { recursive: true });
  await pipeline(stream, createWriteStream(destinationPath));
}

export function bufferToTransferType(data: Buffer, transferType: TransferType): Buffer | Readable {
  if (transferType === "buffer") return data;
  if (transferType === "stream") return Readable.from([data]);
  throw createTransferTypeError(transferType);
}

export async function streamToTransferType<T extends TransferType>(
  stream: Readable,
  transferType: T,
  localPath?: string,
): Promise<TransferResults[T]>;
export async function streamToTransferType(
  stream: Readable,
  transferType: TransferType,
  localPath?: string,
): Promise<TransferResults[TransferType]> {
  switch (transferType) {
    case "buffer":
      return streamToBuffer(stream);
    case "stream":
      return stream;
    case "local":
      assertLocalPath(localPath);
      await streamToLocalFile(stream, localPath);
      return localPath;
    default:
      throw createTransferTypeError(String(transferType));
  }
}

export interface UrlDownloadInput<T extends TransferType = TransferType> {
  readonly transferType: T;
  readonly url: string;
  /** Where a "local" transfer writes. */
  readonly localPath?: string;
  readonly abortSignal?: AbortSignal;
}

/** Fetches an object by an address that has its own access. */
export async function downloadFromUrl<T extends TransferType>(input: UrlDownloadInput<T>): Promise<TransferResults[T]> {
  const { transferType, url, localPath, abortSignal } = input;
  if (!["buffer", "stream", "local"].includes(transferType)) throw new Error(`Type ${transferType} is not supported`);
  if (transferType === "local") assertLocalPath(localPath);
  const response = await fetch(url, { signal: abortSignal && createClientAbortSignal(abortSignal) });
  await assertOk(response);
  const body = response.body ? Readable.fromWeb(response.body as ReadableStream) : Readable.from([]);
  return streamToTransferType(body, transferType, localPath);
}

export async function downloadFromUrlToLocalFile(
  url: string,
  localPath: string,
  abortSignal?: AbortSignal,
): Promise<string> {
  return downloadFromUrl({ transferType: "local", url, localPath, abortSignal });
}

/** Sends an object to an address that has its own access. */
export async function uploadToUrl(
  url: string,
  data: TransferData,
  headers?: Readonly<Record<string, string>>,
): Promise<void> {
  if (typeof data === "string") await assertFileNotEmpty(data);
  await assertOk(await fetch(url, { method: "PUT", headers, ...(await createBody(data)) }));
}

async function createBody(data: TransferData): Promise<RequestInit & { readonly duplex?: "half" }> {
  // Stores want to know the length of a file beforehand.
  if (typeof data === "string") return { body: await openAsBlob(data) };
  if (data instanceof Readable) return { body: Readable.toWeb(data) as RequestInit["body"], duplex: "half" };
  return { body: new Uint8Array(data) };
}

/** The address has access to the object: it stays out of the message. */
async function assertOk({ ok, status, statusText, body }: Response): Promise<void> {
  if (ok) return;
  await body?.cancel();
  throw new Error(`The store answered with status ${status} ${statusText}`.trimEnd());
}

/** Returns a signal for one request, which aborts with that of the caller. */
export function createClientAbortSignal(userSignal: AbortSignal): AbortSignal {
  // Leaves no listener on the caller's signal, which may outlive many requests.
  return AbortSignal.any([userSignal]);
}
