/** Statuses of the model hub. */
export const VarnixHubStatus = {
  Success: 0,
  /** Another briefcase holds the lock, or this one holds it without being its only owner. */
  LockOwnedByAnotherBriefcase: 0x1c001,
  /** The lock is free, but only for a briefcase that has pulled the latest changes. */
  PullIsRequired: 0x1c002,
  /** Something was to be written without the lock that it needs. */
  LockNotHeld: 0x1c003,
  /** The briefcase is somebody else's. */
  ForeignBriefcase: 0x1c004,
  /** The hub can't be reached. */
  NoAnswer: 0x1c005,
} as const;
export type VarnixHubStatus = (typeof VarnixHubStatus)[keyof typeof VarnixHubStatus];
