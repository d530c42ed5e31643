import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { signatureBytes } from "./CGFBAccessors.ts";
import { CGFBReader, type StoredFacets } from "./CGFBReader.ts";
import { CGFBWriter } from "./CGFBWriter.ts";

/** Geometry as bytes, much shorter than JSON and faster to read. */
export const CorvaneGeometryFlatBuffer = {
  /**
   * The bytes of one piece of geometry or of a list. `undefined` when none of it can be written.
   * @param addVersionSignature whether to put the 8 bytes before them that say what they are
   */
  geometryToBytes(
    data: GeometryQuery | readonly GeometryQuery[],
    addVersionSignature: boolean = false,
  ): Uint8Array | undefined {
    return CGFBWriter.geometryToBytes(data, addVersionSignature ? signatureBytes : undefined);
  },

  /**
   * The geometry, or an array for a list. `undefined` without the signature, and for geometry that isn't known.
   * @param hasVersionSignature whether the bytes begin with the signature
   * @throws an error that says where the bytes are damaged
   */
  bytesToGeometry(
    justTheBytes: Uint8Array,
    hasVersionSignature: boolean = false,
  ): GeometryQuery | GeometryQuery[] | undefined {
    return CGFBReader.bytesToGeometry(justTheBytes, hasVersionSignature ? signatureBytes : undefined);
  },

  /**
   * The facets of a mesh alone, without an object for each: a large one takes a tenth of the memory. `undefined` for other
   * geometry, and for meshes with results of an analysis.
   * @param bytes begin with the signature
   */
  bytesToFacets(bytes: Uint8Array): StoredFacets | undefined {
    return CGFBReader.bytesToFacets(bytes, signatureBytes);
  },
};
