/*
 * Gathers a snapshot of the running profile, the connection and the log for display; without a
 * profile, its name is empty.
 */
import type { HostStatus } from "#common/host/HostStatus.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { memberName } from "#core/errors/memberName.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { RootLogger } from "#root/logging/RootLogger.ts";
import type { ConnectivityMonitor } from "#root/network/ConnectivityMonitor.ts";
import { getWindowTitle } from "#root/profiles/getWindowTitle.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";

const environments = { "": "production", "dev-": "dev", "qa-": "qa" } as const;

export async function getHostStatus({ isOnline }: ConnectivityMonitor): Promise<HostStatus> {
  const invocation = ProfilesHandler.profileBasedInvocation;
  // An unset variable counts as an empty prefix and so gives "production", while "qa-" gives "qa".
  const prefix = (process.env.VRNX_URL_PREFIX ?? "") as keyof typeof environments;
  // The log records are read after the title has been awaited, so they include what was logged
  // meanwhile; isOnline was read when the call began. The records are the logger's own array, not
  // a copy.
  return {
    title: await getWindowTitle(invocation),
    profileName: invocation?.profileName ?? "",
    environment: environments[prefix],
    isOnline,
    logLevel: memberName(LogLevel, Logger.getLevel(LogCategory.Base) ?? LogLevel.Trace) ?? "",
    logRecords: RootLogger.recentRecords,
  };
}
