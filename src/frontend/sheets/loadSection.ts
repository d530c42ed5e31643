import { Placement3d, type Placement3dProps } from "#common/element/Placement3d.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { ClipPrimitive } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { ViewAttachmentInfo } from "./ViewAttachmentList.ts";
import { ViewCreator3d } from "./ViewCreator3d.ts";

const locationQuery = `SELECT EntoInstanceId FROM FundoCore.SectionDrawingLocation
  WHERE SectionView.Id IN (SELECT EntoInstanceId FROM FundoCore.ViewDefinition2d WHERE BaseModel.Id = ?)
  ORDER BY EntoInstanceId LIMIT 1`;

/**
 * Returns a view of what a drawing is a section of, and where it lies in the drawing. `undefined` when the model doesn't
 * say where the section is: in the xy plane of a location that refers to a view of the drawing.
 */
export async function loadSection(
  drawingModelId: Id64String,
  varnix: VarnixConnection,
): Promise<ViewAttachmentInfo | undefined> {
  const reader = varnix.createQueryReader(locationQuery, new QueryBinder().bindId(1, drawingModelId));
  const [row] = (await reader.toArray()) as [Id64String][];
  const location = row && (await varnix.elements.loadProps(row[0]));
  if (!location) return undefined;
  const placement = Placement3d.fromJSON((location as { placement?: Partial<Placement3dProps> }).placement);
  const range = getSeenRange(placement, varnix.projectExtents);
  if (!range) return undefined;

  const { transform } = placement;
  const view = await new ViewCreator3d(varnix).createDefaultView();
  view.setRotation(transform.matrix.transpose());
  view.setOrigin(transform.multiplyPoint3d(range.low));
  view.setExtents(range.diagonal());
  const plane = ClipPlane.createNormalAndPoint(transform.matrix.columnZ().negate(), transform.origin);
  const halfSpace = plane && ClipPrimitive.createCapture(ConvexClipPlaneSet.createPlanes([plane]));
  view.setViewClip(halfSpace && ClipVector.createCapture([halfSpace]));
  view.displayStyle.viewFlags = view.displayStyle.viewFlags.with("clipVolume", true);

  const { low, high } = range;
  const bbox = { low: [low.x, low.y], high: [high.x, high.y] };
  const props = {
    ...location,
    category: Id64.invalid,
    placement: { origin: [0, 0], angle: 0, bbox },
    jsonProperties: { scale: 1 },
  };
  return { props, attachedView: view, isSection: true };
}

/** What is seen from the section on, in the coordinates of the drawing: the location's own box, or the whole project. */
function getSeenRange({ bbox, transform }: Placement3d, projectExtents: Range3d): Range3d | undefined {
  const isSized = !bbox.isNull && bbox.xLength() > 0 && bbox.yLength() > 0;
  const range = isSized ? bbox.clone() : transform.inverse()?.multiplyRange(projectExtents);
  if (!range) return undefined;
  range.high.z = 0;
  range.low.z = Math.min(range.low.z, -1);
  return range;
}
