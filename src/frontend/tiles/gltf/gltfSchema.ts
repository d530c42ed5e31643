import type { Bytes } from "#frontend/tiles/vxtl/VxtlDocument.ts";

/** The key of an object of a document: a number in version 2, a text in version 1. */
export type GltfId = number | string;
/** The objects of one kind: a list in version 2, by their keys in version 1. */
export type GltfDictionary<T> = readonly T[] | Readonly<Record<string, T>>;

export const GltfDataType = {
  SignedByte: 5120,
  UnsignedByte: 5121,
  SignedShort: 5122,
  UnsignedShort: 5123,
  UInt32: 5125,
  Float: 5126,
  Rgb: 6407,
  Rgba: 6408,
  FloatVec2: 35664,
  FloatVec3: 35665,
  FloatVec4: 35666,
  IntVec2: 35667,
  IntVec3: 35668,
  FloatMat3: 35675,
  FloatMat4: 35676,
  Sampler2d: 35678,
} as const;
export type GltfDataType = (typeof GltfDataType)[keyof typeof GltfDataType];

export const GltfMeshMode = {
  Points: 0,
  Lines: 1,
  LineLoop: 2,
  LineStrip: 3,
  Triangles: 4,
  TriangleStrip: 5,
  TriangleFan: 6,
} as const;

export const GltfWrapMode = { ClampToEdge: 33071, MirroredRepeat: 33648, Repeat: 10497 } as const;

/** States that a technique of version 1 enables. */
export const GltfTechniqueState = { Blend: 3042 } as const;

export interface GltfAccessor {
  readonly bufferView?: GltfId;
  readonly byteOffset?: number;
  readonly componentType: GltfDataType;
  readonly count: number;
  readonly type: "SCALAR" | "VEC2" | "VEC3" | "VEC4" | "MAT2" | "MAT3" | "MAT4";
  readonly normalized?: boolean;
  /** In version 1, where version 2 has it in the buffer view. */
  readonly byteStride?: number;
  readonly min?: readonly number[];
  readonly max?: readonly number[];
  /** Elements that differ from those in the buffer view; without one from zeros. */
  readonly sparse?: {
    readonly count: number;
    readonly indices: Pick<GltfAccessor, "bufferView" | "byteOffset" | "componentType">;
    readonly values: Pick<GltfAccessor, "bufferView" | "byteOffset">;
  };
}

export interface GltfBufferViewProps {
  readonly buffer: GltfId;
  readonly byteOffset?: number;
  readonly byteLength?: number;
  readonly byteStride?: number;
  readonly extensions?: { readonly EXT_meshopt_compression?: MeshoptExtension };
  /** The bytes of a compressed one, once they are unpacked. */
  resolvedData?: Bytes;
}

/** Where the compressed bytes of a buffer view are, and what they hold. */
export interface MeshoptExtension {
  readonly buffer: GltfId;
  readonly byteOffset?: number;
  readonly byteLength: number;
  readonly byteStride: number;
  readonly count: number;
  readonly mode: string;
  readonly filter?: string;
}

export interface GltfBuffer {
  readonly uri?: string;
  readonly byteLength?: number;
  /** The bytes, once they are there. */
  resolvedBuffer?: Bytes;
}

export interface GltfImage {
  readonly uri?: string;
  readonly bufferView?: GltfId;
  readonly mimeType?: string;
  readonly extensions?: { readonly KHR_binary_glTF?: { readonly bufferView?: GltfId; readonly mimeType?: string } };
  /** The decoded picture, once it is there. */
  resolvedImage?: ImageBitmap | HTMLImageElement;
}

export interface GltfSampler {
  readonly wrapS?: number;
  readonly wrapT?: number;
}

export interface GltfTexture {
  readonly source?: GltfId;
  readonly sampler?: GltfId;
  readonly extensions?: { readonly EXT_texture_webp?: { readonly source?: GltfId } };
}

export interface DracoExtension {
  readonly bufferView: GltfId;
  /** The ids of attributes in the compressed data, by their names. */
  readonly attributes: Readonly<Record<string, number>>;
}

export interface GltfMeshPrimitive {
  readonly attributes?: Readonly<Record<string, GltfId>>;
  readonly indices?: GltfId;
  readonly material?: GltfId;
  readonly mode?: number;
  readonly extensions?: { readonly KHR_draco_mesh_compression?: DracoExtension };
}

