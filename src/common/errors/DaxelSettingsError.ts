import { ErrorFamily } from "./ErrorFamily.ts";

/** Failures with the settings of projects. */
export const DaxelSettingsError: ErrorFamily<"invalid-priority"> = new ErrorFamily("daxel-DaxelSettings");
