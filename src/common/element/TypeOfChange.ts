/** What has changed about an element: a sum of these bits. */
export const TypeOfChange = {
  NoChange: 0,
  Property: 1,
  /** Its geometry stream. */
  Geometry: 2,
  Placement: 4,
  /** Because something related to it has changed. */
  Indirect: 8,
  /** Properties that people don't see. */
  Hidden: 16,
  /** The topmost of its parents. */
  Parent: 32,
} as const;
export type TypeOfChange = number;
