import { type ReactNode, useLayoutEffect, useState } from "react";
import { PortalContext } from "./PortalContext.ts";

export interface PortalProviderProps {
  /** Holds what opens above the page from the components below. */
  readonly container?: HTMLElement | null;
  /** Finds that element once the components are there, when it isn't known before. */
  readonly unstable_getContainer?: () => HTMLElement | null;
  readonly children?: ReactNode;
}

export function PortalProvider({ container, unstable_getContainer: getContainer, children }: PortalProviderProps) {
  const [found, setFound] = useState<HTMLElement | null>(null);
  useLayoutEffect(() => {
    if (!container && getContainer) setFound(getContainer());
  }, [container, getContainer]);
  return <PortalContext value={container ?? found}>{children}</PortalContext>;
}
