import { create } from "zustand";

export interface ShutdownState {
  /** True from the moment that the page begins to end its apps. Its window is about to close. */
  readonly isShuttingDown: boolean;
  /** Closes the window without waiting for the apps. */
  readonly closeNow?: () => void;
}

export const useShutdownState = create<ShutdownState>(() => ({ isShuttingDown: false }));
