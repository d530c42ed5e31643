import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { HalfEdge } from "./HalfEdge.ts";

/** What of a graph a position is on. */
export const HalfEdgeTopo = {
  /** Nothing is known yet. */
  None: 0,
  Vertex: 1,
  Edge: 2,
  Face: 3,
} as const;
export type HalfEdgeTopo = (typeof HalfEdgeTopo)[keyof typeof HalfEdgeTopo];

/** A place in a planar graph: at a vertex, on an edge or in a face. */
export class HalfEdgePositionDetail {
  private _node: HalfEdge | undefined;
  x: number = 0;
  y: number = 0;
  z: number = 0;
  private _topo: HalfEdgeTopo;
  /** For a place on an edge, 0 at the node and 1 at its face successor. */
  edgeFraction: number | undefined;
  iTag: number | undefined;
  dTag: number | undefined;
  /** Whether a search ended outside the graph. */
  isExteriorTarget: boolean | undefined;

  constructor(
    node: HalfEdge | undefined,
    x: number,
    y: number,
    z: number,
    topo: HalfEdgeTopo,
    edgeFraction?: number,
    iTag?: number,
    dTag?: number,
    isExteriorTarget?: boolean,
  ) {
    this._node = node;
    this.x = x;
    this.y = y;
    this.z = z;
    this._topo = topo;
    this.edgeFraction = edgeFraction;
    this.iTag = iTag;
    this.dTag = dTag;
    this.isExteriorTarget = isExteriorTarget;
  }

  /** A place that isn't known yet. */
  static create(): HalfEdgePositionDetail {
    return new HalfEdgePositionDetail(undefined, 0, 0, 0, HalfEdgeTopo.None);
  }

  static createVertex(node: HalfEdge): HalfEdgePositionDetail {
    return new HalfEdgePositionDetail(node, node.x, node.y, node.z, HalfEdgeTopo.Vertex);
  }

  static createEdgeAtFraction(node: HalfEdge, edgeFraction: number): HalfEdgePositionDetail {
    return HalfEdgePositionDetail.create().resetAtEdgeAndFraction(node, edgeFraction);
  }

  /** The half-edge at the vertex, on the edge or around the face. */
  get node(): HalfEdge | undefined {
    return this._node;
  }
  get topo(): HalfEdgeTopo {
    return this._topo;
  }
  isVertex(): boolean {
    return this._topo === HalfEdgeTopo.Vertex;
  }
  isEdge(): boolean {
    return this._topo === HalfEdgeTopo.Edge;
  }
  isFace(): boolean {
    return this._topo === HalfEdgeTopo.Face;
  }
  isUnclassified(): boolean {
    return this._topo === HalfEdgeTopo.None;
  }

  resetAsUnknown(): HalfEdgePositionDetail {
    this._node = undefined;
    this._topo = HalfEdgeTopo.None;
    this.edgeFraction = undefined;
    this.isExteriorTarget = undefined;
    return this;
  }

  resetAsVertex(node: HalfEdge): HalfEdgePositionDetail {
    this._node = node;
    this._topo = HalfEdgeTopo.Vertex;
    this.x = node.x;
    this.y = node.y;
    this.z = node.z;
    this.edgeFraction = undefined;
    this.isExteriorTarget = undefined;
    return this;
  }

  resetAtEdgeAndFraction(node: HalfEdge, edgeFraction: number): HalfEdgePositionDetail {
    const { x, y, z } = node.fractionToPoint3d(edgeFraction);
    this._node = node;
    this._topo = HalfEdgeTopo.Edge;
    this.x = x;
    this.y = y;
    this.z = z;
    this.edgeFraction = edgeFraction;
    this.isExteriorTarget = undefined;
    return this;
  }

  resetAsFace(node: HalfEdge, xyz: XYAndZ, isExteriorTarget?: boolean): HalfEdgePositionDetail {
    this._node = node;
    this._topo = HalfEdgeTopo.Face;
    this.x = xyz.x;
    this.y = xyz.y;
    this.z = xyz.z;
    this.edgeFraction = undefined;
    this.isExteriorTarget = isExteriorTarget;
    return this;
  }
}
