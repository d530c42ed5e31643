export const CoordSystem = {
  /** CSS pixels of the viewport, with y downwards and z from 0 at the rear to 1 at the front. */
  View: 0,
  /** The unit cube of what the viewport shows: x to the right, y upwards, z towards the eye. */
  Npc: 1,
  /** Metres, as models have them. */
  World: 2,
} as const;
export type CoordSystem = (typeof CoordSystem)[keyof typeof CoordSystem];
