import { Turns } from "#backend/state/Turns.ts";
import type { BackendToRootMethods } from "#common/host/BackendToRootMethods.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { callRoot } from "./rootConnection.ts";

/** The native addon of the Kavel client, a desktop companion in which people sign in for the whole machine. */
export interface KavelClientAddon {
  readonly NativeLibrary: { staticInitialize(options: object): void };
  readonly KCApi: new () => KCApi;
  readonly OidcHelper: unknown;
  readonly OidcListener: unknown;
}

export interface KCApi {
  initialize(): void;
  /** Whether somebody is signed in to the companion. */
  isUserSessionActive(): boolean;
}

export interface KCNativeApi extends Pick<KavelClientAddon, "OidcHelper" | "OidcListener"> {
  readonly api: KCApi;
}

export interface KCAuthorizationClientProps {
  /** The addon comes with the companion: only the app knows where it lies. */
  readonly loadAddon: () => KavelClientAddon | Promise<KavelClientAddon>;
  readonly root?: Pick<BackendToRootMethods, "getAccessToken" | "signIn" | "signOut">;
}

const name = "KCAuthorizationClient";

/**
 * Signs in to the host for apps that follow the Kavel client: nobody counts as signed in who isn't signed in there too.
 * Tokens are the host's own, and its browser sign-in helps where the companion can't.
 */
export class KCAuthorizationClient {
  private static nativeApi: Promise<KCNativeApi> | undefined;
  /** Present once the addon works. */
  private static readyApi: KCApi | undefined;
  /** The companion signs in or out, never both at once. */
  private static readonly turns = new Turns();

  private readonly loadAddon: KCAuthorizationClientProps["loadAddon"];
  private readonly root: NonNullable<KCAuthorizationClientProps["root"]>;
  private flight: Promise<boolean> | undefined;

  constructor({ loadAddon, root = callRoot }: KCAuthorizationClientProps) {
    this.loadAddon = loadAddon;
    this.root = root;
  }

  /** Loads the addon once for the process. After a failure the next call tries again. */
  static getNativeApi(loadAddon: KCAuthorizationClientProps["loadAddon"]): Promise<KCNativeApi> {
    KCAuthorizationClient.nativeApi ??= initialize(loadAddon).then(
      (native) => {
        KCAuthorizationClient.readyApi = native.api;
        return native;
      },
      (error: unknown) => {
        KCAuthorizationClient.nativeApi = undefined;
        throw error;
      },
    );
    return KCAuthorizationClient.nativeApi;
  }

  /** Signs in without a question when the companion's user is known to the host, else in the browser. */
  async trySigningIn(): Promise<void> {
    const isSignedIn = await KCAuthorizationClient.turns.run(async () => {
      try {
        await KCAuthorizationClient.getNativeApi(this.loadAddon);
      } catch (error) {
        const details = { error: CorvaneError.getErrorMessage(error) };
        Logger.logWarning(LogCategory.Backend, "The Kavel client can't be reached", details);
      }
      return this.signedIn();
    });
    // Outside of the turn: a sign-out ends a browser sign-in that people have left.
    if (!isSignedIn) await this._signInFallback();
  }

  /** False without any request until `trySigningIn` has found the companion, and while nobody is signed in there. */
  signedIn(): Promise<boolean> {
    this.flight ??= this.checkSignedIn().finally(() => {
      this.flight = undefined;
    });
    return this.flight;
  }

  /** Returns the token with its type in front; "" while `signedIn` is false. */
  async getAccessToken(): Promise<string> {
    return (await this.signedIn()) ? this.root.getAccessToken() : "";
  }

  /** Signs the user out of the host, but not of the companion. */
  signOut(): Promise<void> {
    return KCAuthorizationClient.turns.run(() => this.root.signOut());
  }

  private async checkSignedIn(): Promise<boolean> {
    const api = KCAuthorizationClient.readyApi;
    const isActive = api?.isUserSessionActive() ?? false;
    trace(`signedIn: isReady=${api !== undefined}, isUserSessionActive=${isActive}`);
    if (!isActive) return false;
    const hasToken = (await this.root.getAccessToken()) !== "";
    trace(hasToken ? "signedIn: Successfully signed in" : "signedIn: No access token available");
    return hasToken;
  }

  private async _signInFallback(): Promise<void> {
    trace("_signInFallback: Starting fallback sign-in");
    await this.root.signIn();
    trace("_signInFallback: Successfully completed fallback sign-in");
  }
}

async function initialize(loadAddon: KCAuthorizationClientProps["loadAddon"]): Promise<KCNativeApi> {
  const { NativeLibrary, KCApi, OidcHelper, OidcListener } = await loadAddon();
  NativeLibrary.staticInitialize({});
  const api = new KCApi();
  api.initialize();
  return { api, OidcHelper, OidcListener };
}

function trace(message: string): void {
  Logger.logTrace(LogCategory.Backend, `${name}.${message}`);
}
