import { FillFlags } from "#common/render/FillFlags.ts";
import type { RenderMaterial } from "#common/render/RenderMaterial.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { AuxChannelTable } from "./AuxChannelTable.ts";
import { buildEdgeTable, type EdgeLists } from "./edgeTable.ts";
import { type MeshParams, SurfaceType } from "./MeshParams.ts";
import { VertexIndices } from "./VertexIndices.ts";
import { buildVertexTable, type VertexTableArgs } from "./VertexTable.ts";

/** The visible edges of a mesh, and how they are drawn. */
export interface MeshArgsEdges extends EdgeLists {
  /** In pixels; 1 when absent. */
  readonly width?: number;
  readonly linePixels?: LinePixels;
  readonly color?: ColorDef;
}

/** What a mesh is made of. */
export interface MeshArgs extends Omit<VertexTableArgs, "uvs"> {
  /** Three for each triangle, counterclockwise when seen from outside. */
  readonly vertIndices: ArrayLike<number>;
  readonly fillFlags?: FillFlags;
  readonly isPlanar?: boolean;
  readonly hasBakedLighting?: boolean;
  /** Whether the triangles are the outsides of closed bodies. */
  readonly isClosed?: boolean;
  /** `uvParams` has a point for each vertex: x to the right, y upwards, 0 to 1 over the image. */
  readonly textureMapping?: {
    readonly texture: RenderTexture;
    readonly uvParams: readonly XAndY[];
    /** See `SurfaceTextureMapping`. */
    readonly isTinted?: boolean;
  };
  readonly material?: RenderMaterial;
  readonly auxChannels?: AuxChannelTable;
  readonly edges?: MeshArgsEdges;
}

/**
 * Makes a mesh ready for the graphics card.
 * @param maxDimension The largest width and height of a texture.
 * @returns `undefined` for a mesh without triangles, or with too many vertices for one table.
 */
export function createMeshParams(args: MeshArgs, maxDimension: number): MeshParams | undefined {
  const { textureMapping, normals, edges } = args;
  const vertices = buildVertexTable({ ...args, uvs: textureMapping?.uvParams }, maxDimension);
  if (!vertices || args.vertIndices.length < 3) return undefined;
  const table = edges && buildEdgeTable(edges, maxDimension);
  return {
    vertices,
    surface: {
      type: textureMapping
        ? normals
          ? SurfaceType.TexturedLit
          : SurfaceType.Textured
        : normals
          ? SurfaceType.Lit
          : SurfaceType.Unlit,
      indices: VertexIndices.fromArray(args.vertIndices),
      fillFlags: args.fillFlags ?? FillFlags.ByView,
      hasBakedLighting: args.hasBakedLighting === true,
      isClosed: args.isClosed,
      textureMapping: textureMapping && {
        texture: textureMapping.texture,
        alwaysDisplayed: false,
        isTinted: textureMapping.isTinted,
      },
      material: args.material,
    },
    edges: edges &&
      table && {
        weight: edges.width ?? 1,
        linePixels: edges.linePixels ?? LinePixels.Solid,
        color: edges.color,
        indexed: table,
      },
    isPlanar: args.isPlanar === true,
    auxChannels: args.auxChannels,
  };
}
