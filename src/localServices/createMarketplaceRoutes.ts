/*
 * Offers apps from zip archives that lie in folders on disk. `AppArchives` goes through the
 * folders at each request, but parses a file again only when its path, size or time has changed.
 * One set of routes searches the archives, lists their versions and keeps deprecation marks in the
 * database. The other sends the bytes of an archive, which it finds by the hash that the version
 * records put into their download address.
 */
import { existsSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { rcompare, valid } from "semver";
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import { Logger } from "#core/logging/Logger.ts";
import { sendFile } from "./createModelRoutes.ts";
import { logCategory, type PublicCall, type Routes, readJson, ServiceError } from "./createRequestListener.ts";
import { type AppArchive, readAppArchive } from "./readAppArchive.ts";

/** Knows the archives in some folders. One that is put there is offered at once. */
export class AppArchives {
  private readonly folders: readonly string[];
  /** Keyed by path, size and time of the file. */
  private readonly known = new Map<string, Promise<AppArchive | undefined>>();

  constructor(folders: readonly string[]) {
    this.folders = folders;
  }

  async list(): Promise<AppArchive[]> {
    // A folder that doesn't exist counts as empty, since `readdirSync` would throw. Subfolders
    // aren't searched.
    const paths = this.folders
      .filter((folder) => existsSync(folder))
      .flatMap((folder) => readdirSync(folder).map((name) => join(folder, name)))
      .filter((path) => path.endsWith(".zip"));
    const archives = await Promise.all(paths.map((path) => this.read(path)));
    // Archives that couldn't be read are `undefined` here. Versions that semver can't parse must
    // go too, because `rcompare` would throw on them later and spoil the whole list.
    return archives.filter((archive) => archive !== undefined).filter(({ version }) => valid(version) !== null);
  }

  private read(path: string): Promise<AppArchive | undefined> {
    const { size, mtimeMs } = statSync(path);
    // A failed reading is kept under its key like a good one. An archive that was still being
    // copied gets another key as it grows, and so is tried again.
    const key = `${path} ${size} ${mtimeMs}`;
    const reading =
      this.known.get(key) ??
      readAppArchive(path).catch((error: unknown) => {
        // It may still be on its way here. The others are offered.
        Logger.logWarning(logCategory, "An archive in the marketplace can't be read", { path, error });
        return undefined;
      });
    // Keeps the promise and not its result, so that requests that come while an archive is being
    // read share that one reading.
    this.known.set(key, reading);
    return reading;
  }
}

/** Apps to install, each under its id. */
export function createMarketplaceRoutes(db: StateDb, archives: AppArchives, origin: string): Routes {
  const isDeprecated = ({ appId, version }: AppArchive) =>
    db.readRow("SELECT 1 FROM deprecated WHERE appId=? AND version=?", appId, version) !== undefined;
  const toRecord = (archive: AppArchive) => ({
    version: archive.version,
    displayVersion: archive.version,
    deprecated: isDeprecated(archive),
    archiveFile: { downloadUrl: `${origin}/archives/${archive.sha256}`, checksum: { sha256: archive.sha256 } },
    minLumaroVersion: archive.minLumaroVersion ?? null,
    releaseDate: archive.releaseDate,
    releaseNotesUrl: null,
  });
  /** The newest one first. */
  const listVersions = async (id: string) => {
    // `filter` makes a new array, so sorting it in place below changes nothing for others. The
    // order is that of semver, not of text: 1.10.0 comes before 1.9.0.
    const own = (await archives.list()).filter(({ appId }) => appId.toLowerCase() === id.toLowerCase());
    if (own.length === 0) throw new ServiceError(404, "ExtensionNotFound", "There is no such app");
    return own.sort((a, b) => rcompare(a.version, b.version));
  };
  const find = async ({ id, version }: Readonly<Record<string, string>>) => {
    const versions = await listVersions(id);
    // If 2.1.0 is deprecated and 2.0.0 isn't, "latest" gives 2.0.0. If all are deprecated, it
    // gives the newest one. `versions[0]` exists, as `listVersions` throws when there is none.
    const found =
      version === "latest"
        ? (versions.find((archive) => !isDeprecated(archive)) ?? versions[0])
        : versions.find((archive) => archive.version === version);
    if (!found) throw new ServiceError(404, "VersionNotFound", "The app has no such version");
    return found;
  };
  return {
    async "GET /marketplace"({ query }) {
      const text = query.get("search")?.toLowerCase() ?? "";
      const ids = new Set((await archives.list()).map(({ appId }) => appId));
      // The set has left one entry for an app with several versions. Without a search text each id
      // matches, since every text includes the empty one.
      const found = [...ids].filter((id) => id.toLowerCase().includes(text));
      // The exact name first.
      found.sort((a, b) => Number(b.toLowerCase() === text) - Number(a.toLowerCase() === text) || a.localeCompare(b));
      return { extensions: found.map((id) => ({ id, name: id })) };
    },
    "GET /marketplace/{id}/versions": async ({ params }) => ({
      versions: (await listVersions(params.id)).map(toRecord),
    }),
    "GET /marketplace/{id}/versions/{version}": async ({ params }) => ({ version: toRecord(await find(params)) }),
    async "PATCH /marketplace/{id}/versions/{version}"({ request, params }) {
      const archive = await find(params);
      const { deprecated } = await readJson(request);
      // Both statements take the same two values in the same order, so one call can run either.
      // The values come from the archive and not from the address, where the id may have other
      // capitals and the version may be "latest".
      const sql = deprecated
        ? "INSERT OR IGNORE INTO deprecated(appId,version) VALUES(?,?)"
        : "DELETE FROM deprecated WHERE appId=? AND version=?";
      db.write("can't mark a version", sql, archive.appId, archive.version);
      return { version: toRecord(archive) };
    },
  };
}

/** Archives are downloaded without a token. */
export function createArchiveRoutes(archives: AppArchives): Routes<PublicCall> {
  return {
    async "GET /archives/{sha256}"({ request, response, params }) {
      const archive = (await archives.list()).find(({ sha256 }) => sha256 === params.sha256);
      if (!archive) throw new ServiceError(404, "ArchiveNotFound", "There is no such archive");
      // Understands only a range with an open end: "bytes=500-" sends all from byte 500 on. With
      // any other range, or none, `start` is `undefined` and the whole file is sent.
      const [, start] = /^bytes=(\d+)-$/.exec(request.headers.range ?? "") ?? [];
      await sendFile(response, archive.path, false, Number(start ?? 0));
    },
  };
}
