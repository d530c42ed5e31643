import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { createReadStream, createWriteStream } from "node:fs";
import { mkdir, readdir, readFile, rename, rm, stat, statfs } from "node:fs/promises";
import { dirname, join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { promisify } from "node:util";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getInstalledVersions, getVersionFolder } from "#root/files/installedVersions.ts";
import { withFileLock } from "#root/files/withFileLock.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { type LatestVersion, request } from "./updateFeed.ts";

/** How long one profile waits for another that downloads the same. */
const patienceMs = 30 * 60_000;
/** How much must be free for each byte of an archive: it is there beside its contents for a while, and people go on working. */
const freeBytesPerByte = 8;

/**
 * Downloads a version and puts it beside the others. It has its place only once it is whole: a process that is killed before
 * leaves nothing but a part of the archive, with which the next one goes on.
 */
export async function installVersion(
  feedUrl: string,
  latest: LatestVersion,
  onProgress: (bytes: number) => void,
): Promise<void> {
  const folder = getVersionFolder(latest.version);
  const staging = join(dirname(folder), ".staging");
  const onLost = (message: string, error: unknown) => Logger.logWarning(LogCategory.Root, message, { error });
  await withFileLock(staging, { patienceMs, onLost }, async () => {
    // Another profile may have been quicker.
    if (getInstalledVersions().includes(latest.version)) return;
    await mkdir(staging, { recursive: true });
    // An archive that was begun is recognized by this name, and no other one is taken for it.
    const archiveName = latest.sha512.slice(0, 32);
    for (const name of await readdir(staging))
      if (name !== archiveName) await rm(join(staging, name), { recursive: true, force: true });
    const archive = join(staging, archiveName);
    await expectFreeSpace(staging, latest);
    onProgress(0);
    await download(`${feedUrl}/${latest.file}`, archive, latest, onProgress);
    try {
      const unpacked = join(staging, latest.version);
      await unpack(archive, unpacked, latest.version);
      await rename(unpacked, folder);
    } finally {
      await rm(staging, { recursive: true, force: true });
    }
    Logger.logInfo(LogCategory.Root, `Version ${latest.version} is in place`);
  });
}

/** Says how much room a version needs on the disk. */
export class NoRoomError extends Error {}

/** Fails when people would have no room for their work. Then a part of an archive doesn't stay in the folder either. */
async function expectFreeSpace(folder: string, { version, size }: LatestVersion): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  const [free, needed] = [bavail * bsize, size * freeBytesPerByte].map((bytes) => Math.ceil(bytes / 1e6));
  if (free >= needed) return;
  await rm(folder, { recursive: true, force: true });
  throw new NoRoomError(RootLocalization.translate("appUpdates.noRoom", { version, needed, free }));
}

async function unpack(archive: string, folder: string, expectedVersion: string): Promise<void> {
  await mkdir(folder);
  await promisify(execFile)("tar", ["-xzf", archive, "-C", folder, "--strip-components=1", "--no-same-owner"]);
  const { version } = JSON.parse(await readFile(join(folder, "package.json"), "utf8"));
  if (version !== expectedVersion)
    throw new Error(`The archive of version ${expectedVersion} holds version ${version}`);
}

/** Goes on with what an earlier run has left. A file with other bytes than it should have doesn't stay. */
async function download(
  address: string,
  path: string,
  { size, sha512 }: LatestVersion,
  onProgress: (bytes: number) => void,
): Promise<void> {
  let bytes = await stat(path).then(
    (stats) => (stats.size > size ? 0 : stats.size),
    () => 0,
  );
  if (bytes < size) {
    const response = await request(address, bytes > 0 ? { headers: { Range: `bytes=${bytes}-` } } : {});
    if (response.status !== 206) bytes = 0;
    await pipeline(
      response.body ? Readable.fromWeb(response.body) : Readable.from([]),
      async function* (chunks: AsyncIterable<Uint8Array>) {
        for await (const chunk of chunks) {
          bytes += chunk.length;
          if (bytes > size) throw new Error(`${address} is larger than it should be`);
          onProgress(bytes);
          yield chunk;
        }
      },
      createWriteStream(path, { flags: bytes > 0 ? "a" : "w", flush: true }),
    ).catch((error: unknown) => {
      // The only word that a response has for a lost connection.
      if (!(error instanceof TypeError && error.message === "terminated")) throw error;
      throw new Error(`The connection to ${address} broke off after ${bytes} of ${size} bytes`, { cause: error });
    });
  }
  const hash = createHash("sha512");
  await pipeline(createReadStream(path), hash);
  if (hash.digest("hex") === sha512) return;
  await rm(path, { force: true });
  throw new Error(`${address} doesn't have the bytes that its signed checksum names`);
}
