/*
 * Takes the id, the version and the least Lumaro version of an app from two JSON files in its zip
 * archive, and adds the hash and the time of the archive itself. `readEntries` gets the two texts
 * in one pass, and `readAppArchive` checks and combines them.
 */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { openPromise } from "yauzl";

export interface AppArchive {
  readonly appId: string;
  readonly version: string;
  readonly minLumaroVersion?: string;
  readonly path: string;
  /** In hexadecimal digits. */
  readonly sha256: string;
  /**
   * When the archive file was last modified, not a date that the app itself tells.
   */
  readonly releaseDate: string;
}

/**
 * The order matters: `readAppArchive` takes the parsed files apart by position.
 */
const described = ["app.config.json", "package.json"];
const maxDescription = 2 ** 20;

/** Reads what an archive says of the app in it. Throws for one that holds no app. */
export async function readAppArchive(path: string): Promise<AppArchive> {
  const texts = await readEntries(path, described);
  const [{ appId }, { version, lumaroApp }] = described.map((name) => {
    const text = texts.get(name);
    if (text === undefined) throw new Error(`${path} holds no app: it has no ${name}`);
    // `Object` turns a JSON `null` into an empty object, so that taking members from it doesn't
    // throw, and the check below reports what is missing.
    return Object(JSON.parse(text));
  });
  if (typeof appId !== "string" || typeof version !== "string")
    throw new Error(`${path} doesn't tell the id and the version of its app`);
  const hash = createHash("sha256");
  // Streamed, so that a large archive needn't fit into memory.
  await pipeline(createReadStream(path), hash);
  const { mtime } = await stat(path);
  const { minLumaroVersion } = Object(lumaroApp);
  return { appId, version, minLumaroVersion, path, sha256: hash.digest("hex"), releaseDate: mtime.toISOString() };
}

async function readEntries(path: string, names: readonly string[]): Promise<Map<string, string>> {
  // Nothing closes the archive by itself, so the `finally` block has to, also after an error.
  const zip = await openPromise(path, { lazyEntries: true, autoClose: false });
  const texts = new Map<string, string>();
  try {
    for await (const entry of zip.eachEntry()) {
      // Compares the whole path in the archive, so a `package.json` in a subfolder doesn't count.
      if (!names.includes(entry.fileName)) continue;
      // Refused before it is unpacked. Exactly 1,048,576 bytes are still accepted.
      if (entry.uncompressedSize > maxDescription) throw new Error(`${entry.fileName} in ${path} is too long`);
      texts.set(entry.fileName, await text(await zip.openReadStreamPromise(entry)));
    }
  } finally {
    zip.close();
  }
  return texts;
}
