import { create } from "zustand";

/** A screen that an app has added to the workspace. */
export interface AppScreen {
  /** Begins with that of the app and a colon. */
  readonly id: string;
  readonly label: string;
}

export const useAppScreens = create<{ readonly screens: readonly AppScreen[] }>(() => ({ screens: [] }));
