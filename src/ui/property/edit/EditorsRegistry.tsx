import { createContext, type ReactNode, useContext, useMemo } from "react";
import type { EditorSpec } from "./EditorSpec.ts";

type Editors = readonly EditorSpec[];

const EditorsRegistryContext = createContext<Editors>([]);

export interface EditorsRegistryProviderProps {
  /** Editors that come before those around, or a function that makes the new list from these. */
  readonly editors: Editors | ((editors: Editors) => Editors);
  readonly children?: ReactNode;
}

/** Gives the components in it more editors. Of those that fit a value, the first one counts. */
export function EditorsRegistryProvider({ editors, children }: EditorsRegistryProviderProps) {
  const outer = useContext(EditorsRegistryContext);
  const all = useMemo(
    () => (typeof editors === "function" ? editors(outer) : [...editors, ...outer]),
    [editors, outer],
  );
  return <EditorsRegistryContext value={all}>{children}</EditorsRegistryContext>;
}

export function useRegisteredEditors(): Editors {
  return useContext(EditorsRegistryContext);
}
