import type { LoggerLevelsConfig } from "#core/logging/Logger.ts";
import { addSampleData } from "./addSampleData.ts";
import type { ServiceOptions } from "./http.ts";
import { createIdentityRoutes, type SignInTexts } from "./identity.ts";
import { openStore } from "./openStore.ts";
import { TokenStore } from "./TokenStore.ts";

/** With what the root starts the process. */
export interface LocalServicesOptions {
  /** That of the backends, where shared models lie too. */
  readonly folder: string;
  readonly origin: string;
  readonly pageOrigin: string;
  readonly signInTexts: SignInTexts;
  readonly loggerLevels?: LoggerLevelsConfig;
}

/** Puts all services together, over the records in a folder that other processes may use at the same time. */
export function createServices({ folder, origin, pageOrigin, signInTexts }: LocalServicesOptions): ServiceOptions {
  const db = openStore(folder);
  addSampleData(db);
  const tokens = new TokenStore(db);
  return {
    origin,
    pageOrigin,
    findUser: (accessToken) => tokens.findUser(accessToken),
    publicRoutes: {
      "GET /health": () => undefined,
      ...createIdentityRoutes({ db, tokens, issuer: `${origin}/idp`, texts: signInTexts }),
    },
    routes: {},
  };
}
