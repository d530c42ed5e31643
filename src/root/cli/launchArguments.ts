import { Guid } from "#core/ids/Guid.ts";
import { parseArgs } from "#root/files/parseArgs.ts";
import { LocalizedStartupError } from "#root/StartupError.ts";
import { isLaunchUrl } from "./environment.ts";

/** What the host is started with, besides its profile. */
export interface AdditionalCliArgs {
  /** The project to open. */
  readonly daxelId?: string;
  /** The id of the startup app. Without one the host shows its home. */
  readonly app?: string;
  /** Folders of apps that are loaded from disk, instead of their installed versions. */
  readonly loadLocalApp?: readonly string[];
}

/**
 * The project that the launch URL asks for, else the command line. Anything that isn't an id of a project counts as none.
 */
export function parseDaxelIdFromArgv(args: readonly string[]): string | undefined {
  const url = URL.parse(args.find(isLaunchUrl) ?? "");
  const { daxelId } = parseArgs({ args: [...args], options: { daxelId: { type: "string" } } }).values;
  const wanted = url?.searchParams.get("daxelId") ?? daxelId;
  return typeof wanted === "string" && Guid.isGuid(wanted) ? wanted : undefined;
}

/** Set once the arguments are checked. */
export let additionalCliArgs: AdditionalCliArgs = {};

export function validateAdditionalCliArgs<T extends AdditionalCliArgs>(args: T): T {
  const { daxelId } = args;
  if (daxelId !== undefined && !Guid.isGuid(daxelId))
    throw new LocalizedStartupError("DaxelLumaro:errors.invalidDaxelId", { daxelId });
  additionalCliArgs = args;
  return args;
}
