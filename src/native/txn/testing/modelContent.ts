/*
 * Builds a small model with parts for tests, and reads a database into plain objects that can be
 * compared before and after undo. Parts refer to the ids 0x10 and 0x20, so `insertModel` has to
 * come before `insertPart`. Moving, renaming and deleting go straight to the tables by id.
 */
import { insertInstance } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** All that changesets and undo have to keep: tables with their columns and rows, and the spatial index. */
export function readContent(connection: SqliteConnection): Record<string, unknown> {
  const content: Record<string, unknown> = {};
  const tables = connection.readRows(
    `SELECT name FROM sqlite_schema WHERE type='table' AND name NOT LIKE 'sqlite_%' AND name NOT LIKE 'qvf_Spatial_%'
      AND name NOT IN ('qo_Local','qvf_Txn','qvf_TxnPiece') ORDER BY name`,
  );
  for (const [name] of tables) {
    const columns = connection.readRows("SELECT name,type FROM pragma_table_info(?)", String(name));
    // Joined as text this gives "1,2,3" for three columns. Sorting by every column makes equal
    // content compare equal, in whatever order SQLite stores the rows.
    const order = columns.map((_, i) => i + 1);
    content[String(name)] = { columns, rows: connection.readRows(`SELECT * FROM "${name}" ORDER BY ${order}`) };
  }
  // Triggers and views are in here too, not just indexes.
  content.indexes = connection.readRows("SELECT name,sql FROM sqlite_schema WHERE type<>'table' ORDER BY name");
  return content;
}

/** A physical model with the id 0x10, and a category with the id 0x20. */
export function insertModel(db: QvfDb): void {
  const element = { "Model.Id": 1, "CodeSpec.Id": 1, "CodeScope.Id": 1, LastMod: 0 };
  insertInstance(db, 0x10, "FundoCore.PhysicalPartition", { ...element, CodeValue: "Building" });
  insertInstance(db, 0x10, "FundoCore.PhysicalModel", { "ModeledElement.Id": 0x10, LastMod: 0 });
  insertInstance(db, 0x20, "FundoCore.SpatialCategory", { ...element, CodeValue: "Walls", IsPrivate: 0 });
}

/** An element of that model in a box of 1 m at x. */
export function insertPart(db: QvfDb, id: number, x: number, className = "Generic.PhysicalObject"): void {
  const code = { "CodeSpec.Id": 1, "CodeScope.Id": 0x10, CodeValue: `Part ${id}` };
  insertInstance(db, id, className, { "Model.Id": 0x10, "Category.Id": 0x20, LastMod: 0, ...code });
  // This is an update, so the row must have been inserted before.
  movePart(db, id, x);
  // Random bytes can't be made again: a redo has to bring back the recorded ones.
  db.connection.write("INSERT INTO fundo_Geometry VALUES(?,0,randomblob(50))", id);
}

/**
 * With x = 3 the box goes from 3 to 4 along X, and stays at 0 to 1 along Y and Z.
 */
export function movePart(db: QvfDb, id: number, x: number): void {
  db.connection.write(
    "UPDATE fundo_GeometricElement3d SET Origin_X=?1,Low_X=?1,High_X=?1+1,Low_Y=0,High_Y=1,Low_Z=0,High_Z=1 WHERE Id=?2",
    x,
    id,
  );
}

export function deletePart(db: QvfDb, id: number): void {
  for (const table of ["fundo_Geometry", "fundo_GeometricElement3d", "fundo_Element"])
    db.connection.write(`DELETE FROM ${table} WHERE Id=?`, id);
}

/**
 * `LastMod` goes up by one, so the row changes even when the label is the same.
 */
export function renamePart(db: QvfDb, id: number, label: string): void {
  db.connection.write("UPDATE fundo_Element SET UserLabel=?,LastMod=LastMod+1 WHERE Id=?", label, id);
}
