/*
 * Carries out the install command from the argument to the exit code. The argument is first
 * resolved against the disk: an existing .zip is installed as a file after a question, and a bare
 * name that isn't on the disk goes to the marketplace. Both ways meet in one install step, whose
 * result feeds the telemetry and the optional shortcut. A way that ends without installing yields
 * `undefined`, which still counts as success, while anything thrown is reported and ends the
 * process with 1.
 */
import { existsSync } from "node:fs";
import { rm, stat } from "node:fs/promises";
import { basename, extname, resolve } from "node:path";
import { createInterface } from "node:readline/promises";
import { type AppDetails, getAppDetailsFromZip } from "#root/apps/install/appDetails.ts";
import { createDesktopShortcut } from "#root/apps/install/createDesktopShortcut.ts";
import type { DaxelExtensionMarketplace } from "#root/apps/install/DaxelExtensionMarketplace.ts";
import { InstalledApps, type InstallOptions, type InstallResult } from "#root/apps/install/InstalledApps.ts";
import { postInstallTelemetry } from "#root/apps/install/postInstallTelemetry.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { hasDisplay } from "#root/HostShell.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { QuitHandler } from "#root/quit/QuitHandler.ts";
import { logCLIException, logCLIMessage } from "./cliOutput.ts";
import { showCommandDialog } from "./showCommandDialog.ts";

export interface InstallCommandOptions {
  readonly overwrite: boolean;
  readonly shortcut: boolean;
  readonly ignoreLumaroCompatibility: boolean;
}

/** With the token of the person who has signed in, who may have been asked to. */
export interface MarketplaceAccess {
  readonly marketplace: DaxelExtensionMarketplace;
  readonly accessToken: string;
}

/** The buttons of the dialog that asks before an app is installed. */
const InstallAppDialogButtons = { Install: 0, Cancel: 1 } as const;

/** Installs an app from a file, or by its id from the marketplace. The exit code is 1 when that fails. */
export async function runInstallCommand(
  appPathOrId: string,
  options: InstallCommandOptions,
  openMarketplace: () => Promise<MarketplaceAccess>,
): Promise<void> {
  try {
    const { absolutePath, fileExists, isZipFile } = await getPathInformation(appPathOrId);
    // Folders count as existing too, so a folder is refused here, even one whose name ends in
    // .zip. The ending is compared with its case: `app.ZIP` is refused as well.
    if (fileExists && !isZipFile)
      throw new Error(`${absolutePath} is no archive of an app: its name must end with .zip`);
    // Ids have no separators: what looks like a path isn't asked of the marketplace.
    if (!fileExists && (extname(appPathOrId) === ".zip" || basename(appPathOrId) !== appPathOrId))
      throw new Error(`There is no file ${absolutePath}`);
    // Checked before anything is installed, so that a shortcut that can't work doesn't leave a
    // half-finished command behind.
    if (options.shortcut && !existsSync(knownPaths.exeInstallPath))
      throw new Error(`A shortcut starts the installed product, and there is none: ${knownPaths.exeInstallPath}`);
    // The marketplace is opened only in the second branch, so installing from a file never makes
    // anyone sign in.
    const result = fileExists
      ? await installFromFile(absolutePath, options)
      : await installFromMarketplace(appPathOrId, options, await openMarketplace());
    // There is no result when the user has declined or the latest version is already there. Both
    // skip the telemetry and the shortcut, and exit with 0.
    if (result) {
      await postInstallTelemetry(result, "command");
      if (options.shortcut) await createDesktopShortcut(result.appId);
    }
    QuitHandler.exitImmediately(0);
  } catch (error) {
    logCLIException(error);
    QuitHandler.exitImmediately(1);
  }
}

/** What a path given to the command leads to. One that leads nowhere may be the id of an app. */
export async function getPathInformation(appPath: string) {
  const absolutePath = resolve(appPath);
  try {
    const stats = await stat(absolutePath);
    const isZipFile = stats.isFile() && extname(absolutePath) === ".zip";
    return { isDirectory: stats.isDirectory(), fileExists: true, absolutePath, isZipFile };
  } catch (error) {
    // Only a missing entry may be an app's id. Other errors, such as denied access, fail the
    // command instead of sending the name to the marketplace.
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    return { isDirectory: false, fileExists: false, absolutePath, isZipFile: false };
  }
}

