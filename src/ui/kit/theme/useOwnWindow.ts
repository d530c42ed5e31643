import { useContext } from "react";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { PortalContext } from "./PortalContext.ts";

/**
 * Returns the window in which a component shows. Take observers and frames from it: those of a minimized window rest. The
 * component is drawn again when it moves to another window.
 */
export function useOwnWindow(): Window & typeof globalThis {
  return getWindow(useContext(PortalContext));
}
