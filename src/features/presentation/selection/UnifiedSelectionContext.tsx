import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react";
import type { InstanceKey, NodeKey } from "#features/presentation/keys/Key.ts";
import type { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { SelectionStorage } from "./SelectionStorage.ts";

type Keys = Iterable<InstanceKey | NodeKey>;

/** The selection of a model for the components within. Without a level, they mean that of the context. */
export interface UnifiedSelectionContextValue {
  readonly varnix: VarnixConnection;
  readonly selectionLevel: number;
  /** Another function after each change, so that components can depend on it. */
  readonly getSelection: (level?: number) => KeySet;
  readonly replaceSelection: (keys: Keys, level?: number) => void;
  readonly addToSelection: (keys: Keys, level?: number) => void;
  readonly removeFromSelection: (keys: Keys, level?: number) => void;
  readonly clearSelection: (level?: number) => void;
}

const SelectionContext = createContext<UnifiedSelectionContextValue | undefined>(undefined);

export interface UnifiedSelectionContextProviderProps {
  readonly varnix: VarnixConnection;
  readonly selectionLevel?: number;
  readonly children?: ReactNode;
}

export function UnifiedSelectionContextProvider({
  varnix,
  selectionLevel = 0,
  children,
}: UnifiedSelectionContextProviderProps) {
  const own = useMemo(() => createSelectionContext(varnix, selectionLevel), [varnix, selectionLevel]);
  const [latest, setLatest] = useState(own);
  useEffect(
    () =>
      Presentation.selection.selectionChange.addListener((change) => {
        // What is selected deeper down isn't seen from here. Another connection may be to the same model.
        if (change.level > selectionLevel) return;
        setLatest({ ...own, getSelection: (level) => own.getSelection(level) });
      }),
    [selectionLevel, own],
  );
  const isOutdated = latest.varnix !== varnix || latest.selectionLevel !== selectionLevel;
  return <SelectionContext value={isOutdated ? own : latest}>{children}</SelectionContext>;
}

/** The nearest selection context; `undefined` outside of all. */
export function useUnifiedSelectionContext(): UnifiedSelectionContextValue | undefined {
  return useContext(SelectionContext);
}

export function createSelectionContext(varnix: VarnixConnection, selectionLevel: number): UnifiedSelectionContextValue {
  const source = "UnifiedSelectionContext";
  const { selection } = Presentation;
  return {
    varnix,
    selectionLevel,
    getSelection: (level = selectionLevel) => selection.getSelection(varnix, level),
    replaceSelection: (keys, level = selectionLevel) => selection.replaceSelection(source, varnix, keys, level),
    addToSelection: (keys, level = selectionLevel) => selection.addToSelection(source, varnix, keys, level),
    removeFromSelection: (keys, level = selectionLevel) => selection.removeFromSelection(source, varnix, keys, level),
    clearSelection: (level = selectionLevel) => selection.clearSelection(source, varnix, level),
  };
}

/** Gives a storage to components that have no selection context. */
export const UnifiedSelectionStorageContext = createContext<{ readonly storage?: SelectionStorage }>({});

export function useOptionalUnifiedSelectionContext(): { readonly storage?: SelectionStorage } {
  return useContext(UnifiedSelectionStorageContext);
}
