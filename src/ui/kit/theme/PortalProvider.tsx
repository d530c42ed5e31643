import { type ReactNode, useContext, useMemo } from "react";
import { ThemeContext } from "./ThemeContext.ts";

export interface PortalProviderProps {
  /** Holds what opens above the page from the components below. */
  readonly container: HTMLElement | null;
  readonly children?: ReactNode;
}

export function PortalProvider({ container, children }: PortalProviderProps) {
  const outer = useContext(ThemeContext);
  const context = useMemo(
    () => ({ theme: "os", themeOptions: {}, ...outer, portals: container }) as const,
    [outer, container],
  );
  return <ThemeContext value={context}>{children}</ThemeContext>;
}
