import { AppBackends } from "#backend/apps/AppBackends.ts";
import { backendInitOpts } from "./backendInitOpts.ts";

/** The backend parts of the profile's apps. */
export const appBackends = new AppBackends(backendInitOpts?.apps);
