/*
 * Decides which cloud services this process talks to and prepares signing in to them. In
 * development, local services listen first, because their origin can become part of the addresses;
 * they are closed again when no address uses them. From the addresses come the authorization
 * client, the sign-in service in hostServices and the keys of third services. Events of these
 * parts are passed on to the profile's window and backend, whichever exist at that moment.
 */
import { createHmac, randomBytes } from "node:crypto";
import { dirname, extname, join } from "node:path";
import type { ApplicationConfig } from "#common/host/ApplicationConfig.ts";
import { userChangedChannel } from "#common/host/hostChannels.ts";
import type { ServiceAddresses } from "#common/host/ServiceAddresses.ts";
import type { LoggerLevelsConfig } from "#core/logging/Logger.ts";
import { isLumaroInE2E, isPackaged } from "#root/files/getLumaroVersion.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { hostServices, type SignInService } from "#root/HostServices.ts";
import { HostShell } from "#root/HostShell.ts";
import type { ProfileEvents } from "#root/ProfileReceivers.ts";
import { LocalServices } from "#root/profiles/LocalServices.ts";
import { ProfileBackend } from "#root/profiles/ProfileBackend.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import { followFeatureFlags } from "#root/settings/followFeatureFlags.ts";
import { ProductSettingsClient } from "#root/settings/ProductSettingsClient.ts";
import { ServiceKeys } from "#root/settings/ServiceKeys.ts";
import { readServiceAddresses } from "#root/settings/serviceAddresses.ts";
import { DesktopMainAuthorization } from "#root/signin/DesktopMainAuthorization.ts";
import { LoopbackWebServer } from "#root/signin/LoopbackWebServer.ts";
import { LumaroDesktopAuthorizationClient } from "#root/signin/LumaroDesktopAuthorizationClient.ts";
import { isLocalProvider } from "#root/signin/OidcDiscovery.ts";
import { openBrowser } from "#root/signin/openBrowser.ts";
import { getLocalSignInTexts } from "#root/signin/signInTexts.ts";
import { ProfileBrowserWindow } from "#root/windows/ProfileBrowserWindow.ts";
import { UtilityProcess } from "#shell/UtilityProcess.ts";

/** With it the local services know that this process has begun a sign-in, and no other user of the machine. */
const hostKey = randomBytes(32).toString("base64url");

export interface CloudServicesProps {
  /** The origin of the page that may ask the services. */
  readonly pageOrigin: string;
  readonly loggerLevels: LoggerLevelsConfig;
  /** It may say with what people sign in. */
  readonly startupApp?: ApplicationConfig;
  /** The local services start no earlier. */
  readonly mayStart?: Promise<unknown>;
  /** Called with the address where the person signs in. Opens it in their browser unless given. */
  openSignIn?(address: string): Promise<void>;
}

export interface CloudServices {
  readonly addresses: ServiceAddresses;
  /** Absent when all services are elsewhere. */
  readonly local?: LocalServices;
}

/** Finds the cloud services, or has this machine stand in for them, and lets people sign in there. */
export async function startCloudServices(props: CloudServicesProps): Promise<CloudServices | undefined> {
  const local = hasLocalServices() ? await listenLocally(props) : undefined;
  const addresses = readServiceAddresses(local?.origin, props.startupApp);
  // One address that begins with the local origin is enough to keep the local services. Values
  // that aren't strings are converted for the comparison, and missing addresses count as not
  // local.
  const isLocal = Object.values(addresses ?? {}).some((address) => local && String(address).startsWith(local.origin));
  if (!isLocal) local?.close();
  // Ends before hostServices.signIn is set, which callers take as a sign that nobody can sign in.
  if (!addresses) return undefined;
  const client = createAuthorizationClient(addresses, props.openSignIn);
  // Set before the keys are shared, since they need its getAccessToken.
  hostServices.signIn = createSignInService(addresses, client);
  followFeatureFlags({ keys: shareServiceKeys(addresses, hostServices.signIn), signIn: client });
  return { addresses, local: isLocal ? local : undefined };
}

/** End-to-end tests have them when they ask: without them a host is online as far as the internet can be reached. */
function hasLocalServices(): boolean {
  // A packaged host never has them, and one run from its sources does. Under end-to-end tests the
  // variable decides, and any text in it counts as yes, even "0".
  return !isPackaged() && (!isLumaroInE2E() || Boolean(process.env.LUMARO_E2E_SERVICES));
}

