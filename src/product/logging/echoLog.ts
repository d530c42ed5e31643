import { LogLevel } from "#core/logging/LogLevel.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";

const methods: ReadonlyMap<LogLevel, "error" | "warn" | "info"> = new Map([
  [LogLevel.Error, "error"],
  [LogLevel.Warning, "warn"],
  [LogLevel.Info, "info"],
]);

/** Writes the log of all processes to the browser's console too, where developers of apps look first. */
export function echoLog(): void {
  LumaroIpcApp.rootProcessEvents.onLogToDevConsole(({ level, category, message, metadata }) => {
    console[methods.get(level) ?? "debug"](`|${category}| ${message}`, ...(metadata === undefined ? [] : [metadata]));
  });
}
