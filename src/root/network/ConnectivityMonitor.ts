import { LogCategory } from "#common/host/LogCategory.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { ProfileReceivers } from "#root/ProfileReceivers.ts";
import { followConnectivity, postTelemetry, trackInternalAnalyticsEvent } from "#root/telemetry/TelemetrySink.ts";

/** Changes that follow each other faster than this count as one. */
const analyticsDelayMs = 3000;

export interface ConnectivityMonitorOptions {
  /** Tests the internet access, with this many attempts. */
  isInternetConnected(attempts: number): Promise<boolean>;
  /** The active profile, whose page gets the changes; in a headless run its backend does. */
  getProfile(): ProfileReceivers | undefined;
}

/** Knows whether the product is online. The root process has one. */
export class ConnectivityMonitor {
  /** Raised with the new state. */
  readonly onConnectivityChanged = new QoEvent<(isOnline: boolean) => void>();
  /** True until a check says otherwise. */
  isOnline = true;
  /** While a test runs its own network errors are expected. */
  pauseErrorHandling = false;
  networkServiceCrashed = false;
  lastNetworkCrashDetails: object = {};
  private readonly options: ConnectivityMonitorOptions;
  private running: Promise<boolean> | undefined;
  private waiting: Promise<boolean> | undefined;
  private connectivityAnalyticsBaseState: boolean | undefined;
  private connectivityAnalyticsDebounce: NodeJS.Timeout | undefined;

  constructor(options: ConnectivityMonitorOptions) {
    this.options = options;
  }

  /**
   * Tests the internet access and tells everybody when it has changed. Tests run one after the other:
   * one that has begun may have missed the change that the next caller knows of.
   */
  checkConnectivity(): Promise<boolean> {
    if (!this.running) {
      this.running = this.check().finally(() => {
        this.running = undefined;
      });
      return this.running;
    }
    this.waiting ??= this.running
      .catch(() => {})
      .then(() => {
        this.waiting = undefined;
        return this.checkConnectivity();
      });
    return this.waiting;
  }

  /** Called when the network service of the shell has ended unexpectedly. */
  onNetworkServiceCrashed(details: object): void {
    this.networkServiceCrashed = true;
    this.lastNetworkCrashDetails = details;
  }

  /** Called when it surely works again. */
  onNetworkServiceRecovered(): void {
    if (!this.networkServiceCrashed) return;
    this.networkServiceCrashed = false;
    Logger.logInfo(LogCategory.RootConnectivity, "Network service successfully recovered.");
    const additionalProperties = this.lastNetworkCrashDetails;
    postTelemetry({ eventName: "DaxelLumaro.NetworkServiceRecovered", additionalProperties }, "root");
  }

  setConnectivityStateForTests(
    nextIsOnline: boolean,
    previousOnlineStatus?: boolean,
    nextNetworkServiceCrashed = false,
  ): void {
    this.isOnline = nextIsOnline;
    this.networkServiceCrashed = nextNetworkServiceCrashed;
    if (previousOnlineStatus === undefined) this.endAnalyticsBurst();
    else this.trackConnectivityChangeDebounced(previousOnlineStatus);
  }

  private async check(): Promise<boolean> {
    const wasOnline = this.isOnline;
    this.pauseErrorHandling = true;
    try {
      this.isOnline = await this.options.isInternetConnected(2);
    } finally {
      this.pauseErrorHandling = false;
    }
    if (this.isOnline !== wasOnline) this.announceChange(wasOnline);
    return this.isOnline;
  }

  private announceChange(wasOnline: boolean): void {
    const { isOnline } = this;
    this.onConnectivityChanged.raiseEvent(isOnline);
    followConnectivity(isOnline);
    this.trackConnectivityChangeDebounced(wasOnline);
    if (isOnline) Logger.logInfo(LogCategory.RootConnectivity, "Application came back online");
    else Logger.logWarning(LogCategory.RootConnectivity, "Application is offline");
    const profile = this.options.getProfile();
    const receiver = profile?.launchedRenderer ?? profile?.launchedBackend;
    receiver?.send.onConnectionStatusChange(isOnline);
  }

  /** Sends one event for a burst of changes, and none when it ended as it began. */
  private trackConnectivityChangeDebounced(previous: boolean): void {
    this.connectivityAnalyticsBaseState ??= previous;
    clearTimeout(this.connectivityAnalyticsDebounce);
    this.connectivityAnalyticsDebounce = setTimeout(() => {
      const hasChanged = this.isOnline !== this.connectivityAnalyticsBaseState;
      this.endAnalyticsBurst();
      if (hasChanged) trackInternalAnalyticsEvent({ event_name: "Connectivity changed", is_online: this.isOnline });
    }, analyticsDelayMs).unref();
  }

  private endAnalyticsBurst(): void {
    clearTimeout(this.connectivityAnalyticsDebounce);
    this.connectivityAnalyticsDebounce = undefined;
    this.connectivityAnalyticsBaseState = undefined;
  }
}
