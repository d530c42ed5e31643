import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FileHandlerIO, fileExists } from "#root/files/FileHandlerIO.ts";

const run = promisify(execFile);

/** The machine-wide flag for developer support, and how this system lets a program write it. */
export interface FlagOperations {
  /** Runs a program with elevated rights, after the system has asked the user, and waits for its end. */
  rerunElevated(executable: string, args: readonly string[]): Promise<void>;
  isProcessElevated(): Promise<boolean>;
  isSupportEnabled(): Promise<boolean>;
  /** Returns whether the flag was written. */
  enableSupport(): Promise<boolean>;
  /** Returns whether the flag is gone. */
  disableSupport(): Promise<boolean>;
}

export function getFlagOperations(): FlagOperations {
  return process.platform === "win32" ? new WindowsFlag() : new FileFlag(getDeveloperFlagPath());
}

/** The file that is there while developer support is on. */
export function getDeveloperFlagPath(platform: NodeJS.Platform = process.platform): string {
  switch (platform) {
    case "darwin":
      return "/Library/Application Support/Corvane/DaxelLumaro/.developer";
    case "linux":
      return "/var/lib/Corvane/DaxelLumaro/.developer";
    case "win32":
      throw new Error("Unsupported platform: use WindowsFlag instead.");
    default:
      throw new Error(`Developer support is not available in ${platform}`);
  }
}

/** An empty file that only an administrator can write. */
export class FileFlag implements FlagOperations {
  private readonly path: string;

  constructor(path: string) {
    this.path = path;
  }

  async rerunElevated(executable: string, args: readonly string[]): Promise<void> {
    if (process.platform === "darwin") await run("osascript", [...elevatingScript, executable, ...args]);
    else await run("pkexec", [executable, ...args]);
  }

  async isProcessElevated(): Promise<boolean> {
    return process.geteuid?.() === 0;
  }

  isSupportEnabled(): Promise<boolean> {
    return fileExists(this.path);
  }

  enableSupport(): Promise<boolean> {
    return succeeds(FileHandlerIO.writeFile(this.path, ""));
  }

  disableSupport(): Promise<boolean> {
    return succeeds(FileHandlerIO.deleteFile(this.path));
  }
}

/** A value in the machine's part of the registry. */
export class WindowsFlag implements FlagOperations {
  private readonly value = ["HKLM\\Software\\Corvane\\DaxelLumaro", "/v", "Developer"];

  async rerunElevated(executable: string, args: readonly string[]): Promise<void> {
    const quote = (text: string) => `'${text.replaceAll("'", "''")}'`;
    const argumentList = args.map((arg) => `"${arg}"`).join(" ");
    const command = `Start-Process -Verb RunAs -Wait -FilePath ${quote(executable)} -ArgumentList ${quote(argumentList)}`;
    await run("powershell.exe", ["-NoProfile", "-Command", command]);
  }

  /** Only an administrator can read the registry of the system's own account. */
  isProcessElevated(): Promise<boolean> {
    return runs("reg.exe", "query", "HKU\\S-1-5-19");
  }

  isSupportEnabled(): Promise<boolean> {
    return runs("reg.exe", "query", ...this.value);
  }

  enableSupport(): Promise<boolean> {
    return succeeds(run("reg.exe", ["add", ...this.value, "/t", "REG_DWORD", "/d", "1", "/f"]));
  }

  async disableSupport(): Promise<boolean> {
    return !(await this.isSupportEnabled()) || succeeds(run("reg.exe", ["delete", ...this.value, "/f"]));
  }
}

/** Runs its arguments as a command, each of them quoted for the shell. */
const elevatingScript = [
  "on run argv",
  'set command to ""',
  "repeat with part in argv",
  'set command to command & quoted form of part & " "',
  "end repeat",
  "do shell script command with administrator privileges",
  "end run",
].flatMap((line) => ["-e", line]);

function runs(program: string, ...args: string[]): Promise<boolean> {
  return run(program, args).then(
    () => true,
    () => false,
  );
}

async function succeeds(action: Promise<unknown>): Promise<boolean> {
  try {
    await action;
    return true;
  } catch (error) {
    Logger.logError(LogCategory.Root, error);
    return false;
  }
}
