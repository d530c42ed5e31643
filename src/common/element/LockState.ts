/** How an element is locked. Any number of briefcases can share a lock; an exclusive one has one holder. */
export const LockState = { None: 0, Shared: 1, Exclusive: 2 } as const;
export type LockState = (typeof LockState)[keyof typeof LockState];
