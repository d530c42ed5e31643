import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { createCaller } from "#common/host/createCaller.ts";
import { createSender } from "#common/host/createSender.ts";
import { backendChannel } from "#common/host/hostChannels.ts";
import type { RootToBackendEvents, RootToBackendMethods } from "#common/host/RootToBackend.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { getOSCrashDumpDir } from "#root/files/knownPaths.ts";
import type { SingleInstance } from "#shell/SingleInstance.ts";
import { UtilityProcess } from "#shell/UtilityProcess.ts";

export interface ProfileBackendOptions {
  readonly filePath: string;
  readonly args: readonly string[];
  readonly profileName: string;
  readonly instance?: SingleInstance;
}

/** The backend process of a profile. */
export class ProfileBackend {
  /** Raised with each new backend, before it can say anything. */
  static readonly onNewConnection = new QoEvent<(backend: ProfileBackend) => void>();

  readonly profileName: string;
  readonly connection: UtilityProcess;
  /** Does nothing once the process has ended. */
  readonly send: RootToBackendEvents;
  readonly ipcCall: RootToBackendMethods;

  constructor({ filePath, args, profileName, instance }: ProfileBackendOptions) {
    // Requests of the runtime follow the environment's proxies and trust the system's certificates there too.
    const network = { NODE_USE_ENV_PROXY: "1", NODE_USE_SYSTEM_CA: "1", ...exemptThisMachine() };
    // On Linux, freed memory goes back to the system only with fixed limits, in bytes. Huge pages save much of the time that it
    // takes to get memory for large arrays.
    const tunables = [process.env.GLIBC_TUNABLES, "glibc.malloc.hugetlb=1"].filter(Boolean).join(":");
    const memory = { MALLOC_MMAP_THRESHOLD_: "131072", MALLOC_TRIM_THRESHOLD_: "131072", GLIBC_TUNABLES: tunables };
    const env = { ...process.env, ...network, ...memory };
    this.profileName = profileName;
    this.connection = new UtilityProcess(filePath, { args, env, execArgv: getCrashReportOptions(), instance });
    const { messages } = this.connection;
    this.send = createSender((channel, ...args) => messages.send(channel, ...args));
    this.ipcCall = createCaller((method, ...args) => messages.invoke(backendChannel, method, ...args));
    ProfileBackend.onNewConnection.raiseEvent(this);
  }

  /** Raised with the exit code, or `undefined` when the process was killed. */
  get onConnectionExit(): QoEvent<(code: number | null) => void> {
    return this.connection.onExit;
  }
}

/** Where memory runs out, no code of ours can say any more what happened. The environment may hold secrets. */
function getCrashReportOptions(): string[] {
  return [
    "--report-on-fatalerror",
    `--report-directory=${getOSCrashDumpDir()}`,
    "--report-compact",
    "--report-exclude-env",
    "--report-exclude-network",
  ];
}

/** What is asked of services on this machine never goes through a proxy. */
function exemptThisMachine({ no_proxy, NO_PROXY } = process.env): NodeJS.ProcessEnv {
  const exempt = [no_proxy ?? NO_PROXY, "127.0.0.1"].filter(Boolean).join(",");
  return { no_proxy: exempt, NO_PROXY: exempt };
}

/** The arguments that give a backend its start options. */
export function encodeBackendOpts(initOptions: BackendInitOptions): string[] {
  return ["--initState", JSON.stringify(initOptions)];
}
