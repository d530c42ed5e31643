import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { signatureBytes } from "./CGFBAccessors.ts";
import { CGFBReader } from "./CGFBReader.ts";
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
};
