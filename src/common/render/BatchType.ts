/** What the graphics of a batch are for. */
export const BatchType = {
  /** Graphics that are seen. */
  Primary: 0,
  /** Bodies that colour what lies inside them. */
  VolumeClassifier: 1,
  /** Areas that colour what lies above and below them. */
  PlanarClassifier: 2,
} as const;
export type BatchType = (typeof BatchType)[keyof typeof BatchType];
