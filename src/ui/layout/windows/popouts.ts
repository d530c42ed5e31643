import { create } from "zustand";

interface PopoutsState {
  /** Where menus and the like open for tabs that have a window of their own, by the ids of the tabs. */
  readonly popouts: ReadonlyMap<string, HTMLElement>;
  readonly setPopout: (tabId: string, portalContainer: HTMLElement | undefined) => void;
}

export const usePopoutsStore = create<PopoutsState>((set) => ({
  popouts: new Map(),
  setPopout: (tabId, portalContainer) =>
    set(({ popouts }) => {
      const next = new Map(popouts);
      if (portalContainer) next.set(tabId, portalContainer);
      else next.delete(tabId);
      return { popouts: next };
    }),
}));
