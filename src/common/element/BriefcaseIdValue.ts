/** Briefcase ids with a meaning of their own. */
export const BriefcaseIdValue = {
  /** No briefcase of a hub: a standalone file, a snapshot or a checkpoint. */
  Unassigned: 0,
} as const;
