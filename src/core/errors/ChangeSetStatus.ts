/** Statuses of recording and applying changesets. */
export const ChangeSetStatus = {
  Success: 0,
  /** The model holds changes that were never saved. */
  HasUncommittedChanges: 0x14001,
  /** The model holds saved changes that were never pushed. */
  HasLocalChanges: 0x14002,
  /** The download of changesets or of a checkpoint was cancelled, or a large change of the model. */
  DownloadCancelled: 0x14003,
} as const;
export type ChangeSetStatus = (typeof ChangeSetStatus)[keyof typeof ChangeSetStatus];
