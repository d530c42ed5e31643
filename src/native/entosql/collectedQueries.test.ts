/*
 * Runs queries against one small model file and compares their rows with expected ones, then
 * damages that file to see whether the integrity check notices. The model is opened and filled
 * once before the tests and closed after them, so both tests share one connection. The first test
 * walks through the table of cases and only reads. The second writes faults one at a time and
 * abandons each, which keeps the file sound for the next.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { QvfDb } from "#native/QvfDb.ts";
import { readRows } from "./testing/readRows.ts";
import { fillTinyModel, openModelFile, wall } from "./testing/tinyModel.ts";

/**
 * Params are a list for the "?" places in their order, or an object whose keys are the names after
 * the colons. Expected holds a list of column values for each row: the Sheet query with ["0x50"]
 * gives [[0.8, 0.6]], one row with Width and Height. A value may also be a vitest matcher; both
 * cases that have one expect a single row, so sorting never has to compare a matcher.
 */
type Case = [text: string, params: readonly unknown[] | object, expected: unknown[][]];

/**
 * Ends in the middle of a comparison: each query that uses it has to add the id of its model and
 * the closing parenthesis. With "m.EntoInstanceId)" behind it, it holds only for models that have
 * at least one 3D element.
 */
const hasElements = "EXISTS (SELECT 1 FROM FundoCore.GeometricElement3d WHERE Model.Id=";
/**
 * JSON text as SQLite's json_object writes it, without spaces and with keys in the order of its
 * arguments. It is compared as a string within a longer one, so a space or a swapped key here
 * would fail the case.
 */
const names = `{"value":1.5,"type":"Double"}`;

