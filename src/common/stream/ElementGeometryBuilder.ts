import type { ElementGeometryDataEntry } from "#common/element/GeometryStreamProps.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { GeometryParams } from "#common/symbology/GeometryParams.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { FrameBuilder } from "#geometry/frames/FrameBuilder.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { appendGeometryParams } from "./appearanceEntries.ts";
import { fromGeometryPart, fromGeometryQuery, fromTextString } from "./entryConversions.ts";
import type { TextBlockGeometryProps, TextBlockGeometryPropsEntry } from "./GeometryStreamBuilder.ts";
import { PlacedGeometryBuilder } from "./PlacedGeometryBuilder.ts";
import { TextString } from "./TextString.ts";

/**
 * Puts the geometry of an element or a geometry part together as entries. Each `append…` tells whether it has added
 * anything.
 *
 *     const builder = new ElementGeometry.Builder();
 *     builder.appendGeometryQuery(Arc3d.createXY(center, radius));
 *     const props = { ...element, elementGeometryBuilderParams: { entryArray: builder.entries } };
 */
export class ElementGeometryBuilder extends PlacedGeometryBuilder {
  readonly entries: ElementGeometryDataEntry[] = [];

  appendGeometryQuery(geometry: GeometryQuery): boolean {
    return this.append(fromGeometryQuery(geometry, this.worldToLocal));
  }

  appendTextString(textString: TextString): boolean {
    const local = this.worldToLocal ? textString.clone() : textString;
    if (this.worldToLocal && !local.transformInPlace(this.worldToLocal)) return false;
    return this.append(fromTextString(local));
  }

  /** Sets the appearance of all that follows. */
  appendGeometryParamsChange(geomParams: GeometryParams): boolean {
    appendGeometryParams(geomParams, this.entries);
    return true;
  }

  /** Shows a geometry part. False when the transform does anything but turn, move and scale evenly. */
  appendGeometryPart(partId: Id64String, partToElement: Transform): boolean {
    const { worldToLocal } = this;
    const place = worldToLocal ? worldToLocal.multiplyTransformTransform(partToElement) : partToElement;
    return this.append(fromGeometryPart(partId, place));
  }

  override appendGeometryPart3d(
    partId: Id64String,
    origin?: XYAndZ,
    angles?: YawPitchRollAngles,
    scale: number = 1,
  ): boolean {
    const matrix = angles?.toMatrix3d() ?? Matrix3d.createIdentity();
    matrix.scaleColumnsInPlace(scale, scale, scale);
    return this.appendGeometryPart(partId, Transform.createOriginAndMatrix(origin, matrix));
  }

  /**
   * Ends at the first piece that can't be appended; those before it stay.
   * @param geomParams how the text looks where it says nothing of its own; as the element's sub-category when absent
   */
  appendTextBlock({ entries }: TextBlockGeometryProps, geomParams?: GeometryParams): boolean {
    return entries.every((entry) => this.appendTextBlockEntry(entry, geomParams));
  }

  private appendTextBlockEntry(
    { text, color, separator }: TextBlockGeometryPropsEntry,
    geomParams?: GeometryParams,
  ): boolean {
    if (text) return this.appendTextString(new TextString(text));
    if (color === undefined) return this.appendGeometryQuery(LineSegment3d.fromJSON(separator));
    const params = geomParams?.clone() ?? new GeometryParams(Id64.invalid);
    if (color !== "subcategory") params.lineColor = ColorDef.fromJSON(color);
    return this.appendGeometryParamsChange(params);
  }

  private append(entry: ElementGeometryDataEntry | undefined): boolean {
    if (entry) this.entries.push(entry);
    return entry !== undefined;
  }

  /**
   * How an element is turned whose first edge leads from point 0 to point 1.
   * @param upVector where its z axis points, unless all points lie in a plane; the z axis of the world when absent
   */
  static placementAnglesFromPoints(
    points: readonly Point3d[],
    upVector: Vector3d = Vector3d.unitZ(),
    result: YawPitchRollAngles = new YawPitchRollAngles(),
  ): YawPitchRollAngles {
    const matrix = createPlacementMatrix(points, upVector) ?? Matrix3d.createRigidHeadsUp(upVector);
    return YawPitchRollAngles.createFromMatrix3d(matrix, result) ?? result;
  }
}

function createPlacementMatrix(points: readonly Point3d[], upVector: Vector3d): Matrix3d | undefined {
  if (points.length < 2 || points[0].isAlmostEqual(points[1])) return undefined;
  const normal = FrameBuilder.createFrameToDistantPoints(points)?.matrix.columnZ();
  const plane = normal && Plane3dByOriginAndUnitNormal.create(points[0], normal);
  const up = plane && Point3dArray.isCloseToPlane(points, plane) ? plane.getNormalRef() : upVector;
  const along = Vector3d.createStartEnd(points[0], points[1]);
  const across = along.isParallelTo(up, true) ? undefined : up.unitCrossProduct(along);
  return across && Matrix3d.createRigidFromMatrix3d(Matrix3d.createColumns(along, across, up));
}
