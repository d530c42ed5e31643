import { findPackageJSON } from "node:module";
import { homedir, tmpdir } from "node:os";
import { dirname, join } from "node:path";

/** Where the backend finds and keeps files. */
export const KnownLocations = {
  /** Settings that come with the library, and the schemas of those that it knows. */
  get packageAssetsDir(): string {
    // The same whether it runs from its sources or bundled.
    return join(dirname(findPackageJSON(import.meta.url) ?? ""), "src", "backend", "host", "assets");
  },
  get tmpdir(): string {
    return tmpdir();
  },
} as const;

/** Where programs of this user keep what can be made again. For hosts without a folder of their own. */
export function defaultCacheDir(): string {
  const { XDG_CACHE_HOME, LOCALAPPDATA } = process.env;
  const folders: Partial<Record<NodeJS.Platform, string>> = {
    darwin: join(homedir(), "Library", "Caches"),
    win32: LOCALAPPDATA,
  };
  return join(folders[process.platform] ?? XDG_CACHE_HOME ?? join(homedir(), ".cache"), "Corvane", "Varnix");
}
