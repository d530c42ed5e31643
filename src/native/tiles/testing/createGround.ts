/** Makes a mesh of `side` times `side` squares, with two triangles each. */
export function createGround(
  side: number,
  toPoint: (x: number, y: number) => readonly number[],
): { point: (readonly number[])[]; pointIndex: number[] } {
  const point = Array.from({ length: (side + 1) ** 2 }, (_, i) => toPoint(i % (side + 1), Math.floor(i / (side + 1))));
  const pointIndex = Array.from({ length: side ** 2 }, (_, i) => {
    const first = i + Math.floor(i / side) + 1;
    return [first, first + 1, first + side + 1, 0, first + 1, first + side + 2, first + side + 1, 0];
  });
  return { point, pointIndex: pointIndex.flat() };
}
