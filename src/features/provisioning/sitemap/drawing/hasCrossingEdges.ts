import type { Position } from "#features/provisioning/geo/Coordinate.ts";

/** Whether two edges of a line cross or touch, besides neighbours at their common corner. It may be a closed ring. */
export function hasCrossingEdges(line: readonly Position[]): boolean {
  const count = line.length - 1;
  const isClosed = count > 0 && line[0][0] === line[count][0] && line[0][1] === line[count][1];
  for (let i = 0; i < count; i++)
    for (let j = i + 1; j < count; j++) {
      const [a, b, c, d] = [line[i], line[i + 1], line[j], line[j + 1]];
      const isNext = j === i + 1;
      const isAround = isClosed && i === 0 && j === count - 1;
      // A triangle's edges are all neighbours.
      if (isNext ? turnsBack(a, b, d) : isAround ? turnsBack(c, a, b) : touch(a, b, c, d)) return true;
    }
  return false;
}

/** Whether the line from `b` to `c` lies on that from `b` back to `a`. */
function turnsBack(a: Position, b: Position, c: Position): boolean {
  const isStraight = getSide(a, b, c) === 0;
  return isStraight && (a[0] - b[0]) * (c[0] - b[0]) + (a[1] - b[1]) * (c[1] - b[1]) >= 0;
}

function touch(a: Position, b: Position, c: Position, d: Position): boolean {
  const [abc, abd, cda, cdb] = [getSide(a, b, c), getSide(a, b, d), getSide(c, d, a), getSide(c, d, b)];
  if (abc !== abd && cda !== cdb) return true;
  const isOn = (side: number, from: Position, to: Position, point: Position) =>
    side === 0 && [0, 1].every((i) => (point[i] - from[i]) * (point[i] - to[i]) <= 0);
  return isOn(abc, a, b, c) || isOn(abd, a, b, d) || isOn(cda, c, d, a) || isOn(cdb, c, d, b);
}

/** 1 if `c` lies to the left of the line from `a` to `b`, -1 to the right, 0 on it. */
function getSide(a: Position, b: Position, c: Position): number {
  return Math.sign((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]));
}
