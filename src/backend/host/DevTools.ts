import { arch, cpus, freemem, platform, release, totalmem, uptime } from "node:os";
import { Logger } from "#core/logging/Logger.ts";

const logCategory = "Backend.DevTools";

/** What this process and its machine are busy with. Memory is in bytes, times are in seconds. */
export interface DevToolsStats {
  readonly process: Readonly<Record<"pid" | "uptime" | "cpuTime" | "memory" | "heapMemory", number>>;
  readonly system: Readonly<Record<"cpus" | "uptime" | "totalMemory" | "freeMemory", number>> & {
    readonly name: string;
  };
}

/** For developers who look into a running backend. */
export const DevTools = {
  getStats(): DevToolsStats {
    const { user, system } = process.cpuUsage();
    const { rss, heapUsed } = process.memoryUsage();
    const cpuTime = (user + system) / 1e6;
    return {
      process: { pid: process.pid, uptime: process.uptime(), cpuTime, memory: rss, heapMemory: heapUsed },
      system: {
        name: `${platform()} ${release()} ${arch()}`,
        cpus: cpus().length,
        uptime: uptime(),
        totalMemory: totalmem(),
        freeMemory: freemem(),
      },
    };
  },

  logStats(): void {
    Logger.logInfo(logCategory, DevToolsStatsFormatter.toText(DevTools.getStats()));
  },
} as const;

export const DevToolsStatsFormatter = {
  /** A line each for the process and the system. */
  toText: (stats: DevToolsStats): string =>
    Object.entries(stats)
      .map(([part, values]) => `${part}: ${Object.entries(values).map(formatValue).join(", ")}`)
      .join("\n"),
} as const;

function formatValue([name, value]: readonly [string, unknown]): string {
  if (/memory/i.test(name)) return `${name} ${Math.round(Number(value) / 1024 ** 2)} MB`;
  return /time/i.test(name) ? `${name} ${Number(value).toFixed(1)} s` : `${name} ${value}`;
}
