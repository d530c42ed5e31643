import semver from "semver";
import { isRecord } from "#core/json/isRecord.ts";

/** JSON that newer programs may write in another shape: older ones refuse what they can't understand. */
export interface VersionedJson<T extends object> {
  readonly version: string;
  readonly data: T;
}

/** The versions that this program writes. */
export const TEXT_ANNOTATION_JSON_VERSION = "1.0.0";
export const TEXT_STYLE_SETTINGS_JSON_VERSION = "1.0.0";

/**
 * Reads a stored text; `undefined` for one that is no JSON. Throws for what isn't versioned, and for newer versions.
 * @param migrate turns what an older version wrote into data of today's shape
 */
export function validateAndMigrateVersionedJSON<T extends object>(
  text: string | null | undefined,
  currentVersion: string,
  migrate: (old: VersionedJson<object>) => T,
): VersionedJson<T> | undefined {
  const json = tryParse(text);
  if (json === undefined) return undefined;
  const { version, data } = isRecord(json) ? json : {};
  if (typeof version !== "string" || !semver.valid(version)) throw new Error("JSON version is missing or invalid.");
  if (typeof data !== "object" || data === null) throw new Error("JSON data is missing or invalid.");
  if (semver.gt(version, currentVersion))
    throw new Error(
      `JSON version ${version} is newer than supported version ${currentVersion}. Application update required to understand data.`,
    );
  if (semver.lt(version, currentVersion)) return { version: currentVersion, data: migrate({ version, data }) };
  return { version, data: data as T };
}

function tryParse(text: string | null | undefined): unknown {
  try {
    return text === undefined || text === null ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
}
