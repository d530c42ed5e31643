import { join } from "node:path";
import { hostState } from "#backend/state/hostState.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { type NativeCloudCache, VarnixNative } from "#native/VarnixNative.ts";

export interface GetCacheProps {
  readonly cacheName: string;
  /** A folder of the profile, unless given. */
  readonly cacheDir?: string;
  /** A number with a unit letter, such as "50G". */
  readonly cacheSize?: string;
}

const caches = new Map<string, NativeCloudCache>();

/** The caches of this process, by name. */
export const CloudCaches = {
  /** The cache of this name, made when it is missing. Fails as busy when another process uses its folder. */
  getCache({ cacheName, cacheDir, cacheSize }: GetCacheProps): NativeCloudCache {
    let cache = caches.get(cacheName);
    if (cache) return cache;
    if (!cacheDir && !hostState.configuration)
      throw new VarnixError(VarnixStatus.BadRequest, `Cache "${cacheName}" has no folder: the host doesn't run`);
    const rootDir = cacheDir ?? join(hostState.profileDir, "CloudCaches", cacheName);
    cache = new VarnixNative.CloudCache({ name: cacheName, rootDir, cacheSize });
    caches.set(cacheName, cache);
    return cache;
  },

  /** Forgets a cache and returns it. The caller destroys it. */
  dropCache(cacheName: string): NativeCloudCache | undefined {
    const cache = caches.get(cacheName);
    caches.delete(cacheName);
    return cache;
  },

  destroy(): void {
    for (const cache of caches.values()) cache.destroy();
    caches.clear();
  },
} as const;
