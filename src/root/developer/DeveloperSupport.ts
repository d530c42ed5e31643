import { resolve } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { MessageBoxOptions } from "#common/host/MessageBoxOptions.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { isPackaged } from "#root/files/getLumaroVersion.ts";
import { executableName } from "#root/files/knownPaths.ts";
import type { Translate } from "#root/Translate.ts";
import { type FlagOperations, getFlagOperations } from "./FlagOperations.ts";

export interface DeveloperSupportOptions {
  readonly translate: Translate;
  showMessageBox(options: MessageBoxOptions): Promise<{ response: number }>;
  /** Prints a line of the command. */
  logCLIMessage(text: string, level?: "error"): void;
  exit(exitCode: number): void;
  /** The operations to use; those of this system unless given. */
  readonly flag?: FlagOperations;
}

/** Whether the developer tools may be opened: when the machine's flag is on, and when the product runs from its sources. */
export async function isDevToolsEnabled(): Promise<boolean> {
  return !isPackaged() || getFlagOperations().isSupportEnabled();
}

/** The command "developer", which switches developer support for the whole machine and then ends the process. */
export class DeveloperSupport {
  private readonly options: DeveloperSupportOptions;
  private readonly flag: FlagOperations;

  constructor(options: DeveloperSupportOptions) {
    this.options = options;
    this.flag = options.flag ?? getFlagOperations();
  }

  /** "developer enable" */
  async enableSupport(): Promise<void> {
    if (await this.flag.isProcessElevated()) {
      return this.report("enable", await this.flag.enableSupport());
    }
    if (!(await this.userPrompt())) return this.options.exit(1);
    await this.rerunElevated(true);
    this.report("enable", await this.flag.isSupportEnabled());
  }

  /** "developer disable" */
  async disableSupport(): Promise<void> {
    if (await this.flag.isProcessElevated()) {
      return this.report("disable", await this.flag.disableSupport());
    }
    await this.rerunElevated(false);
    this.report("disable", !(await this.flag.isSupportEnabled()));
  }

  /** Runs the same command with elevated rights, and waits for its end. */
  async rerunElevated(enableDevelopment = true): Promise<void> {
    const [executable, ...args] = getOwnCommand();
    try {
      await this.flag.rerunElevated(executable, [...args, "developer", enableDevelopment ? "enable" : "disable"]);
    } catch (error) {
      // The user has refused, or can't become an administrator.
      const details = { error: CorvaneError.getErrorMessage(error) };
      Logger.logWarning(LogCategory.Root, "The elevated developer command failed", details);
    }
  }

  /** Whether the user wants to go on with elevated rights. */
  async userPrompt(): Promise<boolean> {
    const { translate } = this.options;
    const { response } = await this.options.showMessageBox({
      type: "question",
      title: translate("about.DaxelLumaro"),
      message: translate("developerDialog.prompt"),
      detail: translate("developerDialog.warning"),
      buttons: [translate("developerDialog.rerun"), translate("developerDialog.close")],
      defaultId: 1,
      cancelId: 1,
    });
    return response === 0;
  }

  private report(action: "enable" | "disable", isDone: boolean): void {
    const { translate, logCLIMessage, exit } = this.options;
    if (isDone) logCLIMessage(translate(`cli.developer.${action}Success`));
    else logCLIMessage(translate(`cli.developer.${action}Failed`), "error");
    exit(isDone ? 0 : 1);
  }
}

/** What starts this program: its executable, or the runtime with a script. */
function getOwnCommand(): [string, ...string[]] {
  if (process.argv0 === executableName) return [executableName];
  const script = process.argv[1];
  return script ? [process.execPath, resolve(script)] : [process.execPath];
}
