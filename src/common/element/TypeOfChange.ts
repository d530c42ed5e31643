/** What of an element has changed: any of these bits. */
export const TypeOfChange = {
  NoChange: 0,
  Property: 1,
  Geometry: 2,
  Placement: 4,
  /** It changed because something else did. */
  Indirect: 8,
  Hidden: 16,
  Parent: 32,
} as const;
export type TypeOfChange = (typeof TypeOfChange)[keyof typeof TypeOfChange];
