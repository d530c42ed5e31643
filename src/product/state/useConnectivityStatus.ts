import { create } from "zustand";

/** Whether the cloud services can be reached; `undefined` until that is known. `ConnectivityProvider` keeps it. */
export const useConnectivityStatus = create<{ readonly isOnline?: boolean }>(() => ({}));
