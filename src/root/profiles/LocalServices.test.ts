import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { UtilityProcess } from "#shell/UtilityProcess.ts";
import { LocalServices } from "./LocalServices.ts";

/** Ends at its first start, and works from the second one on. */
const source = `
import { existsSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
const mark = process.argv[2];
if (!existsSync(mark)) { writeFileSync(mark, ""); process.exit(1); }
const server = createServer((request, response) => response.end(request.url + process.pid));
process.on("message", (message, socket) => { if (socket) { server.emit("connection", socket); socket.resume(); } });
process.send({ isReady: true });`;

test("a request waits until the services may start, and starts them again when they end", async () => {
  const folder = mkdtempSync(join(tmpdir(), "services-"));
  const file = join(folder, "main.mjs");
  writeFileSync(file, source);
  const started: UtilityProcess[] = [];
  const mayStart = Promise.withResolvers<void>();
  const services = await LocalServices.listen({
    mayStart: mayStart.promise,
    start: () => {
      started.push(new UtilityProcess(file, { args: [join(folder, "mark")] }));
      return started[started.length - 1];
    },
  });
  try {
    const ask = async (path: string): Promise<string> => {
      // A connection that the first process has taken along is gone.
      const response = await fetch(services.origin + path).catch(() => fetch(services.origin + path));
      return response.text();
    };
    const first = ask("/a");
    expect(started).toHaveLength(0);
    mayStart.resolve();
    expect(await first).toBe(`/a${started[1].pid}`);
    started[1].kill();
    expect(await ask("/b")).toBe(`/b${started[2].pid}`);
    expect(services.isAvailable).toBe(true);
  } finally {
    services.close();
    rmSync(folder, { recursive: true });
  }
});
