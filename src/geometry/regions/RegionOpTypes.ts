/** What a boolean operation keeps of two regions A and B. */
export const RegionBinaryOpType = {
  Union: 0,
  /** What lies in exactly one of them. */
  Parity: 1,
  Intersection: 2,
  AMinusB: 3,
  BMinusA: 4,
} as const;
export type RegionBinaryOpType = (typeof RegionBinaryOpType)[keyof typeof RegionBinaryOpType];

/** How the members of one operand make up its region. */
export const RegionGroupOpType = {
  Union: 0,
  Parity: 1,
  Intersection: 2,
  /** The members divide faces, but bound nothing. */
  NonBounding: 3,
} as const;
export type RegionGroupOpType = (typeof RegionGroupOpType)[keyof typeof RegionGroupOpType];
