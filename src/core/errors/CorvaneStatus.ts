/** Generic outcome of an operation that has no statuses of its own. */
export const CorvaneStatus = {
  SUCCESS: 0,
  ERROR: 0x8000,
} as const;
export type CorvaneStatus = (typeof CorvaneStatus)[keyof typeof CorvaneStatus];
