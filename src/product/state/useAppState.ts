import { create } from "zustand";
import { persist } from "zustand/middleware";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import type { Daxel } from "#clients/projects/DaxelRecord.ts";
import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";

/** What the whole page knows of the signed-in person, the chosen project and the open model. */
export interface AppState {
  readonly user?: SignedInUser;
  /** False until the root has said whether somebody is signed in. */
  readonly isUserKnown: boolean;
  /** The chosen project. It outlives a restart. */
  readonly daxel?: Daxel;
  /** The shared model that is open. */
  readonly varnix?: Pick<VarnixRecord, "id" | "name">;
  /** The organisation that the chosen project belongs to. */
  readonly organization?: Daxel;
  readonly canModifyDaxel: boolean;
  /** What the person may do in the chosen project, by names such as "varnixs_write". */
  readonly daxelPermissions: readonly string[];
  readonly orgPermissions: readonly string[];
  /** Whether the person may make projects. */
  readonly canCreateDaxel: boolean;
  readonly setUser: (user: SignedInUser | undefined) => void;
  readonly setCanCreateDaxel: (canCreateDaxel: boolean) => void;
}

export const useAppState = create<AppState>()(
  persist(
    (set) => ({
      isUserKnown: false,
      canModifyDaxel: false,
      daxelPermissions: [],
      orgPermissions: [],
      canCreateDaxel: false,
      setUser: (user) => set({ user, isUserKnown: true }),
      setCanCreateDaxel: (canCreateDaxel) => set({ canCreateDaxel }),
    }),
    { name: "lumaro:project", version: 1, partialize: ({ daxel }) => ({ daxel }) },
  ),
);

const settingsRead = "settings_read";
const settingsWrite = "settings_write";

export const appStateSelectors = {
  canReadProjectSettings: ({ daxelPermissions }: AppState) => daxelPermissions.includes(settingsRead),
  canReadOrganizationSettings: ({ orgPermissions }: AppState) => orgPermissions.includes(settingsRead),
  canWriteProjectSettings: ({ daxelPermissions }: AppState) => daxelPermissions.includes(settingsWrite),
  canWriteOrganizationSettings: ({ orgPermissions }: AppState) => orgPermissions.includes(settingsWrite),
} as const;
