import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { FeatureFlagClient } from "./featureFlags.ts";

/** Asks the feature-flag service what it has for this user. `baseUrl` is that of the service unless given. */
export async function createFlagClient(
  key: string,
  { id, organizationName }: SignedInUser,
  baseUrl?: string,
): Promise<FeatureFlagClient> {
  // Loaded only now: many hosts have no key.
  const { initialize } = await import("launchdarkly-node-client-sdk");
  const log = (message: string) => Logger.logTrace(LogCategory.Root, message);
  return initialize(
    key,
    { kind: "user", key: id, organization: organizationName },
    {
      ...(baseUrl !== undefined && { baseUrl }),
      // The service learns which flags are asked for, and nothing of what people do.
      sendEvents: false,
      diagnosticOptOut: true,
      // Its callers report what fails.
      logger: { debug: log, info: log, warn: log, error: log },
    },
  );
}
