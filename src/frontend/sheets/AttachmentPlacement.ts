import { Placement2d } from "#common/element/Placement2d.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewingSpace } from "#frontend/viewport/ViewingSpace.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { ViewAttachmentProps } from "./ViewAttachmentList.ts";

/** Where a view lies on a sheet. */
export interface AttachmentPlacement {
  /** From the world of the attached view to the sheet. */
  readonly toSheet: Transform;
  /** How many metres of the view are a metre on the sheet. */
  readonly scale: number;
  /** What the sheet shows of the view, in metres along the view's axes. */
  readonly seen: Range2d;
  /** Where that lies on the sheet: lower left, lower right, upper right, upper left. */
  readonly corners: readonly Point3d[];
  /** How far what is seen reaches below its place on the sheet. */
  readonly depth: number;
}

/**
 * Works out where an attachment shows its view: centred, at its scale, cut at the sides of both. `undefined` when either
 * has no size. The nearest thing in the view gets the height `front`, so that attachments can lie over each other.
 */
export function placeAttachment(
  view: ViewState,
  props: ViewAttachmentProps,
  front: number,
): AttachmentPlacement | undefined {
  const { bbox, transform } = Placement2d.fromJSON(props.placement);
  const space = ViewingSpace.create(view, new ViewRect(0, 0, 1, 1), true);
  const [width, height] = [bbox.xLength(), bbox.yLength()];
  if (!space || !(width > 0 && height > 0)) return undefined;

  const extents = view.getExtents();
  const given = props.jsonProperties?.scale;
  const scale = given !== undefined && given > 0 ? given : Math.max(extents.x / width, extents.y / height);
  const rotation = view.getRotation();
  const center = rotation.multiplyPoint(view.getCenter());
  const halfWidth = Math.min(extents.x, width * scale) / 2;
  const halfHeight = Math.min(extents.y, height * scale) / 2;
  const seen = Range2d.createXYXY(
    center.x - halfWidth,
    center.y - halfHeight,
    center.x + halfWidth,
    center.y + halfHeight,
  );
  const low = rotation.multiplyPoint(space.viewOrigin).z;
  const high = low + space.viewDelta.z;
  const onSheet = Transform.createOriginAndMatrix(
    {
      x: (bbox.low.x + bbox.high.x) / 2 - center.x / scale,
      y: (bbox.low.y + bbox.high.y) / 2 - center.y / scale,
      z: front - high / scale,
    },
    rotation.scaleColumns(1 / scale, 1 / scale, 1 / scale),
  );
  const toSheet = transform.multiplyTransformTransform(onSheet);
  const corners = [
    [seen.low.x, seen.low.y],
    [seen.high.x, seen.low.y],
    [seen.high.x, seen.high.y],
    [seen.low.x, seen.high.y],
  ].map(([x, y]) => toSheet.multiplyPoint3d(rotation.multiplyTransposeVector(Point3d.create(x, y, high))));
  return { toSheet, scale, seen, corners, depth: (high - low) / scale };
}

/** Returns the part of an attached view that can be seen while a part of the sheet is; `undefined` for none. */
export function computeSeenPart(
  { toSheet, seen }: AttachmentPlacement,
  rotation: Matrix3d,
  sheetRange: Range3d,
): Range2d | undefined {
  const inView = Range2d.createNull();
  for (const corner of sheetRange.corners()) {
    const point = toSheet.multiplyInversePoint3d(corner);
    if (point) inView.extendPoint(rotation.multiplyPoint(point));
  }
  const part = seen.intersect(inView);
  return part.isNull ? undefined : part;
}

/** Makes a view show only a part of it, which is measured along its axes. */
export function cutView(view: ViewState, part: Range2d): void {
  const rotation = view.getRotation();
  const { z } = rotation.multiplyPoint(view.getOrigin());
  view.setOrigin(rotation.multiplyTransposeVector(Point3d.create(part.low.x, part.low.y, z)));
  view.setExtents(Vector3d.create(part.xLength(), part.yLength(), view.getExtents().z));
}
