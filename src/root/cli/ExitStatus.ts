/** The exit status of a command. */
export const ExitStatus = {
  /** It is done, and the process ends. */
  COMPLETED: 0,
  /** It goes on, as the start of the product does. */
  RUNNING: 1,
} as const;
export type ExitStatus = (typeof ExitStatus)[keyof typeof ExitStatus];
