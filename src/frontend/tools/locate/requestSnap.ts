import {
  HitGeomType,
  SnapHeat,
  SnapMode,
  type SnapRequestProps,
  type SnapResponseProps,
} from "#common/rpc/model/SnapRequestProps.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";
import { type LocateResponse, SnapStatus } from "#frontend/tools/input/LocateResponse.ts";
import { IntersectDetail, SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";
import { getDecorationPoints } from "./getDecorationPoints.ts";
import type { HitList } from "./HitList.ts";

/** This many further elements under the cursor are tried for intersections. */
const maxOthers = 5;
/** How long the search for a point to snap to may take, in milliseconds. */
const timeLimit = 1000;

/**
 * Finds the exact point that is meant by a hit. `undefined` when the element has none; the response says why.
 * The modes are tried together: the nearest point that is in range wins.
 */
export async function requestSnap(
  hit: HitDetail,
  modes: readonly SnapMode[],
  hotDistanceInches: number,
  keypointDivisor: number,
  hitList: HitList | undefined,
  response: LocateResponse,
): Promise<SnapDetail | undefined> {
  response.snapStatus = SnapStatus.NotSnappable;
  if (modes.length === 0) return undefined;
  const { viewport } = hit;
  const { varnix } = viewport;
  const pointSnap = hit.isElementHit ? undefined : snapToPoint(hit, hotDistanceInches, response);
  if (pointSnap) return pointSnap;
  const { subCategoryId = "" } = hit;
  if (hit.isElementHit && varnix.subcategories.getSubCategoryAppearance(subCategoryId)?.dontSnap) return undefined;
  if (!hit.isElementHit || varnix.isBlank) return snapToSurface(hit, modes, response);
  if (varnix.isClosed) return undefined;
  const others = modes.includes(SnapMode.Intersection) ? collectOthers(hit, hitList) : [];
  // The backend knows elements where they are in their models.
  const shown = computeDisplayTransform(hit);
  const worldToView = viewport.worldToViewMap.transform0;
  const modelToView = shown ? worldToView.multiplyMatrixMatrix(Matrix4d.createTransform(shown)) : worldToView;
  const request: SnapRequestProps = {
    element: hit.sourceId,
    hitPoint: (shown?.multiplyInversePoint3d(hit.hitPoint) ?? hit.hitPoint).toJSON(),
    worldToView: modelToView.rowArrays().flat(),
    modes,
    hotDistance: viewport.pixelsFromInches(hotDistanceInches),
    divisor: keypointDivisor,
    ...(others.length > 0 && { others }),
  };
  let found: SnapResponseProps | undefined;
  try {
    const answer = varnix.read.requestSnap(varnix.getRpcProps(), `${viewport.viewportId}`, request);
    found = await withTimeLimit(answer);
  } catch (error) {
    // Snapping is a help: without it, people still get the point under the cursor.
    Logger.logTrace(FrontendLoggerCategory.Package, Logger.getExceptionMessage(error));
    response.snapStatus = SnapStatus.Disabled;
    return undefined;
  }
  // In the middle of a surface there is no exact point, which is no fault.
  if (!found) return snapToSurface(hit, modes, response);
  response.snapStatus = SnapStatus.Success;
  return createSnap(hit, found, shown);
}

/** All input waits for the snap: a backend that is busy must not hold it up. */
async function withTimeLimit<T>(answer: Promise<T>): Promise<T> {
  const { promise, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => reject(new Error("The backend took too long to snap")), timeLimit);
  try {
    return await Promise.race([answer, promise]);
  } finally {
    clearTimeout(timer);
  }
}

/** Finds the point of a decoration or a scan that the cursor is at. */
function snapToPoint(hit: HitDetail, hotDistanceInches: number, response: LocateResponse): SnapDetail | undefined {
  const { viewport } = hit;
  const seen = viewport.worldToView(hit.hitPoint);
  let [nearest, found] = [viewport.pixelsFromInches(hotDistanceInches), undefined as Point3d | undefined];
  for (const point of [...getDecorationPoints(hit), ...getScannedPoints(hit)]) {
    const distance = viewport.worldToView(point).distanceXY(seen);
    if (distance <= nearest) [nearest, found] = [distance, point];
  }
  if (!found) return undefined;
  response.snapStatus = SnapStatus.Success;
  const snap = new SnapDetail(hit, SnapMode.NearestKeypoint, SnapHeat.InRange, found);
  snap.setCurvePrimitive(undefined, undefined, HitGeomType.Point);
  return snap;
}

/** Returns the measured point that is drawn where a scan was hit. */
function getScannedPoints({ modelId, hitPoint, viewport: { view } }: HitDetail): Point3d[] {
  const scans = Array.from(view.getRealityModelTreeRefs(), ({ treeRef }) => treeRef);
  const scan = scans.find(({ treeOwner }) => treeOwner.tileTree && treeOwner.tileTree.modelId === modelId);
  const point = scan?.findPointAt(hitPoint);
  return point ? [point] : [];
}

/**
 * The point under the cursor is known without the element's geometry. It is no exact one unless people ask for such points,
 * but tells how far away they point.
 */
function snapToSurface(hit: HitDetail, modes: readonly SnapMode[], response: LocateResponse): SnapDetail {
  response.snapStatus = SnapStatus.Success;
  const heat = modes.includes(SnapMode.Nearest) ? SnapHeat.InRange : SnapHeat.None;
  const snap = new SnapDetail(hit, SnapMode.Nearest, heat);
  snap.setCurvePrimitive(undefined, undefined, HitGeomType.Surface);
  return snap;
}

/** Returns where a view shows the element of a hit; `undefined` when that is where it is. */
function computeDisplayTransform(hit: HitDetail): Transform | undefined {
  const { modelId, sourceId: elementId, viewAttachmentId, inSectionDrawingAttachment, viewport } = hit;
  if (modelId === undefined) return undefined;
  return viewport.view.computeDisplayTransform({ modelId, elementId, viewAttachmentId, inSectionDrawingAttachment });
}

/** Finds the elements that lines of the hit may cross: those that are shown under the same transform. */
function collectOthers(hit: HitDetail, hitList: HitList | undefined): string[] {
  const shown = computeDisplayTransform(hit) ?? Transform.identity;
  const others =
    hitList?.hits.filter(
      (other) =>
        other?.isElementHit &&
        !other.isSameHit(hit) &&
        (computeDisplayTransform(other) ?? Transform.identity).isAlmostEqual(shown),
    ) ?? [];
  return others.slice(0, maxOthers).map((other) => other?.sourceId ?? "");
}

async function createSnap(hit: HitDetail, found: SnapResponseProps, shown: Transform | undefined): Promise<SnapDetail> {
  const { VarnixJson } = await import("#geometry/serialization/VarnixJson.ts");
  const readCurve = (props: GeometryProps | undefined): CurvePrimitive | undefined => {
    const geometry = props && VarnixJson.Reader.parse(props);
    if (!(geometry instanceof CurvePrimitive)) return undefined;
    const curve = shown ? geometry.cloneTransformed(shown) : geometry;
    return curve instanceof CurvePrimitive ? curve : undefined;
  };
  const point = Point3d.fromJSON(found.snapPoint);
  shown?.multiplyPoint3d(point, point);
  const snap = new SnapDetail(hit, found.snapMode, found.heat, point);
  snap.setCurvePrimitive(readCurve(found.primitive), undefined, found.geomType);
  if (found.parentGeomType !== undefined) snap.parentGeomType = found.parentGeomType;
  const normal = found.normal && Vector3d.fromJSON(found.normal);
  if (normal) snap.normal = shown?.matrix.multiplyVector(normal).normalize() ?? normal;
  const other = readCurve(found.otherPrimitive);
  if (!other || found.otherId === undefined) return snap;
  return new IntersectDetail(snap, found.heat, point, other, found.otherId);
}
