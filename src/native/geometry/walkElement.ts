import { GeometryStreamFlags } from "#common/stream/GeometryStreamFlags.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { checkMemoryFor, unpackGeometry } from "./geometryStream.ts";
import { type StreamPiece, walkLargeGeometry, walkPieces } from "./walkGeometry.ts";

/** A piece of an element's geometry, with the way from its coordinates to the world's. */
export interface PlacedPrimitive {
  readonly primitive: Exclude<StreamPiece, { type: "partReference" }>;
  readonly toWorld: Transform;
}

/** Reads the stream of an element or a part that stands at a place in the world. */
export type StreamReader = (id: bigint, toWorld: Transform) => Iterable<StreamPiece>;

/**
 * All pieces of geometry of an element, also those of parts that it shows, as a connection sees them.
 * @param read unless it is given, large meshes come without their normals and colours
 * @param placement where the element stands, unless the connection knows
 */
export function* walkElement(
  connection: SqliteConnection,
  id: Id64String,
  read: StreamReader = (streamId) => readPrimitives(connection, streamId),
  placement = readPlacement(connection, id),
): Generator<PlacedPrimitive> {
  if (placement) yield* walkStream(read, idToInteger(id), placement, false);
}

/**
 * Uses the geometry of one of several elements. Where that fails, the log names the element and the others go on without it:
 * then it returns `undefined`.
 */
export function tryWithElement<T>(id: Id64String, use: () => T): T | undefined {
  try {
    return use();
  } catch (error) {
    Logger.logWarning("VarnixNative.Geometry", `The geometry of ${id} is left out`, { error: String(error) });
    return undefined;
  }
}

/** Streams that take more bytes are hardly labels: to read them for their flags would take too long. */
const maxLabelSize = 100_000;

/**
 * Whether an element is shown with its axes along those of the screen, see `GeometryStreamFlags`. Drawings have none of these.
 * @param stream unless the connection knows
 */
export function facesViewer(connection: SqliteConnection, id: Id64String, stream?: Uint8Array): boolean {
  const bytes =
    stream ??
    connection.readRow(
      `SELECT Stream FROM fundo_Geometry JOIN fundo_GeometricElement3d USING(Id) WHERE Id=? AND length(Stream)<${maxLabelSize}`,
      idToInteger(id),
    )?.[0];
  if (!(bytes instanceof Uint8Array) || bytes.length >= maxLabelSize) return false;
  const flags = unpackGeometry(bytes).geom?.[0]?.header?.flags ?? GeometryStreamFlags.None;
  return (flags & GeometryStreamFlags.ViewIndependent) !== 0;
}

/** Where an element stands; `undefined` for one that stands nowhere. Those of drawings lie in the plane z = 0. */
export function readPlacement(connection: SqliteConnection, id: Id64String): Transform | undefined {
  return toPlacement(readPlacementRow(connection, idToInteger(id)));
}

/** The origin, then yaw, pitch and roll in degrees. */
export function readPlacementRow(connection: SqliteConnection, id: bigint): SqliteRow | undefined {
  return (
    connection.readRow(
      "SELECT Origin_X,Origin_Y,Origin_Z,Yaw,Pitch,Roll FROM fundo_GeometricElement3d WHERE Id=?",
      id,
    ) ??
    connection.readRow("SELECT Origin_X,Origin_Y,0.0,Rotation,0.0,0.0 FROM fundo_GeometricElement2d WHERE Id=?", id)
  );
}

export function toPlacement(row: SqliteRow | undefined): Transform | undefined {
  if (!row) return undefined;
  const [x, y, z, yaw, pitch, roll] = row.map(Number);
  const matrix = YawPitchRollAngles.createDegrees(yaw, pitch, roll).toMatrix3d();
  return Transform.createOriginAndMatrix(Point3d.create(x, y, z), matrix);
}

/** Like `walkElement`, for a part that stands at a place in the world. */
export function walkPart(
  connection: SqliteConnection,
  id: Id64String,
  toWorld: Transform,
  read: StreamReader = (streamId) => readPrimitives(connection, streamId),
): Iterable<PlacedPrimitive> {
  return walkStream(read, idToInteger(id), toWorld, true);
}

function* walkStream(read: StreamReader, id: bigint, toWorld: Transform, isPart: boolean): Generator<PlacedPrimitive> {
  for (const primitive of read(id, toWorld)) {
    if (primitive.type !== "partReference") yield { primitive, toWorld };
    else if (!isPart) {
      // Parts hold no other parts.
      const { id: part, toLocal } = primitive.part;
      const place = toLocal ? toWorld.multiplyTransformTransform(toLocal) : toWorld;
      yield* walkStream(read, idToInteger(part), place, true);
    }
  }
}

/** Reads a stream. Large meshes come without their normals and colours. */
export function* readPrimitives(connection: SqliteConnection, id: bigint): Generator<StreamPiece> {
  yield* listPrimitives(readStream(connection, id));
}

/** Like `readPrimitives`, for a stream that was read. */
export function* listPrimitives(stream: Uint8Array | undefined): Generator<StreamPiece> {
  if (stream) yield* walkLargeGeometry(stream) ?? walkWholeGeometry(stream);
}

/** Reads a stream with all that its meshes have. */
export function* readWholePrimitives(connection: SqliteConnection, id: bigint): Generator<StreamPiece> {
  const stream = readStream(connection, id);
  if (stream) yield* walkWholeGeometry(stream);
}

function* walkWholeGeometry(stream: Uint8Array): Generator<StreamPiece> {
  checkMemoryFor(stream);
  yield* walkPieces(unpackGeometry(stream));
}

export function readStream(connection: SqliteConnection, id: bigint): Uint8Array | undefined {
  const stream = connection.readRow("SELECT Stream FROM fundo_Geometry WHERE Id=?", id)?.[0];
  return stream instanceof Uint8Array ? stream : undefined;
}
