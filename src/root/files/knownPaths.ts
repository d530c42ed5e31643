import { existsSync } from "node:fs";
import { readdir, rm, rmdir } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, isAbsolute, join } from "node:path";
import { fileExists } from "./FileHandlerIO.ts";
import { getLumaroVersion, isLumaroInE2E, isPackaged } from "./getLumaroVersion.ts";
import { getProductFolder } from "./getProductFolder.ts";
import { makePrivateFolder } from "./makePrivateFolder.ts";

/** What users type, and what shortcuts start. */
export const executableName = process.platform === "win32" ? "lumaro.exe" : "lumaro";

/** Where the product keeps its files. */
export const knownPaths = {
  /** Installed extension apps, a folder each. */
  get appInstallDir(): string {
    return join(getOSAppInstallDir(), "Corvane", "Daxel Lumaro Apps");
  },
  /** Where earlier versions installed apps; still searched. */
  get oldAppInstallDir(): string {
    return join(initializeLumaroDataDirs().baseLumaroDataDir, "apps");
  },
  get appUpdateStagingDir(): string {
    return join(initializeLumaroDataDirs().versionedLumaroBaseDataDir, "appUpdates");
  },
  /** The session data of the profiles, a folder each. */
  get lumaroProfilesDir(): string {
    return join(initializeLumaroDataDirs().versionedLumaroBaseDataDir, "profiles");
  },
  /**
   * What the backends keep, for all profiles. A new major version uses the folder of the one before: models have changes that
   * are nowhere else, and two copies of a briefcase would contradict each other.
   */
  get backendCacheDir(): string {
    const folder = join(initializeLumaroDataDirs().versionedLumaroBaseDataDir, "backend");
    return existsSync(folder) ? folder : (findEarlierData("backend") ?? folder);
  },
  get tokenStorePath(): string {
    return join(initializeLumaroDataDirs().versionedLumaroBaseDataDir, "tokenStore");
  },
  get networkDiagnosticsReportPath(): string {
    return join(getOSLogDir(), "networkDiagnostics.txt");
  },
  /** Made when the installer is packaged; other builds have none. */
  get autoUpdateConfigFile(): string {
    return join(dirname(knownPaths.exeInstallPath), "resources", "app-update.yml");
  },
  get exeInstallPath(): string {
    // The running version lies in the folder "versions" beside it, wherever that was installed.
    if (isPackaged()) return join(getProductFolder(), "..", "..", executableName);
    return join(getOSAppInstallDir(), "Corvane", "Daxel Lumaro", executableName);
  },
};

/** The data folders: `baseLumaroDataDir` for all versions, the one in it for the product's major version. */
export function initializeLumaroDataDirs(): { baseLumaroDataDir: string; versionedLumaroBaseDataDir: string } {
  const baseLumaroDataDir =
    process.env.LUMARO_IN_E2E_TESTS_TEMP_DIR || join(getOsAppDataDir(), "Corvane", "Daxel Lumaro");
  const [major] = getLumaroVersion().split(".");
  return { baseLumaroDataDir, versionedLumaroBaseDataDir: join(baseLumaroDataDir, `v${major}`) };
}

/** Returns the path of a file or folder in the data of the latest earlier major version that has it. */
export function findEarlierData(name: string): string | undefined {
  // A product that runs from its sources has data of its own.
  if (!isPackaged()) return undefined;
  const { baseLumaroDataDir } = initializeLumaroDataDirs();
  for (let major = Number.parseInt(getLumaroVersion(), 10) - 1; major >= 0; major--) {
    const path = join(baseLumaroDataDir, `v${major}`, name);
    if (existsSync(path)) return path;
  }
  return undefined;
}

export function getOsAppDataDir(): string {
  return forPlatform({
    win32: () => getFolder("APPDATA", "AppData", "Roaming"),
    darwin: () => join(homedir(), "Library", "Application Support"),
    linux: () => getFolder("XDG_CONFIG_HOME", ".config"),
  });
}

/** Where programs are installed for one user. */
export function getOSAppInstallDir(): string {
  const testFolder = process.env.LUMARO_IN_E2E_TESTS_TEMP_DIR;
  if (isLumaroInE2E() && testFolder) return testFolder;
  return forPlatform({
    win32: () => join(getLocalAppData(), "Programs"),
    darwin: () => join(homedir(), "Library", "Applications"),
    linux: () => getFolder("XDG_DATA_HOME", ".local", "share"),
  });
}

/** The folder for log files, made when it is missing and can be made. */
export function getOSLogDir(): string {
  return tryMakingFolder(
    forPlatform({
      win32: () => join(getLocalAppData(), "Corvane", "Logs", "DaxelLumaro"),
      darwin: () => join(homedir(), "Library", "Logs", "DaxelLumaro"),
      linux: () => join(getStateFolder(), "DaxelLumaro", "Logs"),
    }),
  );
}

/** The folder for crash dumps, made when it is missing and can be made. */
export function getOSCrashDumpDir(): string {
  return tryMakingFolder(
    forPlatform({
      win32: () => join(getLocalAppData(), "Corvane", "Daxel Lumaro", "Crashpad"),
      darwin: () => join(homedir(), "Library", "Logs", "DiagnosticReports", "DaxelLumaro"),
      linux: () => join(getStateFolder(), "DaxelLumaro", "Crashpad"),
    }),
  );
}

/** Removes a folder in which nothing but ".DS_Store" lies. Returns whether it did. */
export async function removeDirectoryIfContainsOnlyIgnorableEntries(directoryPath: string): Promise<boolean> {
  if (!(await fileExists(directoryPath))) return false;
  await rm(join(directoryPath, ".DS_Store"), { recursive: true, force: true }).catch(() => {});
  if ((await readdir(directoryPath)).length > 0) return false;
  await rmdir(directoryPath);
  return true;
}

/** The host also runs where it can't write reports, as in a folder that the administrator has made. */
function tryMakingFolder(path: string): string {
  try {
    return makePrivateFolder(path);
  } catch {
    return path;
  }
}

function forPlatform(folders: { win32(): string; darwin(): string; linux(): string }): string {
  const { platform } = process;
  if (platform !== "win32" && platform !== "darwin" && platform !== "linux") throw new Error("Unsupported platform");
  return folders[platform]();
}

function getLocalAppData(): string {
  return getFolder("LOCALAPPDATA", "AppData", "Local");
}

function getStateFolder(): string {
  return getFolder("XDG_STATE_HOME", ".local", "state");
}

/** The folder that the variable names, or its usual place in the home folder. A relative path names none. */
function getFolder(variable: string, ...usualPlace: string[]): string {
  const folder = process.env[variable];
  return folder && isAbsolute(folder) ? folder : join(homedir(), ...usualPlace);
}
