import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { ApplicationConfig } from "#common/host/ApplicationConfig.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { getLocalServiceAddresses, type ServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";

/** What the file "services.json" may hold. */
type ServicesFile = Partial<ServiceAddresses>;

/**
 * Returns where the cloud services are: as the startup app says, else the environment, else the product's file
 * "services.json", else at `localOrigin`, where the local services are. `undefined` when there are none.
 */
export function readServiceAddresses(
  localOrigin: string | undefined,
  app?: Pick<ApplicationConfig, "authentication">,
  file: ServicesFile | undefined = readServicesFile(),
  env: NodeJS.ProcessEnv = process.env,
): ServiceAddresses | undefined {
  // Local services take only the tokens of their own provider, whatever the app would sign in with elsewhere.
  const signIn = readSignInSettings(file ? app : undefined, env);
  const known = { ...(localOrigin && getLocalServiceAddresses(localOrigin)), ...file, ...signIn };
  const missing = getMissingNames(known);
  if (missing.length > 0 && file)
    Logger.logWarning(LogCategory.Root, `There are no cloud services: "services.json" lacks ${missing.join(", ")}`);
  if (!isComplete(known)) return undefined;
  const prefix = env.VRNX_URL_PREFIX ?? "";
  const withPrefix = (address: string) => addPrefix(address, prefix);
  return {
    ...known,
    issuer: withPrefix(known.issuer),
    api: withPrefix(known.api),
    hub: withPrefix(known.hub),
    containers: withPrefix(known.containers),
    marketplace: withPrefix(known.marketplace),
    settings: withPrefix(known.settings),
    provisionApiUrl: withPrefix(known.provisionApiUrl),
    mapService: withPrefix(known.mapService),
    crs: withPrefix(known.crs),
    orrery: known.orrery,
  };
}

/** Reads the settings without what is empty there. */
function readSignInSettings(app: Pick<ApplicationConfig, "authentication"> | undefined, env: NodeJS.ProcessEnv) {
  const { authentication } = app ?? {};
  const issuer = authentication?.authority || env.LUMARO_AUTHORITY;
  const clientId = authentication ? authentication.clientId : env.LUMARO_CLIENT_ID;
  const scopes = authentication ? authentication.scopes : env.LUMARO_SCOPES;
  const redirectUris = authentication ? authentication.redirectUri : env.LUMARO_REDIRECT_URIS;
  return {
    ...(issuer && { issuer }),
    ...(clientId && { clientId }),
    ...(scopes && { scopes }),
    ...(redirectUris && { redirectUris: redirectUris.split(";") }),
  };
}

/** Each environment has its services under host names of its own. */
function addPrefix(address: string, prefix: string): string {
  const start = `https://${prefix}`;
  return address.startsWith(start) ? address : address.replace(/^https:\/\//, start);
}

function isComplete(known: Partial<ServiceAddresses>): known is ServiceAddresses {
  return getMissingNames(known).length === 0;
}

function getMissingNames(known: Partial<ServiceAddresses>): string[] {
  const names = Object.keys(getLocalServiceAddresses("")) as (keyof ServiceAddresses)[];
  return names.filter((name) => !known[name]?.length);
}

/** `undefined` when the product has none. */
function readServicesFile(): ServicesFile | undefined {
  try {
    // Each version brings its own: a newer one may know more services.
    return JSON.parse(readFileSync(join(getProductFolder(), "resources", "services.json"), "utf8"));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw error;
  }
}
