import type { FillFlags } from "#common/render/FillFlags.ts";
import type { RenderMaterial } from "#common/render/RenderMaterial.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import type { AuxChannelTable } from "./AuxChannelTable.ts";
import type { EdgeParams } from "./EdgeParams.ts";
import type { TriangleCells } from "./sortTriangles.ts";
import type { IndexArray, VertexIndices } from "./VertexIndices.ts";
import type { VertexTable } from "./VertexTable.ts";

/** What the vertices of a surface carry. */
export const SurfaceType = {
  Unlit: 0,
  /** Normals. */
  Lit: 1,
  /** Texture coordinates. */
  Textured: 2,
  /** Normals and texture coordinates. */
  TexturedLit: 3,
  /** A body that colours what lies inside it. */
  VolumeClassifier: 4,
} as const;
export type SurfaceType = (typeof SurfaceType)[keyof typeof SurfaceType];

export interface SurfaceTextureMapping {
  readonly texture: RenderTexture;
  /** Whether the texture is shown whatever the view's flags say. */
  readonly alwaysDisplayed: boolean;
  /** Whether the surface's colour tints the texture; else the texture replaces it. */
  readonly isTinted?: boolean;
}

export interface SurfaceParams {
  readonly type: SurfaceType;
  /** Three for each triangle, counterclockwise when seen from outside. */
  readonly indices: VertexIndices | IndexArray;
  /** Where the triangles lie, if they are sorted already; `null` if they needn't be. */
  readonly cells?: TriangleCells | null;
  readonly fillFlags: FillFlags;
  /** Whether the colours hold light and shadow already. */
  readonly hasBakedLighting: boolean;
  /** Whether the triangles are the outsides of closed bodies, so that their backs are never seen. Saves a third. */
  readonly isClosed?: boolean;
  readonly textureMapping?: SurfaceTextureMapping;
  readonly material?: RenderMaterial;
}

/** A mesh, ready for the graphics card. */
export interface MeshParams {
  readonly vertices: VertexTable;
  readonly surface: SurfaceParams;
  readonly edges?: EdgeParams;
  readonly isPlanar: boolean;
  readonly auxChannels?: AuxChannelTable;
  /** Ties the mesh to the tile that it comes from. */
  readonly tileData?: unknown;
  /** Whether the mesh is made again after the graphics card has lost it: then no copy is kept of what is there. */
  readonly isReloaded?: boolean;
}
