import { create } from "zustand";

export interface ConnectivityStatus {
  /** Whether there is a way to the cloud services; `undefined` until that is known. `followConnectivity` keeps it. */
  readonly isOnline?: boolean;
  /** What keeps people waiting for their lists, and for what others have changed, although there is a network. */
  readonly trouble?: "slow" | "silent";
}

export const useConnectivityStatus = create<ConnectivityStatus>(() => ({}));
