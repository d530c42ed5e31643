import { existsSync, readFileSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getIconFileForPlatform, resolveAppInstallationDirectory } from "#root/apps/appPaths.ts";
import { resolveEnglishAppTitle } from "#root/apps/createAppResources.ts";
import { FileHandlerIO } from "#root/files/FileHandlerIO.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";
import { getOSAppInstallDir, knownPaths } from "#root/files/knownPaths.ts";

export interface ShortcutOptions {
  /** What the shortcut starts, with the arguments after it. */
  readonly filePath: string;
  readonly arguments: readonly string[];
  readonly name: string;
  readonly icon: string;
  readonly outputPath: string;
}

const shortcutTypes = ["desktop", "startMenu"] as const;
export type ShortcutType = (typeof shortcutTypes)[number];

/** Lets people start an app from their desktop and from the menu of applications. A failure is only logged. */
export async function createDesktopShortcut(appId: string): Promise<void> {
  if (process.platform !== "linux") {
    // The others keep theirs in forms that only the system's own libraries write.
    Logger.logError(LogCategory.NodeCommon, "Unsupported platform", { platform: process.platform });
    return;
  }
  for (const shortcutType of shortcutTypes) await writeShortcut(appId, shortcutType);
}

/** Removes what lets people start an app without the host's own window. */
export async function removeDesktopShortcut(appId: string): Promise<void> {
  for (const shortcutType of shortcutTypes)
    await rm(join(getShortcutsDirectory(shortcutType), getShortcutName(appId)), { force: true });
}

/** Writes those shortcuts again that installed apps have: another version may make them in another way. Never rejects. */
export async function migrateShortcuts(): Promise<void> {
  if (process.platform !== "linux") return;
  Logger.logTrace(LogCategory.Root, "Recreating shortcuts");
  for (const shortcutType of shortcutTypes) {
    const names = await readdir(getShortcutsDirectory(shortcutType)).catch(() => []);
    for (const name of names) {
      const [, appId] = /^lumaro-(.+)\.desktop$/.exec(name) ?? [];
      if (appId && resolveAppInstallationDirectory(appId)) await writeShortcut(appId, shortcutType);
    }
  }
}

async function writeShortcut(appId: string, shortcutType: ShortcutType): Promise<void> {
  try {
    const options = buildShortcutOptions(appId, shortcutType);
    const path = join(options.outputPath, getShortcutName(appId));
    await FileHandlerIO.writeFile(path, createDesktopEntry(options), "utf8", 0o700);
  } catch (error) {
    const details = { error: CorvaneError.getErrorMessage(error), appid: appId, shortcutType };
    Logger.logError(LogCategory.NodeCommon, "Unable to create shortcut", details);
  }
}

function buildShortcutOptions(appId: string, shortcutType: ShortcutType): ShortcutOptions {
  return {
    filePath: knownPaths.exeInstallPath,
    arguments: ["apps", "run", appId],
    name: resolveEnglishAppTitle(appId),
    // Through the link: the shortcut outlives the version.
    icon: getFullIconPath(join(knownPaths.appInstallDir, appId)),
    outputPath: getShortcutsDirectory(shortcutType),
  };
}

function getShortcutName(appId: string): string {
  return `lumaro-${appId}.desktop`;
}

function getShortcutsDirectory(shortcutType: ShortcutType): string {
  if (shortcutType === "startMenu") return join(getOSAppInstallDir(), "applications");
  return process.env.XDG_DESKTOP_DIR || readDesktopFolder() || join(homedir(), "Desktop");
}

/** Where the system is set to another language, the folder has another name, which this file keeps. */
function readDesktopFolder(): string | undefined {
  const path = join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "user-dirs.dirs");
  const lines = existsSync(path) ? readFileSync(path, "utf8") : "";
  return /^XDG_DESKTOP_DIR="(.+)"$/m.exec(lines)?.[1].replace("$HOME", () => homedir());
}

/** The app's own icon, else that of the product. */
function getFullIconPath(appInstallDir: string): string {
  const path = join(appInstallDir, getIconFileForPlatform());
  if (existsSync(path)) return path;
  Logger.logWarning(LogCategory.Common, `Icon file not found at ${path}`);
  return join(getProductFolder(), "src", "root", "windows", "lumaro.png");
}

/** The file that desktops on Linux read. A line break in a value would add a line of the app's own. */
function createDesktopEntry({ filePath, arguments: args, name, icon }: ShortcutOptions): string {
  const escapeValue = (value: string) =>
    value.replaceAll("\\", "\\\\").replaceAll("\n", "\\n").replaceAll("\r", "\\r").replaceAll("\t", "\\t");
  const quote = (argument: string) => `"${argument.replace(/["`$\\]/g, "\\$&").replaceAll("%", "%%")}"`;
  return [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${escapeValue(name)}`,
    `Exec=${escapeValue([filePath, ...args].map(quote).join(" "))}`,
    `Icon=${escapeValue(icon)}`,
    "",
  ].join("\n");
}
