/** What becomes of a row of a changeset that can't be applied as it is, in SQLite's numbers. */
export const DbConflictResolution = {
  /** The row in the file stays. */
  Skip: 0,
  /** The change is made whatever the row holds. */
  Replace: 1,
  /** Nothing of the changeset is applied. */
  Abort: 2,
} as const;
export type DbConflictResolution = (typeof DbConflictResolution)[keyof typeof DbConflictResolution];
