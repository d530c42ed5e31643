import { create } from "zustand";

interface MaximizedWidgetState {
  /** The widget that takes the room of the whole layout, if any. */
  readonly id: string | undefined;
  readonly setId: (id: string | undefined) => void;
}

export const useMaximizedWidgetStore = create<MaximizedWidgetState>((set) => ({
  id: undefined,
  setId: (id) => set({ id }),
}));
