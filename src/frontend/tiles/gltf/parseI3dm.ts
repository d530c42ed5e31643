/*
 * Turns a tile of repeated models into the model, or its address, and one transform and batch id
 * per copy. `parseI3dm` reads the header, cuts the tile into byte ranges and hands the feature
 * table to an `InstanceTable`, which reads columns of numbers by name. Columns have fallbacks,
 * such as quantized for exact positions, but without any positions the whole tile is refused.
 * Placements and batch ids share one order, so the same index in both means the same copy.
 */
import { Cartographic } from "#common/geo/Cartographic.ts";
import { I3dmHeader } from "#common/tile/TileHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { utf8ToString } from "#core/bytes/utf8ToString.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { Bytes } from "#frontend/tiles/vxtl/VxtlDocument.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { type B3dmBatches, parseJson } from "./B3dmReader.ts";
import { numberReaders, readBatchTable } from "./tileTables.ts";

/** What an i3dm tile consists of: a glTF model, and where it stands. */
export interface I3dmParts {
  /** The model, or its address relative to that of the tile. */
  readonly gltf: Bytes | string;
  /** From the upright model to the tile's coordinates. */
  readonly placements: readonly Transform[];
  /** The batch of each placement. */
  readonly batchIds: ArrayLike<number>;
  /**
   * Has the number of placements as its length, and its table is read for that many entries. The
   * table is absent if the tile has none that is a JSON object.
   */
  readonly batches: B3dmBatches;
  /** What the coordinates are relative to. */
  readonly rtcCenter: Vector3d | undefined;
}

/** Takes an i3dm tile apart; `undefined` if it is none, or cut short. */
export function parseI3dm(bytes: Bytes): I3dmParts | undefined {
  // Reading the header moves the stream past the tables, so `curPos` is afterwards where the model
  // begins and the batch table's binary part ends.
  const stream = ByteStream.fromUint8Array(bytes);
  const header = new I3dmHeader(stream);
  const { length, featureTableJsonPosition: start, featureTableJsonLength, featureTableBinaryLength } = header;
  // Checked before any range is cut, since `subarray` would shorten a range silently. Bytes beyond
  // `length` are tolerated and ignored.
  if (!header.isValid || length > bytes.length || length < stream.curPos) return undefined;
  const dataStart = start + featureTableJsonLength;
  const json = parseJson(bytes.subarray(start, dataStart));
  const table = json && new InstanceTable(json, bytes.subarray(dataStart, dataStart + featureTableBinaryLength));
  const placements = table?.readPlacements();
  if (!table || !placements) return undefined;
  const body = bytes.subarray(stream.curPos, length);
  const batchIds = table.readBatchIds();
  const batchData = bytes.subarray(stream.curPos - header.batchTableBinaryLength, stream.curPos);
  // With version 0 the body is a text, whose trailing zeros and white space are padding:
  // "tree.glb" and two spaces give "tree.glb".
  return {
    gltf: header.gltfVersion === 0 ? (utf8ToString(body) ?? "").replace(/[\0\s]+$/, "") : body,
    placements,
    batchIds,
    batches: {
      length: placements.length,
      table: isRecord(header.batchTableJson)
        ? readBatchTable(header.batchTableJson, batchData, placements.length)
        : undefined,
    },
    rtcCenter: table.rtcCenter,
  };
}

/** The feature table, by the names of its format. */
class InstanceTable {
  readonly rtcCenter: Vector3d | undefined;
  private readonly json: Readonly<Record<string, unknown>>;
  private readonly view: DataView;
  private readonly count: number;

  /**
   * `data` is usually a window into the tile, so the view needs its offset and length; over the
   * bare buffer it would read from the start of the tile. `json` has to be set before `readGlobal`
   * is called.
   */
  constructor(json: Readonly<Record<string, unknown>>, data: Bytes) {
    this.json = json;
    this.view = new DataView(data.buffer, data.byteOffset, data.length);
    const { INSTANCES_LENGTH: count } = json;
    // Anything but a whole number counts as no instances. A negative number is kept here and
    // refused by `readPlacements`.
    this.count = typeof count === "number" && Number.isInteger(count) ? count : 0;
    const center = this.readGlobal("RTC_CENTER");
    this.rtcCenter = center && Vector3d.createFrom(center);
  }

  /** `undefined` when the tile doesn't say where each instance is. */
  readPlacements(): Transform[] | undefined {
    const { count } = this;
    const positions = this.read("POSITION", 3) ?? this.readQuantizedPositions();
    // Without the check a negative count would pass as an empty list, because `Array.from` treats
    // a negative length as 0.
    if (!positions || count < 0) return undefined;
    const ups = this.read("NORMAL_UP", 3) ?? this.readOctEncoded("NORMAL_UP_OCT32P");
    const rights = this.read("NORMAL_RIGHT", 3) ?? this.readOctEncoded("NORMAL_RIGHT_OCT32P");
    const scales = this.read("SCALE", 1);
    const sizes = this.read("SCALE_NON_UNIFORM", 3);
    return Array.from({ length: count }, (_, i) => {
      const origin = pointAt(positions, i);
      // Both directions are needed; if either column is missing, all instances get the default
      // axes.
      const matrix = ups && rights ? createAxes(pointAt(rights, i), pointAt(ups, i)) : this.createDefaultAxes(origin);
      const scale = scales?.[i] ?? 1;
      const size = sizes ? pointAt(sizes, i) : { x: 1, y: 1, z: 1 };
      // Scales the columns, which means along the model's own axes before it is turned. Both kinds
      // of scale multiply: 2 with (1, 1, 3) gives 2, 2 and 6.
      matrix.scaleColumnsInPlace(scale * size.x, scale * size.y, scale * size.z);
      return Transform.createOriginAndMatrix(origin, matrix);
    });
  }

