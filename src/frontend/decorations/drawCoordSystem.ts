import { ColorDef } from "#common/symbology/ColorDef.ts";
import { type GraphicBuilder, GraphicType } from "#frontend/render/GraphicBuilder.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { DecorateContext } from "./DecorateContext.ts";

/** How the axes of a coordinate system are drawn. Bits. */
export const ACSDisplayOptions = { None: 0, Active: 1, Deemphasized: 2, Hilite: 4, Dynamics: 8 } as const;
export type ACSDisplayOptions = number;

export interface DrawnCoordSystem {
  getOrigin(): Point3d;
  /** Its rows are the axes. */
  getRotation(): Matrix3d;
}

export const worldCoordSystem: DrawnCoordSystem = {
  getOrigin: () => Point3d.create(),
  getRotation: () => Matrix3d.createIdentity(),
};

/** How long the axes are, in CSS pixels. */
const axisLength = 90;
/** Where the letters begin and end, and half their width, in lengths of an axis. */
const [labelStart, labelEnd, labelWidth] = [0.4, 0.8, 0.15];
const grey = ColorDef.from(150, 150, 150);
const [red, green, blue] = [ColorDef.from(255, 0, 0), ColorDef.from(0, 255, 0), ColorDef.from(0, 0, 255)];

/** Draws the axes of a coordinate system, equally large in every view. */
export function drawCoordSystem(
  context: DecorateContext,
  system: DrawnCoordSystem,
  background: ColorDef,
  options: ACSDisplayOptions,
): void {
  const { viewport } = context;
  const origin = system.getOrigin();
  const scale = axisLength * viewport.getPixelSizeAtPoint(origin);
  const axes = system.getRotation().transpose();
  const placement = Transform.createOriginAndMatrix(origin, axes.scaleColumns(scale, scale, scale));
  const builder = context.createGraphicBuilder(GraphicType.WorldOverlay, placement);
  if (!builder) return;
  const getColor = (color: ColorDef, isFill: boolean) => getAdjustedColor(color, isFill, context, background, options);

  for (const [axis, color] of [red, green].entries()) {
    builder.setSymbology(getColor(color, false), getColor(color, true), 2);
    const arrow = [
      [0, 0.05],
      [0.8, 0.05],
      [0.8, 0.12],
      [1, 0],
      [0.8, -0.12],
      [0.8, -0.05],
      [0, -0.05],
    ].map(([along, across]) => (axis === 0 ? Point2d.create(along, across) : Point2d.create(across, along)));
    builder.addShape2d([...arrow, arrow[0]], 0);
    builder.addLineString2d([...arrow, arrow[0]], 0);
    const white = getColor(ColorDef.white, false);
    builder.setSymbology(white, white, 2);
    addAxisLabel(builder, axis);
  }
  builder.setSymbology(getColor(blue, false), getColor(blue, true), 2);
  builder.addLineString([Point3d.create(), Point3d.create(0, 0, 1)]);
  context.addDecorationFromBuilder(builder);
}

/** Returns a colour that can be told from the background, paler for what isn't worked with. */
export function getAdjustedColor(
  color: ColorDef,
  isFill: boolean,
  { viewport }: DecorateContext,
  background: ColorDef,
  options: ACSDisplayOptions,
): ColorDef {
  const has = (option: number) => (options & option) !== 0;
  let adjusted = grey;
  if (has(ACSDisplayOptions.Hilite)) adjusted = viewport.hilite.color;
  else if (has(ACSDisplayOptions.Active))
    adjusted = color.equals(ColorDef.white) ? viewport.getContrastToBackgroundColor() : color;
  const isPale = has(ACSDisplayOptions.Deemphasized);
  let transparency = isPale ? 150 : 75;
  if (isFill) transparency = isPale || has(ACSDisplayOptions.Dynamics) ? 225 : 200;
  return adjusted.adjustedForContrast(background).withTransparency(transparency);
}

/** Writes an X along the first axis, or a Y along the second one. */
function addAxisLabel(builder: GraphicBuilder, axis: number): void {
  const addLine = (...points: (readonly [number, number])[]) =>
    builder.addLineString2d(
      points.map(([x, y]) => Point2d.create(x, y)),
      0,
    );
  if (axis === 0) {
    addLine([labelStart, -labelWidth], [labelEnd, labelWidth]);
    addLine([labelStart, labelWidth], [labelEnd, -labelWidth]);
  } else {
    const middle = (labelStart + labelEnd) / 2;
    addLine([0, labelStart], [0, middle]);
    addLine([labelWidth, labelEnd], [0, middle], [-labelWidth, labelEnd]);
  }
}
