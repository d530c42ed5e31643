/** The log categories of the backend's library. */
export const BackendLoggerCategory = {
  VarnixDb: "Backend.VarnixDb",
  EntoDb: "Backend.EntoDb",
} as const;
export type BackendLoggerCategory = (typeof BackendLoggerCategory)[keyof typeof BackendLoggerCategory];
