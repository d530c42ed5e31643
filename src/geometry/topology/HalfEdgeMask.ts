/**
 * Marks that the algorithms on graphs put on half-edges. The other bits below 2^30 are handed out by `grabMask` of
 * `HalfEdgeGraph`.
 */
export const HalfEdgeMask = {
  NULL_MASK: 0,
  /** The half-edge belongs to a face outside the region. */
  EXTERIOR: 1 << 0,
  /** The edge is on the boundary that was given. */
  BOUNDARY_EDGE: 1 << 1,
  /** The edge comes from the geometry that was given. */
  PRIMARY_EDGE: 1 << 2,
  /** Scratch mark of all visits: each operation may clear it. */
  VISITED: 1 << 3,
  /** The face was cut off by the triangulation. */
  TRIANGULATED_FACE: 1 << 4,
  /** The edge joins a hole to the loop around it, with the same face on both sides. */
  BRIDGE_EDGE: 1 << 5,
  /** The edge was added to make faces monotone. */
  REGULARIZED_EDGE: 1 << 6,
  /** The face has no area. */
  NULL_FACE: 1 << 7,
} as const;
