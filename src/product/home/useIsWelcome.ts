import { getCloudClients } from "#product/account/cloudClients.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useSignIn } from "./account.ts";

/** Whether people are asked to sign in: nobody is signed in, and they haven't said that they go on without. */
export function useIsWelcome(): boolean {
  const isSignedOut = useAppState(({ user, isUserKnown }) => isUserKnown && !user);
  const worksOffline = useSignIn((state) => state.worksOffline);
  return isSignedOut && !worksOffline && getCloudClients() !== undefined;
}
