/*
 * Collects from the database how things are drawn and hands it to one `Appearances`. Each kind of
 * definition is selected by class and parsed from JSON; line styles may then need further records,
 * which are looked up by type and id as they are met. None of the queries is limited to one model.
 */
import {
  type LineStyleComponent,
  LineStyleComponentType,
  linePixelsOfCode,
} from "#common/symbology/LineStyleDefinitionProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { parseOptionalJson } from "#native/schema/storedJson.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { Appearances, toIdPair } from "#native/tiles/build/Appearances.ts";
import { readLineStyle } from "#native/tiles/shapes/lineStyles.ts";

/** Reads the sub-categories, materials and line styles of a model. Damaged ones look as if nothing was said about them. */
export function readAppearances(connection: SqliteConnection): Appearances {
  const appearances = new Appearances();
  for (const [id, props] of readDefinitions(connection, "SubCategory", "fundo_DefinitionElement", "Properties"))
    appearances.add(toIdPair(id), props);
  // Extracting from malformed JSON would make SQLite fail the whole query. NULL instead drops just
  // that row in `readDefinitions`.
  const material = "iif(json_valid(JsonProperties), JsonProperties, NULL) ->> '$.materialAssets.renderMaterial'";
  for (const [id, props] of readDefinitions(connection, "RenderMaterial", "fundo_Element", material))
    appearances.addMaterial(id, props);
  for (const [id, props] of readDefinitions(connection, "LineStyle", "fundo_DefinitionElement", "Data")) {
    const { compId, compType } = props as Partial<LineStyleComponent>;
    if (compId === undefined || compType === undefined) continue;
    // Here the id is itself a line code, so there is no component to read.
    if (compType === LineStyleComponentType.Internal) {
      appearances.addLineStyle(id, linePixelsOfCode(compId));
      continue;
    }
    const layers = readLineStyle({ compId, compType }, (type, component) => readComponent(connection, type, component));
    // A style that yields nothing to draw isn't registered at all.
    if (layers.length > 0) appearances.addDrawnLineStyle(id, layers);
  }
  return appearances;
}

/** @param json the column or expression that has the record of a definition */
function readDefinitions(
  connection: SqliteConnection,
  className: string,
  table: string,
  json: string,
): (readonly [id: Id64String, props: object])[] {
  // The class hierarchy also brings in subclasses. Names of tables and columns can't be bound as
  // parameters, so callers pass fixed text from this file. Rows without a record are dropped
  // before parsing.
  return connection
    .readRows(
      `SELECT Id, ${json} FROM ${table} WHERE EntoClassId IN (
        SELECT h.ClassId FROM ento_cache_ClassHierarchy h JOIN ento_Class c ON c.Id=h.BaseClassId
          JOIN ento_Schema s ON s.Id=c.SchemaId WHERE s.Name='FundoCore' AND c.Name='${className}')`,
    )
    .filter(([, text]) => text !== null)
    .map(([id, text]) => [idFromInteger(id as bigint), parseOptionalJson(text)]);
}

/**
 * The names under which components are stored. A type that isn't listed is treated like a
 * component that doesn't exist.
 */
const componentNames = new Map<LineStyleComponentType, string>([
  [LineStyleComponentType.PointSymbol, "PointSymV1"],
  [LineStyleComponentType.Compound, "CompoundV1"],
  [LineStyleComponentType.StrokePattern, "LineCodeV1"],
  [LineStyleComponentType.StrokePoint, "LinePointV1"],
]);

/** A part of a line style. */
function readComponent(connection: SqliteConnection, type: LineStyleComponentType, id: number): object | undefined {
  const name = componentNames.get(type);
  const sql = "SELECT StrData FROM qo_Prop WHERE Namespace='qvf_LStyle' AND Name=? AND Id=? AND SubId=0";
  // An unlisted type skips the query, and ends as undefined just like a row that isn't found.
  const row = name && connection.readRow(sql, name, id);
  return row ? parseOptionalJson(row[0]) : undefined;
}
