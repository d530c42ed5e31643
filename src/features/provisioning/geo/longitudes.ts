/** Returns the angle swept when going east from one longitude to another: 0 up to, but not including, 360. */
export function getEastwardDistance(from: number, to: number): number {
  return to >= from ? to - from : to - from + 360;
}

/** Returns the west and east ends of the narrowest span that holds all longitudes. It may lie across 180°. */
export function getLongitudeRange(longitudes: readonly number[]): { lowLong: number; highLong: number } {
  const sorted = Float64Array.from(longitudes).sort();
  let [from, to] = [sorted[sorted.length - 1], sorted[0]];
  let widest = getEastwardDistance(from, to);
  // What lies outside the widest gap is the narrowest span.
  for (let i = 1; i < sorted.length; i++) {
    const gap = sorted[i] - sorted[i - 1];
    if (gap > widest) {
      widest = gap;
      from = sorted[i - 1];
      to = sorted[i];
    }
  }
  return { lowLong: to, highLong: from };
}
