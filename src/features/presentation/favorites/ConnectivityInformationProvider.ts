/*
 * Tracks the connectivity status and raises an event when it changes. In a native application the
 * status starts unknown, and both a single question and a lasting listener feed it through change.
 * Elsewhere it is Online from the start and no listener is attached.
 */
import { InternetConnectivityStatus } from "#common/ipc/InternetConnectivityStatus.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { NativeApp } from "#frontend/services/NativeApp.ts";

/** Knows whether the page can reach the internet. Outside a desktop application it always can. */
export class ConnectivityInformationProvider implements Disposable {
  readonly onInternetConnectivityChanged = new QoEvent<
    (args: { readonly status: InternetConnectivityStatus }) => void
  >();
  /**
   * Staying undefined until the first news lets the constructor see whether a change overtook the
   * answer to its question.
   */
  private current: InternetConnectivityStatus | undefined;
  private readonly stopListening: (() => void) | undefined;

  constructor() {
    if (!NativeApp.isValid) {
      this.current = InternetConnectivityStatus.Online;
      return;
    }
    // Listening starts before the question is asked, so a change in between is not missed.
    this.stopListening = NativeApp.onInternetConnectivityChanged.addListener((status) => this.change(status));
    NativeApp.checkInternetConnectivity().then((status) => {
      // A change that came first is newer.
      if (this.current === undefined) this.change(status);
    }, UnexpectedErrors.handle);
  }

  [Symbol.dispose](): void {
    this.stopListening?.();
  }

  /** Offline until something is known. */
  get status(): InternetConnectivityStatus {
    return this.current ?? InternetConnectivityStatus.Offline;
  }

  private change(status: InternetConnectivityStatus): void {
    // A repeated status raises no event. The first known one does, even if it is Offline and
    // status already said so.
    if (status === this.current) return;
    this.current = status;
    this.onInternetConnectivityChanged.raiseEvent({ status });
  }
}
