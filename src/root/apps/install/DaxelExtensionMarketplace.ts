import { readdir, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { gt, lt, rcompare, valid } from "semver";
import { DaxelExtensionService, type ExtensionVersion } from "#clients/marketplace/DaxelExtensionService.ts";
import type { Send } from "#clients/request/Send.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FileHandlerError } from "#root/files/FileHandlerError.ts";
import { FileHandlerIO } from "#root/files/FileHandlerIO.ts";
import { withFileLock } from "#root/files/withFileLock.ts";
import { assertValidAppId } from "./appDetails.ts";
import { findLocalVersion } from "./InstalledApps.ts";

/** A published version of an app. */
export interface ExtensionVersionInfo extends ExtensionVersion {
  readonly appId: string;
}

export interface DownloadedApp {
  readonly updateNeeded: true;
  readonly downloadPath: string;
  readonly versionInfo: ExtensionVersionInfo;
}

/** Finds and downloads versions of apps that work with this host. */
export class DaxelExtensionMarketplace extends DaxelExtensionService {
  private readonly targetLumaroVersion: string;

  constructor(send: Send, targetLumaroVersion: string) {
    super(send);
    this.targetLumaroVersion = targetLumaroVersion;
  }

  /** The version that an installed app should be updated to; false when there is none, or nobody can tell. */
  async queryUpdateVersion(accessToken: string, appId: string): Promise<ExtensionVersionInfo | false> {
    try {
      const extensionId = await this.findExtensionIdByName(accessToken, appId);
      if (!extensionId) return false;
      return await this.getLatestVersionInfo(accessToken, extensionId, appId, await findLocalVersion(appId));
    } catch (error) {
      logFailure(`Failed to query update version for app '${appId}'`, error);
      return false;
    }
  }

  /** Saves the archive of a version in a folder, and returns its path. */
  async downloadVersion(
    { appId, version, archiveFile }: ExtensionVersionInfo,
    destination: string,
    retries = 1,
  ): Promise<string> {
    assertValidAppId(appId);
    await removeStaleStagingEntries(destination, appId);
    const path = join(destination, getArchiveName(appId, version));
    await downloadVersionArchive(archiveFile.downloadUrl, path, archiveFile.checksum.sha256, retries);
    return path;
  }

  /** Downloads the latest version of an app unless it is installed. `name` may have any letter case. */
  async downloadLatestIfAvailable(
    accessToken: string,
    name: string,
    destination: string,
    overwrite = false,
    ignoreLumaroCompatibility = false,
    retries = 1,
  ): Promise<DownloadedApp | { readonly updateNeeded: false }> {
    const extension = await this.findExtension(accessToken, name);
    if (!extension) {
      const marketplace = process.env.VRNX_URL_PREFIX?.includes("qa-") ? "QA Marketplace" : "Marketplace";
      throw new Error(`App with name '${name}' not found in the Daxel Lumaro ${marketplace}.`);
    }
    const { id, name: appId } = extension;
    const installedVersion = overwrite ? undefined : await findLocalVersion(appId);
    const versionInfo = await this.getLatestVersionInfo(
      accessToken,
      id,
      appId,
      installedVersion,
      ignoreLumaroCompatibility,
    );
    if (!versionInfo) return { updateNeeded: false };
    return {
      updateNeeded: true,
      downloadPath: await this.downloadVersion(versionInfo, destination, retries),
      versionInfo,
    };
  }

  /** True only when the marketplace says so. */
  async isAppVersionDeprecated(
    accessToken: string,
    appId: string,
    version: string,
    extensionId?: string,
  ): Promise<boolean> {
    const skip = (what: string) =>
      Logger.logInfo(LogCategory.Common, `${what} is not published in extension service, skipping deprecation checks.`);
    try {
      const id = extensionId ?? (await this.findExtensionIdByName(accessToken, appId));
      if (!id) {
        skip(appId);
        return false;
      }
      const published = await this.getVersion(accessToken, id, version);
      if (!published) skip(`${appId} v${version}`);
      return published?.version.deprecated ?? false;
    } catch (error) {
      logFailure(`Failed to check if version '${version}' of app '${appId}' is deprecated`, error);
      return false;
    }
  }

  async doesAppIdExist(accessToken: string, appId: string): Promise<boolean> {
    return (await this.findExtensionIdByName(accessToken, appId)) !== undefined;
  }

  /**
   * The latest version that isn't deprecated and works with this host; false when the installed one is as new. A deprecated
   * version that is installed is replaced by an older one, too.
   */
  async getLatestVersionInfo(
    accessToken: string,
    extensionId: string,
    appId: string,
    installedVersion: string | undefined,
    ignoreLumaroCompatibility = false,
  ): Promise<ExtensionVersionInfo | false> {
    const versions = await this.getVersions(accessToken, extensionId);
    const isCompatible = ({ minLumaroVersion }: ExtensionVersion) =>
      ignoreLumaroCompatibility || !minLumaroVersion || !lt(this.targetLumaroVersion, minLumaroVersion);
    const [latest] = versions
      .filter((version) => valid(version.version) && !version.deprecated && isCompatible(version))
      .sort((a, b) => rcompare(a.version, b.version));
    if (!latest) return false;
    const isLeft = versions.some(({ version, deprecated }) => deprecated && version === installedVersion);
    const isNeeded = !installedVersion || gt(latest.version, installedVersion) || isLeft;
    return isNeeded && { ...latest, appId };
  }
}

export function getArchiveName(appId: string, version: string): string {
  return `${appId}-${version}.zip`;
}

/** A download takes less. Others may be under way, of other profiles. */
const stagedMs = 24 * 3600 * 1000;

/** Removes what processes have left of an app's archives that were killed before they had installed them. */
async function removeStaleStagingEntries(folder: string, appId: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  // While they are written, their names begin with a dot.
  const left = names.filter((name) => name.replace(/^\./, "").startsWith(`${appId}-`));
  await Promise.all(
    left.map(async (name) => {
      const path = join(folder, name);
      try {
        if (Date.now() - (await stat(path)).mtimeMs > stagedMs) await rm(path, { recursive: true, force: true });
      } catch (error) {
        const message = `Could not remove stale copy of '${appId}' left behind by an update`;
        Logger.logWarning(LogCategory.Common, message, { path, error: CorvaneError.getErrorMessage(error) });
      }
    }),
  );
}

/** Ends a download of which nothing comes for so long: connections can die without a word. */
const silenceMs = 30_000;

async function fetchFile(url: string, headers: Record<string, string>): Promise<Response> {
  const controller = new AbortController();
  const end = () => controller.abort(new Error(`Nothing has come from ${new URL(url).host} for ${silenceMs / 1000} s`));
  const timer = setTimeout(end, silenceMs).unref();
  const response = await fetch(url, { headers, signal: controller.signal });
  const noteLife = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, controller) {
      timer.refresh();
      controller.enqueue(piece);
    },
    flush: () => clearTimeout(timer),
  });
  return new Response(response.body?.pipeThrough(noteLife), response);
}

