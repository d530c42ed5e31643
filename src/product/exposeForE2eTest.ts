import { getHostBridge } from "#common/host/HostBridge.ts";

/** Gives end-to-end tests a way in, as members of the global `_exposedForE2eTest`. Does nothing elsewhere. */
export function exposeForE2eTest(members: Readonly<Record<string, unknown>>): void {
  if (!getHostBridge()._rootProcess.initOptions.env.LUMARO_IN_E2E_TESTS) return;
  const global = globalThis as { _exposedForE2eTest?: object };
  global._exposedForE2eTest = Object.assign(global._exposedForE2eTest ?? {}, members);
}
