import { mkdirSync } from "node:fs";
import { join, normalize } from "node:path";
import { Logger } from "#core/Logger.ts";
import { QoEvent } from "#core/QoEvent.ts";
import { defaultCacheDir } from "./KnownLocations.ts";
import { RpcTrace } from "./RpcTrace.ts";

/** With what the host of a backend process starts. */
export interface VarnixHostConfiguration {
  /** The root of all that the backend keeps on the disk beside models; several profiles can share it. */
  readonly cacheDir?: string;
  /** "default" unless given. One process at a time runs a profile. */
  readonly profileName?: string;
}

/** Finds the file that a page means by a name; nothing when there is none, or none for pages. */
export interface SnapshotFileNameResolver {
  tryResolveFileName(name: string): string | undefined;
}

/** Signs the user in. */
export interface AuthorizationClient {
  getAccessToken(): Promise<string>;
}

const logCategory = "Backend.VarnixHost";

/** The host of the backend's library: one in a process, started once and shut down once. */
export const VarnixHost = {
  /** While the host runs. */
  configuration: undefined as VarnixHostConfiguration | undefined,
  cacheDir: "",
  profileName: "",
  /** What belongs to this profile alone. */
  profileDir: "",
  /** Without one, pages open no files. */
  snapshotFileNameResolver: undefined as SnapshotFileNameResolver | undefined,
  authorizationClient: undefined as AuthorizationClient | undefined,
  /** Raised first when the host shuts down. */
  onBeforeShutdown: new QoEvent(),

  /** The token of the user; empty when nobody is signed in. */
  async getAccessToken(): Promise<string> {
    return (await VarnixHost.authorizationClient?.getAccessToken()) ?? "";
  },

  async startup(configuration: VarnixHostConfiguration = {}): Promise<void> {
    VarnixHost.configuration = configuration;
    RpcTrace.start();
    setUpCacheDir(configuration);
    process.on("beforeExit", VarnixHost.shutdown);
  },

  /** A second call does nothing. */
  async shutdown(): Promise<void> {
    if (!VarnixHost.configuration) return;
    VarnixHost.configuration = undefined;
    VarnixHost.onBeforeShutdown.raiseEvent();
    process.off("beforeExit", VarnixHost.shutdown);
  },
};

function setUpCacheDir({ cacheDir = defaultCacheDir(), profileName = "default" }: VarnixHostConfiguration): void {
  VarnixHost.cacheDir = normalize(cacheDir);
  VarnixHost.profileName = profileName;
  VarnixHost.profileDir = join(VarnixHost.cacheDir, "profiles", profileName);
  mkdirSync(VarnixHost.profileDir, { recursive: true });
  Logger.logInfo(logCategory, `cacheDir: [${VarnixHost.cacheDir}], profileDir: [${VarnixHost.profileDir}]`);
}
