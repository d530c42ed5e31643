import { schemaTables } from "#native/schema/schemaTables.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/**
 * Further pieces of the changes of large transactions, which `qvf_Txn` begins: SQLite takes no value beyond 1 GB. A
 * local table too.
 */
const txnPieceTable = `CREATE TABLE IF NOT EXISTS qvf_TxnPiece(TxnId INT NOT NULL, Piece INT NOT NULL, Change BLOB NOT NULL, UNIQUE(TxnId,Piece))`;

/** Adds what files of earlier versions lack. */
export function addLaterTables(connection: SqliteConnection): void {
  connection.execute(txnPieceTable);
  if (!connection.readRow("SELECT 1 FROM pragma_table_info('qvf_Txn') WHERE name='Marks'"))
    connection.execute("ALTER TABLE qvf_Txn ADD COLUMN Marks TEXT");
}

/**
 * Triggers that keep the boxes of the spatial index in step with those of the elements. Its other columns are only there for
 * earlier versions: to change one of them costs as much as to move the box.
 */
const triggers = `CREATE TRIGGER sp_ins AFTER INSERT ON fundo_GeometricElement3d WHEN new.Low_X IS NOT NULL BEGIN
  INSERT INTO qvf_Spatial(Id,x0,x1,y0,y1,z0,z1) VALUES(new.Id,new.Low_X,new.High_X,new.Low_Y,new.High_Y,new.Low_Z,new.High_Z); END;
CREATE TRIGGER sp_del AFTER DELETE ON fundo_GeometricElement3d BEGIN DELETE FROM qvf_Spatial WHERE Id=old.Id; END;
CREATE TRIGGER sp_upd AFTER UPDATE OF Low_X,Low_Y,Low_Z,High_X,High_Y,High_Z ON fundo_GeometricElement3d BEGIN
  DELETE FROM qvf_Spatial WHERE Id=old.Id;
  INSERT INTO qvf_Spatial(Id,x0,x1,y0,y1,z0,z1) SELECT new.Id,new.Low_X,new.High_X,new.Low_Y,new.High_Y,new.Low_Z,new.High_Z WHERE new.Low_X IS NOT NULL; END;`;

const spatialTable = "CREATE VIRTUAL TABLE qvf_Spatial USING rtree(Id, x0,x1, y0,y1, z0,z1, +ModelId, +CategoryId)";

/** Makes the spatial index again within the current transaction. All that it says follows from the elements. */
export function rebuildSpatialIndex(connection: SqliteConnection): void {
  connection.clearStatements();
  connection.execute(`DROP TABLE qvf_Spatial; ${spatialTable};
    INSERT INTO qvf_Spatial(Id,x0,x1,y0,y1,z0,z1) SELECT Id,Low_X,High_X,Low_Y,High_Y,Low_Z,High_Z
      FROM fundo_GeometricElement3d WHERE Low_X IS NOT NULL`);
}

/**
 * Puts the triggers of a model file in place of all that it has. Those of a file that comes from others could change what
 * nobody wants to change.
 */
export function renewTriggers(connection: SqliteConnection): void {
  for (const [name] of connection.readRows("SELECT name FROM sqlite_schema WHERE type='trigger'"))
    connection.execute(`DROP TRIGGER ${quote(String(name))}`);
  connection.execute(triggers);
}

/**
 * The tables of a new model file. Tracked tables have a PRIMARY KEY; local ones have none, so that no change
 * recording ever sees them. The triggers use no function of ours: any SQLite tool can open the file.
 */
