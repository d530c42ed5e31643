import { randomUUID } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { FileHandlerIO } from "#root/files/FileHandlerIO.ts";
import type { TelemetryOperation } from "./TelemetryOperation.ts";

/** With more, memory is given back and a file takes them. */
const MAX_TELEMETRY_PENDING_OPERATIONS = 1000;
/** How much telemetry is kept while it can't be sent, in bytes of all files. */
const largestCache = 5_000_000;

/** Keeps what no collector has taken yet, also over the end of the process. Several processes may share the folder. */
export class OpenTelemetryCache {
  private readonly folder: string;
  private pendingOperations: TelemetryOperation[] = [];

  constructor(folder: string) {
    this.folder = folder;
  }

  push(...operations: readonly TelemetryOperation[]): void {
    this.pendingOperations.push(...operations);
    if (this.pendingOperations.length >= MAX_TELEMETRY_PENDING_OPERATIONS) this.persistAllPendingOperations();
  }

  /** Takes all out, also what earlier processes have left, in the order in which it came. */
  takeAll(): TelemetryOperation[] {
    const operations = this.getFiles().flatMap((path) => {
      try {
        const text = readFileSync(path, "utf8");
        // Fails when another process has taken the file meanwhile.
        rmSync(path);
        return JSON.parse(text) as TelemetryOperation[];
      } catch {
        return [];
      }
    });
    operations.push(...this.pendingOperations);
    this.pendingOperations = [];
    return operations;
  }

  /** Writes a file at once: the process may be about to end. */
  persistAllPendingOperations(): void {
    const operations = this.pendingOperations;
    this.pendingOperations = [];
    if (operations.length === 0) return;
    const files = this.getFiles();
    const size = files.reduce((sum, path) => sum + (statSync(path, { throwIfNoEntry: false })?.size ?? 0), 0);
    if (size >= largestCache) {
      for (const path of files) rmSync(path, { force: true });
      const telemetry = { eventName: "DaxelLumaro.TelemetryFileSizeLimitReached", additionalProperties: {} };
      operations.push({ type: "telemetry", origin: "backend", time: Date.now(), telemetry });
    }
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const path = join(this.folder, `${operations[0].time}-${randomUUID()}.json`);
    FileHandlerIO.writeFileSync(path, JSON.stringify(operations), "utf8", 0o600);
  }

  private getFiles(): string[] {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const names = readdirSync(this.folder).filter((name) => /^\d+-[\da-f-]+\.json$/.test(name));
    return names.sort().map((name) => join(this.folder, name));
  }
}