function listenLocally({ pageOrigin, loggerLevels, mayStart }: CloudServicesProps): Promise<LocalServices> {
  // The script lies in a folder beside that of the root process and has the same extension:
  // dist/root/main.js leads to dist/localServices/main.js, and a .ts file to a .ts file.
  const rootMain = process.argv[1];
  const file = join(dirname(rootMain), "..", "localServices", `main${extname(rootMain)}`);
  // Called with the origin once that is known. The options travel as one JSON argument, but the
  // key goes through the environment, because other users of a machine can often list the
  // arguments of a process.
  const start = (origin: string) => {
    const signInTexts = getLocalSignInTexts();
    const folder = knownPaths.backendCacheDir;
    const appFolders = [join(folder, "marketplace"), join(getProductFolder(), "dist", "apps")];
    const options = { folder, appFolders, origin, pageOrigin, signInTexts, loggerLevels };
    const env = { ...process.env, LUMARO_SERVICES_KEY: hostKey };
    return new UtilityProcess(file, { args: [JSON.stringify(options)], env, instance: HostShell.current?.instance });
  };
  return LocalServices.listen({ start, mayStart });
}

/** Asks for the keys of third services after each sign-in, and gives them to the profile's processes. */
function shareServiceKeys({ settings: baseUrl }: ServiceAddresses, { getAccessToken }: SignInService): ServiceKeys {
  const keys = new ServiceKeys({
    safeStorage: HostShell.safeStorage,
    settingsClient: new ProductSettingsClient({ baseUrl, getAccessToken }),
    getProfile: () => ProfilesHandler.profileBasedInvocation,
  });
  // Gives a new backend connection or window the keys known at that moment. While there are none
  // it stays silent, so an empty set is never sent from here.
  const tell = ({ send }: { readonly send: ProfileEvents }) => {
    if (Object.keys(keys.keys).length > 0) send.onLumaroApiKeysChanged(keys.keys);
  };
  ProfileBackend.onNewConnection.addListener(tell);
  ProfileBrowserWindow.onNewWindow.addListener(tell);
  // Only a sign-in asks for keys again; an event without a token leaves them as they are.
  DesktopMainAuthorization.onUserStateChanged.addListener((accessToken) => {
    if (accessToken) void keys.refresh();
  });
  // Not awaited, so the start goes on while the cached keys are read.
  void keys.loadCached();
  return keys;
}

function createAuthorizationClient(
  addresses: ServiceAddresses,
  openSignIn = openBrowser,
): LumaroDesktopAuthorizationClient {
  // This is shared by the whole process and is set before there is a client that could begin a
  // sign-in.
  LoopbackWebServer.redirectUris = addresses.redirectUris;
  // For a local provider each sign-in carries an HMAC of its challenge, made with the key that the
  // local services got from this process, so they can compute the same value and compare. Both
  // sides have to use the key as text, not as the bytes it encodes. The 32 bytes of the digest
  // become 43 characters. Other providers get no such parameter.
  return new LumaroDesktopAuthorizationClient({
    clientId: addresses.clientId,
    scopes: addresses.scopes,
    issuerUrl: addresses.issuer,
    redirectUris: addresses.redirectUris,
    tokenStorePath: knownPaths.tokenStorePath,
    safeStorage: HostShell.safeStorage,
    openBrowser: openSignIn,
    getExtraParameters: isLocalProvider(addresses.issuer)
      ? (challenge) => ({ host_proof: createHmac("sha256", hostKey).update(challenge).digest("base64url") })
      : undefined,
  });
}

function createSignInService(addresses: ServiceAddresses, client: LumaroDesktopAuthorizationClient): SignInService {
  const { authorization } = client;
  authorization.followOtherProfiles();
  // Looked up at each event, because the sign-in service exists before the window does. What
  // happens until then is not sent later; a page can ask through the service's methods instead.
  const getRenderer = () => ProfilesHandler.getProfileRenderer()?.launchedRenderer;
  authorization.onAccessTokenExpirationChanged.addListener((expiry) => {
    getRenderer()?.send.onAccessTokenExpirationChanged(expiry);
  });
  authorization.onUserStateChanged.addListener((accessToken) => {
    getRenderer()?.send.onAccessTokenChanged(accessToken);
  });
  client.onUserChanged.addListener((user) => getRenderer()?.window.messages.send(userChangedChannel, user));
  // Some members are async only to return a promise, as the interface asks, although their value
  // is there at once.
  return {
    signIn: () => client.trySigningIn(),
    cancelSignIn: async () => client.cancelSignIn(),
    getSignInAddress: async () => authorization.signInAddress,
    signInSilent: () => client.trySigningIn(false),
    signOut: () => client.signOut(),
    getAccessToken: (refused) => client.getAccessToken(refused),
    getAccessTokenExpiry: async () => authorization.accessTokenExpiry,
    getUser: () => client.getUser(),
    async getRovaUrl(key) {
      // Only own keys count, so "constructor" finds nothing. A missing key gives false, which
      // fails the string check below just like an entry that is no address.
      const address: unknown = Object.hasOwn(addresses, key) && addresses[key as keyof ServiceAddresses];
      if (typeof address === "string" && URL.canParse(address)) return address;
      throw new Error(`There is no service "${key}"`);
    },
  };
}