  /** Instances without one have a batch each. */
  readBatchIds(): ArrayLike<number> {
    // An absent or unknown component type is read as UNSIGNED_SHORT. If the column is missing or
    // cut short, instances are numbered 0, 1, 2 and so on.
    const { BATCH_ID: property } = this.json;
    const type = isRecord(property) ? property.componentType : undefined;
    const known = type === "UNSIGNED_BYTE" || type === "UNSIGNED_INT" ? type : "UNSIGNED_SHORT";
    return this.read("BATCH_ID", 1, known) ?? Array.from({ length: this.count }, (_, i) => i);
  }

  /** The numbers of all instances; `undefined` when they are missing or cut short. */
  private read(name: string, size: number, type: keyof typeof numberReaders = "FLOAT"): Float64Array | undefined {
    const property = this.json[name];
    const offset = isRecord(property) ? property.byteOffset : undefined;
    const { size: byteSize, read } = numberReaders[type];
    const length = this.count * size;
    // The column must fit to its last byte: two instances of three 2-byte numbers at offset 84 end
    // at 96, so a table of 96 bytes is just long enough.
    if (typeof offset !== "number" || offset < 0 || offset + length * byteSize > this.view.byteLength) return undefined;
    return Float64Array.from({ length }, (_, i) => read(this.view, offset + i * byteSize));
  }

  /**
   * Reads a value that stands in the JSON itself, not in the binary part. Only a list of exactly
   * three finite numbers counts.
   */
  private readGlobal(name: string): XYAndZ | undefined {
    const value = this.json[name];
    return Array.isArray(value) && value.length === 3 && value.every(Number.isFinite) ? pointAt(value, 0) : undefined;
  }

  private readQuantizedPositions(): Float64Array | undefined {
    const positions = this.read("POSITION_QUANTIZED", 3, "UNSIGNED_SHORT");
    const offset = this.readGlobal("QUANTIZED_VOLUME_OFFSET");
    const extent = this.readGlobal("QUANTIZED_VOLUME_SCALE");
    if (!positions || !offset || !extent) return undefined;
    const [offsets, extents] = [offset, extent].map(({ x, y, z }) => [x, y, z]);
    // `i % 3` picks the axis. With offset 10 and extent 100, the stored 13107 is 0.2 of the range
    // and gives 30; 65535 gives the far end, 110.
    return positions.map((value, i) => offsets[i % 3] + (value / 65535) * extents[i % 3]);
  }

  private readOctEncoded(name: string): Float64Array | undefined {
    const pairs = this.read(name, 2, "UNSIGNED_SHORT");
    if (!pairs) return undefined;
    const vectors = new Float64Array(this.count * 3);
    for (let i = 0; i < this.count; i++) {
      // Takes 0 to 65535 to -1 to 1. A negative `z` marks the lower half, where both parts are
      // unfolded from the original `u` and `v`: (1, 0.5) has z = -0.5 and becomes (0.5, 0, -0.5).
      const [u, v] = [pairs[2 * i] / 32767.5 - 1, pairs[2 * i + 1] / 32767.5 - 1];
      const z = 1 - Math.abs(u) - Math.abs(v);
      // The lower half is folded outwards over the upper one.
      const x = z < 0 ? (1 - Math.abs(v)) * (u < 0 ? -1 : 1) : u;
      const y = z < 0 ? (1 - Math.abs(u)) * (v < 0 ? -1 : 1) : v;
      vectors.set([x, y, z], 3 * i);
    }
    // The vectors aren't of unit length; `createAxes` uses only their directions.
    return vectors;
  }

  /** Returns the axes of the tile or, where the tile says so, east, north and up at a place on the earth. */
  private createDefaultAxes({ x, y, z }: XYAndZ): Matrix3d {
    // Positions are relative to the centre, which must be added to get a place on the earth. Where
    // no place results, the tile's axes are used.
    const center = this.rtcCenter ?? { x: 0, y: 0, z: 0 };
    const place =
      this.json.EAST_NORTH_UP === true
        ? Cartographic.fromEcef({ x: x + center.x, y: y + center.y, z: z + center.z })
        : undefined;
    if (!place) return Matrix3d.createIdentity();
    const [sinLongitude, cosLongitude] = [Math.sin(place.longitude), Math.cos(place.longitude)];
    const [sinLatitude, cosLatitude] = [Math.sin(place.latitude), Math.cos(place.latitude)];
    const north = Vector3d.create(-sinLatitude * cosLongitude, -sinLatitude * sinLongitude, cosLatitude);
    // At longitude and latitude 0, east is (0, 1, 0) and north (0, 0, 1), which leaves (1, 0, 0),
    // away from the earth's centre, as up.
    return createAxes(Vector3d.create(-sinLongitude, cosLongitude, 0), north);
  }
}

/**
 * `index` counts triples, so 1 takes entries 3 to 5.
 */
function pointAt(values: ArrayLike<number>, index: number): Point3d {
  return Point3d.create(values[3 * index], values[3 * index + 1], values[3 * index + 2]);
}

/** Takes the x axis to one direction and the y axis to another. */
function createAxes(right: XYAndZ, up: XYAndZ): Matrix3d {
  // If the two directions don't yield a matrix, the instance is kept, unturned.
  return (
    Matrix3d.createRigidFromColumns(Vector3d.createFrom(right), Vector3d.createFrom(up), AxisOrder.XYZ) ??
    Matrix3d.createIdentity()
  );
}
