import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

/** How measurements look in a view: a line has a border, so that it shows on any model. */
export interface MeasureColors {
  readonly line: ColorDef;
  readonly border: ColorDef;
  readonly text: ColorDef;
  /** On the colour of lines. */
  readonly number: ColorDef;
}

const onLight: MeasureColors = {
  line: ColorDef.from(31, 95, 153),
  border: ColorDef.white,
  text: ColorDef.from(20, 40, 61),
  number: ColorDef.white,
};
const onDark: MeasureColors = {
  line: ColorDef.from(108, 176, 222),
  border: ColorDef.from(16, 36, 58),
  text: ColorDef.from(227, 237, 246),
  number: ColorDef.from(11, 26, 44),
};

export function getMeasureColors(viewport: ScreenViewport): MeasureColors {
  return viewport.getContrastToBackgroundColor().equals(ColorDef.white) ? onDark : onLight;
}

/** In CSS pixels. */
export const pillHeight = 25;

/** Draws a rounded box with a soft shadow about the origin of a canvas, with room for a text. */
export function drawPill(canvas: CanvasRenderingContext2D, width: number, { line, border }: MeasureColors): void {
  canvas.beginPath();
  canvas.roundRect(-width / 2, -pillHeight / 2, width, pillHeight, pillHeight / 2);
  canvas.shadowColor = "rgba(0,0,0,.35)";
  canvas.shadowBlur = 5;
  canvas.shadowOffsetY = 1;
  canvas.fillStyle = border.toHexString();
  canvas.fill();
  canvas.shadowColor = "transparent";
  canvas.lineWidth = 1;
  canvas.strokeStyle = line.toHexString();
  canvas.stroke();
}

let measuring: CanvasRenderingContext2D | null | undefined;

/** Texts are written in the font of the page. */
export function getMeasureFont(weight = 600): string {
  return `${weight} 13px ${getComputedStyle(document.body).fontFamily || "sans-serif"}`;
}

export function getTextWidth(text: string): number {
  measuring ??= document.createElement("canvas").getContext("2d");
  if (!measuring) return 8 * text.length;
  measuring.font = getMeasureFont();
  return measuring.measureText(text).width;
}
