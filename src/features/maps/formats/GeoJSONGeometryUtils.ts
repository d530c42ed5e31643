/**
 * Compares a geometry's `type` with exact, case-sensitive names: polygons pass two of the tests, a
 * `GeometryCollection` passes none.
 */
interface Typed {
  readonly type: string;
}

/** Tells kinds of GeoJSON geometry apart. */
export const GeoJSONGeometryUtils = {
  isRingOrPath({ type }: Typed): boolean {
    return /^(Multi)?(LineString|Polygon)$/.test(type);
  },
  isFilled({ type }: Typed): boolean {
    return /^(Multi)?Polygon$/.test(type);
  },
  isPoint({ type }: Typed): boolean {
    return /^(Multi)?Point$/.test(type);
  },
} as const;
