import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { HalfEdge } from "./HalfEdge.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import { HalfEdgePositionDetail } from "./HalfEdgePositionDetail.ts";

/**
 * Moves a position through a planar graph towards a point, straight on, from one edge or vertex to the next. No edge may be
 * shorter than the tolerance. All is seen from above.
 */
export class PointSearchContext {
  /** Places closer to each other than this are the same. */
  private readonly tol: number;

  private constructor(tol: number) {
    this.tol = tol;
  }

  static create(tol: number = Geometry.smallMetricDistance): PointSearchContext {
    return new PointSearchContext(tol);
  }

  /** The result of a step that can't go on: the search has failed. */
  panic(): HalfEdgePositionDetail {
    return HalfEdgePositionDetail.create();
  }

  /**
   * Directs the ray at the target, with the distance to it in `a`. False, with the search at its end, when the start is
   * there already.
   */
  setSearchRay(start: XYAndZ, target: XYAndZ, ray: Ray3d): boolean {
    ray.origin.setFromPoint3d(start);
    ray.direction.set(target.x - start.x, target.y - start.y, 0);
    const distance = ray.direction.magnitudeXY();
    if (distance < this.tol) return false;
    ray.a = distance;
    ray.direction.scaleInPlace(1 / distance);
    return true;
  }

  // Steps along the ray, each from another kind of place

  reAimFromVertex(detail: HalfEdgePositionDetail, ray: Ray3d, target: XYAndZ): HalfEdgePositionDetail {
    const start = detail.node;
    if (!start) return this.panic();
    const { direction } = ray;
    let node = start;
    do {
      const end = node.faceSuccessor;
      const along = alongRay(ray, end);
      if (along > 0 && Math.abs(besideRay(ray, end)) <= this.tol)
        return this.moveAlongEdge(node, 0, along, ray, target);
      const previous = node.facePredecessor;
      const afterEdge = Geometry.crossProductXYXY(end.x - node.x, end.y - node.y, direction.x, direction.y);
      const beforePrevious = Geometry.crossProductXYXY(
        direction.x,
        direction.y,
        previous.x - node.x,
        previous.y - node.y,
      );
      const isConvex =
        Geometry.crossProductXYXY(end.x - node.x, end.y - node.y, previous.x - node.x, previous.y - node.y) > 0;
      if (isConvex ? afterEdge > 0 && beforePrevious > 0 : afterEdge > 0 || beforePrevious > 0) {
        return this.crossFace(node, ray, target, (edge) => edge === node || edge === previous);
      }
      node = node.vertexSuccessor;
    } while (node !== start);
    return this.panic();
  }

  reAimFromEdge(detail: HalfEdgePositionDetail, ray: Ray3d, target: XYAndZ): HalfEdgePositionDetail {
    const { node, edgeFraction } = detail;
    if (!node || edgeFraction === undefined) return this.panic();
    const end = node.faceSuccessor;
    for (const [ahead, edge, fraction] of [
      [end, node, edgeFraction],
      [node, node.edgeMate, 1 - edgeFraction],
    ] as const) {
      const along = alongRay(ray, ahead);
      if (along > 0 && Math.abs(besideRay(ray, ahead)) <= this.tol) {
        return this.moveAlongEdge(edge, fraction, along, ray, target);
      }
    }
    const { direction } = ray;
    const isLeft = Geometry.crossProductXYXY(end.x - node.x, end.y - node.y, direction.x, direction.y) > 0;
    const side = isLeft ? node : node.edgeMate;
    return this.crossFace(side, ray, target, (edge) => edge === side);
  }

  reAimFromFace(detail: HalfEdgePositionDetail, ray: Ray3d, target: XYAndZ): HalfEdgePositionDetail {
    return detail.node ? this.crossFace(detail.node, ray, target, () => false) : this.panic();
  }

  /** Goes on from a fraction of the edge to its end, or to the target if that comes first. */
  private moveAlongEdge(
    node: HalfEdge,
    fraction: number,
    distanceToEnd: number,
    ray: Ray3d,
    target: XYAndZ,
  ): HalfEdgePositionDetail {
    const distance = ray.a ?? 0;
    if (distance >= distanceToEnd - this.tol) return HalfEdgePositionDetail.createVertex(node.faceSuccessor);
    const reached = fraction + (1 - fraction) * (distance / distanceToEnd);
    const detail = HalfEdgePositionDetail.createEdgeAtFraction(node, reached);
    // The edge may run a little beside the ray.
    detail.x = target.x;
    detail.y = target.y;
    return detail;
  }

  /**
   * Goes on through the face to its boundary, or to the target if that comes first.
   * @param isStart tells the edges from which the ray starts
   */
  private crossFace(
    face: HalfEdge,
    ray: Ray3d,
    target: XYAndZ,
    isStart: (edge: HalfEdge) => boolean,
  ): HalfEdgePositionDetail {
    const tol = this.tol;
    const distance = ray.a ?? 0;
    let exit: HalfEdgePositionDetail | undefined;
    let exitDistance = Infinity;
    let node = face;
    do {
      const end = node.faceSuccessor;
      if (!isStart(node)) {
        const side = besideRay(ray, node);
        const endSide = besideRay(ray, end);
        const along = alongRay(ray, node);
        if (Math.abs(side) <= tol) {
          if (along > tol && along < exitDistance) {
            exitDistance = along;
            exit = HalfEdgePositionDetail.createVertex(node);
          }
        } else if (Math.abs(endSide) > tol && side > 0 !== endSide > 0) {
          const fraction = side / (side - endSide);
          const crossing = Geometry.interpolate(along, fraction, alongRay(ray, end));
          if (crossing > 0 && crossing < exitDistance) {
            exitDistance = crossing;
            exit = HalfEdgePositionDetail.createEdgeAtFraction(node, fraction);
          }
        }
      }
      node = end;
    } while (node !== face);
    if (exit && exitDistance <= distance + tol) return exit;
    const isExterior = face.isMaskSet(HalfEdgeMask.EXTERIOR);
    // The ray leaves every face but the one outside.
    if (!exit && !isExterior && face.signedFaceArea() > 0) return this.panic();
    return HalfEdgePositionDetail.create().resetAsFace(face, target, isExterior || undefined);
  }
}

function alongRay({ origin, direction }: Ray3d, point: XAndY): number {
  return (point.x - origin.x) * direction.x + (point.y - origin.y) * direction.y;
}

/** Positive to the left. */
function besideRay({ origin, direction }: Ray3d, point: XAndY): number {
  return direction.x * (point.y - origin.y) - direction.y * (point.x - origin.x);
}
