import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import type { LumaroApiKeys } from "#common/host/LumaroApiKeys.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { QoEvent } from "#core/events/QoEvent.ts";
import { createFlagClient } from "./createFlagClient.ts";
import { configureLaunchDarklyClient, hasLaunchDarklyClient, shutdownLaunchDarklyClient } from "./featureFlags.ts";

export interface FlagSources {
  readonly keys: {
    readonly keys: LumaroApiKeys;
    readonly onLumaroApiKeysChanged: QoEvent<(keys: LumaroApiKeys) => void>;
  };
  readonly signIn: {
    readonly onUserChanged: QoEvent<(user: SignedInUser | undefined) => void>;
    /** Raised with each new access token, also of the same user. */
    readonly authorization: { readonly onUserStateChanged: QoEvent<(accessToken: string) => void> };
    getUser(): Promise<SignedInUser | undefined>;
  };
  /** Where the service is, in tests. */
  readonly baseUrl?: string;
}

/** Keeps the feature flags those of the signed-in user, as soon as there is a key for their service. */
export function followFeatureFlags({ keys, signIn, baseUrl }: FlagSources): void {
  let configured = "";
  const follow = async () => {
    const user = await signIn.getUser();
    const key = keys.keys.launchDarklyKey;
    const wanted = key && user ? JSON.stringify([key, user.id, user.organizationName]) : "";
    // A client that couldn't reach the service is gone: the next token is a chance to try again.
    if (wanted === configured && (wanted === "" || hasLaunchDarklyClient())) return;
    configured = wanted;
    if (key && user) await configureLaunchDarklyClient(() => createFlagClient(key, user, baseUrl));
    else await shutdownLaunchDarklyClient();
  };
  const update = () => void follow().catch(UnexpectedErrors.handle);
  keys.onLumaroApiKeysChanged.addListener(update);
  signIn.onUserChanged.addListener(update);
  signIn.authorization.onUserStateChanged.addListener(update);
}
