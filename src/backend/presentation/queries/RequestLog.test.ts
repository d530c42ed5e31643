/*
 * Sends the same three messages and one timed step through a `RequestLog` for each set of options,
 * and compares the diagnostics.
 */
import { expect, test } from "vitest";
import type { ClientDiagnostics, DiagnosticsOptions } from "#common/presentation/PresentationDiagnostics.ts";
import { RequestLog } from "./RequestLog.ts";

// In the third case `true` for the editor means errors only, so the warning reaches just `dev`,
// and the info message nobody. In the last, no step lasts 1e9 ms, so there are no logs.
test.each<[DiagnosticsOptions, ClientDiagnostics | undefined]>([
  [{}, undefined],
  [{ dev: false, perf: false }, undefined],
  [
    { dev: "warning", editor: true },
    {
      logs: [
        { message: "error", severity: { dev: "error", editor: "error" } },
        { message: "warning", severity: { dev: "warning" } },
      ],
    },
  ],
  [{ perf: true }, { logs: [{ scope: "query", duration: expect.any(Number) }] }],
  [{ perf: { minimumDuration: 1e9 }, backendVersion: true }, { backendVersion: "1.0.0" }],
])("a request with %o hears what it asks for, and what is graver", async (options, expected) => {
  const log = new RequestLog(options);
  for (const severity of ["info", "error", "warning"] as const) log.add(severity, () => severity);
  expect(await log.time("query", async () => 7)).toBe(7);
  expect(log.toDiagnostics()).toEqual(expected);
});
