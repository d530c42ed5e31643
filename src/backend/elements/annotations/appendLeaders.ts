/*
 * Draws leaders into a geometry builder as a line from a start point through optional bends to a
 * point on the text's frame, with an optional mark and terminator at the start. For a leader that
 * is shown, the attachment point is computed first, because the elbow depends on it, and the
 * direction of the first piece is taken only once the elbow is in place. That direction then
 * orients the terminator and shortens the line beside a target mark. A `false` from appending
 * geometry ends the work and is passed to the caller.
 */
import type { ElementGeometryBuilder } from "#common/stream/ElementGeometryBuilder.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { FillDisplay, GeometryParams } from "#common/symbology/GeometryParams.ts";
import type { TextAnnotationLeader } from "#common/text/TextAnnotation.ts";
import type { TextLeaderStyleProps, TextStyleColor, TextStyleSettings } from "#common/text/TextStyleSettings.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range2d } from "#geometry/foundation/Range2d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { computeFrame, computeIntervalPoints, listSides } from "./computeFrame.ts";

/**
 * `range` and `transform` must be those the frame is drawn with, because the end of a leader is
 * computed from them afresh and not read from the drawn frame.
 */
export interface LeaderArgs {
  readonly settings: TextStyleSettings;
  /** Around the text with its margins. */
  readonly range: Range2d;
  /** From the coordinates of the text to those of the element. */
  readonly transform: Transform;
  /** The height of the text in the element. */
  readonly textHeight: number;
  readonly category: Id64String;
}

/** Adds the lines from a text to what it is about. */
export function appendLeadersToBuilder(
  builder: ElementGeometryBuilder,
  leaders: readonly TextAnnotationLeader[],
  args: LeaderArgs,
): boolean {
  // `every` stops at the first leader that fails, so those after it are not added. An empty list
  // counts as success.
  return leaders.every((leader) => appendLeader(builder, leader, args));
}

/**
 * Returns `false` only when the builder refuses geometry. A hidden leader, or one whose terminator
 * cannot be formed, still counts as success.
 */
function appendLeader(builder: ElementGeometryBuilder, leader: TextAnnotationLeader, args: LeaderArgs): boolean {
  const { settings, textHeight, category, transform } = args;
  const style: TextLeaderStyleProps = { ...settings.leader, ...leader.styleOverrides };
  if (!style.showLeaders) return true;
  const { startPoint, intermediatePoints = [] } = leader;
  const end = computeLeaderAttachmentPoint(leader, args);
  const points = [startPoint, ...intermediatePoints, end];
  const elbow = style.wantElbow && computeElbowDirection(end, args);
  // Inserts the elbow before the last point, so the leader still ends on the frame. With an end at
  // (0, 1), a direction of (-1, 0), an `elbowLength` of 1 and a text height of 2, the bend lies at
  // (-2, 1).
  if (elbow) points.splice(-1, 0, end.plusScaled(elbow, style.elbowLength * textHeight));

  const color = style.color === "inherit" ? settings.color : style.color;
  builder.appendGeometryParamsChange(createParams(category, color));
  // `points[1]` may be a bend, the elbow or the end itself, so this has to follow the insertion
  // above. The result is `undefined` where both points coincide.
  const towardsThing = Vector3d.createStartEnd(points[1], startPoint).normalize();
  const up = transform.matrix.columnZ();
  const aside = towardsThing && up.unitCrossProduct(towardsThing);
  const pieces: GeometryQuery[] = [];
  // A copy, because `plusScaled` below writes its result into `tip` and would otherwise move the
  // start point of the leader itself.
  const tip = startPoint.clone();
  if (style.showTargetPoint) {
    pieces.push(...createTargetPoint(startPoint, style, textHeight, transform));
    // Pulls the tip back along the first piece so that the line stops short of the mark. A factor
    // of 0.5 and a text height of 2 leave a gap of 1.
    if (towardsThing) startPoint.plusScaled(towardsThing, -style.targetPointOffsetFactor * textHeight, tip);
  }
  pieces.push(LineString3d.createPoints([tip, ...points.slice(1)]));
  if (!pieces.every((piece) => builder.appendGeometryQuery(piece))) return false;
  if (!style.showTerminators || !towardsThing || !aside) return true;
  const terminator = createTerminatorGeometry(tip, towardsThing, aside, style, textHeight);
  if (!terminator) return true;
  // Outlined terminators keep the params set for the line; only a filled one needs its own. The
  // next leader sets its params again, so the fill does not carry over.
  if (terminator.isFilled) builder.appendGeometryParamsChange(createParams(category, color, true));
  return builder.appendGeometryQuery(terminator.geometry);
}

function createParams(category: Id64String, color: TextStyleColor, isFilled = false): GeometryParams {
  const params = new GeometryParams(category);
  // For "subcategory" no colour is set, so that of the subcategory applies.
  if (color !== "subcategory") params.lineColor = ColorDef.fromJSON(color);
  if (isFilled) {
    params.fillDisplay = FillDisplay.Always;
    params.fillColor = params.lineColor;
  }
  return params;
}

