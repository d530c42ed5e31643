import type { AuxChannelTable } from "#common/render/table/AuxChannelTable.ts";
import type { LittleBodies } from "#common/render/table/EdgeParams.ts";
import type { GradientSymbProps } from "#common/symbology/Gradient.ts";
import type { TextureTransparency } from "#common/symbology/TextureTransparency.ts";

/**
 * The JSON chunk in the content of a model's tile. Bytes that belong to it are in the binary chunk, in stretches that
 * `bufferViews` names. All are little-endian and begin at a multiple of 4 bytes.
 */
export interface VxtlDocumentProps {
  /** All points of the tile are relative to this one, in the tree's coordinates. */
  readonly rtcCenter?: readonly number[];
  readonly meshes: Readonly<Record<string, VxtlMeshProps>>;
  readonly materials?: Readonly<Record<string, VxtlDisplayParamsProps>>;
  readonly bufferViews?: Readonly<Record<string, BufferViewProps>>;
  readonly patternSymbols?: Readonly<Record<string, { readonly primitives: readonly VxtlPrimitiveProps[] }>>;
  readonly namedTextures?: Readonly<Record<string, VxtlNamedTextureProps>>;
  /** The name of a buffer view with a 32-bit number for each feature: what animates it, 0 for nothing. */
  readonly animationNodeIds?: string;
  /** The ids of elements of which something can't be shown; absent for none. */
  readonly incompleteElements?: readonly string[];
}

/** A picture that materials name. Its name differs from that of every other picture of the model. */
export interface VxtlNamedTextureProps {
  /** The encoded picture. */
  readonly bufferView: string;
  /** An `ImageSourceFormat`: `Jpeg` or `Png`. */
  readonly format: number;
  readonly transparency?: TextureTransparency;
}

export interface BufferViewProps {
  readonly byteOffset: number;
  readonly byteLength: number;
}

/** What becomes one node of the tile. */
export interface VxtlMeshProps {
  readonly primitives: readonly VxtlPrimitiveProps[];
  /** The sub-category that the page draws as a layer of its own. */
  readonly layer?: string;
  readonly group?: number;
  /** The node of an animation that moves or cuts it. */
  readonly animationNode?: number;
}

export type VxtlPrimitiveProps =
  VxtlSurfacePrimitiveProps | VxtlPolylinePrimitiveProps | VxtlPointStringPrimitiveProps | VxtlAreaPatternProps;

interface VxtlPrimitiveBase {
  readonly vertices: VxtlVertexTableProps;
  /** A name in `materials`. */
  readonly material: string;
  /** Whether all points lie in one plane. */
  readonly isPlanar?: boolean;
  readonly instances?: VxtlInstancesProps;
  /** For what always faces the viewer: the point about which it turns, relative to `rtcCenter`. */
  readonly viewIndependentOrigin?: readonly number[];
}

export interface VxtlSurfacePrimitiveProps extends VxtlPrimitiveBase {
  readonly type: "mesh";
  readonly surface: VxtlSurfaceProps;
  readonly edges?: VxtlEdgesProps;
  /** Results of an analysis, which displays can show. `bufferView` has the data of the table. */
  readonly auxChannels?: Omit<AuxChannelTable, "data"> & { readonly bufferView: string };
}

export interface VxtlPolylinePrimitiveProps extends VxtlPrimitiveBase {
  readonly type: "polyline";
  /** 3 bytes an index into `vertices`; `endOfPolyline` stands behind the last one of each polyline. */
  readonly lines: string;
  /**
   * For polylines that go on from another tile: 4 bytes for the index of the first vertex, then a 32-bit float for how far
   * along the whole line that is, so that patterns go on as well.
   */
  readonly starts?: string;
}

export interface VxtlPointStringPrimitiveProps extends VxtlPrimitiveBase {
  readonly type: "pointString";
  /** 3 bytes an index into `vertices`. */
  readonly lines: string;
}

