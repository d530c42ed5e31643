/*
 * Turns a hit into an exact point on its element, keeps the curve that it lies on, and highlights
 * that curve in a view. A snap starts from a hit and a snap point; setCurvePrimitive then adds the
 * curve, which getCurvePrimitive narrows to one segment before drawCurves draws it. The
 * intersection adds a second curve and reuses the same selection and drawing. Cloning runs the
 * constructor first and copyTo afterwards, since the constructor resets what copyTo fills in.
 */
import { HitGeomType, SnapHeat, SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { DecorateContext } from "./DecorateContext.ts";
import { HitDetail, HitDetailType } from "./HitDetail.ts";
import { ToolServices } from "./ToolServices.ts";

const spriteNames = new Map<number, string>([
  [SnapMode.Nearest, "SnapPointOn"],
  [SnapMode.NearestKeypoint, "SnapKeypoint"],
  [SnapMode.MidPoint, "SnapMidpoint"],
  [SnapMode.Center, "SnapCenter"],
  [SnapMode.Origin, "SnapOrigin"],
  [SnapMode.Bisector, "SnapBisector"],
  [SnapMode.Intersection, "SnapIntersection"],
  [SnapMode.PerpendicularPoint, "SnapPerpendicularPoint"],
  [SnapMode.TangentPoint, "SnapTangentPoint"],
]);

/**
 * The centre is drawn over the outline, so a width of 6 under one of 2 leaves 2 visible on each
 * side.
 */
const outlineWidth = 6;
const centerWidth = 2;

/** A hit that was refined to an exact point of its element. */
export class SnapDetail extends HitDetail {
  readonly snapMode: SnapMode;
  heat: SnapHeat;
  readonly snapPoint: Point3d;
  /** The snap point after the grid, locks and the coordinate system had their say. */
  readonly adjustedPoint: Point3d;
  /** The curve that was hit, in the world. */
  primitive?: CurvePrimitive;
  geomType: HitGeomType = HitGeomType.None;
  parentGeomType: HitGeomType = HitGeomType.None;
  /** The normal of the surface that was hit. */
  normal?: Vector3d;
  /** The address of the picture that tells the mode. */
  sprite: string;

  constructor(
    from: HitDetail,
    snapMode: SnapMode = SnapMode.Nearest,
    heat: SnapHeat = SnapHeat.None,
    snapPoint?: XYAndZ,
  ) {
    super(from);
    this.snapMode = snapMode;
    this.heat = heat;
    this.snapPoint = Point3d.createFrom(snapPoint ?? from.hitPoint);
    // A separate copy, so that moving the adjusted point in place leaves the snap point alone.
    // Until it is moved, isPointAdjusted is false.
    this.adjustedPoint = this.snapPoint.clone();
    this.sprite = SnapDetail.getSnapSpriteUrl(snapMode);
  }

  /** Returns the address of a mode's picture; an empty text for what isn't a single mode. */
  static getSnapSpriteUrl(snapMode: number): string {
    const name = spriteNames.get(snapMode);
    return name === undefined ? "" : `${ToolServices.publicPath}sprites/${name}.png`;
  }

  get isHot(): boolean {
    return this.heat === SnapHeat.InRange;
  }

  /**
   * Compares without a tolerance, so even a tiny shift counts as adjusted.
   */
  get isPointAdjusted(): boolean {
    return !this.adjustedPoint.isExactEqual(this.snapPoint);
  }

  override getHitType(): HitDetailType {
    return HitDetailType.Snap;
  }

  /**
   * Gives the snap point only while the snap is hot, otherwise the point of the plain hit.
   * Adjustments aren't included: callers that want them read adjustedPoint.
   */
  override getPoint(): Point3d {
    return this.isHot ? this.snapPoint : super.getPoint();
  }

  /** Sets the curve that was hit. Without a type, it follows from the curve. */
  setCurvePrimitive(primitive?: CurvePrimitive, localToWorld?: Transform, geomType?: HitGeomType): void {
    // Without a transform the caller's own curve is kept, not a copy, so it must already be in
    // world coordinates.
    this.primitive = localToWorld && primitive ? primitive.cloneTransformed(localToWorld) : primitive;
    this.geomType = HitGeomType.None;
    if (!primitive) {
      // Without a curve, a type such as arc or segment would promise geometry that isn't there, so
      // it stays None.
      if (geomType === HitGeomType.Point || geomType === HitGeomType.Surface) this.geomType = geomType;
      return;
    }
    if (geomType) this.geomType = geomType;
    else if (primitive instanceof Arc3d) this.geomType = HitGeomType.Arc;
    else if (primitive instanceof LineSegment3d || primitive instanceof LineString3d)
      this.geomType = HitGeomType.Segment;
    else this.geomType = HitGeomType.Curve;
  }

  /** Returns the curve that was hit; of a line string, with `singleSegment`, the segment. */
  getCurvePrimitive(singleSegment = true): CurvePrimitive | undefined {
    const { primitive } = this;
    // A line string of two points is already a single segment.
    if (!singleSegment || !(primitive instanceof LineString3d) || primitive.numPoints() <= 2) return primitive;
    const segmentCount = primitive.numPoints() - 1;
    const closest = primitive.closestPoint(this.snapPoint, false);
    if (!closest) return primitive;
    // Each segment takes an equal share of the fraction, whatever its length. With five points
    // there are four segments, and a fraction of 0.6 gives 2.4, which is the segment with index 2.
    let position = closest.fraction * segmentCount;
    const vertex = Math.round(position);
    // The tolerance is scaled like the position, so it means the same fraction of the curve for
    // any number of segments. The first and last vertices need no choice, as one segment ends
    // there.
    const isAtVertex = Math.abs(position - vertex) < Geometry.smallFraction * segmentCount;
    if (isAtVertex && vertex > 0 && vertex < segmentCount) {
      // Two segments meet here: the cursor says which one is meant.
      const atHit = primitive.closestPoint(this.hitPoint, false);
      // Near vertex 2, a hit at 1.7 gives side -1 and position 1.5, so index 1; a hit at 2.3 gives
      // 2.5, so index 2. A hit exactly at the vertex gives side 0 and keeps the later segment.
      const side = Math.sign((atHit?.fraction ?? 0) * segmentCount - vertex);
      position = vertex + 0.5 * side;
    }
    // A fraction of 1 gives a position equal to the segment count, one past the last index, so it
    // is held to the last segment.
    const index = Math.min(segmentCount - 1, Math.max(0, Math.floor(position)));
    return primitive.getIndexedSegment(index) ?? primitive;
  }

  override clone(): SnapDetail {
    const copy = new SnapDetail(this, this.snapMode, this.heat, this.snapPoint);
    this.copyTo(copy);
    return copy;
  }

  /**
   * Carries over what the constructor doesn't take as an argument. A new mutable field belongs
   * here too, or clones of both classes lose it.
   */
  protected copyTo(copy: SnapDetail): void {
    copy.sprite = this.sprite;
    copy.geomType = this.geomType;
    copy.parentGeomType = this.parentGeomType;
    copy.adjustedPoint.setFromPoint3d(this.adjustedPoint);
    copy.primitive = this.primitive?.clone() as CurvePrimitive | undefined;
    copy.normal = this.normal?.clone();
  }

  override draw(context: DecorateContext): void {
    // These points belong to the curve as a whole, so a line string is highlighted entirely and
    // not just at its nearest segment.
    const isWhole =
      this.snapMode === SnapMode.Center || this.snapMode === SnapMode.Origin || this.snapMode === SnapMode.Bisector;
    const curve = this.getCurvePrimitive(!isWhole);
    if (curve) drawCurves(context, [curve]);
    else super.draw(context);
  }
}

/** Where the curves of two elements cross, as seen in a view. */
export class IntersectDetail extends SnapDetail {
  readonly otherPrimitive: CurvePrimitive;
  readonly otherId: Id64String;

  constructor(
    from: SnapDetail,
    heat: SnapHeat = SnapHeat.None,
    snapPoint: XYAndZ,
    otherPrimitive: CurvePrimitive,
    otherId: Id64String,
  ) {
    super(from, SnapMode.Intersection, heat, snapPoint);
    // The base constructor sets no curve or normal, so they are taken over here and shared with
    // the given snap. When cloning, copyTo replaces them with copies, while the other curve stays
    // shared.
    this.primitive = from.primitive;
    this.normal = from.normal;
    this.otherPrimitive = otherPrimitive;
    this.otherId = otherId;
  }

  override getHitType(): HitDetailType {
    return HitDetailType.Intersection;
  }

  override clone(): IntersectDetail {
    const copy = new IntersectDetail(this, this.heat, this.snapPoint, this.otherPrimitive, this.otherId);
    this.copyTo(copy);
    return copy;
  }

  override draw(context: DecorateContext): void {
    const curve = this.getCurvePrimitive();
    // Without a first curve the other one isn't drawn either, and the plain hit is shown instead.
    if (curve) drawCurves(context, [curve, this.otherPrimitive]);
    else super.draw(context);
  }
}

/** Draws curves over the model, with an outline that stands out from it. The second curve is dashed. */
function drawCurves(context: DecorateContext, curves: readonly CurvePrimitive[]): void {
  const { viewport } = context;
  const builder = context.createGraphicBuilder(GraphicType.WorldOverlay);
  if (!builder) return;
  const outline = viewport.hilite.color.adjustedForContrast(viewport.view.backgroundColor, 50);
  // The centre contrasts with the outline, not with the background, so the outline's colour has to
  // be worked out first.
  const center = viewport.hilite.color.adjustedForContrast(outline, 175);
  const add = (curve: CurvePrimitive, color: ColorDef, width: number, pixels: LinePixels) => {
    builder.setSymbology(color, color, width, pixels);
    builder.addPath(Path.create(curve));
  };
  // All outlines are added before any centre, so that where curves cross, the second outline
  // doesn't come after the first centre.
  for (const curve of curves) add(curve, outline, outlineWidth, LinePixels.Solid);
  curves.forEach((curve, index) => {
    add(curve, center, centerWidth, index === 0 ? LinePixels.Solid : LinePixels.Code2);
  });
  context.addDecorationFromBuilder(builder);
}