/** Nobody has checked a file: people are asked whether they trust it. */
async function installFromFile(from: string, options: InstallCommandOptions): Promise<InstallResult | undefined> {
  const details = await getAppDetailsFromZip(from);
  // Its result isn't needed here, but it has to come before the question: if it throws, nobody is
  // asked about an app that won't be installed.
  await InstalledApps.findReplacedVersion(details, options);
  // The details that the user has agreed to go along as `expected`.
  if (await askToInstall(details)) return install({ from, ...options, expected: details });
  logCLIMessage(RootLocalization.translateCli("cli.install.cancelled"));
  return undefined;
}

async function installFromMarketplace(
  name: string,
  { overwrite, ignoreLumaroCompatibility }: InstallCommandOptions,
  { marketplace, accessToken }: MarketplaceAccess,
): Promise<InstallResult | undefined> {
  const folder = knownPaths.appUpdateStagingDir;
  const download = await marketplace.downloadLatestIfAvailable(
    accessToken,
    name,
    folder,
    overwrite,
    ignoreLumaroCompatibility,
  );
  // Returns before the `try` below, as there is no downloaded file to remove.
  if (!download.updateNeeded) {
    logCLIMessage(RootLocalization.translateCli("cli.install.isLatest", { name }));
    return undefined;
  }
  const { downloadPath: from, versionInfo: expected } = download;
  try {
    // The user's `overwrite` has already gone into the download's decision whether an update is
    // needed; from here on the installed version is to be replaced.
    return await install({ from, overwrite: true, ignoreLumaroCompatibility, expected });
  } finally {
    // Runs after success and failure alike, so that no archive stays in the staging folder. With
    // `force` a file that is already gone raises no error, which would otherwise hide the outcome
    // of the installation.
    await rm(from, { force: true });
  }
}

async function install(options: InstallOptions): Promise<InstallResult> {
  const result = await InstalledApps.install(options);
  logCLIMessage(RootLocalization.translateCli("cli.install.done", { ...result }));
  return result;
}

/**
 * Asks in the terminal if there is one, else in a dialog. Without either it throws, so that a
 * silent script never counts as consent.
 */
async function askToInstall({ appId, displayNameEnglish, version, publisher }: AppDetails): Promise<boolean> {
  const translate = process.stdin.isTTY ? RootLocalization.translateCli : RootLocalization.translate;
  // A name of blanks trims to "", which is falsy, so the id stands in for it just as for a missing
  // name.
  const name = displayNameEnglish?.trim() || appId;
  const message = translate("installDialog.message", { name, version });
  const detail = translate(publisher ? "installDialog.detail" : "installDialog.detailUnknown", { publisher });
  if (process.stdin.isTTY) {
    const terminal = createInterface({ input: process.stdin, output: process.stdout });
    const answer = await terminal.question(`${message}\n${detail} [y/N] `);
    terminal.close();
    // Only a whole "y" or "yes" agrees, in any case: " Yes " does, while "yeah" and an empty line
    // decline, as the capital N in the prompt says.
    return /^y(es)?$/i.test(answer.trim());
  }
  if (!hasDisplay()) throw new Error(RootLocalization.translateCli("cli.install.needsAnswer", { name }));
  // The order of the buttons must match `InstallAppDialogButtons`, because the response is an
  // index. Cancel is both the default and the answer to closing the dialog.
  const { response } = await showCommandDialog({
    type: "question",
    title: translate("about.DaxelLumaro"),
    message,
    detail,
    buttons: [translate("installDialog.install"), translate("installDialog.cancel")],
    defaultId: InstallAppDialogButtons.Cancel,
    cancelId: InstallAppDialogButtons.Cancel,
  });
  return response === InstallAppDialogButtons.Install;
}
