/*
 * Throws errors of a single scope, with keys limited to the union below, so that a misspelt key
 * doesn't compile.
 */
import { DaxelError } from "#core/errors/DaxelError.ts";

export type DaxelSettingsErrorKey = "invalid-priority";

/** Failures with the settings of projects. */
export const DaxelSettingsError = {
  scope: "daxel-DaxelSettings",
  throwError(key: DaxelSettingsErrorKey, { message }: { readonly message: string }): never {
    DaxelError.throwError({ daxelErrorId: { scope: DaxelSettingsError.scope, key }, message });
  },
} as const;
