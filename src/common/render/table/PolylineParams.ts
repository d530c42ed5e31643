import type { LinePixels } from "#common/symbology/LinePixels.ts";
import type { PolylineStrip } from "./PolylineStrip.ts";
import type { VertexIndices } from "./VertexIndices.ts";
import type { VertexTable } from "./VertexTable.ts";

/** What lines represent. Edges and outlines are drawn only where the view shows those. */
export const PolylineTypeFlags = { Normal: 0, Edge: 1, Outline: 2 } as const;
export type PolylineTypeFlags = (typeof PolylineTypeFlags)[keyof typeof PolylineTypeFlags];

/** Lines, ready for the graphics card. */
export interface PolylineParams {
  readonly vertices: VertexTable;
  readonly polyline: PolylineStrip;
  readonly isPlanar: boolean;
  readonly type: PolylineTypeFlags;
  /** In pixels. */
  readonly weight: number;
  readonly linePixels: LinePixels;
  /** For each vertex its distance along its line. Without them patterns start again with each segment. */
  readonly cumulativeDistances?: Float32Array<ArrayBuffer>;
  /** As in `MeshParams`. */
  readonly isReloaded?: boolean;
}

/** Points that are drawn as dots, ready for the graphics card. */
export interface PointStringParams {
  readonly vertices: VertexTable;
  readonly indices: VertexIndices;
  /** The diameter in pixels. */
  readonly weight: number;
}
