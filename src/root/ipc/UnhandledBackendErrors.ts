import { unhandledBackendErrorChannel } from "#common/host/hostChannels.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";

/** Brings errors that nothing in the backend has caught to the page, which shows the latest. */
export class UnhandledBackendErrors {
  private isReady = false;
  /** Arrived before there was a window to show it. */
  private waiting: { readonly error: unknown } | undefined;

  setReady(isReady: boolean): void {
    this.isReady = isReady;
    const { waiting } = this;
    if (!isReady || !waiting) return;
    this.waiting = undefined;
    this.show(waiting.error);
  }

  report(error: unknown): void {
    if (this.isReady) this.show(error);
    else this.waiting = { error };
  }

  private show(error: unknown): void {
    ProfilesHandler.getProfileRenderer()?.launchedRenderer.window.messages.send(unhandledBackendErrorChannel, error);
  }
}
