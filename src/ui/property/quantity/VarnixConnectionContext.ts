import { createContext, useContext } from "react";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** The open model that the components below show something of. */
export const VarnixConnectionContext = createContext<VarnixConnection | undefined>(undefined);

export function useVarnixConnection(): VarnixConnection | undefined {
  return useContext(VarnixConnectionContext);
}