/** How long one profile waits for another that downloads the same. */
const patienceMs = 30 * 60_000;

/** What breaks off is tried again, but not what arrives with another checksum. The next run goes on with what has come. */
async function downloadVersionArchive(url: string, path: string, sha256: string, retries: number): Promise<void> {
  // No other archive is taken for it.
  const part = join(dirname(path), `.${basename(path)}.${sha256.slice(0, 32)}.part`);
  const onLost = (message: string, error: unknown) => logFailure(message, error);
  await withFileLock(part, { patienceMs, onLost }, async () => {
    for (let attempt = 0; ; attempt++) {
      const size = await stat(part).then(
        (stats) => stats.size,
        () => 0,
      );
      try {
        // The address needs no token, and gets none.
        const response = await fetchFile(url, size > 0 ? { range: `bytes=${size}-` } : {});
        // The part may be all of it: nothing follows then, and it is reloaded.
        if (response.status === 416) await rm(part, { force: true });
        if (!response.ok) throw new Error(`The archive can't be downloaded: the server answered ${response.status}`);
        await FileHandlerIO.handleDownloadWithChecksum(response, path, sha256, "sha256", part);
        return;
      } catch (error) {
        if (attempt >= retries || FileHandlerError.isError(error, "file-checksum-mismatch-error")) throw error;
      }
    }
  });
}

function logFailure(message: string, cause: unknown): void {
  Logger.logError(LogCategory.Common, message, { cause: CorvaneError.getErrorMessage(cause) });
}
