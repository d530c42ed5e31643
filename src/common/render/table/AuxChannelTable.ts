/** An animation channel of a mesh in its table. */
export interface AuxChannelProps {
  readonly name: string;
  /** The moments that the mesh has values for, ascending. */
  readonly inputs: readonly number[];
  /** Where the values of each moment begin within a vertex, in units of 2 bytes. */
  readonly indices: readonly number[];
}

/** A channel of numbers that were quantized to a range. */
export interface QuantizedAuxChannelProps extends AuxChannelProps {
  readonly qOrigin: readonly number[];
  readonly qScale: readonly number[];
}

/** The animation channels of a mesh as a texture. */
export interface AuxChannelTable {
  readonly data: Uint8Array<ArrayBuffer>;
  /** In texels of 4 bytes. */
  readonly width: number;
  readonly height: number;
  /** The number of vertices. */
  readonly count: number;
  readonly numBytesPerVertex: number;
  readonly displacements?: readonly QuantizedAuxChannelProps[];
  readonly normals?: readonly AuxChannelProps[];
  readonly params?: readonly QuantizedAuxChannelProps[];
}