/** The point of the frame, or of the box around the text, at which a leader ends. */
export function computeLeaderAttachmentPoint(
  { startPoint, attachment, intermediatePoints = [] }: TextAnnotationLeader,
  { settings, range, transform }: LeaderArgs,
): Point3d {
  const { shape } = settings.frame;
  // Text without a frame is treated as if it had a rectangular one, so leaders still find sides to
  // end on. The range is cloned because `computeFrame` extends it for a square.
  const frame = { frame: shape === "none" ? "rectangle" : shape, range: range.clone(), transform } as const;
  if (attachment.mode === "KeyPoint") {
    const side = listSides(computeFrame(frame)).at(attachment.curveIndex);
    // An index that matches no side falls through to the nearest point below. Negative indices
    // count from the last side.
    if (side) return side.fractionToPoint(attachment.fraction);
  }
  // Distances are measured from the last bend, where the final piece begins. Between equally near
  // points the first one wins.
  const from = intermediatePoints.at(-1) ?? startPoint;
  let nearest: Point3d | undefined;
  for (const point of computeIntervalPoints(frame))
    if (!nearest || point.distance(from) < nearest.distance(from)) nearest = point;
  return nearest ?? transform.multiplyXYZ(range.low.x, range.low.y, 0);
}

/** The direction of the piece that leaves the text horizontally; `undefined` where the leader ends above or below it. */
export function computeElbowDirection(end: Point3d, { range, transform }: LeaderArgs): Vector3d | undefined {
  const local = transform.multiplyInversePoint3d(end);
  const along = transform.matrix.columnX().normalize();
  if (!local || !along) return undefined;
  const { low, high } = range;
  // Relative to the size of the text, so that rounding in the inverse transform does not hide an
  // end lying exactly on a side. For a range 10 wide and 2 high it is 0.00001: an end at x = 0
  // leaves to the left, one at x = 5 gets no elbow.
  const tolerance = 1e-6 * Math.max(range.xLength(), range.yLength());
  if (local.x <= low.x + tolerance) return along.negate();
  return local.x >= high.x - tolerance ? along : undefined;
}

/** What stands at the end of a leader that touches the thing. */
export function createTerminatorGeometry(
  tip: Point3d,
  towardsThing: Vector3d,
  aside: Vector3d,
  { terminatorShape, terminatorHeightFactor, terminatorWidthFactor }: TextLeaderStyleProps,
  textHeight: number,
): { readonly geometry: GeometryQuery; readonly isFilled: boolean } | undefined {
  const length = terminatorWidthFactor * textHeight;
  const half = (terminatorHeightFactor * textHeight) / 2;
  // The width factor runs along the leader and the height factor across it. With both at 1, a text
  // height of 2, a tip at (0, 0) and the thing towards +x, the corners are (-2, 1) and (-2, -1).
  const [left, right] = [half, -half].map((offset) => tip.plus2Scaled(towardsThing, -length, aside, offset));
  switch (terminatorShape) {
    case "openArrow":
      return { geometry: LineString3d.createPoints([left, tip, right]), isFilled: false };
    case "closedArrow":
      return { geometry: LineString3d.createPoints([left, tip, right, left]), isFilled: false };
    case "closedArrowFilled":
      return { geometry: Loop.createPolygon([left, tip, right]), isFilled: true };
    case "circle":
    case "circleFilled": {
      // Centred on the tip with a radius of `half`, so the width factor has no effect here.
      const circle = Arc3d.create(tip, towardsThing.scale(half), aside.scale(half));
      const isFilled = terminatorShape === "circleFilled";
      return { geometry: isFilled ? Loop.create(circle) : circle, isFilled };
    }
    case "slash": {
      // Runs through the tip at 45 degrees to the leader. With `half` at 1, it goes from one unit
      // ahead and one aside to one behind and one to the other side.
      const [from, to] = [half, -half].map((offset) => tip.plus2Scaled(towardsThing, offset, aside, offset));
      return { geometry: LineString3d.createPoints([from, to]), isFilled: false };
    }
    default:
      return undefined;
  }
}

function createTargetPoint(
  center: Point3d,
  { targetPointShape }: TextLeaderStyleProps,
  textHeight: number,
  { matrix }: Transform,
): GeometryQuery[] {
  const half = textHeight / 4;
  // The columns are normalized because `textHeight` is already in the element's units, and a scale
  // in the matrix would count twice. A column of length zero gives a zero vector.
  const [x, y] = [matrix.columnX(), matrix.columnY()].map((axis) => axis.normalize()?.scale(half) ?? Vector3d.create());
  if (targetPointShape === "circle") return [Arc3d.create(center, x, y)];
  return [x, y].map((axis) => LineString3d.createPoints([center.minus(axis), center.plus(axis)]));
}
