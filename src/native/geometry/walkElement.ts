import type { GeometryStreamPrimitive } from "#common/stream/GeometryStreamIterator.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { checkMemoryFor, unpackGeometry } from "./geometryStream.ts";
import { walkGeometry } from "./walkGeometry.ts";

/** A piece of an element's geometry, with the way from its coordinates to the world's. */
export interface PlacedPrimitive {
  readonly primitive: Exclude<GeometryStreamPrimitive, { type: "partReference" }>;
  readonly toWorld: Transform;
}

/** All pieces of geometry of an element, also those of parts that it shows, as a connection sees them. */
export function* walkElement(connection: SqliteConnection, id: Id64String): Generator<PlacedPrimitive> {
  const placement = readPlacement(connection, id);
  if (placement) yield* walkStream(connection, idToInteger(id), placement, false);
}

/** Where an element stands; `undefined` for one that stands nowhere. Those of drawings lie in the plane z = 0. */
export function readPlacement(connection: SqliteConnection, id: Id64String): Transform | undefined {
  const row =
    connection.readRow(
      "SELECT Origin_X,Origin_Y,Origin_Z,Yaw,Pitch,Roll FROM fundo_GeometricElement3d WHERE Id=?",
      idToInteger(id),
    ) ??
    connection.readRow(
      "SELECT Origin_X,Origin_Y,0.0,Rotation,0.0,0.0 FROM fundo_GeometricElement2d WHERE Id=?",
      idToInteger(id),
    );
  if (!row) return undefined;
  const [x, y, z, yaw, pitch, roll] = row.map(Number);
  const matrix = YawPitchRollAngles.createDegrees(yaw, pitch, roll).toMatrix3d();
  return Transform.createOriginAndMatrix(Point3d.create(x, y, z), matrix);
}

function* walkStream(
  connection: SqliteConnection,
  id: bigint,
  toWorld: Transform,
  isPart: boolean,
): Generator<PlacedPrimitive> {
  const stream = connection.readRow("SELECT Stream FROM fundo_Geometry WHERE Id=?", id)?.[0];
  if (!(stream instanceof Uint8Array)) return;
  checkMemoryFor(stream);
  for (const { primitive } of walkGeometry(unpackGeometry(stream))) {
    if (primitive.type !== "partReference") yield { primitive, toWorld };
    else if (!isPart) {
      // Parts hold no other parts.
      const { id: part, toLocal } = primitive.part;
      const place = toLocal ? toWorld.multiplyTransformTransform(toLocal) : toWorld;
      yield* walkStream(connection, idToInteger(part), place, true);
    }
  }
}