/** What the backend, the page and the widgets ask of a model: each with its result for the tiny one. */
const cases: Case[] = [
  // The model file and its collections
  [
    "SELECT VersionMajor,VersionWrite,VersionMinor FROM EntoDbMeta.EntoSchemaDef WHERE Name=:schemaName LIMIT 1",
    { schemaName: "Buildings" },
    [[1, 0, 0]],
  ],
  [
    "SELECT DISTINCT Category.Id AS id FROM FundoCore.GeometricElement3d WHERE Category.Id IN (SELECT EntoInstanceId FROM FundoCore.SpatialCategory)",
    [],
    [["0x20"], ["0x22"]],
  ],
  [
    "SELECT EntoInstanceId AS id, Parent.Id AS parentId, Properties AS appearance FROM FundoCore.SubCategory WHERE InVirtualSet(:categoryIds, Parent.Id)",
    { categoryIds: ["0x22", "0x7"] },
    [["0x23", "0x22", '{"color":255}']],
  ],
  ["SELECT EntoInstanceId FROM FundoCore.ViewDefinition WHERE IsPrivate=FALSE LIMIT 10 OFFSET 0", [], [["0x32"]]],
  ["SELECT EntoInstanceId FROM FundoCore:Model WHERE EntoInstanceId=:elementId", { elementId: "0x10" }, [["0x10"]]],
  [
    "SELECT LastMod FROM FundoCore:Element WHERE EntoInstanceId=:elementId",
    { elementId: wall },
    [["2023-02-25T00:00:00.000Z"]],
  ],
  [
    "SELECT LastMod FROM FundoCore:Model WHERE EntoInstanceId=:modelId",
    { modelId: "0x10" },
    [["2023-02-25T00:00:00.000Z"]],
  ],
  ["SELECT EntoInstanceId FROM FundoCore:Element WHERE Parent.Id=:elementId", { elementId: wall }, [["0x41"]]],
  ["SELECT Parent.Id FROM FundoCore:Element WHERE EntoInstanceId=?", ["0x41"], [[wall]]],
  [
    "SELECT EntoInstanceId, ento_classname(EntoClassId, 's:c') FROM FundoCore:ElementAspect WHERE Element.Id=:elementId ORDER BY EntoClassId,EntoInstanceId",
    { elementId: "0x1" },
    [["0x70", "FundoCore:ChannelRootAspect"]],
  ],
  [
    "SELECT ento_classname(EntoClassId, 's:c') FROM FundoCore:ElementAspect WHERE EntoInstanceId=:aspectInstanceId",
    { aspectInstanceId: "0x70" },
    [["FundoCore:ChannelRootAspect"]],
  ],
  [
    "SELECT $ FROM FundoCore.ElementAspect WHERE Element.Id=:elementId",
    { elementId: "0x1" },
    [[expect.objectContaining({ id: "0x70", className: "FundoCore.ChannelRootAspect", owner: "app" })]],
  ],
  [
    "SELECT EntoInstanceId AS id, name, jsonProperties FROM FundoCore.CodeSpec LIMIT 1",
    [],
    [["0x1", "fundo:Empty", "{}"]],
  ],
  ["select entoinstanceid from Generic.PhysicalObject where Model.Id = ?", ["0x10"], [["0x41"], [wall]]],
  ["SELECT Element.Id FROM FundoCore.ChannelRootAspect WHERE Owner=?", ["app"], [["0x1"]]],
  ["SELECT VersionMajor read,VersionWrite write,VersionMinor minor FROM meta.EntoSchemaDef WHERE Name='None'", [], []],
  // Schemas out of the file
  [
    "SELECT Name name, VersionMajor||'.'||VersionWrite||'.'||VersionMinor version, Alias alias, DisplayLabel label, Description description, [References] [references] FROM meta.EntoSchemaDef WHERE Alias='b'",
    [],
    [["Buildings", "1.0.0", "b", null, null, expect.stringMatching(/^\[{"name":"FundoCore","version":"1[.\d]+"}\]$/)]],
  ],
  [
    "SELECT json_extract(json_set(s.Json, '$.items', json((SELECT json_group_array(json_object('item', json(i.Json))) FROM (SELECT c.Json FROM meta.EntoClassDef c WHERE c.Schema.Id=s.EntoInstanceId UNION ALL SELECT d.Json FROM meta.EntoItemDef d WHERE d.Schema.Id=s.EntoInstanceId) i))), '$.items[1].item.baseClass') [schema] FROM meta.EntoSchemaDef s WHERE Name=:schemaName",
    { schemaName: "Buildings" },
    [["FundoCore.PhysicalElement"]],
  ],
  [
    "SELECT [p].[Name], CASE [p].[Kind] WHEN 0 THEN 'PrimitiveProperty' WHEN 1 THEN 'StructProperty' WHEN 2 THEN 'PrimitiveArrayProperty' WHEN 3 THEN 'StructArrayProperty' WHEN 4 THEN 'NavigationProperty' ELSE NULL END FROM meta.EntoPropertyDef p JOIN meta.EntoClassDef c ON c.EntoInstanceId=p.Class.Id WHERE c.Name='House' ORDER BY p.Ordinal LIMIT 2",
    [],
    [
      ["Home", "StructProperty"],
      ["Heights", "PrimitiveArrayProperty"],
    ],
  ],
  // Sheets and drawings
  ["SELECT EntoInstanceId as attachmentId FROM fundo.ViewAttachment WHERE model.Id=0x50", [], [["0x51"]]],
  [
    "SELECT EntoInstanceId as id from Fundo.ViewDefinition2D WHERE BaseModel.Id = 0x30 AND isPrivate = false LIMIT 1",
    [],
    [["0x32"]],
  ],
  ["SELECT Width, Height FROM fundo.Sheet WHERE EntoInstanceId = ?", ["0x50"], [[0.8, 0.6]]],
  [
    "SELECT EntoInstanceId, CodeScope.Id scopeId FROM FundoCore.AuxCoordSystem WHERE CodeSpec.Id=? AND CodeValue=?",
    ["0x2", "Grid"],
    [["0x60", "0x1"]],
  ],
  // Labels and typed values
  [
    "SELECT NULL, TRUE, 0x1f, 'it''s', julianday('2023-02-25T00:00:00.000Z'), json_object('x', 1, 'y', 2, 'z', 3), '', 'a' || 'b'",
    [],
    [[null, true, "0x1f", "it's", 2460000.5, '{"x":1,"y":2,"z":3}', "", "ab"]],
  ],
  [
    "SELECT json_array(json_object('value', 1.5, 'type', 'Double'), json_object('value', 0x1f, 'type', 'String'))",
    [],
    [[`[${names},{"value":"0x1f","type":"String"}]`]],
  ],
  [
    "SELECT ( SELECT COALESCE([c].[DisplayLabel], [c].[Name]) || ' [' || CAST(base36([x].[EntoInstanceId] >> 40) AS TEXT) || '-' || CAST(base36([x].[EntoInstanceId] & ((1 << 40) - 1)) AS TEXT) || ']' FROM [meta].[EntoClassDef] [c] WHERE [c].[EntoInstanceId] = [x].[EntoClassId] ) FROM Generic.PhysicalObject x ORDER BY x.EntoInstanceId",
    [],
    [["Physical object [0-1T]"], ["Physical object [9HC-1]"]],
  ],
  // Selection scopes
  [
    "WITH RECURSIVE AncestorElements(EntoInstanceId, EntoClassId, Depth, ParentId) AS (SELECT EntoInstanceId, EntoClassId, ?, Parent.Id FROM FundoCore.Element WHERE EntoInstanceId IN (?,?) UNION ALL SELECT p.EntoInstanceId, p.EntoClassId, c.Depth-1, p.Parent.Id FROM AncestorElements c JOIN FundoCore.Element p ON p.EntoInstanceId=c.ParentId WHERE c.ParentId IS NOT NULL AND c.Depth>0) SELECT DISTINCT EntoInstanceId, ento_classname(EntoClassId,'s.c') ClassName FROM AncestorElements WHERE Depth=0 OR ParentId IS NULL",
    [1, "0x41", "0x10"],
    [
      ["0x1", "FundoCore.Subject"],
      [wall, "Generic.PhysicalObject"],
    ],
  ],
  [
    "SELECT DISTINCT c.EntoInstanceId, ento_classname(c.EntoClassId,'s.c') ClassName FROM FundoCore.Category c JOIN FundoCore.GeometricElement2d ge ON ge.Category.Id=c.EntoInstanceId WHERE ge.EntoInstanceId IN (?) UNION ALL SELECT DISTINCT c.EntoInstanceId, ento_classname(c.EntoClassId,'s.c') FROM FundoCore.Category c JOIN FundoCore.GeometricElement3d ge ON ge.Category.Id=c.EntoInstanceId WHERE ge.EntoInstanceId IN (?)",
    ["0x31", wall],
    [
      ["0x24", "FundoCore.DrawingCategory"],
      ["0x20", "FundoCore.SpatialCategory"],
    ],
  ],
  [
    "SELECT DISTINCT m.EntoInstanceId, ento_classname(m.EntoClassId,'s.c') ClassName FROM FundoCore.Model m JOIN FundoCore.Element e ON e.Model.Id=m.EntoInstanceId WHERE InVirtualSet(?, e.EntoInstanceId)",
    [["0x41", wall]],
    [["0x10", "FundoCore.PhysicalModel"]],
  ],
  // Trees: a definition's query within the queries that filter and label its nodes
  [
    "SELECT * FROM (SELECT EntoInstanceId, CodeValue AS Label FROM FundoCore.Category) q WHERE q.EntoInstanceId IN (?,?)",
    ["0x20", "0x24"],
    [
      ["0x20", "Walls"],
      ["0x24", "Lines"],
    ],
  ],
  [
    "WITH RECURSIVE FilteringInfo(EntoInstanceId, FilterClassName) AS (SELECT EntoInstanceId, 'FundoCore.Category' AS FilterClassName FROM FundoCore.Category WHERE EntoInstanceId IN (0x20) UNION ALL SELECT EntoInstanceId, 'FundoCore.Model' FROM FundoCore.Model WHERE EntoInstanceId IN (0x10)) SELECT [q].*, IdToHex([f].[EntoInstanceId]) AS [Filtered], [f].[FilterClassName] AS [FilteredClass] FROM (SELECT e.EntoInstanceId, e.CodeValue FROM FundoCore.Element e) [q] JOIN FilteringInfo [f] ON [f].[EntoInstanceId]=[q].[EntoInstanceId]",
    [],
    [
      ["0x20", "Walls", "0x20", "FundoCore.Category"],
      ["0x10", "Building", "0x10", "FundoCore.Model"],
    ],
  ],
  [
    "SELECT e.Model.Id modelId, e.Category.Id categoryId FROM FundoCore.GeometricModel3d m JOIN FundoCore.GeometricElement3d e ON m.EntoInstanceId=e.Model.Id WHERE m.IsPrivate=false GROUP BY e.Model.Id, e.Category.Id",
    [],
    [
      ["0x10", "0x20"],
      ["0x10", "0x22"],
    ],
  ],
  [
    "SELECT 1 FROM EntoDbMeta.EntoSchemaDef s JOIN EntoDbMeta.EntoClassDef c ON c.Schema.Id=s.EntoInstanceId WHERE s.Name='FundoCore' AND c.Name='DefinitionContainer' LIMIT 1",
    [],
    [[1]],
  ],
  [
    "SELECT EntoInstanceId id, Parent.Id categoryId FROM FundoCore.SubCategory WHERE NOT IsPrivate AND Parent.Id IN (0x20,0x2)",
    [],
    [["0x21", "0x20"]],
  ],
  [
    `SELECT s.EntoInstanceId id, s.Parent.Id parentId, (SELECT m.EntoInstanceId FROM fundo.GeometricModel3d m WHERE m.EntoInstanceId=HexToId(json_extract(s.JsonProperties,'$.Subject.Model.TargetPartition')) AND NOT m.IsPrivate AND ${hasElements}m.EntoInstanceId)) targetPartitionId, CASE WHEN json_extract(s.JsonProperties,'$.Subject.Job.Bridge') IS NOT NULL OR json_extract(s.JsonProperties,'$.Subject.Model.Type')='Hierarchy' THEN 1 ELSE 0 END hideInHierarchy FROM fundo.Subject s`,
    [],
    [
      ["0x1", null, null, 0],
      ["0x2", "0x1", "0x10", 1],
    ],
  ],
  [
    `SELECT p.EntoInstanceId id, p.Parent.Id parentId FROM fundo.InformationPartitionElement p JOIN fundo.GeometricModel3d m ON m.ModeledElement.Id=p.EntoInstanceId WHERE NOT m.IsPrivate AND ${hasElements}m.EntoInstanceId)`,
    [],
    [["0x10", "0x1"]],
  ],
  [
    `WITH RECURSIVE ElementChildren(id, parentId) AS (SELECT EntoInstanceId, Parent.Id FROM FundoCore.GeometricElement3d WHERE Parent.Id IN (${wall}) UNION ALL SELECT c.EntoInstanceId, c.Parent.Id FROM FundoCore.GeometricElement3d c JOIN ElementChildren p ON c.Parent.Id=p.id) SELECT id, parentId FROM ElementChildren`,
    [],
    [["0x41", wall]],
  ],
  [
    "SELECT m.EntoInstanceId modelId, e.Category.Id categoryId, m.IsPrivate isModelPrivate, MAX(CASE WHEN e.Parent.Id IS NULL THEN 1 ELSE 0 END) isRootElementCategory FROM FundoCore.Model m JOIN FundoCore.GeometricElement3d e ON e.Model.Id=m.EntoInstanceId GROUP BY m.EntoInstanceId, e.Category.Id, m.IsPrivate",
    [],
    [
      ["0x10", "0x20", false, 1],
      ["0x10", "0x22", false, 0],
    ],
  ],
  [
    "SELECT e.EntoInstanceId modeledElementId, e.Model.Id modelId FROM FundoCore.Model m JOIN FundoCore.Element e ON e.EntoInstanceId=m.ModeledElement.Id WHERE m.IsPrivate=false AND m.EntoInstanceId IN (SELECT Model.Id FROM FundoCore.GeometricElement3d)",
    [],
    [["0x10", "0x1"]],
  ],
  [
    `SELECT ento_classname(this.EntoClassId), this.EntoInstanceId FROM FundoCore.GeometricModel3d this WHERE this.ModeledElement.Id IN (?,?) AND NOT this.IsPrivate AND ${hasElements}this.EntoInstanceId)`,
    ["0x10", "0x30"],
    [["FundoCore:PhysicalModel", "0x10"]],
  ],
  [
    "SELECT ( WITH RECURSIVE ElementWithParent(id) AS (SELECT EntoInstanceId FROM FundoCore.GeometricElement3d WHERE EntoInstanceId=x.EntoInstanceId UNION ALL SELECT e.EntoInstanceId FROM FundoCore.GeometricElement3d e JOIN ElementWithParent p ON p.id=e.Parent.Id) SELECT COUNT(*)-1 FROM ElementWithParent ) FROM Generic.PhysicalObject x ORDER BY x.EntoInstanceId",
    [],
    [[0], [1]],
  ],
  [
    "SELECT 1 FROM EntoDbMeta.EntoSchemaDef s JOIN EntoDbMeta.EntoClassDef c ON c.Schema.Id=s.EntoInstanceId WHERE s.Name=? AND c.Name=? AND c.EntoInstanceId IS (FundoCore.GeometricElement3d)",
    ["Generic", "PhysicalObject"],
    [[1]],
  ],
  [
    "SELECT EntoInstanceId FROM FundoCore.Model WHERE EXISTS (SELECT 1 FROM FundoCore.Element e WHERE e.EntoClassId IS (FundoCore.GeometricElement3d, FundoCore.InformationPartitionElement) AND e.EntoInstanceId=ModeledElement.Id)",
    [],
    [["0x10"]],
  ],
  [
    "SELECT EntoInstanceId AS id FROM FundoCore.SpatialCategory WHERE EntoInstanceId IN (SELECT DISTINCT Category.Id FROM FundoCore.GeometricElement3d WHERE Category.Id IN (SELECT EntoInstanceId FROM FundoCore.SpatialCategory))",
    [],
    [["0x20"], ["0x22"]],
  ],
  [
    "SELECT EntoInstanceId AS id FROM FundoCore.DrawingCategory WHERE EntoInstanceId IN (SELECT DISTINCT Category.Id FROM FundoCore.GeometricElement2d WHERE Model.Id=? AND Category.Id IN (SELECT EntoInstanceId FROM FundoCore.DrawingCategory))",
    ["0x30"],
    [["0x24"]],
  ],
  [
    "SELECT EntoInstanceId AS id, Parent.Id AS parentId FROM FundoCore.GeometricElement WHERE Parent.Id IN (SELECT Parent.Id FROM FundoCore.GeometricElement WHERE EntoInstanceId=:id UNION SELECT Parent.Id FROM FundoCore.GeometricElement WHERE Parent.Id=:id)",
    { id: wall },
    [["0x41", wall]],
  ],
];

