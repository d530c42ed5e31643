import { stat } from "node:fs/promises";
import type { Readable } from "node:stream";
import type { ObjectReference } from "#common/tile/getTileObjectReference.ts";
import { assertPrimitiveType } from "./dependencies/checkedValues.ts";

export type { ObjectReference };

/** Objects that are kept together. */
export type ObjectDirectory = Omit<ObjectReference, "objectName">;

/** The whole object at once, a stream of its bytes, or a file on this computer. */
export type TransferType = "buffer" | "stream" | "local";

export interface TransferResults {
  readonly buffer: Buffer;
  readonly stream: Readable;
  /** The path of the file. */
  readonly local: string;
}

/** A text is the path of a file on this computer. */
export type TransferData = Uint8Array | Readable | string;

/** Says until when others may use an object. Zero seconds count as not given. */
export interface ExpiryOptions {
  readonly expiresInSeconds?: number;
  readonly expiresOn?: Date;
}

/** Access to the objects of a directory, for those who don't have the key of the store. */
export interface TransferConfig {
  /** The provider, such as "azure". */
  readonly storageType: string;
  /** What proves the access: keep it out of logs. */
  readonly authentication: string;
  readonly expiration: Date;
  readonly baseUrl: string;
}

/** How long addresses of stored files are valid. */
const defaultLifetimeInSeconds = 3600;

/** Returns when an access ends: after an hour unless the options say otherwise. */
export function getExpiryDate({ expiresInSeconds, expiresOn }: ExpiryOptions = {}): Date {
  if (expiresInSeconds && expiresOn)
    throw new Error("Only one of 'expiresInSeconds' and 'expiresOn' can be specified.");
  if (!expiresInSeconds && expiresOn) return expiresOn;
  return new Date(Date.now() + (expiresInSeconds || defaultLifetimeInSeconds) * 1000);
}

/** Refuses directories that lead elsewhere, and those that a store would take for other ones. */
export function assertRelativeDirectory(relativeDirectory: string | undefined): void {
  if (relativeDirectory === undefined) return;
  const isPlain = (name: string) => name !== "" && name !== "." && name !== "..";
  if (relativeDirectory.includes("\\") || !relativeDirectory.split("/").every(isPlain))
    throw new Error(`"${relativeDirectory}" is no directory in a store: it needs names with "/" between them`);
}

/** Returns the path of an object below its base directory. */
export function getObjectPath({ relativeDirectory, objectName }: ObjectReference): string {
  return relativeDirectory === undefined ? objectName : `${relativeDirectory}/${objectName}`;
}

export function assertLocalPath(localPath: string | undefined): asserts localPath is string {
  assertPrimitiveType(localPath, "localPath", "string");
}

/** Refuses what can't be done before anything is sent. */
export function assertTransfer(transferType: TransferType, localPath: string | undefined): void {
  if (!["buffer", "stream", "local"].includes(transferType)) throw createTransferTypeError(transferType);
  if (transferType === "local") assertLocalPath(localPath);
}

export function createTransferTypeError(transferType: string): Error {
  return new Error(`Type '${transferType}' is not supported`);
}

export async function assertFileNotEmpty(localPath: string): Promise<void> {
  if ((await stat(localPath)).size === 0) throw new Error(`The file "${localPath}" is empty`);
}
