// Apps that use the page's library have no other way to it.
/// <reference path="./draco3d.d.ts" />
import { GltfBufferView, getBytesPerNumber } from "./GltfBufferView.ts";
import { type DracoExtension, type GltfAccessor, GltfDataType } from "./gltfSchema.ts";

/** A mesh that was compressed. */
export interface DracoMesh {
  /**
   * Three for each triangle, counting vertices in the arrays of `attributes`.
   */
  readonly indices: Uint32Array;
  /** The data of each attribute, by its name in the document. */
  readonly attributes: ReadonlyMap<string, GltfBufferView>;
}

/** What is used of the decoder's module. */
interface DracoModule {
  readonly DT_INT8: number;
  readonly DT_UINT8: number;
  readonly DT_INT16: number;
  readonly DT_UINT16: number;
  readonly DT_UINT32: number;
  readonly DT_FLOAT32: number;
  readonly TRIANGULAR_MESH: number;
  /**
   * Views of the module's own memory. Pointers count bytes, so they index `HEAPU8` directly but
   * must be divided by 4 for `HEAPU32`.
   */
  readonly HEAPU8: Uint8Array;
  readonly HEAPU32: Uint32Array;
  readonly Decoder: new () => DracoDecoderObject;
  readonly DecoderBuffer: new () => object & { Init(data: Int8Array, length: number): void };
  readonly Mesh: new () => DracoGeometry;
  /**
   * Objects made with `new` from this module lie in its memory, which the garbage collector
   * doesn't free.
   */
  destroy(object: object): void;
  _malloc(size: number): number;
  _free(pointer: number): void;
}
interface DracoGeometry {
  num_faces(): number;
  num_points(): number;
}
interface DracoAttribute {
  num_components(): number;
}
interface DracoDecoderObject {
  GetEncodedGeometryType(buffer: object): number;
  /**
   * Damaged data is reported by the status, which the caller has to check.
   */
  DecodeBufferToMesh(buffer: object, mesh: DracoGeometry): { ok(): boolean; error_msg(): string };
  /**
   * Takes the id that the extension lists for an attribute, not its position in the mesh.
   */
  GetAttributeByUniqueId(mesh: DracoGeometry, id: number): DracoAttribute;
  GetTrianglesUInt32Array(mesh: DracoGeometry, size: number, pointer: number): boolean;
  GetAttributeDataArrayForAllPoints(
    mesh: DracoGeometry,
    attribute: DracoAttribute,
    type: number,
    size: number,
    pointer: number,
  ): boolean;
}

/**
 * Holds the promise rather than the module, so that meshes decoded at the same time share one
 * download.
 */
let loading: Promise<DracoModule> | undefined;

/** Loads the decoder when the first compressed mesh comes. */
function loadDracoModule(): Promise<DracoModule> {
  loading ??= (async () => {
    const [{ default: createModule }, { default: wasmUrl }] = await Promise.all([
      import("draco3d/draco_decoder_nodejs.js"),
      import("draco3d/draco_decoder.wasm?url"),
    ]);
    // The binary is fetched here and handed over, so the module needn't find it by a path of its
    // own.
    const response = await fetch(wasmUrl);
    // `fetch` only rejects when there is no response, so a status such as 404 has to be checked
    // here.
    if (!response.ok) throw new Error(`The decoder of compressed meshes can't be loaded: status ${response.status}`);
    return createModule({ wasmBinary: await response.arrayBuffer() });
  })();
  // After a failure the next mesh tries again. Callers of this attempt still see the error, as
  // they get the original promise and not the one that `catch` returns.
  loading.catch(() => {
    loading = undefined;
  });
  return loading;
}

/** Unpacks a compressed mesh. Each attribute has the type of its accessor. Throws for damaged data. */
export async function decodeDracoMesh(
  bytes: Uint8Array,
  { attributes }: DracoExtension,
  getAccessor: (name: string) => GltfAccessor | undefined,
): Promise<DracoMesh> {
  const draco = await loadDracoModule();
  const decoder = new draco.Decoder();
  const buffer = new draco.DecoderBuffer();
  const mesh = new draco.Mesh();
  try {
    // The offset and length matter because `bytes` can be a part of a larger buffer, such as a
    // view in a tile.
    buffer.Init(new Int8Array(bytes.buffer, bytes.byteOffset, bytes.byteLength), bytes.byteLength);
    // Draco data can also hold a point cloud, which `DecodeBufferToMesh` can't turn into
    // triangles.
    if (decoder.GetEncodedGeometryType(buffer) !== draco.TRIANGULAR_MESH)
      throw new Error("There are no triangles in it");
    const status = decoder.DecodeBufferToMesh(buffer, mesh);
    if (!status.ok()) throw new Error(status.error_msg());

    // Lends `fill` a block of the module's memory and returns what `copy` takes from it. `copy`
    // must return a real copy, not a view, because the block is freed right after, even if
    // something throws.
    const read = <T>(numBytes: number, fill: (pointer: number) => void, copy: (pointer: number) => T): T => {
      const pointer = draco._malloc(numBytes);
      try {
        fill(pointer);
        return copy(pointer);
      } finally {
        draco._free(pointer);
      }
    };
    const numIndices = mesh.num_faces() * 3;
    const indices = read(
      numIndices * 4,
      (pointer) => decoder.GetTrianglesUInt32Array(mesh, numIndices * 4, pointer),
      (pointer) => draco.HEAPU32.slice(pointer / 4, pointer / 4 + numIndices),
    );
    const types = new Map<GltfDataType, number>([
      [GltfDataType.SignedByte, draco.DT_INT8],
      [GltfDataType.UnsignedByte, draco.DT_UINT8],
      [GltfDataType.SignedShort, draco.DT_INT16],
      [GltfDataType.UnsignedShort, draco.DT_UINT16],
      [GltfDataType.UInt32, draco.DT_UINT32],
      [GltfDataType.Float, draco.DT_FLOAT32],
    ]);
    const decoded = new Map<string, GltfBufferView>();
    for (const [name, id] of Object.entries(attributes)) {
      const accessor = getAccessor(name);
      const type = types.get(accessor?.componentType ?? GltfDataType.Float);
      // An attribute without an accessor, or with a component type not listed above, is left out
      // of the result; the others are still decoded.
      if (!accessor || type === undefined) continue;
      const attribute = decoder.GetAttributeByUniqueId(mesh, id);
      // Taken from the mesh and not from the accessor's type. It also becomes the stride below, as
      // the values are packed without gaps.
      const numComponents = attribute.num_components();
      const numVertices = mesh.num_points();
      // In bytes: 3 vertices with 3 components of one byte need 9, and with floats 36.
      const size = numVertices * numComponents * getBytesPerNumber(accessor.componentType);
      const data = read(
        size,
        (pointer) => decoder.GetAttributeDataArrayForAllPoints(mesh, attribute, type, size, pointer),
        (pointer) => draco.HEAPU8.slice(pointer, pointer + size) as Uint8Array<ArrayBuffer>,
      );
      decoded.set(name, new GltfBufferView(data, numVertices, accessor.componentType, accessor, numComponents));
    }
    return { indices, attributes: decoded };
  } finally {
    // Runs after errors too. The result stays valid, since its arrays were copied out of the
    // module's memory.
    for (const object of [mesh, buffer, decoder]) draco.destroy(object);
  }
}
