import { closeSync, openSync, readFileSync, readSync, realpathSync, statSync } from "node:fs";
import { basename, delimiter, join } from "node:path";

function isFile(path: string): boolean {
  try {
    return statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;
  } catch {
    return false; // Some folders on the PATH may be closed to this user.
  }
}

/** The browser's binary: $CHROMIUM, the first one on the PATH, or one in the usual places of the system. */
export function findChromium(environment: NodeJS.ProcessEnv = process.env): string | undefined {
  if (environment.CHROMIUM) return behindWrapper(environment.CHROMIUM);
  const folders = (environment.PATH ?? "").split(delimiter).filter(Boolean);
  const found = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"]
    .flatMap((name) => folders.map((folder) => join(folder, name)))
    .concat(usualPlaces(environment))
    .filter(isFile);
  const path = found.find((file) => !isSnap(file)) ?? found[0];
  return path && behindWrapper(path);
}

/** Programs of snap packages, such as Ubuntu's Chromium, can't write to hidden folders in people's homes. */
function isSnap(path: string): boolean {
  if (process.platform !== "linux") return false;
  return basename(realpathSync(path)) === "snap" || (isScript(path) && readFileSync(path, "utf8").includes("/snap/"));
}

function usualPlaces(environment: NodeJS.ProcessEnv): string[] {
  if (process.platform === "darwin")
    return ["Chromium", "Google Chrome", "Microsoft Edge"].map(
      (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
    );
  if (process.platform !== "win32") return [];
  return ["LOCALAPPDATA", "ProgramFiles", "ProgramFiles(x86)"]
    .map((name) => environment[name])
    .filter((folder) => folder !== undefined)
    .flatMap((folder) => [
      join(folder, "Chromium", "Application", "chrome.exe"),
      join(folder, "Google", "Chrome", "Application", "chrome.exe"),
      join(folder, "Microsoft", "Edge", "Application", "msedge.exe"),
    ]);
}

/** Linux packages put a shell script on the PATH that adds switches of its own; we want what it starts. */
function behindWrapper(path: string): string {
  if (process.platform !== "linux" || !isFile(path) || !isScript(path)) return path;
  const target = realpathSync(path);
  const name = basename(path);
  const candidates = [
    join(target, "..", "chrome"),
    ...["/usr/lib", "/usr/lib64"].flatMap((folder) => [join(folder, name, name), join(folder, name, "chromium")]),
  ];
  return candidates.find((file) => isFile(file) && !isScript(file)) ?? path;
}

function isScript(path: string): boolean {
  const start = Buffer.alloc(2);
  const file = openSync(path, "r");
  try {
    readSync(file, start);
  } finally {
    closeSync(file);
  }
  return start.toString("latin1") === "#!";
}
