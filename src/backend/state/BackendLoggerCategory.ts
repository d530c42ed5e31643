/** The log categories of the backend's library. */
export const BackendLoggerCategory = {
  VarnixDb: "Backend.VarnixDb",
  EntoDb: "Backend.EntoDb",
  BriefcaseManager: "Backend.BriefcaseManager",
  Checkpoints: "Backend.Checkpoints",
  Stash: "Backend.Stash",
  ElementTree: "Backend.ElementTree",
} as const;
/**
 * The union of the values, not of the keys: "Backend.Stash" fits, "Stash" doesn't. `as const`
 * above keeps them literal.
 */
export type BackendLoggerCategory = (typeof BackendLoggerCategory)[keyof typeof BackendLoggerCategory];