export const coreTables = `${schemaTables}
CREATE TABLE fundo_CodeSpec(Id INTEGER PRIMARY KEY, EntoClassId INT NOT NULL, Name TEXT NOT NULL UNIQUE, JsonProperties TEXT);
CREATE TABLE fundo_Element(Id INTEGER PRIMARY KEY, EntoClassId INT NOT NULL, ModelId INT NOT NULL, ParentId INT, ParentRelClassId INT,
  CodeSpecId INT NOT NULL, CodeScopeId INT NOT NULL, CodeValue TEXT, UserLabel TEXT, FederationGuid BLOB UNIQUE, LastMod REAL NOT NULL, JsonProperties TEXT);
CREATE INDEX ix_Element_Model ON fundo_Element(ModelId, ParentId);
CREATE INDEX ix_Element_Parent ON fundo_Element(ParentId) WHERE ParentId IS NOT NULL;
CREATE INDEX ix_Element_Class ON fundo_Element(EntoClassId);
CREATE UNIQUE INDEX ix_Element_Code ON fundo_Element(CodeSpecId, CodeScopeId, CodeValue) WHERE CodeValue IS NOT NULL;
CREATE TABLE fundo_GeometricElement3d(Id INTEGER PRIMARY KEY, EntoClassId INT NOT NULL, ModelId INT NOT NULL, CategoryId INT NOT NULL, TypeDefinitionId INT, TypeDefinitionRelClassId INT,
  Origin_X REAL, Origin_Y REAL, Origin_Z REAL, Yaw REAL, Pitch REAL, Roll REAL,
  BoxLow_X REAL, BoxLow_Y REAL, BoxLow_Z REAL, BoxHigh_X REAL, BoxHigh_Y REAL, BoxHigh_Z REAL,
  Low_X REAL, Low_Y REAL, Low_Z REAL, High_X REAL, High_Y REAL, High_Z REAL, PhysicalMaterialId INT); -- Low and High: world range, written with the placement
CREATE INDEX ix_Geo3d_Model ON fundo_GeometricElement3d(ModelId, CategoryId);
CREATE INDEX ix_Geo3d_Category ON fundo_GeometricElement3d(CategoryId);
CREATE TABLE fundo_GeometricElement2d(Id INTEGER PRIMARY KEY, EntoClassId INT NOT NULL, ModelId INT NOT NULL, CategoryId INT NOT NULL, TypeDefinitionId INT, TypeDefinitionRelClassId INT,
  Origin_X REAL, Origin_Y REAL, Rotation REAL, BoxLow_X REAL, BoxLow_Y REAL, BoxHigh_X REAL, BoxHigh_Y REAL,
  Low_X REAL, Low_Y REAL, High_X REAL, High_Y REAL);
CREATE INDEX ix_Geo2d_Model ON fundo_GeometricElement2d(ModelId, CategoryId);
CREATE TABLE fundo_Geometry(Id INTEGER PRIMARY KEY, EntoClassId INT NOT NULL, Stream BLOB NOT NULL); -- elements of both kinds and geometry parts
CREATE TABLE fundo_Model(Id INTEGER PRIMARY KEY, EntoClassId INT NOT NULL, ModeledElementId INT NOT NULL, ModeledElementRelClassId INT, ParentModelId INT,
  IsPrivate INT NOT NULL DEFAULT 0, IsTemplate INT NOT NULL DEFAULT 0, LastMod REAL NOT NULL, JsonProperties TEXT, GeometryGuid BLOB, IsPlanProjection INT, GlobalOrigin_X REAL, GlobalOrigin_Y REAL);
CREATE TABLE fundo_ElementAspect(Id INTEGER PRIMARY KEY, EntoClassId INT NOT NULL, ElementId INT NOT NULL, ElementRelClassId INT, Owner TEXT);
CREATE INDEX ix_Aspect_Element ON fundo_ElementAspect(ElementId, EntoClassId);
CREATE TABLE fundo_ElementLink(Id INTEGER PRIMARY KEY, EntoClassId INT NOT NULL, SourceId INT NOT NULL, TargetId INT NOT NULL, MemberPriority INT,
  UNIQUE(EntoClassId,SourceId,TargetId)); -- ElementRefersToElements and ElementDrivesElement
CREATE INDEX ix_Link_Target ON fundo_ElementLink(TargetId);
CREATE TABLE qo_Prop(Namespace TEXT NOT NULL, Name TEXT NOT NULL, Id INT NOT NULL, SubId INT NOT NULL, TxnMode INT NOT NULL DEFAULT 0, StrData TEXT, Data BLOB,
  PRIMARY KEY(Namespace,Name,Id,SubId)) WITHOUT ROWID;
CREATE TABLE qvf_Font(Id INTEGER PRIMARY KEY, Type INT NOT NULL, Name TEXT NOT NULL, UNIQUE(Type,Name));
CREATE TABLE qo_Local(name TEXT NOT NULL UNIQUE, val);
CREATE TABLE qvf_Txn(Id INT NOT NULL UNIQUE, Type TEXT NOT NULL, Description TEXT, Marks TEXT, Reversed INT NOT NULL DEFAULT 0, Time REAL, Ddl TEXT, Change BLOB);
${txnPieceTable};
${spatialTable};
${triggers}`;
