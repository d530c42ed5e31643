/** Draws the four corners of a rectangle, with arms of a length that point along its sides. */
export function drawCornerBrackets(
  context: Pick<CanvasRenderingContext2D, "beginPath" | "moveTo" | "lineTo" | "stroke">,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  length: number,
): void {
  context.beginPath();
  for (const [y, dy] of [
    [y1, 1],
    [y2, -1],
  ])
    for (const [x, dx] of [
      [x1, 1],
      [x2, -1],
    ]) {
      context.moveTo(x + dx * length, y);
      context.lineTo(x, y);
      context.lineTo(x, y + dy * length);
    }
  context.stroke();
}