/**
 * Shared by both tests. The cases count on exactly what fillTinyModel wrote, so a test that
 * changes the model has to undo that before it ends.
 */
let db: QvfDb;
let close: () => void;

// Opening has to come first, since filling writes into db. The parentheses around the assignment
// are needed, as a statement that starts with a brace would be read as a block.
beforeAll(() => {
  ({ db, close } = openModelFile());
  fillTinyModel(db);
});
// The arrow function looks up close when the hook runs. Passing close itself would hand over
// undefined, because this line runs before beforeAll has set it.
afterAll(() => close());

/**
 * Compares rows by their JSON text, which works for rows of any length and mix of types. It is the
 * order of texts and not of ids, so ["0x10"] goes before ["0x2"]; that does no harm, since actual
 * and expected rows are sorted by the same rule.
 */
const byText = (a: unknown, b: unknown) => (JSON.stringify(a) < JSON.stringify(b) ? -1 : 1);

// The cases run within one test on the same model, one after the other. A query that throws ends
// the loop, so the cases behind it aren't tried in that run.
test("the queries of the rest of the system answer what they should", () => {
  for (const [text, params, expected] of cases) {
    const rows = readRows(db, text, params);
    // Without ORDER BY, rows may come in any order.
    const isOrdered = text.includes("ORDER BY");
    // A soft expectation notes a mismatch and lets the loop go on, so one run can show several
    // wrong answers, each with the text of its query. Where order counts, the query for child
    // counts has to give 0 before 1. Otherwise both sides are sorted: the categories 0x24 and
    // 0x20, expected in that order, are compared as 0x20, 0x24. Expected is copied by toSorted, so
    // that cases stays as written.
    expect.soft(isOrdered ? rows : rows.sort(byText), text).toEqual(isOrdered ? expected : expected.toSorted(byText));
  }
});

