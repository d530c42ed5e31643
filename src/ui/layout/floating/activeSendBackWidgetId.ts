import { create } from "zustand";

interface ActiveSendBackWidgetIdState {
  /** The floating widget that people are about to send back: the layout shows where it would go. */
  readonly id: string | undefined;
  readonly setId: (id: string | undefined) => void;
}

export const useActiveSendBackWidgetIdStore = create<ActiveSendBackWidgetIdState>((set) => ({
  id: undefined,
  setId: (id) => set({ id }),
}));
