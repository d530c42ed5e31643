import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import { idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";

/** The box around all elements of a geometric model; the null range when it has none with geometry. */
export function queryModelExtents(
  connection: SqliteConnection,
  schemas: FileSchemas,
  modelId: Id64String,
): Range3dProps {
  const id = idToInteger(modelId);
  const row = connection.readRow("SELECT EntoClassId FROM fundo_Model WHERE Id=?", id);
  if (!row) throw new CorvaneError(VarnixStatus.NotFound, `There is no model ${modelId}`);
  const isA = (className: string) => schemas.findClass("FundoCore", className)?.descendants.has(Number(row[0]));
  if (isA("GeometricModel3d"))
    return toRange(
      connection.readRow(
        `SELECT min(Low_X),min(Low_Y),min(Low_Z),max(High_X),max(High_Y),max(High_Z)
          FROM fundo_GeometricElement3d WHERE ModelId=?`,
        id,
      ),
    ).toJSON();
  if (isA("GeometricModel2d"))
    return toRange(
      connection.readRow(
        "SELECT min(Low_X),min(Low_Y),0,max(High_X),max(High_Y),0 FROM fundo_GeometricElement2d WHERE ModelId=?",
        id,
      ),
    ).toJSON();
  throw new CorvaneError(VarnixStatus.WrongModel, `The model ${modelId} holds no geometry`);
}

export interface ProjectExtentsOptions {
  readonly reportExtentsWithOutliers?: boolean;
  readonly reportOutliers?: boolean;
}

export interface ComputedProjectExtents {
  readonly extents: Range3dProps;
  readonly extentsWithOutliers?: Range3dProps;
  readonly outliers?: readonly Id64String[];
}

/** Elements closer to the middle than this are never outliers, in metres. */
const nearby = 10_000;
/** How many times farther than the others an outlier is. */
const outlierFactor = 100;

/**
 * The box around all that spatial models hold, without elements that went astray: those that are farther off than
 * 10 km, and 100 times as far as most others. What is stored doesn't change.
 */
export function computeProjectExtents(
  connection: SqliteConnection,
  schemas: FileSchemas,
  options: ProjectExtentsOptions = {},
): ComputedProjectExtents {
  const spatialModels = [...(schemas.findClass("FundoCore", "SpatialModel")?.descendants ?? [])];
  const from = `FROM fundo_GeometricElement3d WHERE Low_X IS NOT NULL AND ModelId IN
    (SELECT Id FROM fundo_Model WHERE NOT IsTemplate AND EntoClassId IN (SELECT value FROM json_each(?)))`;
  const classIds = JSON.stringify(spatialModels);
  const all = toRange(
    connection.readRow(`SELECT min(Low_X),min(Low_Y),min(Low_Z),max(High_X),max(High_Y),max(High_Z) ${from}`, classIds),
  );
  let extents = all;
  const outliers: Id64String[] = [];
  if (!all.isNull && all.diagonal().magnitude() > nearby) {
    const rows = connection.readRows(`SELECT Low_X,Low_Y,Low_Z,High_X,High_Y,High_Z,Id ${from}`, classIds);
    const distances = distancesFromMiddle(rows);
    const limit = Math.max(nearby, outlierFactor * median(distances));
    extents = new Range3d();
    for (const [index, row] of rows.entries()) {
      if (distances[index] > limit) outliers.push(idFromInteger(row[6] as bigint));
      else extents.extendRange(toRange(row));
    }
  }
  return {
    extents: extents.toJSON(),
    ...(options.reportExtentsWithOutliers === true && { extentsWithOutliers: all.toJSON() }),
    ...(options.reportOutliers === true && { outliers }),
  };
}

/** How far each box is from the point that has as many boxes on either side along each axis. */
function distancesFromMiddle(rows: readonly SqliteRow[]): Float64Array {
  const squares = new Float64Array(rows.length);
  const centres = new Float64Array(rows.length);
  for (let axis = 0; axis < 3; axis++) {
    for (let i = 0; i < rows.length; i++) centres[i] = (Number(rows[i][axis]) + Number(rows[i][axis + 3])) / 2;
    const middle = median(centres);
    for (let i = 0; i < rows.length; i++) {
      const outside = Math.max(Number(rows[i][axis]) - middle, middle - Number(rows[i][axis + 3]), 0);
      squares[i] += outside * outside;
    }
  }
  return squares.map(Math.sqrt);
}

function median(values: Float64Array): number {
  return values.toSorted()[values.length >> 1];
}

/** Reads low x, y, z and high x, y, z; returns the null range where there are none. */
function toRange(row: SqliteRow | undefined): Range3d {
  if (!row || row[0] === null) return new Range3d();
  const [lowX, lowY, lowZ, highX, highY, highZ] = row.map(Number);
  return new Range3d(lowX, lowY, lowZ, highX, highY, highZ);
}
