/*
 * Runs the real cache, service and exporter against a small HTTP server on this machine. The tests
 * share one folder, one service, the answer status and the list of received bodies, so each one
 * has to leave the cache and the list empty for the next.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { createOtlpExporter } from "./createOtlpExporter.ts";
import { createErrorReport } from "./errorReports.ts";
import { OpenTelemetryCache } from "./OpenTelemetryCache.ts";
import { OpenTelemetryService } from "./OpenTelemetryService.ts";

const folder = mkdtempSync(join(tmpdir(), "telemetry-"));
let status = 200;
const received: string[] = [];
const collector = createServer(async (request, response) => {
  const body = Buffer.concat(await request.toArray()).toString();
  // Only bodies that were answered with 200 count as received.
  if (status === 200) received.push(body);
  response.writeHead(status, { "content-type": "application/json" }).end("{}");
});
let service: OpenTelemetryService;

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => collector.listen(0, "127.0.0.1", resolve));
  process.env.OTEL_EXPORTER_OTLP_ENDPOINT = `http://127.0.0.1:${(collector.address() as AddressInfo).port}`;
  // In milliseconds. It bounds an export together with the exporter's own retries, so the 503 case
  // ends soon.
  process.env.OTEL_EXPORTER_OTLP_TIMEOUT = "1000";
  service = create();
});

afterAll(() => {
  delete process.env.OTEL_EXPORTER_OTLP_ENDPOINT;
  delete process.env.OTEL_EXPORTER_OTLP_TIMEOUT;
  collector.close();
  // Connections that are kept alive would otherwise hold the server open.
  collector.closeAllConnections();
  rmSync(folder, { recursive: true });
});

const create = () => new OpenTelemetryService(new OpenTelemetryCache(folder), createOtlpExporter("1.2.3"));
/**
 * Reads `service` at each call, so it follows when a test puts a new one in place.
 */
const post = (name: string) => service.postTelemetry({ eventName: name, additionalProperties: { count: 5 } }, "root");

describe("telemetry", () => {
  test("what was recorded offline arrives in its order once there is a network, also from an earlier process", async () => {
    await service.flushOperations(false);
    await post("first");
    service.postMetric({ metricName: "start", value: 0.5 }, "root");
    // Writes "first" and the metric to a file, which the next service finds in the same folder and
    // sends before its own "second".
    service.shutdown();
    service = create();
    await post("second");
    await service.flushOperations();
    // Two bodies arrive, as the exporter sends log records before metrics.
    const [records, metrics] = received.splice(0);
    expect(records).toMatch(/"1\.2\.3".*"first".*"count".*5.*"second"/);
    expect(metrics).toMatch(/"start".*0\.5/);
    await service.flushOperations();
    expect(received).toEqual([]);
  });

  test("what people do with an app is recorded under its name", async () => {
    await service.trackAnalyticsEvent({ event_name: "Saved", count: 3 }, { app_name: "Notes", vrk_id: "12" });
    await service.flushOperations();
    // The pattern relies on the order in which the service puts the attributes together: the
    // event's own, then `vrk_id`, then `session_id`.
    expect(received.splice(0)).toEqual([
      expect.stringMatching(/"Notes \| Saved".*"count".*"vrk_id".*"12".*"session_id"/),
    ]);
  });

  test.each([
    ["refuses", 400, 0],
    ["can't take now", 503, 1],
  ])("what the collector %s: after status %i it comes %i times more", async (_, answer, times) => {
    status = answer;
    await post("event");
    await service.flushOperations();
    status = 200;
    // After 400 the cache is empty and nothing is sent. After 503 the event went back into the
    // cache and arrives now.
    await service.flushOperations();
    expect(received.splice(0)).toHaveLength(times);
  });

  test("a full cache gives up what is oldest, and says so", () => {
    // Just reaches the limit, under a name that the cache takes for one of its files.
    writeFileSync(join(folder, "1-a.json"), " ".repeat(5_000_000));
    const cache = new OpenTelemetryCache(folder);
    cache.push({ type: "metric", metric: { metricName: "new", value: 1 }, origin: "root", time: 2 });
    cache.persistAllPendingOperations();
    // The telemetry entry shows that the limit was noticed; it follows the metric because it is
    // added to the same batch.
    expect(cache.takeAll()).toMatchObject([{ type: "metric" }, { type: "telemetry", origin: "backend" }]);
    expect(readdirSync(folder)).toEqual([]);
  });

  test("an error is found by its cause's identity, and doesn't tell whose folder it was", () => {
    const id = { scope: "lamps", key: "broken" };
    // The identity lies at the deepest level still searched: the list is level 1, its entry 2 and
    // the cause 3.
    const metadata = JSON.stringify({ path: `${homedir()}/a.qvf`, errors: [{ cause: { daxelErrorId: id } }] });
    const report = createErrorReport(
      { level: LogLevel.Error, category: "Lamps", message: "Dark", metadata },
      "backend",
    );
    expect(report.attributes).toMatchObject({ fingerprint: "daxel-error:lamps:broken", errorOrigin: "lumaro-backend" });
    expect(JSON.stringify(report)).not.toContain(homedir());
  });
});
