/*
 * Gathers a profile's newest logs, crash reports, a network report and chosen pictures into one
 * zip file. `selectScreenshotsForLogs` leaves its picks in a module variable, which a later
 * `collectLogs` hands to `findFiles` as the end of the list; `writeArchive` then streams the
 * listed files into a temporary file and renames it. The picks last for one `collectLogs` call,
 * whatever its outcome, so pictures have to be selected before it.
 */
import { createReadStream, createWriteStream } from "node:fs";
import { readdir, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { ZipFile } from "yazl";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { fileExists, getTemporaryPath } from "#root/files/FileHandlerIO.ts";
import { getOSCrashDumpDir, knownPaths } from "#root/files/knownPaths.ts";
import { hostServices, type LogCollection } from "#root/HostServices.ts";
import { HostShell } from "#root/HostShell.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import type { Dialogs, FileDialogTexts } from "#shell/Dialogs.ts";
import type { ShellWindow } from "#shell/ShellWindow.ts";
import { isLogOf, RootLogger } from "./RootLogger.ts";

const screenshotExtensions = ["png", "jpg", "jpeg", "webp", "gif", "bmp"] as const;

let additionalScreenshotFilePaths: readonly string[] = [];

/** Asks for pictures that go into the next archive. */
export async function selectScreenshotsForLogs(
  parentWindow: ShellWindow | undefined,
): Promise<{ canceled: boolean; filePaths: string[] }> {
  const filters = [{ name: RootLocalization.translate("reportIssue.imagesFilter"), extensions: screenshotExtensions }];
  const result = await getDialogs().showOpenDialog(
    { texts: getFileDialogTexts(), multiple: true, filters },
    parentWindow,
  );
  // The pictures of an earlier selection stay in place.
  if (result.canceled) return result;
  // People may type any name.
  const filePaths = result.filePaths.filter((path) =>
    screenshotExtensions.some((extension) => extname(path).toLowerCase() === `.${extension}`),
  );
  // Replaces the earlier selection instead of adding to it. If no name passes the filter the list
  // is empty, and the caller is told `canceled`.
  additionalScreenshotFilePaths = filePaths;
  return { canceled: filePaths.length === 0, filePaths };
}

/** Asks where to save the archive, and writes it: the latest logs of the profile, and the pictures that were chosen. */
export async function collectLogs(
  profileName: string,
  initOptions: BackendInitOptions,
  parentWindow: ShellWindow | undefined,
): Promise<{ canceled: boolean; filePath?: string }> {
  try {
    const defaultPath = `${await getAppTitle(initOptions)} Logs.zip`;
    const filters = [{ name: RootLocalization.translate("reportIssue.zipFilter"), extensions: ["zip"] }];
    const result = await getDialogs().showSaveDialog(
      { texts: getFileDialogTexts(), defaultPath, filters },
      parentWindow,
    );
    if (!result.canceled && result.filePath)
      await writeArchive(result.filePath, await findFiles(profileName, additionalScreenshotFilePaths));
    return result;
  } catch (cause) {
    throw new Error(`Failed to generate logs zip file: ${CorvaneError.getErrorMessage(cause)}`, { cause });
  } finally {
    // Runs after a cancelled dialog and after a failure too: another attempt needs its pictures
    // selected again.
    additionalScreenshotFilePaths = [];
  }
}

export const logCollection: LogCollection = {
  collectLogs,
  selectScreenshots: selectScreenshotsForLogs,
  clearScreenshots() {
    additionalScreenshotFilePaths = [];
  },
};

/** Accepts those files in a folder that were changed last, of all whose names count. */
export async function getNLastModifiedFilesFilter(
  dir: string,
  n = 10,
  counts: (name: string) => boolean = () => true,
): Promise<(name: string) => boolean> {
  // Names are filtered before the count, so files that don't count use up no places.
  const files = (await readdir(dir, { withFileTypes: true })).filter((entry) => entry.isFile() && counts(entry.name));
  // A file that vanishes after the listing gets time 0 and sorts as the oldest, instead of failing
  // the whole search.
  const times = await Promise.all(
    files.map(async ({ name }) => ({ name, time: (await stat(join(dir, name)).catch(() => undefined))?.mtimeMs ?? 0 })),
  );
  const latest = times.sort((a, b) => b.time - a.time).slice(0, n);
  const names = new Set(latest.map(({ name }) => name));
  // The answer is a snapshot: with times 30, 10 and 20 and `n` = 2 it accepts the first and third
  // names, and refuses a file created later.
  return (name) => names.has(name);
}

/** The latest logs of a profile, reports of processes that crashed, what is known of the network, and these pictures. */
export async function findFiles(profileName: string, pictures: readonly string[]): Promise<string[]> {
  const folder = dirname(RootLogger.getLogPath(profileName));
  const isLatest = await getNLastModifiedFilesFilter(folder, 10, (name) => isLogOf(profileName, name));
  const logs = (await readdir(folder)).filter(isLatest);
  const crashes = getOSCrashDumpDir();
  const isLatestCrash = await getNLastModifiedFilesFilter(crashes);
  const crashReports = (await readdir(crashes)).filter(isLatestCrash);
  const report = knownPaths.networkDiagnosticsReportPath;
  // Pictures stand last, so that when names clash the picture gets the number and a log or report
  // keeps its name.
  return [
    ...logs.map((name) => join(folder, name)),
    ...crashReports.map((name) => join(crashes, name)),
    ...((await fileExists(report)) ? [report] : []),
    ...pictures,
  ];
}

/** An archive that can't be finished doesn't take the place of an earlier one. */
export async function writeArchive(path: string, files: readonly string[]): Promise<void> {
  const zip = new ZipFile();
  const temporary = getTemporaryPath(path);
  // Read errors arise on streams outside the pipeline. The signal carries the first of them into
  // it, and keeps one that comes before the pipeline starts.
  const failure = new AbortController();
  const fail = (error: unknown) => failure.abort(error);
  zip.once("error", fail);
  const names = new Set<string>();
  for (const file of files) {
    // With `a/picture.png` and `b/picture.png` the second becomes `picture (2).png`; a third would
    // be `picture (3).png`.
    let name = basename(file);
    // Pictures from several folders may have the same name.
    for (let count = 2; names.has(name); count++) name = `${basename(file, extname(file))} (${count})${extname(file)}`;
    names.add(name);
    // Today's log may grow meanwhile, which files mustn't that are added by their paths.
    zip.addReadStreamLazy(name, (take) => take(undefined, createReadStream(file).once("error", fail)));
  }
  zip.end();
  try {
    // The mode lets only the owner read and write the file; `flush` gets the data to disk before
    // the file is closed and renamed.
    const output = createWriteStream(temporary, { mode: 0o600, flush: true });
    await pipeline(zip.outputStream, output, { signal: failure.signal });
    // Reached only when the whole zip is written: until here an earlier archive at `path` is
    // untouched.
    await rename(temporary, path);
  } catch (error) {
    // With `force` it is no error that the file was never created, which would hide the real
    // failure.
    await rm(temporary, { force: true });
    // An aborted pipeline rejects with a general abort error; the signal's reason is the one that
    // tells what failed.
    throw failure.signal.aborted ? failure.signal.reason : error;
  }
}

async function getAppTitle(initOptions: BackendInitOptions): Promise<string> {
  const appId = initOptions.applicationConfig?.appId;
  // No app, no app service, a failed lookup and an empty title all end in the translated default
  // below.
  const title = appId && (await hostServices.apps?.resolveAppTitle(initOptions, appId).catch(() => undefined));
  return title || RootLocalization.translate("about.DaxelLumaro");
}

function getFileDialogTexts(): FileDialogTexts {
  const translate = RootLocalization.safeTranslate;
  const accept = translate("fileDialog.accept");
  return {
    name: translate("fileDialog.name"),
    accept,
    cancel: translate("fileDialog.cancel"),
    replace: translate("fileDialog.replace", { accept, name: "{{name}}" }),
  };
}

function getDialogs(): Dialogs {
  if (!HostShell.current) throw new Error("There is no window to ask in");
  return HostShell.current.dialogs;
}
