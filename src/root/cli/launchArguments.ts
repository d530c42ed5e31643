import { Guid } from "#core/ids/Guid.ts";
import { LocalizedStartupError } from "#root/StartupError.ts";

/** What the host is started with, besides its profile. */
export interface AdditionalCliArgs {
  /** The project to open. */
  readonly daxelId?: string;
  /** The id of the startup app. Without one the host shows its home. */
  readonly app?: string;
  /** Folders of apps that are loaded from disk, instead of their installed versions. */
  readonly loadLocalApp?: readonly string[];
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
