import { NumberArray } from "#geometry/arrays/NumberArray.ts";

/** What the numbers of a channel are, and so what a transform of the mesh does to them. */
export const AuxChannelDataType = {
  /** One number, such as a stress or temperature. A transform leaves it. */
  Scalar: 0,
  /** One distance in metres, scaled with the mesh. */
  Distance: 1,
  /** The x, y and z of a displacement to add to the vertex. */
  Vector: 2,
  /** The x, y and z of a unit normal that replaces that of the mesh. */
  Normal: 3,
} as const;
export type AuxChannelDataType = (typeof AuxChannelDataType)[keyof typeof AuxChannelDataType];

/** How far inputs and values may differ that count as equal. */
const defaultTolerance = 1.0e-8;

/** The values of a channel at one input, such as a time. */
export class AuxChannelData {
  input: number;
  /** One number or three for each vertex, as the type of the channel says. */
  values: number[];

  /** Keeps a plain array itself, and copies a packed one. */
  constructor(input: number, values: number[] | Float64Array) {
    this.input = input;
    this.values = values instanceof Float64Array ? Array.from(values) : values;
  }

  /** Copies the numbers of one vertex to a vertex of another entry. */
  copyValues(other: AuxChannelData, thisIndex: number, otherIndex: number, blockSize: number): void {
    for (let i = 0; i < blockSize; i++) {
      other.values[otherIndex * blockSize + i] = this.values[thisIndex * blockSize + i];
    }
  }

  clone(): AuxChannelData {
    return new AuxChannelData(this.input, this.values.slice());
  }

  isAlmostEqual(other: AuxChannelData, tolerance?: number): boolean {
    const tol = tolerance || defaultTolerance;
    return Math.abs(this.input - other.input) < tol && NumberArray.isAlmostEqual(this.values, other.values, tol);
  }
}

/** A named quantity with values at every vertex, for one or several inputs. */
export class AuxChannel {
  data: AuxChannelData[];
  dataType: AuxChannelDataType;
  name?: string;
  /** What the inputs are, such as "time". */
  inputName?: string;

  constructor(data: AuxChannelData[], dataType: AuxChannelDataType, name?: string, inputName?: string) {
    this.data = data;
    this.dataType = dataType;
    this.name = name;
    this.inputName = inputName;
  }

  /** How many numbers each vertex takes. */
  static entriesPerValue(dataType: AuxChannelDataType): 1 | 3 {
    return dataType === AuxChannelDataType.Vector || dataType === AuxChannelDataType.Normal ? 3 : 1;
  }
  get entriesPerValue(): 1 | 3 {
    return AuxChannel.entriesPerValue(this.dataType);
  }

  /** The number of vertices with values. */
  get valueCount(): number {
    return this.data.length === 0 ? 0 : this.data[0].values.length / this.entriesPerValue;
  }

  clone(): AuxChannel {
    return new AuxChannel(
      this.data.map((entry) => entry.clone()),
      this.dataType,
      this.name,
      this.inputName,
    );
  }

  isAlmostEqual(other: AuxChannel, tolerance?: number): boolean {
    return (
      this.dataType === other.dataType &&
      this.name === other.name &&
      this.inputName === other.inputName &&
      this.data.length === other.data.length &&
      this.data.every((entry, i) => entry.isAlmostEqual(other.data[i], tolerance))
    );
  }
}