/** Copies of a symbol all over an area. */
export interface VxtlAreaPatternProps {
  readonly type: "areaPattern";
  /** A name in `patternSymbols`. */
  readonly symbolName: string;
  /** 32-bit floats, x and y for each copy. */
  readonly xyOffsets: string;
  /** From the symbol to the copy at offset 0, 0, relative to `rtcCenter`: three rows of four numbers. */
  readonly transform?: readonly (readonly number[])[];
  /** The index of the feature that the pattern belongs to. */
  readonly featureIndex?: number;
  readonly [key: string]: unknown;
}

/** What stands in `lines` behind the last index of a polyline. */
export const endOfPolyline = 0xffffff;

/**
 * Vertices in texels of 4 bytes, one vertex after the other, then the colours.
 *
 * | texel | quantized | not quantized |
 * |---|---|---|
 * | 0 | x, y (16 bits each) | x (32-bit float) |
 * | 1 | z; colour index, or the normal when there is one colour | y |
 * | 2 | feature index (3 bytes), 0 | z |
 * | 3 | the normal when there are more colours, 0; or texture u, v | feature index (3 bytes), 0 |
 * | 4 | | colour index, normal; or texture u, v |
 * | 5 | | the normal when there is one colour |
 *
 * Where the material has `pictures`, one more texel says which one the vertex shows: its index (16 bits), 0.
 *
 * A texel that would hold nothing is left out at the end. Normals are those of `OctEncodedNormal`. Colours are red,
 * green, blue, alpha, with the first three multiplied by alpha.
 */
export interface VxtlVertexTableProps {
  /** The name of a buffer view. */
  readonly bufferView: string;
  readonly count: number;
  /** The width of the table, in texels. */
  readonly width: number;
  readonly height: number;
  readonly numRgbaPerVertex: number;
  /** What 0 to 65535 spans, relative to `rtcCenter`: low x, y, z, high x, y, z. Absent when not quantized. */
  readonly range?: readonly number[];
  /** The colour of all vertices, in the form of `ColorDef`, when the table holds no colours. */
  readonly uniformColor?: number;
  readonly hasTranslucency?: boolean;
  /** For textures: what 0 to 65535 spans, low u, v, high u, v. */
  readonly uvRange?: readonly number[];
  /** Set when `bufferView` is packed by the meshopt codec: how many bytes it has. */
  readonly compressedSize?: number;
  /** For packed vertices without the colours: the name of a buffer view with what follows them in the table. */
  readonly afterVertices?: string;
}

export interface VxtlSurfaceProps {
  readonly type: "lit" | "unlit" | "textured" | "texturedLit";
  /** 3 bytes an index into `vertices`, three for each triangle, counterclockwise as seen from the front. */
  readonly indices: string;
  /** Set when `indices` are packed by the meshopt codec: how many there are. */
  readonly compressedIndexCount?: number;
  /** Whether the triangles are the outsides of closed bodies, so that their backs are never seen. */
  readonly isClosed?: boolean;
}

/** Two bits for each index of a surface: the edge from its vertex to the next one of the triangle. */
export const VxtlEdgeVisibility = {
  Hidden: 0,
  Visible: 1,
  /** Seen only where one of its two facets turns away. */
  Silhouette: 2,
  /** The same edge is `Visible` or `Silhouette` at another triangle. */
  VisibleDuplicate: 3,
} as const;
export type VxtlEdgeVisibility = (typeof VxtlEdgeVisibility)[keyof typeof VxtlEdgeVisibility];

/** All texts are names of buffer views. */
export interface VxtlEdgesProps {
  /** For "compact" and "indexed" edges. */
  readonly compact?: {
    /** The code of index i is in bits 2(i mod 4) and 2(i mod 4) + 1 of byte i / 4. */
    readonly visibility: string;
    /** The normals of both facets at each silhouette, 16 bits each, in the order of the indices. */
    readonly normalPairs?: string;
    /** How many edges are `Visible` or `Silhouette`. */
    readonly numVisible: number;
    /** See `EdgeBreadths`; absent where bodies are little. */
    readonly breadths?: string;
  };
  /** For "non-indexed" edges: six vertices an edge, two triangles that become a line as wide as it should be. */
  readonly segments?: VxtlSegmentEdgesProps;
  readonly silhouettes?: VxtlSegmentEdgesProps & { readonly normalPairs: string };
  /** See `EdgeParams`. Bit i mod 8 of byte i / 8 is set for an edge of the net that begins at index i of the surface. */
  readonly net?: string;
  /** See `EdgeParams`. */
  readonly bodies?: LittleBodies;
}

