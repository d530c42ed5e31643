import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import { userChangedChannel } from "#common/host/hostChannels.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";
import { getAuthorizationClient } from "./getAuthorizationClient.ts";

/** How often a token is asked for as long as the signed-in user has none: the services may not have answered. */
const retryMs = 15_000;

/** Keeps the user of the app state the one that the root knows, and sees to it that he has a token. */
export function followUser(): () => void {
  const { setUser } = useAppState.getState();
  const stop = LumaroIpcApp.addListener(userChangedChannel, (_event, user) =>
    setUser(user as SignedInUser | undefined),
  );
  const askForToken = async () => {
    if (useAppState.getState().user && !useAuthorizationState.getState().accessToken)
      await getAuthorizationClient().getAccessToken();
  };
  LumaroIpcApp.callRoot.getUser().then(setUser).then(askForToken).catch(reportFailure);
  const timer = setInterval(() => askForToken().catch(reportFailure), retryMs);
  return () => {
    clearInterval(timer);
    stop();
  };
}
