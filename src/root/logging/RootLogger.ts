import { closeSync, fstatSync, openSync, readdirSync, rmSync, writeSync } from "node:fs";
import { join } from "node:path";
import type { LogRecordProps } from "#common/host/LogRecordProps.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { getOSCrashDumpDir, getOSLogDir } from "#root/files/knownPaths.ts";

/** How many records the page can ask for. */
const recentCount = 200;
/** Longer records are cut, in characters. */
const longestRecord = 20_000;
/** What a day's file may grow to, in bytes: a loop that logs mustn't fill the disk. */
const largestFile = 50 * 2 ** 20;
/** How many log files of a profile are kept: one for each day on which it ran. */
const keptLogs = 14;
/** How many reports of crashes are kept. */
const keptCrashes = 10;

const levelNames = new Map<LogLevel, string>([
  [LogLevel.Trace, "debug"],
  [LogLevel.Info, "info"],
  [LogLevel.Warning, "warn"],
  [LogLevel.Error, "error"],
]);

let profile: string | undefined;
let file: { readonly day: string; readonly descriptor: number; size: number } | undefined;
let isEchoed = false;
const recent: LogRecordProps[] = [];

/**
 * The log of all processes of a profile: a file a day, written by the root alone.
 * A record is on its way to the disk when `logMessage` returns, so that none is lost when the root is killed.
 */
export const RootLogger = {
  /** Raised with each record that was written, and the process that it comes from. */
  onRecord: new QoEvent<(record: LogRecordProps, origin: string) => void>(),

  /** Makes the logger of this process write to this file; with `echo` the records also appear in the terminal. */
  initialize(profileName: string, { echo = false } = {}): void {
    profile = profileName;
    isEchoed = echo;
    const output =
      (level: LogLevel) =>
      (category: string, message: string, metadata?: LoggingMetaData): void =>
        write({ level, category, message, metadata: Logger.stringifyMetaData(metadata) || undefined });
    Logger.initialize(output(LogLevel.Error), output(LogLevel.Warning), output(LogLevel.Info), output(LogLevel.Trace));
    removeOldLogs(profileName);
  },

  /** Writes a record of another process, if the levels of this one let it through. */
  logMessage(record: LogRecordProps, origin: "frontend" | "backend"): void {
    if (profile !== undefined && Logger.isEnabled(record.category, record.level)) write(record, origin);
  },

  /** The latest records, the last one at the end. */
  get recentRecords(): readonly LogRecordProps[] {
    return recent;
  },

  /** Today's file. */
  getLogPath(profileName: string): string {
    return join(getOSLogDir(), `${profileName}-${new Date().toISOString().slice(0, 10)}.log`);
  },
};

function write(record: LogRecordProps, origin = "root"): void {
  const levelName = levelNames.get(record.level);
  if (profile === undefined || !levelName) return;
  const { category } = record;
  const message = cut(record.message);
  const metadata = record.metadata && cut(record.metadata);
  const time = new Date().toISOString();
  const line = `${time} ${levelName.padEnd(5)} ${category} | ${message}${metadata ? ` ${metadata}` : ""}\n`;
  try {
    const day = time.slice(0, 10);
    if (file?.day !== day) {
      const earlier = file;
      file = undefined;
      if (earlier) closeSync(earlier.descriptor);
      // Logs may name files and projects: they are the user's own.
      const descriptor = openSync(RootLogger.getLogPath(profile), "a", 0o600);
      file = { day, descriptor, size: fstatSync(descriptor).size };
    }
    if (file.size < largestFile) {
      file.size += writeSync(file.descriptor, line);
      if (file.size >= largestFile) writeSync(file.descriptor, `${time} The log is full for today\n`);
    }
    if (isEchoed) writeSync(process.stderr.fd, line);
  } catch {
    // A full disk or a closed terminal: the host goes on, and there is nowhere to tell it.
  }
  const written = { ...record, message, metadata };
  if (recent.push(written) > recentCount) recent.shift();
  RootLogger.onRecord.raiseEvent(written, origin);
}

function cut(text: string): string {
  return text.length > longestRecord ? `${text.slice(0, longestRecord)}…` : text;
}

/** Whether a file in the folder of logs belongs to a profile. */
export function isLogOf(profileName: string, name: string): boolean {
  const start = `${profileName}-`;
  return name.startsWith(start) && /^\d{4}-\d\d-\d\d\.log$/.test(name.slice(start.length));
}

function removeOldLogs(profileName: string): void {
  removeAllBut(keptLogs, getOSLogDir(), (name) => isLogOf(profileName, name));
  removeAllBut(keptCrashes, getOSCrashDumpDir(), (name) => name.startsWith("report."));
}

/** The names begin with the same text, and go on with the date. */
function removeAllBut(count: number, folder: string, isMeant: (name: string) => boolean): void {
  try {
    const names = readdirSync(folder).filter(isMeant).sort();
    for (const name of names.slice(0, -count)) rmSync(join(folder, name), { force: true });
  } catch {
    // The folder is somebody else's. This host writes nothing to it either.
  }
}
