/** The log categories of this folder. */
export const CorvaneLoggerCategory = {
  Performance: "Performance",
} as const;
export type CorvaneLoggerCategory = (typeof CorvaneLoggerCategory)[keyof typeof CorvaneLoggerCategory];
