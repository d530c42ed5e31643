/** The log categories of the backend's library. */
export const BackendLoggerCategory = {
  VarnixDb: "Backend.VarnixDb",
  EntoDb: "Backend.EntoDb",
  ElementTree: "Backend.ElementTree",
} as const;
export type BackendLoggerCategory = (typeof BackendLoggerCategory)[keyof typeof BackendLoggerCategory];
