import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { sortIndices } from "#geometry/numerics/packedNumbers.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";

/** A piece of a polygon on one side of a plane. */
export class PlaneCutLoop {
  readonly xyz: GrowableXYZArray;
  /** The edge on the plane that closes the piece, from its last point to its first. A polygon that was not cut has none. */
  edge: Ray3d | undefined;

  constructor(xyz: GrowableXYZArray, edge?: Ray3d) {
    this.xyz = xyz;
    this.edge = edge;
  }

  /** A piece whose first and last point are on the plane. */
  static createCut(xyz: GrowableXYZArray): PlaneCutLoop {
    const loop = new PlaneCutLoop(xyz);
    loop.updateEdge();
    return loop;
  }

  /** Appends the points of a piece that the plane cut off the same part of the polygon. */
  append(other: PlaneCutLoop): void {
    this.xyz.pushFromGrowableXYZArray(other.xyz);
    this.updateEdge();
  }

  private updateEdge(): void {
    const last = this.xyz.getPoint3dAtUncheckedPointIndex(this.xyz.length - 1);
    const first = this.xyz.getPoint3dAtUncheckedPointIndex(0);
    this.edge = Ray3d.createStartEnd(last, first, this.edge);
  }
}

/** The pieces that a plane cuts off a polygon. */
export class PlaneCutLoopSet {
  /** The boundary between one crossing of the plane and the next, in the order found. */
  readonly inputLoops: PlaneCutLoop[] = [];
  /** Closed polygons made of them. */
  readonly outputLoops: PlaneCutLoop[] = [];

  /**
   * Joins input loops along the plane to closed polygons, and appends these to the output. A loop that others are joined
   * to takes over their points.
   *
   * The cut runs through the polygon from ends of loops to starts of loops in turn. So sorted in its direction, the
   * first end belongs to the first start, the second to the second.
   */
  sortAndMergeLoops(): void {
    const loops: PlaneCutLoop[] = [];
    const edges: Ray3d[] = [];
    // Edges that run back are inside longer ones: the sum has the direction of the polygon along the cut.
    const along = Vector3d.createZero();
    for (const loop of this.inputLoops) {
      if (loop.edge) {
        loops.push(loop);
        edges.push(loop.edge);
        along.addInPlace(loop.edge.direction);
      } else {
        this.outputLoops.push(loop);
      }
    }
    const ends = edges.map((edge) => along.dotProductStartEnd(edges[0].origin, edge.origin));
    const starts = edges.map((edge, i) => ends[i] + along.dotProduct(edge.direction));
    const indicesByStart = indicesSortedBy(starts);
    const next: number[] = [];
    indicesSortedBy(ends).forEach((index, rank) => {
      next[index] = indicesByStart[rank];
    });

    const isMerged: boolean[] = [];
    loops.forEach((loop, i) => {
      if (isMerged[i]) return;
      for (let j = next[i]; j !== i; j = next[j]) {
        loop.append(loops[j]);
        isMerged[j] = true;
      }
      this.outputLoops.push(loop);
    });
  }
}

function indicesSortedBy(values: readonly number[]): Uint32Array {
  return sortIndices(values.length, (i, j) => values[i] - values[j]);
}
