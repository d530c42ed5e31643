/*
 * Registers a canvas decoration that paints a translucent white disc with a dark ring around it,
 * centred on the pixel under the given point.
 */
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { DecorateContext } from "./input/DecorateContext.ts";

/** Draws the circle in which a tool finds things. `aperture` is its diameter in pixels. */
export function drawLocateCursor(context: DecorateContext, viewPoint: XAndY, aperture: number): void {
  // Diameters of 10 and 11 both give 5.5, as the half is rounded down first.
  const radius = Math.floor(0.5 * aperture) + 0.5;
  const drawCircle = (canvas: CanvasRenderingContext2D, circleRadius: number) => {
    canvas.beginPath();
    canvas.arc(0, 0, circleRadius, 0, 2 * Math.PI);
  };
  context.addCanvasDecoration(
    {
      position: { x: Math.floor(viewPoint.x) + 0.5, y: Math.floor(viewPoint.y) + 0.5 },
      drawDecoration: (canvas) => {
        drawCircle(canvas, radius);
        canvas.fillStyle = "rgba(255,255,255,.2)";
        canvas.strokeStyle = "rgba(255,255,255,.4)";
        canvas.fill();
        canvas.stroke();
        // Starts a new path one pixel further out, so the dark stroke leaves the white edge
        // visible.
        drawCircle(canvas, radius + 1);
        canvas.strokeStyle = "rgba(0,0,0,.8)";
        canvas.lineWidth = 1;
        canvas.stroke();
      },
    },
    true,
  );
}