export interface VxtlSegmentEdgesProps {
  /** 3 bytes an index: the end of the edge that each vertex lies at. */
  readonly indices: string;
  /** 4 bytes a vertex: the index of the other end, then 0 to 3 for the corner of the line. */
  readonly endPointAndQuadIndices: string;
}

/** The same geometry at many places. */
export interface VxtlInstancesProps {
  readonly count: number;
  /** Added to what `transforms` place, relative to `rtcCenter`. */
  readonly transformCenter: readonly number[];
  /** 3 bytes an instance. */
  readonly featureIds: string;
  /** 12 floats an instance: three rows of a matrix, each with a coordinate of the origin. */
  readonly transforms: string;
  /** 8 bytes an instance: flags, weight, line code, 0, then red, green, blue, alpha. */
  readonly symbologyOverrides?: string;
}

/** How a primitive looks. Colours are in the form of `ColorDef`. */
export interface VxtlDisplayParamsProps {
  readonly type: "mesh" | "linear" | "text";
  readonly lineColor: number;
  readonly fillColor: number;
  /** The width of lines and edges, in pixels. */
  readonly width?: number;
  readonly linePixels?: number;
  readonly fillFlags?: number;
  readonly ignoreLighting?: boolean;
  readonly material?: VxtlMaterialProps;
  /** For surfaces whose vertices have texture coordinates. */
  readonly textureMapping?: VxtlPictureSourceProps & {
    /** Whether the texture is shown in views without textures too. */
    readonly alwaysDisplayed?: boolean;
  };
  /** For surfaces that show several pictures, in all views: see `VxtlVertexTableProps`. */
  readonly pictures?: readonly VxtlPictureSourceProps[];
}

export interface VxtlPictureSourceProps {
  /** A name in `namedTextures`, or the id of a texture element. */
  readonly name: string;
  /** What the picture is made of, in place of one that is stored. */
  readonly gradient?: GradientSymbProps;
}

export interface VxtlMaterialProps {
  readonly alpha?: number;
  readonly diffuse?: { readonly weight?: number; readonly color?: number };
  readonly specular?: { readonly weight?: number; readonly exponent?: number; readonly color?: number };
  readonly Map?: {
    /** The picture on the surface. */
    readonly Pattern?: VxtlPictureProps;
    /** How uneven the surface is. */
    readonly Normal?: VxtlNormalMapProps;
  };
}

/** A picture that is repeated all over a surface. */
export interface VxtlPictureProps {
  /** The id of a texture element. */
  readonly TextureId: string;
  /** The width and height of the picture in metres; 1 when absent. */
  readonly size?: readonly number[];
  /** Counterclockwise, in degrees. */
  readonly angle?: number;
  /** How much of the picture is seen, from 0 to 1, and how much of the surface's own colour. */
  readonly weight?: number;
  /** Keeps the apparent size of the picture about the same at each distance, and ignores `size`. */
  readonly constantLod?: VxtlConstantLodProps;
}

/** A picture whose colours are directions. It lies on the surface as `Pattern` does, or says, without that, how. */
export interface VxtlNormalMapProps extends VxtlPictureProps {
  /** Whether green is up in the picture, not down. */
  readonly greenUp?: boolean;
  /** How deep it looks; 1 when absent. */
  readonly scale?: number;
}

export interface VxtlConstantLodProps {
  /** How often the picture is repeated; 1 when absent. */
  readonly repetitions?: number;
  /** In metres. */
  readonly offset?: readonly number[];
  /** Nearer than this counts as this far away, in metres; 1 when absent. */
  readonly minDistClamp?: number;
  /** Further than this counts as this far away, in metres; without practical limit when absent. */
  readonly maxDistClamp?: number;
}
