import { AttributeReader } from "#pointcloud/points/AttributeReader.ts";
import { AttributeValue } from "#pointcloud/points/AttributeValue.ts";
import { CloudPoint } from "#pointcloud/points/CloudPoint.ts";
import type { PointAttribute } from "#pointcloud/points/PointAttribute.ts";
import type { Bounds } from "#pointcloud/space/Bounds.ts";
import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { TileIndex } from "./TileIndex.ts";

/** Values of an attribute, one for each point, as they stand in the file. */
export interface AttributeBlock {
  readonly attribute: PointAttribute;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

/** The points of a tile as they are in the file, ready for a graphics card. */
export class PointDataRaw {
  static readonly TYPE = "PointDataRaw";

  readonly tileIndex: TileIndex;
  readonly pointCount: number;
  /** Three for each point, from 0 to 65535 in the box of the tile. Empty if positions weren't read. */
  readonly positions: Uint16Array<ArrayBuffer>;
  /** Red, green and blue for each point. */
  readonly colors: Uint8Array<ArrayBuffer> | undefined;
  /** The attributes besides the colour. */
  readonly attributes: readonly AttributeBlock[];

  constructor(
    tileIndex: TileIndex,
    pointCount: number,
    positions: Uint16Array<ArrayBuffer>,
    colors: Uint8Array<ArrayBuffer> | undefined,
    attributes: readonly AttributeBlock[],
  ) {
    this.tileIndex = tileIndex;
    this.pointCount = pointCount;
    this.positions = positions;
    this.colors = colors;
    this.attributes = attributes;
  }

  get bounds(): Bounds {
    return this.tileIndex.location.bounds;
  }

  /** In bytes. */
  get dataSize(): number {
    const blocks = this.attributes.reduce((sum, { bytes }) => sum + bytes.length, 0);
    return this.positions.byteLength + (this.colors?.length ?? 0) + blocks;
  }

  /** Returns the number of the point that is nearest to a place, and the square of its distance. */
  findNearest(place: Coordinate): { readonly index: number; readonly square: number } {
    const { positions } = this;
    const { low, high } = this.bounds;
    const [x, y, z] = [low.x - place.x, low.y - place.y, low.z - place.z];
    const [stepX, stepY, stepZ] = [(high.x - low.x) / 65535, (high.y - low.y) / 65535, (high.z - low.z) / 65535];
    let index = -1;
    let square = Infinity;
    for (let i = 0; i < positions.length; i += 3) {
      const dx = x + stepX * positions[i];
      const dy = y + stepY * positions[i + 1];
      const dz = z + stepZ * positions[i + 2];
      const distance = dx * dx + dy * dy + dz * dz;
      if (distance >= square) continue;
      square = distance;
      index = i / 3;
    }
    return { index, square };
  }

  /** Returns a point with all that was read of it. */
  getPoint(index: number): CloudPoint {
    const extra = this.attributes.filter(({ attribute }) => !attribute.isStandard);
    const point = CloudPoint.createWithAttributes(extra.map(({ attribute }) => attribute));
    const { low, high } = this.bounds;
    const [x, y, z] = this.positions.subarray(3 * index, 3 * index + 3);
    point.index = this.tileIndex.pointIndex + index;
    point.x = low.x + ((high.x - low.x) * x) / 65535;
    point.y = low.y + ((high.y - low.y) * y) / 65535;
    point.z = low.z + ((high.z - low.z) * z) / 65535;
    if (this.colors) {
      const [red, green, blue] = this.colors.subarray(3 * index, 3 * index + 3);
      point.color = red | (green << 8) | (blue << 16);
    }
    for (const [i, { attribute, bytes }] of extra.entries()) {
      const value = point.values?.[i];
      if (value) new AttributeReader(attribute).readValue(bytes, index, value);
    }
    for (const { attribute, bytes } of this.attributes) {
      if (!attribute.isStandard) continue;
      const value = AttributeValue.createDefault(attribute.type);
      new AttributeReader(attribute).readValue(bytes, index, value);
      if (attribute.name === "intensity") point.intensity = value.getInt2() & 0xffff;
      else if (attribute.name === "weight") point.weight = value.getInt1() & 0xff;
    }
    return point;
  }
}
