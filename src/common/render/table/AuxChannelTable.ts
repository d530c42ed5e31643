import { computeDimensions } from "#common/render/computeDimensions.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { Quantization } from "#common/render/Quantization.ts";
import { type AuxChannel, AuxChannelDataType } from "#geometry/mesh/AuxChannel.ts";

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

export const AuxChannelTable = {
  /**
   * Writes the channels of a mesh into a table.
   * @param channels the values of each are in the order of the mesh's vertices
   * @returns `undefined` without channels, or when they don't fit into a texture
   */
  fromChannels(
    channels: readonly AuxChannel[],
    numVertices: number,
    maxDimension: number,
  ): AuxChannelTable | undefined {
    const isComplete = ({ data, entriesPerValue }: AuxChannel) =>
      data.length > 0 && data.every(({ values }) => values.length >= numVertices * entriesPerValue);
    const complete = channels.filter(isComplete);
    const wordsOf = ({ dataType }: AuxChannel) => (dataType === AuxChannelDataType.Vector ? 3 : 1);
    const numWords = complete.reduce((words, channel) => words + channel.data.length * wordsOf(channel), 0);
    const texelsPerVertex = Math.ceil(numWords / 2);
    const { width, height } = computeDimensions(numVertices, texelsPerVertex, 0, maxDimension);
    if (numWords === 0 || numVertices === 0 || height > maxDimension) return undefined;
    const words = new Uint16Array(2 * width * height);
    const displacements: QuantizedAuxChannelProps[] = [];
    const normals: AuxChannelProps[] = [];
    const params: QuantizedAuxChannelProps[] = [];
    let at = 0;
    for (const channel of complete) {
      const size = wordsOf(channel);
      const isNormal = channel.dataType === AuxChannelDataType.Normal;
      const space = isNormal ? undefined : findSpace(channel, numVertices, size);
      const indices: number[] = [];
      for (const { values } of channel.data) {
        indices.push(at);
        for (let vertex = 0, to = at; vertex < numVertices; vertex++, to += 2 * texelsPerVertex) {
          if (!space) {
            words[to] = OctEncodedNormal.encodeXYZ(values[3 * vertex], values[3 * vertex + 1], values[3 * vertex + 2]);
            continue;
          }
          for (let i = 0; i < size; i++)
            words[to + i] = Quantization.quantize(values[size * vertex + i], space.qOrigin[i], space.qScale[i]);
        }
        at += size;
      }
      const props = { name: channel.name ?? "", inputs: channel.data.map(({ input }) => input), indices };
      if (!space) normals.push(props);
      else (size === 3 ? displacements : params).push({ ...props, ...space });
    }
    return {
      ...{ data: new Uint8Array(words.buffer), width, height, count: numVertices },
      numBytesPerVertex: 4 * texelsPerVertex,
      ...(displacements.length > 0 && { displacements }),
      ...(normals.length > 0 && { normals }),
      ...(params.length > 0 && { params }),
    };
  },
} as const;

/** What 0 to 65535 spans, over all moments of a channel. */
function findSpace({ data }: AuxChannel, numVertices: number, size: number) {
  const low = new Array<number>(size).fill(Number.POSITIVE_INFINITY);
  const high = new Array<number>(size).fill(Number.NEGATIVE_INFINITY);
  for (const { values } of data)
    for (let i = 0; i < numVertices * size; i++) {
      low[i % size] = Math.min(low[i % size], values[i]);
      high[i % size] = Math.max(high[i % size], values[i]);
    }
  return { qOrigin: low, qScale: low.map((value, i) => Quantization.computeScale(high[i] - value)) };
}
