import { createContext } from "react";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import type { HostView } from "./useHost.ts";

export interface HostState {
  readonly host: HostView;
  readonly isLogOpen: boolean;
  readonly toggleLog: () => void;
}

/** Tells the fields of the status bar how the host is doing. */
export const HostContext = createContext<HostState | undefined>(undefined);
HostContext.displayName = "the host";

export const useHostState = (): HostState => useSafeContext(HostContext);
