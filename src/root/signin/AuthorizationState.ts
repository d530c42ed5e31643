import { QoEvent } from "#core/events/QoEvent.ts";

/** What happens in one attempt to sign in. */
export class DesktopAuthorizationEvents {
  /** Raised with the address to which the provider has sent the browser back. It holds the code. */
  readonly onAuthorizationResponse = new QoEvent<(address: URL) => void>();
  /** Raised with whether the user is signed in now. */
  readonly onAuthorizationResponseCompleted = new QoEvent<(isSignedIn: boolean) => void>();
}

/** The attempts that are under way, each under the random text that the provider sends back. */
export class AuthorizationState {
  private entries: { readonly state: string; readonly events: DesktopAuthorizationEvents }[] = [];

  get isEmpty(): boolean {
    return this.entries.length === 0;
  }

  addState(state: string, events: DesktopAuthorizationEvents): void {
    this.entries.push({ state, events });
  }

  removeState(state: string): void {
    this.entries = this.entries.filter((entry) => entry.state !== state);
  }

  getEvents(state: string): DesktopAuthorizationEvents | undefined {
    return this.entries.find((entry) => entry.state === state)?.events;
  }
}
