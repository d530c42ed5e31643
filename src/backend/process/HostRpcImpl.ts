/*
 * Reports the versions, id and start time of the process it runs in; the start is in whole
 * milliseconds since the Unix epoch.
 */
import { type BackendStatus, HostRpcInterface } from "#common/host/HostRpcInterface.ts";
import { backendInitOpts } from "./backendInitOpts.ts";

export class HostRpcImpl extends HostRpcInterface {
  override async getBackendStatus(): Promise<BackendStatus> {
    return {
      lumaroVersion: backendInitOpts?.versions.lumaro ?? "",
      nodeVersion: process.versions.node,
      processId: process.pid,
      startedAt: Math.round(performance.timeOrigin),
    };
  }
}
