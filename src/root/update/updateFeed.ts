import { createPublicKey, verify } from "node:crypto";
import { readFileSync } from "node:fs";
import { valid } from "semver";
import { fileExists } from "#root/files/FileHandlerIO.ts";
import { knownPaths } from "#root/files/knownPaths.ts";

/** Where a build looks for newer versions, and whose signature it trusts. */
export interface UpdateFeed {
  /** The address of a folder on a server, without a slash at its end. */
  readonly url: string;
  /** Ed25519, as Base64 of its DER form. */
  readonly publicKey: string;
}

/** The newest version that the feed has. */
export interface LatestVersion {
  readonly version: string;
  /** The name of its archive, beside the feed's own file. */
  readonly file: string;
  /** In bytes. */
  readonly size: number;
  /** The hash of the archive, hexadecimal. */
  readonly sha512: string;
}

/** How long the list of versions may take to arrive. */
const feedTimeoutMs = 30_000;

/** Builds that weren't made for a feed have no such file. */
export function isUpdateConfigFilePresent(): Promise<boolean> {
  return fileExists(knownPaths.autoUpdateConfigFile);
}

export function readUpdateFeed(): UpdateFeed {
  const { url, publicKey } = parseLines(readFileSync(knownPaths.autoUpdateConfigFile, "utf8"));
  if (!url || !publicKey) throw new Error(`${knownPaths.autoUpdateConfigFile} needs "url" and "publicKey"`);
  return { url: url.replace(/\/+$/, ""), publicKey };
}

/** Fails when the answer isn't signed by the feed's owner. */
export async function readLatestVersion({ url, publicKey }: UpdateFeed): Promise<LatestVersion> {
  const address = `${url}/latest-linux${process.arch === "x64" ? "" : `-${process.arch}`}.yml`;
  const signal = AbortSignal.timeout(feedTimeoutMs);
  const [text, signature] = await Promise.all(
    [address, `${address}.sig`].map(async (part) => (await request(part, { signal })).text()),
  );
  const key = createPublicKey({ key: Buffer.from(publicKey, "base64"), format: "der", type: "spki" });
  if (!verify(null, Buffer.from(text), key, Buffer.from(signature, "base64")))
    throw new Error(`The signature of ${address} is wrong`);
  const { version, file, size, sha512 } = parseLines(text);
  if (!valid(version) || !/^[\w.-]+$/.test(file) || !(Number(size) > 0) || !/^[0-9a-f]{128}$/.test(sha512))
    throw new Error(`${address} names no version that can be installed`);
  return { version, file, size: Number(size), sha512 };
}

/** Updates come from the feed's own address: nobody leads the request elsewhere. */
export async function request(address: string, options: RequestInit = {}): Promise<Response> {
  const response = await fetch(address, { ...options, redirect: "manual" });
  if (response.ok) return response;
  await response.body?.cancel();
  const target = response.headers.get("location");
  throw new Error(
    target ? `${address} leads elsewhere, to ${target}` : `The server answered ${response.status} for ${address}`,
  );
}

/** Reads lines such as "version: 1.2.3". */
function parseLines(text: string): Readonly<Record<string, string>> {
  return Object.fromEntries(Array.from(text.matchAll(/^(\w+): *(.+?) *$/gm), ([, name, value]) => [name, value]));
}
