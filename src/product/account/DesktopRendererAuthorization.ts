import type { FrontendToRootMethods } from "#common/host/FrontendToRootMethods.ts";
import type { RootEvents } from "#common/host/RootToFrontend.ts";
import { QoEvent } from "#core/events/QoEvent.ts";

type Root = Pick<FrontendToRootMethods, "signIn" | "signInSilent" | "signOut" | "getAccessToken">;
type Events = Pick<RootEvents, "onAccessTokenChanged" | "onAccessTokenExpirationChanged">;

/** A token that ends sooner may have been renewed by the root. */
const expiryBufferMs = 600_000;
/** Every request wants a token. As long as there is none, the root isn't asked for each. */
const pauseMs = 10_000;

/** The signed-in user's access token in the page. The root signs people in; here nothing else is known of them. */
export class DesktopRendererAuthorization {
  /** Raised with the new token; with "" the user is signed out. */
  readonly onAccessTokenChanged = new QoEvent<(accessToken: string) => void>();
  private readonly root: Root;
  private accessToken = "";
  private expiry: Date | undefined;
  /** When the root had none. */
  private lastRefusal = Number.NEGATIVE_INFINITY;

  constructor(root: Root, events: { readonly [Name in keyof Events]: (listener: Events[Name]) => () => void }) {
    this.root = root;
    events.onAccessTokenExpirationChanged((expiry) => {
      this.expiry = expiry;
    });
    events.onAccessTokenChanged((accessToken) => this.setAccessToken(accessToken));
  }

  /** Returns the token with its type in front; "" when nobody is signed in. `refused` is one that a service doesn't take. */
  async getAccessToken(refused?: string): Promise<string> {
    const remaining = (this.expiry?.getTime() ?? 0) - Date.now();
    if (this.accessToken && this.accessToken !== refused && remaining > expiryBufferMs) return this.accessToken;
    if (!this.accessToken && performance.now() - this.lastRefusal < pauseMs) return "";
    // The root tells the expiry of what it returns.
    this.setAccessToken(await this.root.getAccessToken(refused));
    if (!this.accessToken) this.lastRefusal = performance.now();
    return this.accessToken;
  }

  /** Signs the user in with the system's browser. */
  signIn(): Promise<void> {
    return this.root.signIn();
  }

  /** Signs in with what the last run has kept. */
  signInSilent(): Promise<void> {
    return this.root.signInSilent();
  }

  signOut(): Promise<void> {
    return this.root.signOut();
  }

  private setAccessToken(accessToken: string): void {
    if (this.accessToken === accessToken) return;
    this.accessToken = accessToken;
    this.onAccessTokenChanged.raiseEvent(accessToken);
  }
}
