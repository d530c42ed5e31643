import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import type { PolylineStrip } from "./PolylineStrip.ts";
import type { VertexIndices } from "./VertexIndices.ts";

/**
 * All visible edges of a mesh as a texture. First the edges that are always seen, 6 bytes each: the indices of their two
 * vertices. Then `silhouettePadding` bytes, then the edges that are seen where the surface turns away, 10 bytes each: two
 * indices and the normals on both sides, as `OctEncodedNormal`s.
 */
export interface EdgeTable {
  readonly data: Uint8Array<ArrayBuffer>;
  /** In texels of 4 bytes. */
  readonly width: number;
  readonly height: number;
  readonly silhouettePadding: number;
  readonly numSegments: number;
  readonly numSilhouettes: number;
  /**
   * Whether the four highest bits of both indices are a `toBreadthCode`, the lower half first: how broad the body is. Edges of
   * bodies that look small are paler on coloured surfaces.
   */
  readonly hasBreadths?: boolean;
}

/** Indices of vertices have this many bits in a table with breadths. */
export const indexBitsBesideBreadth = 20;

/**
 * The breadths of a mesh's bodies, in the order of its triangles: a `toBreadthCode` in the highest byte, and where in the indices
 * the body begins.
 */
export type EdgeBreadths = ArrayLike<number>;

/** Returns a byte for a breadth in metres, in steps of a tenth. */
export function toBreadthCode(breadth: number): number {
  return Math.min(Math.max(Math.round(8 * (Math.log2(breadth) + 8)), 0), 255);
}

/** Edges as two triangles each, for devices that draw them without a table. */
export interface SegmentEdgeParams {
  /** The vertex of each corner. */
  readonly indices: VertexIndices;
  /** For each corner the index of the edge's other vertex (3 bytes) and the corner's number, 0 to 3. */
  readonly endPointAndQuadIndices: Uint8Array<ArrayBuffer>;
}

export interface SilhouetteParams extends SegmentEdgeParams {
  /** For each corner the normals on both sides of the edge, 2 bytes each. */
  readonly normalPairs: Uint8Array<ArrayBuffer>;
}

/**
 * Bodies that are little broader than a line. "thin" ones are hardly as broad, or no broader than reinforcement,
 * which lies closely below a surface. Where surfaces have no colours, only their edges are drawn.
 */
export type LittleBodies = "little" | "thin";

/** The edges of a mesh, and how they are drawn. */
export interface EdgeParams {
  /** In pixels. */
  readonly weight: number;
  readonly linePixels: LinePixels;
  /** The colour of all edges; absent where they have the colour of their surface. */
  readonly color?: ColorDef;
  readonly indexed?: EdgeTable;
  readonly segments?: SegmentEdgeParams;
  readonly silhouettes?: SilhouetteParams;
  readonly polylines?: readonly PolylineStrip[];
  /** Between the triangles of grounds and the like, of which little else is seen where surfaces aren't. Wireframe views show it. */
  readonly net?: EdgeTable;
  /** Set when all bodies are little. They have no edges where views show the colours of surfaces. */
  readonly bodies?: LittleBodies;
}
