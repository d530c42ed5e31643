import { type PropertyDescription, StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import { type QoButtonEvent, QoModifierKeys } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import { ContextRotationId, TrivecHintBuilder } from "./TrivecHintBuilder.ts";

/** Describes the setting that says in which plane a shape lies. Its value is a `ContextRotationId`. */
export function describeOrientation(name: string): PropertyDescription {
  const choices = Object.values(ContextRotationId).map((value) => ({ label: translateOrientation(value), value }));
  const displayLabel = coreToolTexts.translate("Settings.Orientation.Label");
  return { name, displayLabel, typename: StandardTypeNames.Enum, enum: { choices } };
}

/** Returns what people know a plane by. */
export function translateOrientation(orientation: ContextRotationId): string {
  const name = Object.entries(ContextRotationId).find(([, id]) => id === orientation)?.[0];
  return coreToolTexts.translate(`Settings.Orientation.${name}`);
}

/**
 * A flat shape that people draw point by point. After two points a third one completes a rectangle. With Ctrl, points
 * make a polygon, until a click without it closes that.
 */
export class ShapeByPoints {
  /** As they were chosen; once the shape is complete, its outline, which ends where it begins. */
  readonly points: Point3d[] = [];
  private _isComplete = false;
  /** The normal of the plane, which the first point fixes. */
  private normal: Vector3d | undefined;
  private matrix: Matrix3d | undefined;

  get isComplete(): boolean {
    return this._isComplete;
  }

  /** The axes of the plane, as rows; `undefined` without points. */
  get rotation(): Matrix3d | undefined {
    return this.matrix;
  }

  clear(): void {
    this.points.length = 0;
    this._isComplete = false;
    this.normal = this.matrix = undefined;
  }

  /** Takes a click. Returns `false` when it can't be used, as without a face under the cursor to lie on. */
  addPoint({ point, viewport, isControlKey }: QoButtonEvent, orientation: ContextRotationId): boolean {
    if (!viewport) return false;
    if (this._isComplete) this.clear();
    if (this.points.length > 1 && !isControlKey) {
      const outline = this.getShapePoints(point, viewport, false);
      if (outline.length < 3 || this.refuseCrossing(outline)) return false;
      this.points.splice(0, this.points.length, ...outline);
      this._isComplete = true;
      return true;
    }
    if (!this.matrix) {
      // A drawing has one plane.
      const id = viewport.view.is2d() ? ContextRotationId.Top : orientation;
      this.matrix = TrivecHintBuilder.getContextRotation(id, viewport);
      this.normal = this.matrix?.rowZ();
    }
    if (!this.normal) {
      coreToolTexts.outputPromptByKey("Shape.NoFace");
      return false;
    }
    const corner = this.projectPoint(point, viewport) ?? point.clone();
    if (this.refuseCrossing([...this.points, corner])) return false;
    this.points.push(corner);
    return true;
  }

  /** Asks for another corner when edges would cross: what lies inside such a shape isn't clear, nor how large it is. */
  private refuseCrossing(line: readonly Point3d[]): boolean {
    const flat = line.map((point) => this.matrix?.multiplyPoint(point) ?? point);
    if (!crossesItself(flat)) return false;
    coreToolTexts.outputPromptByKey("Shape.EdgesCross");
    return true;
  }

  removeLastPoint(): void {
    if (this._isComplete || this.points.length < 2) this.clear();
    else this.points.pop();
  }

  /** Returns the outline that a click would close now. */
  getShapePoints(
    cursor: Point3d,
    viewport: ScreenViewport,
    isControlKey = (ToolServices.toolAdmin.currentInputState.qualifiers & QoModifierKeys.Control) !== 0,
  ): Point3d[] {
    const { normal } = this;
    const shape = this.points.map((point) => point.clone());
    if (shape.length === 0 || this._isComplete || !normal) return shape;
    let current = this.projectPoint(cursor, viewport) ?? cursor.clone();
    if (shape.length === 2 && !isControlKey) {
      const [first, second] = shape;
      const side = first.vectorTo(second);
      const across = side.unitCrossProduct(normal);
      const corner = across && TrivecHintBuilder.projectPointToLineInView(current, second, across, viewport, true);
      if (corner) {
        shape.push(corner);
        current = corner.minus(side);
      }
    }
    shape.push(current);
    if (shape.length > 2) shape.push(shape[0].clone());
    return shape;
  }

  /** Returns where people see a point on the plane of the shape. */
  private projectPoint(point: Point3d, viewport: ScreenViewport): Point3d | undefined {
    const [first] = this.points;
    if (!first || !this.normal) return undefined;
    return TrivecHintBuilder.projectPointToPlaneInView(point, first, this.normal, viewport, true);
  }

  /** Aligns the precision aid with the plane of the shape, from its last side on. */
  sendHints(): void {
    if (this._isComplete) TrivecHintBuilder.deactivate();
    const { points, normal, matrix } = this;
    const last = points.at(-1);
    if (this._isComplete || !last) return;
    const hints = new TrivecHintBuilder();
    hints.setOrigin(last);
    const before = points.at(-2);
    if (matrix && !before) {
      hints.setMatrix(matrix);
      hints.setModeRectangular();
    } else if (normal && before && !before.isAlmostEqual(last)) {
      const axes = Matrix3d.createRigidFromColumns(before.vectorTo(last), normal, AxisOrder.XZY);
      if (axes) hints.setMatrix(axes.transpose());
    }
    hints.setLockZ = true;
    hints.sendHints();
  }
}

/** Whether edges of a line cross as seen from above. Those that only touch don't. */
function crossesItself(line: readonly Point3d[]): boolean {
  const isInside = (fraction: number) => fraction > 1e-6 && fraction < 1 - 1e-6;
  const edges = line.slice(1).map((end, i) => ({ start: line[i], along: line[i].vectorTo(end) }));
  return edges.some((edge, i) =>
    edges.slice(i + 2).some((other) => {
      const at = SmallSystem.lineXYUVTransverseIntersection(edge.start, edge.along, other.start, other.along);
      return at !== undefined && isInside(at.x) && isInside(at.y);
    }),
  );
}