// The names of the checks are keys of checks in checkIntegrity, so renaming one there has to be
// followed here.
test("the integrity check finds what is broken, and nothing in a sound file", () => {
  const text = "PRAGMA integrity_check ENTOSQLOPTIONS ENABLE_EXPERIMENTAL_FEATURES";
  const findFaults = () => readRows(db, text).flatMap(([check, isSound]) => (isSound === true ? [] : [check]));
  // Without rows, findFaults would give [] as well and the next line would prove nothing.
  // checkIntegrity yields six rows, "file" and the five in checks.
  expect(readRows(db, text).length).toBeGreaterThan(1);
  // Shows that the file is sound to begin with; otherwise a fault found below might have been
  // there before the damage.
  expect(findFaults()).toEqual([]);
  for (const [check, damage] of [
    ["class_ids", "UPDATE fundo_Element SET EntoClassId=99999 WHERE Id=0x60"],
    ["rows", "DELETE FROM fundo_Sheet"],
    ["navigation_ids", "UPDATE fundo_GeometricElement3d SET CategoryId=0x999"],
    ["navigation_ids", "UPDATE ento_Class SET Json='{'"],
    ["columns", "UPDATE ento_Map SET ColumnName='Gone' WHERE ColumnName='Width'"],
  ]) {
    // Goes to SQLite itself with the names of its tables, past the classes and properties that the
    // queries above use. SQLite reads 0x60 as the integer 96.
    db.connection.write(damage);
    // The check has to be among the faults but needn't be alone: damage can upset other checks
    // too, since a check whose query throws counts as failed.
    expect(findFaults(), damage).toContain(check);
    // Takes the damage back before the next one. Without it, the wrong CategoryId would still be
    // there when the Json is broken, and navigation_ids would fail whether or not it noticed the
    // Json.
    db.connection.abandon();
  }
});
