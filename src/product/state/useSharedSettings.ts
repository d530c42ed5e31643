import { create } from "zustand";
import { persist } from "zustand/middleware";
import type { SettingsContainer } from "#common/host/Setting.ts";

/** Whom settings are shared with. */
export type SettingsScope = "project" | "organization";

export interface SharedSettingsState {
  /** The chosen project. What is known of another one doesn't count. */
  readonly daxelId?: string;
  readonly project: SettingsContainer;
  /** The settings of the organisation that the project belongs to. */
  readonly organization: SettingsContainer;
}

export const noSharedSettings: SharedSettingsState = { daxelId: undefined, project: {}, organization: {} };

/** What the people of the chosen project share. The last known values hold without a network, too. */
export const useSharedSettings = create<SharedSettingsState>()(
  persist(() => noSharedSettings, { name: "lumaro:sharedSettings", version: 1 }),
);

/** The value that counts for somebody who has chosen nothing for themselves; `undefined` when nobody has set one. */
export function getSharedSetting({ project, organization }: SharedSettingsState, name: string): unknown {
  return project[name] ?? organization[name];
}
