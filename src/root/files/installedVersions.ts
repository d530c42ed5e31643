import { existsSync, readdirSync, readFileSync, readlinkSync, renameSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { rcompare, valid } from "semver";
import { exchangeLink } from "./exchangeLink.ts";
import { FileHandlerIO } from "./FileHandlerIO.ts";
import { getLumaroVersion, isPackaged } from "./getLumaroVersion.ts";
import { knownPaths } from "./knownPaths.ts";

/** The running one, and those to go back to. */
const keptVersions = 3;
/** The start of the names of versions that are being removed. */
const removedStart = ".removed-";
/** People who close the host sooner haven't seen whether it works. */
const impatientSeconds = 10;

/** A version that hasn't shown yet that it works. */
interface Trial {
  /** What the launcher goes back to. */
  readonly previous: string;
  /** The process that tries it. */
  readonly processId?: number;
}

/** The versions of the product that are in place, the newest first. */
export function getInstalledVersions(): string[] {
  const folder = getFolder("versions");
  const names = existsSync(folder) ? readdirSync(folder) : [];
  return names.filter((name) => valid(name) && existsSync(join(folder, name, "package.json"))).sort(rcompare);
}

/** The version that the next start runs. */
export function getNextVersion(): string {
  return basename(readlinkSync(getFolder("current")));
}

export function getVersionFolder(version: string): string {
  return getFolder("versions", version);
}

/** Makes the next start run another version. If that ends before it works, the start after it runs the present one. */
export function switchVersion(version: string): void {
  if (!getInstalledVersions().includes(version)) throw new Error(`Version ${version} is not installed`);
  const previous = readTrial()?.previous ?? getNextVersion();
  // In this order: a process that is killed in between leaves the present version, which then is on trial itself.
  FileHandlerIO.writeFileSync(getFolder("trial"), `${previous}\n`);
  exchangeLink(getFolder("current"), getVersionFolder(version));
}

/** The running version works. */
export function endTrial(): void {
  if (isPackaged() && readTrial() && getNextVersion() === getLumaroVersion())
    rmSync(getFolder("trial"), { force: true });
}

/** This process ends without having tried whether its version works: the next one does. */
export function postponeTrial(): void {
  const trial = isPackaged() ? readTrial() : undefined;
  if (trial?.processId === process.pid) FileHandlerIO.writeFileSync(getFolder("trial"), `${trial.previous}\n`);
}

/** Like `postponeTrial`, for people who close the host right after its start. */
export function postponeTrialWhenClosedAtOnce(): void {
  if (process.uptime() < impatientSeconds) postponeTrial();
}

/** The running version doesn't work: the next start takes it back, however soon that is. */
export function failTrial(): void {
  const trial = isPackaged() ? readTrial() : undefined;
  // The launcher finds no process of this number, and takes the one that tried the version for dead.
  if (trial?.processId === process.pid) FileHandlerIO.writeFileSync(getFolder("trial"), `${trial.previous} 0\n`);
}

/** The version that the launcher has taken back since the last call. */
export function takeFailedVersion(): string | undefined {
  const path = getFolder("failed");
  if (!existsSync(path)) return undefined;
  const version = readFileSync(path, "utf8").trim();
  rmSync(path, { force: true });
  return valid(version) && version !== getLumaroVersion() ? version : undefined;
}

/** Removes all versions but those that run, and the latest ones to go back to. Nobody goes back to a refused one. */
export function removeOldVersions(refused: readonly string[]): void {
  const used = [getNextVersion(), getLumaroVersion(), readTrial()?.previous, ...getRunningVersions()];
  const others = getInstalledVersions().filter((version) => !used.includes(version));
  const kept = others.filter((version) => !refused.includes(version)).slice(0, keptVersions - 1);
  for (const version of others)
    if (!kept.includes(version))
      renameSync(getVersionFolder(version), getFolder("versions", `${removedStart}${version}`));
  // A removal that breaks off leaves no version that looks whole.
  for (const name of readdirSync(getFolder("versions")))
    if (name.startsWith(removedStart)) rmSync(getFolder("versions", name), { recursive: true, force: true });
}

/** Other profiles may run older versions. */
function getRunningVersions(): string[] {
  const folder = getFolder("versions/");
  return readdirSync("/proc").flatMap((name) => {
    if (!/^\d+$/.test(name)) return [];
    try {
      const [program] = readFileSync(join("/proc", name, "cmdline"), "utf8").split("\0");
      return program.startsWith(folder) ? [program.slice(folder.length).split("/")[0]] : [];
    } catch {
      // It has ended.
      return [];
    }
  });
}

function readTrial(): Trial | undefined {
  const path = getFolder("trial");
  if (!existsSync(path)) return undefined;
  const [previous, processId] = readFileSync(path, "utf8").trim().split(" ");
  return valid(previous) ? { previous, processId: Number(processId) || undefined } : undefined;
}

function getFolder(...names: string[]): string {
  return join(dirname(knownPaths.exeInstallPath), ...names);
}
