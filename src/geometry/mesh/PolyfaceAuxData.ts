import { NumberArray } from "#geometry/arrays/NumberArray.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { AuxChannel, AuxChannelData, AuxChannelDataType } from "./AuxChannel.ts";

/** Analysis results at the vertices of a mesh, and which of them each facet corner takes. */
export class PolyfaceAuxData {
  channels: AuxChannel[];
  /** For each corner of the mesh, the place of its values in every channel. */
  indices: number[];

  constructor(channels: AuxChannel[], indices: number[]) {
    this.channels = channels;
    this.indices = indices;
  }

  clone(): PolyfaceAuxData {
    return new PolyfaceAuxData(
      this.channels.map((channel) => channel.clone()),
      this.indices.slice(),
    );
  }

  /** Whether both have the same channels and indices, or both are absent. */
  static isAlmostEqual(left?: PolyfaceAuxData, right?: PolyfaceAuxData, tolerance?: number): boolean {
    if (!left || !right) return left === right;
    return (
      NumberArray.isExactEqual(left.indices, right.indices) &&
      left.channels.length === right.channels.length &&
      left.channels.every((channel, i) => channel.isAlmostEqual(right.channels[i], tolerance))
    );
  }

  /** The same channels without values, for a visitor to fill with those of one facet. */
  createForVisitor(): PolyfaceAuxData {
    const channels = this.channels.map(({ data, dataType, name, inputName }) => {
      const entries = data.map(({ input }) => new AuxChannelData(input, []));
      return new AuxChannel(entries, dataType, name, inputName);
    });
    return new PolyfaceAuxData(channels, []);
  }

  /** Keeps the first indices, and the values that these use. */
  trim(length: number): void {
    if (this.indices.length <= length) return;
    this.indices.length = length;
    const used = this.indices.reduce((most, index) => Math.max(most, index + 1), 0);
    for (const { data, entriesPerValue } of this.channels) {
      for (const { values } of data) values.length = Math.min(values.length, used * entriesPerValue);
    }
  }

  /** False, with nothing changed, when there are normals and the transform flattens space. */
  tryTransformInPlace(transform: Transform): boolean {
    const { matrix } = transform;
    const hasNormals = this.channels.some(({ dataType }) => dataType === AuxChannelDataType.Normal);
    if (hasNormals && !matrix.computeCachedInverse(true)) return false;
    const scale = Math.cbrt(Math.abs(matrix.determinant()));
    for (const { data, dataType } of this.channels) {
      for (const { values } of data) {
        if (dataType === AuxChannelDataType.Distance) {
          for (let i = 0; i < values.length; i++) values[i] *= scale;
        } else if (dataType === AuxChannelDataType.Vector) {
          transformVectors(values, (vector) => matrix.multiplyVector(vector, vector));
        } else if (dataType === AuxChannelDataType.Normal) {
          transformVectors(values, (vector) => {
            matrix.multiplyInverseTranspose(vector, vector);
            vector.normalizeInPlace();
          });
        }
      }
    }
    return true;
  }
}

/** Changes each three numbers as a vector. */
function transformVectors(values: number[], change: (vector: Vector3d) => void): void {
  const vector = new Vector3d();
  for (let i = 0; i + 2 < values.length; i += 3) {
    vector.set(values[i], values[i + 1], values[i + 2]);
    change(vector);
    values[i] = vector.x;
    values[i + 1] = vector.y;
    values[i + 2] = vector.z;
  }
}
