/*
 * Draws point symbols on a canvas and makes the line patterns for hatched areas. A marker is drawn
 * around the origin after the canvas was moved and turned, so shapes and pictures need no
 * positions of their own. For simple shapes the colours come back from the symbology renderer,
 * which in turn calls createHatch for its fill styles.
 */
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { ArcGisSimpleSymbologyRenderer, Canvas2d } from "./ArcGisSymbologyRenderer.ts";
import type { AnyEsriSymbol } from "./EsriSymbol.ts";

/** Corners of the shapes, from -1 to 1. Lines that aren't closed are only stroked. */
const shapes: Readonly<Record<string, readonly (readonly (readonly [x: number, y: number])[])[]>> = {
  esriSMSSquare: [
    [
      [-1, -1],
      [1, -1],
      [1, 1],
      [-1, 1],
    ],
  ],
  esriSMSDiamond: [
    [
      [0, -1],
      [1, 0],
      [0, 1],
      [-1, 0],
    ],
  ],
  esriSMSTriangle: [
    [
      [0, -1],
      [1, 1],
      [-1, 1],
    ],
  ],
  esriSMSCross: [
    [
      [-1, 0],
      [1, 0],
    ],
    [
      [0, -1],
      [0, 1],
    ],
  ],
  esriSMSX: [
    [
      [-1, -1],
      [1, 1],
    ],
    [
      [-1, 1],
      [1, -1],
    ],
  ],
};

/** Draws a symbol at a pixel. `style` sets the colours of simple shapes. */
export function drawMarker(
  context: Canvas2d,
  symbol: AnyEsriSymbol,
  style: ArcGisSimpleSymbologyRenderer,
  x: number,
  y: number,
): void {
  // Symbols for lines and areas have no marker, so a point with one of them stays invisible.
  if (symbol.type !== "esriSMS" && symbol.type !== "esriPMS") return;
  // Undone by restore at the end, so that neither the movement nor the styles reach the next
  // feature.
  context.save();
  // Pixels count downwards but yoffset upwards, so a yoffset of 5 moves the marker 5 pixels up.
  context.translate(x + symbol.xoffset, y - symbol.yoffset);
  // Angles of ArcGIS go counterclockwise.
  if (symbol.angle !== 0) context.rotate((-symbol.angle * Math.PI) / 180);
  if (symbol.type === "esriPMS") {
    const { image, width, height } = symbol;
    // A size of 0 means that none was given, and the picture's own size is used. Reading image
    // throws if the picture isn't loaded.
    const [shownWidth, shownHeight] = [width || image.naturalWidth, height || image.naturalHeight];
    context.drawImage(image, -shownWidth / 2, -shownHeight / 2, shownWidth, shownHeight);
  } else {
    // Size is the full width, so a square of size 10 has its corners 5 pixels from the centre in x
    // and y.
    const radius = symbol.size / 2;
    context.beginPath();
    const lines = shapes[symbol.style];
    // Circles have no entry in shapes, and any unknown style becomes a circle too.
    if (!lines) context.arc(0, 0, radius, 0, 2 * Math.PI);
    for (const line of lines ?? []) {
      for (const [i, [u, v]] of line.entries())
        if (i === 0) context.moveTo(u * radius, v * radius);
        else context.lineTo(u * radius, v * radius);
      // The strokes of a cross or an X have two ends and stay open.
      if (line.length > 2) context.closePath();
    }
    // The colours come from the symbol that style holds at this moment, so it has to be the same
    // as the one passed in.
    if (style.applyFillStyle(context)) context.fill();
    // Asking for the outline first spares a log entry for each marker without one.
    if (symbol.outline && style.applyStrokeStyle(context)) context.stroke();
  }
  context.restore();
}

/** Directions of the lines, as x and y. */
const hatches: Readonly<Record<string, readonly (readonly [x: number, y: number])[]>> = {
  esriSFSHorizontal: [[1, 0]],
  esriSFSVertical: [[0, 1]],
  esriSFSCross: [
    [1, 0],
    [0, 1],
  ],
  esriSFSForwardDiagonal: [[1, 1]],
  esriSFSBackwardDiagonal: [[1, -1]],
  esriSFSDiagonalCross: [
    [1, 1],
    [1, -1],
  ],
};
/**
 * In pixels. The tile repeats, so this is also the distance between horizontal or vertical lines.
 */
const hatchSize = 8;

/** Returns a pattern of lines for a fill style; `undefined` for one without lines. */
export function createHatch(context: Canvas2d, style: string, color: ColorDef): CanvasPattern | undefined {
  // A solid fill ends here too, and the caller then uses the plain colour.
  const directions = hatches[style];
  if (!directions) return undefined;
  const canvas = new OffscreenCanvas(hatchSize, hatchSize);
  const pattern = canvas.getContext("2d");
  if (!pattern) return undefined;
  pattern.strokeStyle = color.toRgbaString();
  pattern.beginPath();
  // Also through the neighbours, whose ends reach into this tile.
  for (const [x, y] of directions)
    for (const shift of x !== 0 && y !== 0 ? [-hatchSize, 0, hatchSize] : [0]) {
      // Lines pass through the middle and well beyond the edges: a forward diagonal runs from
      // (-12, -12) to (20, 20). Its copies, shifted by 8, touch two corners of the tile, without
      // which the stroke would have gaps where tiles meet.
      pattern.moveTo(hatchSize * (0.5 - 2 * x) + shift, hatchSize * (0.5 - 2 * y));
      pattern.lineTo(hatchSize * (0.5 + 2 * x) + shift, hatchSize * (0.5 + 2 * y));
    }
  pattern.stroke();
  return context.createPattern(canvas, "repeat") ?? undefined;
}
