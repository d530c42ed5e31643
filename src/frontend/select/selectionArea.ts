import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { SelectionMethod } from "./areaSearch.ts";

/** Whether a box between two points of a view takes what reaches out: one to the left does, and with Shift the other. */
export function isOverlapWanted(start: XAndY, end: XAndY, isShiftKey: boolean): boolean {
  return start.x > end.x !== isShiftKey;
}

/** Draws the box or the line that people are drawing. Dashes say that a box takes what it touches, too. */
export function drawSelectionArea(
  context: DecorateContext,
  start: XAndY,
  end: XAndY,
  method: SelectionMethod,
  isShiftKey: boolean,
): void {
  const isLine = method === SelectionMethod.Line;
  const isOverlap = isLine || isOverlapWanted(start, end, isShiftKey);
  const color = isOverlap ? "40,140,70" : "30,100,200";
  const [from, to] = [start, end].map(({ x, y }) => ({ x: Math.floor(x) + 0.5, y: Math.floor(y) + 0.5 }));
  context.addCanvasDecoration(
    {
      drawDecoration: (canvas) => {
        canvas.beginPath();
        if (isLine) {
          canvas.moveTo(from.x, from.y);
          canvas.lineTo(to.x, to.y);
        } else canvas.rect(from.x, from.y, to.x - from.x, to.y - from.y);
        canvas.fillStyle = `rgba(${color},.12)`;
        if (!isLine) canvas.fill();
        // The pale line below shows on dark models, the other one on light ones.
        canvas.strokeStyle = "rgba(255,255,255,.85)";
        canvas.lineWidth = 3;
        canvas.stroke();
        canvas.strokeStyle = `rgb(${color})`;
        canvas.lineWidth = 1.5;
        if (isOverlap && !isLine) canvas.setLineDash([6, 4]);
        canvas.stroke();
      },
    },
    true,
  );
}
