import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { groundHeight, toGround } from "./madeUpPlace.ts";

/** In degrees. */
export interface Area {
  readonly west: number;
  readonly south: number;
  readonly east: number;
  readonly north: number;
}

/** Heights along one side of a tile. */
const side = 65;
const count = side * side;
const normalsExtension = 1;

/**
 * Writes the ground of an area as a tile of quantized mesh 1.0, with a grid of 65 x 65 heights. Vertices stand in the
 * order of first use, as the format codes their indices.
 */
export function writeTerrainTile(area: Area, { withNormals = false } = {}): Uint8Array<ArrayBuffer> {
  const { triangles, vertices, numbers } = grid;
  const heights = Float64Array.from(vertices, (cell) => {
    const { longitude, latitude } = locate(area, cell);
    return groundHeight(longitude, latitude);
  });
  const low = heights.reduce((a, b) => Math.min(a, b));
  const high = heights.reduce((a, b) => Math.max(a, b));

  const writer = new TileWriter(new Uint8Array(200_000));
  writeHeader(writer, area, low, high);
  writer.writeUint32(count);
  const toFraction = (value: number, size: number) => Math.round((value / size) * 32_767);
  writer.writeDeltas(vertices, (cell) => toFraction(cell % side, side - 1));
  writer.writeDeltas(vertices, (cell) => toFraction(Math.floor(cell / side), side - 1));
  writer.writeDeltas(vertices, (_, i) => (high > low ? toFraction(heights[i] - low, high - low) : 0));
  writer.writeUint32(triangles.length / 3);
  writer.writeIndices(triangles);
  const edges = [
    (i: number) => i * side,
    (i: number) => i,
    (i: number) => i * side + side - 1,
    (i: number) => (side - 1) * side + i,
  ];
  for (const getCell of edges) {
    writer.writeUint32(side);
    for (let i = 0; i < side; i++) writer.writeUint16(numbers[getCell(i)]);
  }
  if (withNormals) writeNormals(writer, area, vertices);
  return writer.finish();
}

function locate({ west, south, east, north }: Area, cell: number) {
  const [u, v] = [(cell % side) / (side - 1), Math.floor(cell / side) / (side - 1)];
  return { longitude: west + u * (east - west), latitude: south + v * (north - south) };
}

/** The grid is the same in all tiles: cells of the grid in the order of first use, and triangles by that order. */
const grid = (() => {
  const numbers = new Uint16Array(count);
  const vertices: number[] = [];
  const known = new Set<number>();
  const triangles: number[] = [];
  const use = (cell: number) => {
    if (!known.has(cell)) {
      known.add(cell);
      numbers[cell] = vertices.push(cell) - 1;
    }
    triangles.push(numbers[cell]);
  };
  for (let row = 0; row < side - 1; row++)
    for (let column = 0; column < side - 1; column++) {
      const cell = row * side + column;
      for (const corner of [cell, cell + 1, cell + side, cell + 1, cell + side + 1, cell + side]) use(corner);
    }
  return { vertices, triangles, numbers };
})();

function writeHeader(writer: TileWriter, area: Area, low: number, high: number): void {
  const center = toGround((area.west + area.east) / 2, (area.south + area.north) / 2).toEcef();
  const corners = [0, side - 1, count - side, count - 1].map((cell) => {
    const { longitude, latitude } = locate(area, cell);
    return toGround(longitude, latitude).toEcef();
  });
  // Half the globe bulges over its corners: level 0 has the whole one.
  const isWide = area.east - area.west > 90;
  const radius = isWide ? 6_400_000 : Math.max(...corners.map((corner) => corner.distance(center))) + high - low;
  writer.writePoint(center);
  writer.writeFloat32(low);
  writer.writeFloat32(high);
  writer.writePoint(isWide ? { x: 0, y: 0, z: 0 } : center);
  writer.writeFloat64(radius);
  // The point whose horizon hides the tile, in radii of the ellipsoid. So far away it never does.
  const far = isWide ? 1000 : 1 + (radius / 6_356_752) * 4 + high / 6_356_752;
  writer.writePoint({
    x: (center.x / 6_378_137) * far,
    y: (center.y / 6_378_137) * far,
    z: (center.z / 6_356_752) * far,
  });
}

/** Directions straight off the ground, from the earth's centre's point of view. */
function writeNormals(writer: TileWriter, area: Area, vertices: readonly number[]): void {
  writer.writeUint8(normalsExtension);
  writer.writeUint32(count * 2);
  const step = (area.north - area.south) / (side - 1);
  for (const cell of vertices) {
    const { longitude, latitude } = locate(area, cell);
    const here = toGround(longitude, latitude).toEcef();
    const east = here.vectorTo(toGround(longitude + step, latitude).toEcef());
    const north = here.vectorTo(toGround(longitude, latitude + (latitude < 89 ? step : -step)).toEcef());
    const up = latitude < 89 ? east.crossProduct(north) : north.crossProduct(east);
    writer.writeUint16(OctEncodedNormal.encode(up));
  }
}

/** Little-endian. */
class TileWriter {
  private readonly bytes: Uint8Array<ArrayBuffer>;
  private readonly view: DataView;
  private position = 0;

  constructor(bytes: Uint8Array<ArrayBuffer>) {
    this.bytes = bytes;
    this.view = new DataView(bytes.buffer);
  }

  writeUint8(value: number): void {
    this.view.setUint8(this.position, value);
    this.position += 1;
  }

  writeUint16(value: number): void {
    this.view.setUint16(this.position, value, true);
    this.position += 2;
  }

  writeUint32(value: number): void {
    this.view.setUint32(this.position, value, true);
    this.position += 4;
  }

  writeFloat32(value: number): void {
    this.view.setFloat32(this.position, value, true);
    this.position += 4;
  }

  writeFloat64(value: number): void {
    this.view.setFloat64(this.position, value, true);
    this.position += 8;
  }

  writePoint({ x, y, z }: Pick<Point3d, "x" | "y" | "z">): void {
    for (const value of [x, y, z]) this.writeFloat64(value);
  }

  /** Writes each value as its difference to the one before, small differences of either sign as small numbers. */
  writeDeltas(vertices: readonly number[], getValue: (cell: number, index: number) => number): void {
    let last = 0;
    for (const [index, cell] of vertices.entries()) {
      const value = getValue(cell, index);
      const delta = value - last;
      last = value;
      this.writeUint16((delta << 1) ^ (delta >> 31));
    }
  }

  /** Writes each index as its distance to the first one that wasn't used yet. */
  writeIndices(indices: readonly number[]): void {
    let highest = 0;
    for (const index of indices) {
      this.writeUint16(highest - index);
      if (index === highest) highest++;
    }
  }

  finish(): Uint8Array<ArrayBuffer> {
    return this.bytes.slice(0, this.position);
  }
}
