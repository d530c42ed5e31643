/**
 * The corners of a view's volume. In normalized plane coordinates x goes from 0 at the left to 1 at the right, y from the
 * bottom to the top, and z from the rear to the front. A corner's number is x + 2y + 4z, and that of the opposite one is
 * 7 minus it.
 */
export const Npc = {
  _000: 0,
  _100: 1,
  _010: 2,
  _110: 3,
  _001: 4,
  _101: 5,
  _011: 6,
  _111: 7,
  LeftBottomRear: 0,
  RightBottomRear: 1,
  LeftTopRear: 2,
  RightTopRear: 3,
  LeftBottomFront: 4,
  RightBottomFront: 5,
  LeftTopFront: 6,
  RightTopFront: 7,
  /** How many corners there are. */
  CORNER_COUNT: 8,
} as const;
export type Npc = (typeof Npc)[keyof typeof Npc];
