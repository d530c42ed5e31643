import { createContext, useContext } from "react";

/** The element that holds what opens above the page, such as menus. `null` until it is in the document. */
export const PortalContext = createContext<HTMLElement | null | undefined>(undefined);

/** Returns that element; `null` until there is one. */
export function usePortals(): HTMLElement | null {
  return useContext(PortalContext) ?? null;
}
