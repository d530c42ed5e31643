import { major, rcompare, valid } from "semver";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getLumaroVersion, isPackaged } from "#root/files/getLumaroVersion.ts";
import { getMembers, readSharedState, updateSharedState } from "#root/settings/SharedState.ts";

/** Which versions of the product were in use on this machine, and which ones people have left again. */
export interface RollbackInfo {
  readonly latestVersion?: string;
  /** The newest first, with the time of the first start in milliseconds since 1970. */
  readonly versions?: Readonly<Record<string, { readonly dateInstalled?: number }>>;
  /** Versions that aren't offered again, unless somebody asks for one. */
  readonly blacklistedVersions?: { readonly lumaro?: Readonly<Record<string, true>> };
}

const entry = "rollback";
/** How long people can go back to a version after it was installed. */
const keptMs = 180 * 24 * 3600 * 1000;

/** All profiles share these records: each change begins with what the file has at that moment. */
export const RollbackUtils = {
  async readRollbackInfo(): Promise<RollbackInfo> {
    return getMembers((await readSharedState())?.[entry]);
  },

  async getBlacklistedVersions(): Promise<string[]> {
    return Object.keys(getMembers((await RollbackUtils.readRollbackInfo()).blacklistedVersions?.lumaro));
  },

  async isVersionBlacklisted(version: string): Promise<boolean> {
    return (await RollbackUtils.getBlacklistedVersions()).includes(version);
  },

  /** Whether the host can go back to a version: others keep their data in folders of their own. */
  isVersionSupported(version: string): boolean {
    return valid(version) !== null && major(version) === major(getLumaroVersion());
  },

  /** Records that the running version is in use. If it was left before, somebody has chosen it again. */
  async saveCurrentInstallation(): Promise<void> {
    if (!isPackaged()) return;
    const version = getLumaroVersion();
    await update(({ versions, blacklistedVersions, ...others }) => {
      const { [version]: wasLeft, ...left } = getMembers(blacklistedVersions?.lumaro) as Record<string, true>;
      if (wasLeft) {
        const message = `Version used for update (${version}) was previously blacklisted, but the user chose to update anyways`;
        Logger.logInfo(LogCategory.Root, message);
      }
      const known = versions?.[version] ?? { dateInstalled: Date.now() };
      return {
        ...others,
        latestVersion: version,
        versions: sortVersions(cleanupOldVersions({ ...versions, [version]: known })),
        blacklistedVersions: { lumaro: left },
      };
    });
  },

  /** Stops offering a version: the user leaves it, or it doesn't start. */
  async blacklistVersion(version: string): Promise<void> {
    await update(({ latestVersion, versions = {}, blacklistedVersions }) => {
      const { [version]: _, ...remaining } = versions;
      return {
        latestVersion: latestVersion === version ? Object.keys(remaining)[0] : latestVersion,
        versions: remaining,
        blacklistedVersions: { lumaro: { ...blacklistedVersions?.lumaro, [version]: true } },
      };
    });
  },
};

/** Never rejects: without the records the host runs too. */
async function update(change: (rollback: RollbackInfo) => RollbackInfo): Promise<void> {
  try {
    await updateSharedState((state) => ({ ...state, [entry]: change(getMembers(state[entry])) }));
  } catch (error) {
    const details = { error: CorvaneError.getErrorMessage(error) };
    Logger.logError(LogCategory.Root, "Unable to write the rollback records", details);
  }
}

type Versions = NonNullable<RollbackInfo["versions"]>;

function sortVersions(versions: Versions): Versions {
  return Object.fromEntries(Object.entries(versions).sort(([a], [b]) => rcompare(a, b)));
}

function cleanupOldVersions(versions: Versions): Versions {
  const isKept = ([version, { dateInstalled }]: [string, Versions[string]]) =>
    RollbackUtils.isVersionSupported(version) && (!dateInstalled || dateInstalled >= Date.now() - keptMs);
  return Object.fromEntries(Object.entries(versions).filter((known) => isRecord(known[1]) && isKept(known)));
}
