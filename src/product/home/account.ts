import { create } from "zustand";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { handleSignout } from "#product/models/handleSignout.ts";

const { callRoot } = LumaroIpcApp;

interface SignInState {
  /** Whether people are in their browser, where they sign in. */
  readonly isSigningIn: boolean;
  readonly hasFailed: boolean;
  /** Whether people who aren't signed in want to go on with what is on this computer. */
  readonly worksOffline: boolean;
}

export const useSignIn = create<SignInState>(() => ({ isSigningIn: false, hasFailed: false, worksOffline: false }));

/** Leads people to their browser. Home follows when they have signed in there. */
export async function signIn(): Promise<void> {
  // Home tells those who worked offline, too, where to go on, and whether it has failed.
  useSignIn.setState({ isSigningIn: true, hasFailed: false, worksOffline: false });
  try {
    await callRoot.signIn();
  } catch (error) {
    // People who have cancelled know that.
    if (!useSignIn.getState().isSigningIn) return;
    reportFailure(error);
    useSignIn.setState({ hasFailed: true });
  } finally {
    useSignIn.setState({ isSigningIn: false });
  }
}

export function cancelSignIn(): void {
  useSignIn.setState({ isSigningIn: false });
  callRoot.cancelSignIn().catch(reportFailure);
}

/** Copies the address of the sign-in, for a browser that shows nothing. */
export async function copySignInAddress(): Promise<void> {
  const address = await callRoot.getSignInAddress();
  if (address) await navigator.clipboard.writeText(address);
}

export function workOffline(): void {
  useSignIn.setState({ worksOffline: true });
}

export function signOut(): void {
  handleSignout().catch(reportFailure);
}
