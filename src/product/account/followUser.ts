import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import { userChangedChannel } from "#common/host/hostChannels.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useAppState } from "#product/state/useAppState.ts";

/** Keeps the user of the app state the one that the root knows. */
export function followUser(): () => void {
  const { setUser } = useAppState.getState();
  const stop = LumaroIpcApp.addListener(userChangedChannel, (_event, user) =>
    setUser(user as SignedInUser | undefined),
  );
  LumaroIpcApp.callRoot.getUser().then(setUser, reportFailure);
  return stop;
}
