/** Why a row of a changeset can't be applied as it is, in SQLite's numbers. */
export const DbConflictCause = {
  /** The row holds other values than those the change was made from. */
  Data: 1,
  NotFound: 2,
  /** A row with this key exists already. */
  Conflict: 3,
  Constraint: 4,
  /** Foreign keys are broken after all changes. */
  ForeignKey: 5,
} as const;
export type DbConflictCause = (typeof DbConflictCause)[keyof typeof DbConflictCause];
