import { ColorDef } from "#common/symbology/ColorDef.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import { getBoresiteDirection } from "#frontend/tools/trivec/getBoresiteDirection.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { SetupCameraTool } from "./SetupCameraTool.ts";

const thinWeight = 1;
const normalWeight = 2;

/** One side of a standing figure from the feet up: height and distance from the middle, in eye heights. */
const halfFigure: readonly (readonly [number, number])[] = [
  [0, 0.015],
  [0, 0.09],
  [0.04, 0.1],
  [0.28, 0.095],
  [0.5, 0.11],
  [0.52, 0.155],
  [0.5, 0.165],
  [0.51, 0.19],
  [0.7, 0.18],
  [0.85, 0.15],
  [0.89, 0.06],
  [0.92, 0.045],
  [0.95, 0.07],
  [1.0, 0.075],
  [1.05, 0.055],
  [1.07, 0],
];

/** Places the camera where somebody stands. A figure shows how high the eyes are. */
export class SetupWalkCameraTool extends SetupCameraTool {
  static override toolId = "View.SetupWalkCamera";
  static override iconSpec = "icon-walk";

  protected override get promptPrefix(): string {
    return "SetupWalkCamera";
  }

  protected override get defaultHeight(): number {
    return ToolSettings.walkEyeHeight;
  }

  override decorate(context: DecorateContext): void {
    if (!this.haveEyePt || !this.viewport) return;
    SetupWalkCameraTool.drawFigure(context, this.viewport, this.eyePtWorld, ToolSettings.walkEyeHeight);
    super.decorate(context);
  }

  /** The outline of the figure, closed: x is up, and the eyes are at 1. */
  static getFigurePoints(): Point3d[] {
    const right = halfFigure.map(([x, y]) => Point3d.create(x, y));
    const left = halfFigure.toReversed().map(([x, y]) => Point3d.create(x, -y));
    return [...right, ...left.slice(1), right[0].clone()];
  }

  /** Stands the figure at a point so that it faces the eye. `undefined` when the view looks along it. */
  static getFigureTransform(
    viewport: ScreenViewport,
    base: Point3d,
    direction: Vector3d,
    scale: number,
  ): Transform | undefined {
    const sight = getBoresiteDirection(base, viewport);
    if (Math.abs(direction.dotProduct(sight)) > 0.9999) return undefined;
    const matrix = Matrix3d.createRigidFromColumns(direction, sight, AxisOrder.XZY);
    return matrix && Transform.createOriginAndMatrix(base.clone(), matrix.scaleColumns(scale, scale, scale));
  }

  static drawFigure(context: DecorateContext, viewport: ScreenViewport, ground: Point3d, eyeHeight: number): void {
    const shown = context.viewport;
    if (!shown.view.is3d() || shown.varnix !== viewport.varnix) return;
    const transform = SetupWalkCameraTool.getFigureTransform(shown, ground, Vector3d.unitZ(), eyeHeight);
    if (!transform) return;
    const color = ColorDef.black.adjustedForContrast(shown.view.backgroundColor);
    const fill = ColorDef.from(255, 245, 225, 100);

    const shadow = context.createGraphicBuilder(GraphicType.WorldOverlay);
    const body = context.createGraphicBuilder(GraphicType.WorldDecoration, transform);
    const outline = context.createGraphicBuilder(GraphicType.WorldOverlay, transform);
    if (!shadow || !body || !outline) return;
    shadow.setSymbology(color, ColorDef.black.withAlpha(30), thinWeight);
    const circle = Arc3d.createXY(ground, 0.22 * eyeHeight);
    shadow.addArc(circle, true, true);
    shadow.addArc(circle, false, false);
    context.addDecorationFromBuilder(shadow);

    const points = SetupWalkCameraTool.getFigurePoints();
    body.setSymbology(color, fill, thinWeight);
    body.addShape(points);
    body.addLineString(points);
    context.addDecorationFromBuilder(body);

    outline.setSymbology(color, color, normalWeight);
    outline.addLineString(points);
    context.addDecorationFromBuilder(outline);
  }
}
