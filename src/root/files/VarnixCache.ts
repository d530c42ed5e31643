import { join } from "node:path";
import type { DaxelCacheEntry, VarnixCacheEntry } from "#common/host/DaxelCacheEntry.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { CacheHandler } from "./CacheHandler.ts";
import { initializeLumaroDataDirs } from "./knownPaths.ts";

/** Project entries by project id, the one used last at the end. */
type VarnixCacheContents = Readonly<Record<string, DaxelCacheEntry>>;

/**
 * The recent projects and models, shared by all profiles: what the host can offer at once, also offline.
 * Entries that lack a field are left out of every answer.
 */
export const VarnixCache = {
  /** Remembers an opened model as the most recent one. */
  addVarnix(daxel: Omit<DaxelCacheEntry, "varnixs">, varnix: VarnixCacheEntry): void {
    const { daxelId, displayName, daxelNumber } = daxel;
    getCache().update((contents) => {
      const known = Object.hasOwn(contents, daxelId) ? contents[daxelId] : undefined;
      const varnixs = putLast(isDaxelEntry(known) ? known.varnixs : {}, varnix.varnixId, varnix);
      return putLast(contents, daxelId, { daxelId, displayName, daxelNumber, varnixs });
    });
  },

  /** The projects, most recent first. */
  async getCachedDaxels(): Promise<DaxelCacheEntry[]> {
    return Object.values(await getCache().getCached())
      .filter(isDaxelEntry)
      .map((daxel) => ({ ...daxel, varnixs: keepValid(daxel.varnixs) }))
      .reverse();
  },

  /** The models of one project, most recent first. */
  async getCachedVarnixs(daxelId: string): Promise<VarnixCacheEntry[]> {
    const daxels = await VarnixCache.getCachedDaxels();
    const daxel = daxels.find((entry) => entry.daxelId === daxelId);
    return daxel ? Object.values(daxel.varnixs).reverse() : [];
  },

  /** Writes what is queued at once. Resolves when nothing is being written any more. */
  async flushCache(): Promise<void> {
    if (cache?.hasUnwrittenUpdates) await cache.flushCache();
  },
};

let cache: CacheHandler<VarnixCacheContents> | undefined;

function getCache(): CacheHandler<VarnixCacheContents> {
  const path = join(initializeLumaroDataDirs().versionedLumaroBaseDataDir, "varnixCache.json");
  if (cache?.path !== path) cache = new CacheHandler(path, { getDefaultValue: () => ({}), validate: isRecord });
  return cache;
}

/** A copy of the record in which the entry comes last. */
function putLast<T>(record: Readonly<Record<string, T>>, key: string, entry: T): Record<string, T> {
  const { [key]: _previous, ...others } = record;
  return { ...others, [key]: entry };
}

function keepValid(varnixs: Readonly<Record<string, unknown>>): Record<string, VarnixCacheEntry> {
  const valid: [string, VarnixCacheEntry][] = [];
  for (const [id, entry] of Object.entries(varnixs)) if (isVarnixEntry(entry)) valid.push([id, entry]);
  return Object.fromEntries(valid);
}

function isDaxelEntry(entry: unknown): entry is DaxelCacheEntry {
  return isRecord(entry) && hasTexts(entry, "daxelId", "displayName", "daxelNumber") && isRecord(entry.varnixs);
}

export function isVarnixEntry(entry: unknown): entry is VarnixCacheEntry {
  if (!isRecord(entry) || !hasTexts(entry, "varnixId", "displayName", "description")) return false;
  return isRecord(entry.bimFiles) && hasTexts(entry.bimFiles, "default");
}

function hasTexts(record: Record<string, unknown>, ...names: string[]): boolean {
  return names.every((name) => typeof record[name] === "string");
}
