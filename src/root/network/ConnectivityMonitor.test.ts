/*
 * Drives a `ConnectivityMonitor` with scripted test results and records what it tells its
 * listener, a profile's receivers and the telemetry sink. `watch` builds the monitor and puts
 * event and receiver calls into one list, so their order is checked as well. The analytics test
 * replaces the timers, since that event waits for a quiet spell.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import type { AnalyticsEvent } from "#common/host/telemetryRecords.ts";
import type { ProfileEvents } from "#root/ProfileReceivers.ts";
import { installTelemetrySink } from "#root/telemetry/TelemetrySink.ts";
import { ConnectivityMonitor } from "./ConnectivityMonitor.ts";

afterEach(() => {
  installTelemetrySink(undefined);
  vi.useRealTimers();
});

/** A monitor whose tests find the states of the list in turn, and what it told whom. */
function watch(states: boolean[], receivers: readonly ("launchedRenderer" | "launchedBackend")[] = []) {
  const told: [string, boolean][] = [];
  const createReceiver = (name: string): { send: ProfileEvents } => ({
    send: { onConnectionStatusChange: (isOnline) => told.push([name, isOnline]), onLumaroApiKeysChanged: () => {} },
  });
  const monitor = new ConnectivityMonitor({
    // An exhausted list counts as online.
    isInternetConnected: async () => states.shift() ?? true,
    getProfile: () => Object.fromEntries(receivers.map((name) => [name, createReceiver(name)])),
  });
  monitor.onConnectivityChanged.addListener((isOnline) => told.push(["event", isOnline]));
  return { monitor, told };
}

describe("ConnectivityMonitor", () => {
  test.each([
    ["the renderer alone", ["launchedBackend", "launchedRenderer"], "launchedRenderer"],
    ["the backend of a headless run", ["launchedBackend"], "launchedBackend"],
  ] as const)("tells %s of each change once, however many ask", async (_, receivers, receiver) => {
    // The three calls made together use two states: the first starts a test, the other two share
    // the one that follows. The third state is left for the later call.
    const { monitor, told } = watch([false, false, true], receivers);
    const answers = [monitor.checkConnectivity(), monitor.checkConnectivity(), monitor.checkConnectivity()];
    expect(await Promise.all(answers)).toEqual([false, false, false]);
    expect(await monitor.checkConnectivity()).toBe(true);
    // The second `false` changes nothing, hence one pair for each new state, the event before the
    // receiver.
    expect(told).toEqual([
      ["event", false],
      [receiver, false],
      ["event", true],
      [receiver, true],
    ]);
  });

  test("sends one analytics event for a burst that ends in another state", async () => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    const sent: AnalyticsEvent[] = [];
    installTelemetrySink({
      postMetric() {},
      postTelemetry: async () => {},
      trackAnalyticsEvent: async (event) => void sent.push(event),
    });
    const { monitor } = watch([false, true, false]);
    await monitor.checkConnectivity();
    // One millisecond short of the delay, so the next change restarts the wait. The burst then
    // ends online, as it began, and nothing is sent.
    vi.advanceTimersByTime(2999);
    await monitor.checkConnectivity();
    vi.advanceTimersByTime(3000);
    expect(sent).toEqual([]);
    await monitor.checkConnectivity();
    vi.advanceTimersByTime(3000);
    expect(sent).toEqual([{ event_name: "Connectivity changed", is_online: false }]);
  });
});