export interface GltfMesh {
  readonly primitives?: readonly GltfMeshPrimitive[];
  readonly extensions?: {
    readonly EXT_mesh_primitive_restart?: {
      readonly primitiveGroups?: readonly { readonly primitives: readonly number[]; readonly indices: GltfId }[];
    };
  };
}

export interface GltfNode {
  readonly children?: readonly GltfId[];
  readonly mesh?: GltfId;
  /** In version 1. */
  readonly meshes?: readonly GltfId[] | GltfId;
  readonly matrix?: readonly number[];
  readonly translation?: readonly number[];
  readonly rotation?: readonly number[];
  readonly scale?: readonly number[];
  readonly extensions?: {
    readonly EXT_mesh_gpu_instancing?: { readonly attributes?: Readonly<Record<string, GltfId>> };
  };
}

export interface GltfTextureInfo {
  readonly index: GltfId;
  /** The number of the set of texture coordinates; 0 when absent. */
  readonly texCoord?: number;
  readonly extensions?: {
    /** Changes the texture coordinates: `scale` first, then `rotation`, in radians, then `offset`. */
    readonly KHR_texture_transform?: {
      readonly offset?: readonly number[];
      readonly rotation?: number;
      readonly scale?: readonly number[];
      readonly texCoord?: number;
    };
  };
}

/** A material of either version. */
export interface GltfMaterial {
  // Version 2
  readonly pbrMetallicRoughness?: {
    readonly baseColorFactor?: readonly number[];
    readonly baseColorTexture?: GltfTextureInfo;
  };
  readonly emissiveFactor?: readonly number[];
  readonly emissiveTexture?: GltfTextureInfo;
  readonly alphaMode?: string;
  // Version 1
  readonly technique?: GltfId;
  readonly diffuse?: GltfId;
  readonly values?: { readonly color?: readonly number[]; readonly tex?: GltfId };
  readonly extensions?: {
    readonly KHR_techniques_webgl?: {
      readonly technique?: number;
      readonly values?: Readonly<Record<string, unknown>>;
    };
    readonly KHR_materials_unlit?: object;
    readonly CORVANE_materials_line_style?: { readonly width?: number; readonly pattern?: number };
  };
}

/** A glTF document of version 1 or 2. */
export interface Gltf {
  /** Extensions without which the document can't be shown. */
  readonly extensionsRequired?: readonly string[];
  readonly scene?: GltfId;
  readonly scenes?: GltfDictionary<{ readonly nodes?: readonly GltfId[] }>;
  readonly nodes?: GltfDictionary<GltfNode>;
  readonly meshes?: GltfDictionary<GltfMesh>;
  readonly materials?: GltfDictionary<GltfMaterial>;
  readonly accessors?: GltfDictionary<GltfAccessor>;
  readonly bufferViews?: GltfDictionary<GltfBufferViewProps>;
  readonly buffers?: GltfDictionary<GltfBuffer>;
  readonly images?: GltfDictionary<GltfImage>;
  readonly textures?: GltfDictionary<GltfTexture>;
  readonly samplers?: GltfDictionary<GltfSampler>;
  /** In version 1. */
  readonly techniques?: GltfDictionary<{ readonly states?: { readonly enable?: readonly number[] } }>;
  readonly extensions?: {
    readonly ORRERY_RTC?: { readonly center?: readonly number[] };
    readonly KHR_techniques_webgl?: {
      readonly techniques?: readonly { readonly uniforms?: Readonly<Record<string, { readonly type?: number }>> }[];
    };
  };
}

/** Returns an object by its key; `undefined` if there is none. */
export function getGltfObject<T>(objects: GltfDictionary<T> | undefined, id: unknown): T | undefined {
  if (!objects || (typeof id !== "number" && typeof id !== "string") || !Object.hasOwn(objects, id)) return undefined;
  return (objects as Readonly<Record<GltfId, T>>)[id];
}

/** Returns the keys of all objects in their order. */
export function getGltfIds(objects: GltfDictionary<unknown> | undefined): GltfId[] {
  return Array.isArray(objects) ? objects.map((_, index) => index) : Object.keys(objects ?? {});
}
