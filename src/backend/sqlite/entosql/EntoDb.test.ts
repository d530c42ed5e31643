/*
 * Checks EntoDb, its CSV import and the validation of CSV mappings. Each test starts with a new
 * database file into which the schema below was imported from a JSON file. The tests and helpers
 * share `db`, so after a test opens another file they read from that one. A thread through many of
 * them is that a failed operation leaves everything as it was.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { EntoSchemaNamespaceUris } from "#schema/SchemaNamespaces.ts";
import { EntoDb, EntoDbOpenMode } from "./EntoDb.ts";
import { validateCSVMapping } from "./validateCSVMapping.ts";

registerCoreClasses();

/**
 * The class has a property of each type that the CSV tests convert, and a point, whose coordinates
 * are set singly, as in `Place.X`. SQL below uses the alias `notes`, the import the name `Notes`.
 */
const schema = {
  $schema: EntoSchemaNamespaceUris.SCHEMAURL3_2_JSON,
  name: "Notes",
  version: "1.0.0",
  alias: "notes",
  items: {
    Note: {
      schemaItemType: "EntityClass",
      properties: [
        { type: "PrimitiveProperty", typeName: "string", name: "Text" },
        { type: "PrimitiveProperty", typeName: "dateTime", name: "Written" },
        { type: "PrimitiveProperty", typeName: "double", name: "Length" },
        { type: "PrimitiveProperty", typeName: "int", name: "Count" },
        { type: "PrimitiveProperty", typeName: "boolean", name: "Done" },
        { type: "PrimitiveProperty", typeName: "point3d", name: "Place" },
      ],
    },
  },
};

let folder: string;
let path: string;
let db: EntoDb;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ento-"));
  path = join(folder, "notes.db");
  writeFileSync(join(folder, "notes.json"), JSON.stringify(schema));
  db = new EntoDb();
  db.createDb(path);
  db.importSchema(join(folder, "notes.json"));
});
afterEach(() => {
  db.closeDb();
  rmSync(folder, { recursive: true });
});

const insert = "INSERT INTO notes.Note(Text,Written) VALUES(?,?)";

/**
 * Rows come from the reader as arrays in the order of the selected columns, so the first element
 * is Text.
 */
function readTexts(): unknown[] {
  return db.withQueryReader("SELECT Text FROM notes.Note", (reader) => Array.from(reader, ([text]) => text));
}

describe("EntoDb", () => {
  test("inserts instances and keeps what is saved", () => {
    const id = db.withCachedWriteStatement(insert, (statement) => {
      statement.bindString(1, "first");
      statement.bindDateTime(2, "2024-05-06T07:08:09.000Z");
      return statement.stepForInsert();
    });
    expect(id).toEqual({ status: DbResult.QO_SQLITE_DONE, id: "0x1" });
    // A statement that is used again has forgotten the values of before.
    db.withCachedWriteStatement(insert, (statement) => statement.stepForInsert());
    db.saveChanges();
    // This third row is never saved. Abandoning it leaves the two rows from before `saveChanges`,
    // which are read after reopening.
    db.withWriteStatement(insert, (statement) => statement.stepForInsert());
    db.abandonChanges();
    db.closeDb();

    db.openDb(path);
    expect(db.withQueryReader("SELECT Text,Written FROM notes.Note", (reader) => [...reader])).toEqual([
      ["first", "2024-05-06T07:08:09.000Z"],
      [null, null],
    ]);
    // Without a mode the file was opened for reading only. The refused insert shows up as a status
    // and isn't thrown, so callers have to look at it.
    const { status } = db.withWriteStatement(insert, (statement) => statement.stepForInsert());
    expect(status).toBe(DbResult.QO_SQLITE_READONLY);
  });

  test("imports nothing of a file that is no schema", () => {
    const file = join(folder, "broken.xml");
    writeFileSync(file, "<EntoSchema");
    // A file that can't be parsed and one that doesn't exist give the same message. `path` here is
    // the loop's own, not the database's.
    for (const path of [file, join(folder, "missing.xml")])
      expect(() => db.importSchema(path)).toThrow(`Failed to import schema from '${path}'.`);
  });

  test("drops schemas, or leaves all as it was", () => {
    db.dropSchemas([]);
    // Notes exists, but Missing doesn't, so neither is dropped: the query after it still finds the
    // class, with no rows. Once Notes is really dropped, the same query fails.
    expect(() => db.dropSchemas(["Notes", "Missing"])).toThrow("Failed to drop schemas: ");
    expect(readTexts()).toEqual([]);
    db.dropSchemas(["Notes"]);
    expect(readTexts).toThrow("notes");
  });

  test("drops no schemas of a model that shares them", () => {
    const model = StandaloneDb.createEmpty(join(folder, "model.qvf"), { rootSubject: { name: "Bridge" } });
    // This saved property is what marks the model as one that shares its schemas. The model is
    // closed before `db` opens the same file.
    model.nativeDb.properties.save({ namespace: "qvf_SchemaSync", name: "Container" }, "{}");
    model.close();
    db.closeDb();
    db.openDb(model.pathName, EntoDbOpenMode.ReadWrite);
    expect(() => db.dropSchemas(["Generic"])).toThrow("Cannot drop schemas when schema sync is enabled");
    // An empty list has nothing to drop and passes even here.
    expect(() => db.dropSchemas([])).not.toThrow();
  });

  test("attaches other files under names that are free", () => {
    const other = join(folder, "other.db");
    const second = new EntoDb();
    second.createDb(other);
    second.importSchema(join(folder, "notes.json"));
    second.closeDb();
    // SQLite itself uses the names main and temp, and case makes no difference. A longer name that
    // only begins like one of them, such as "temporary", is free.
    for (const alias of ["Main", "TEMP"]) expect(() => db.attachDb(other, alias)).toThrow("Reserved tablespace name");
    db.attachDb(other, "temporary");
    expect(db.withQueryReader("SELECT count(*) FROM temporary.notes.Note", (reader) => [...reader])).toEqual([[0]]);
    db.detachDb("temporary");
    expect(() => db.openDb(join(folder, "missing"), EntoDbOpenMode.FileUpgrade)).toThrow("Failed to open EntoDb");
  });
});

describe("importCSV", () => {
  const importText = (text: string | Uint8Array, ...names: string[]) => {
    const source = join(folder, "notes.csv");
    writeFileSync(source, text);
    // The place of a name in the list is its column, counted from 0. The first line of the text is
    // a header and gives no instance.
    const mapping = names.map((propertyName, columnIndex) => ({ columnIndex, propertyName }));
    return db.importCSV({ path: source, className: "Notes.Note", mapping, hasHeader: true });
  };

  test("makes an instance of each record", () => {
    // Covers a byte order mark, a quoted text with doubled quotes and a line break, a blank before
    // a number and a last line without an end. The empty line makes no record, hence 2, and empty
    // fields become NULL.
    const text = `\uFEFFtext,written,length,count,done,x\r\n"a ""b"",\nc",2024-05-06T07:08:09.000Z, 1.5e1,-3,TRUE,7\r\n\r\nlast,,,,,`;
    expect(importText(text, "Text", "Written", "Length", "Count", "Done", "Place.X")).toBe(2);
    const read = "SELECT Text,Written,Length,Count,Done,Place.X FROM notes.Note";
    expect(db.withQueryReader(read, (reader) => [...reader])).toEqual([
      ['a "b",\nc', "2024-05-06T07:08:09.000Z", 15, -3, true, 7],
      ["last", null, null, null, null, null],
    ]);
  });

  test.each([
    ["a wrong number", "x\n1\n\n1.5", ["Count"], 'Line 4 of .*"1.5" is no integer for Count'],
    ["a missing column", "x,y\n1,2\n1", ["Text", "Count"], "Line 3 of .*no column 2 for Count"],
    ["no date", 'x\n"2024\n"\nsoon', ["Written"], "Line 2 of"],
    ["an open quote", 'x\na\n"b', ["Text"], "Line 3 has a quote"],
    ["a point", "x\n1", ["Place"], "Place can't be set from a text"],
    ["an unknown property", "x\n1", ['Text") VALUES(1);--'], "Unknown property"],
    ["another encoding", Buffer.from("x\n\xe4", "latin1"), ["Text"], "no text in UTF-8"],
  ])("leaves all as it was for %s", (_, text, names, message) => {
    // This row is still pending when the import fails. The import must take back its own rows
    // only, such as the valid 1 before 1.5; abandoning all changes would lose this one too.
    db.withWriteStatement("INSERT INTO notes.Note(Text) VALUES('before')", (statement) => statement.stepForInsert());
    expect(() => importText(text, ...names)).toThrow(new RegExp(message));
    expect(readTexts()).toEqual(["before"]);
  });
});

describe("validateCSVMapping", () => {
  const entry = (columnIndex: unknown, propertyName: unknown = "a") => ({ columnIndex, propertyName });
  // The highest index accepted is 2 ** 32 - 2, the last one a JavaScript array can have. When an
  // empty name and a repeated index come together, the name is reported. The same property under
  // two different indexes passes.
  test.each([
    [[], "must not be empty"],
    [[null], "only objects"],
    [[entry(2 ** 32 - 1)], "non-negative safe integers"],
    [[entry(1.5)], "non-negative safe integers"],
    [[entry(0), entry(0, "")], "propertyName values must not be empty"],
    [[entry(0), entry(0)], "duplicate columnIndex"],
    [[entry(0), entry(2 ** 32 - 2)], undefined],
  ])("%j: %s", (mapping, message) => {
    // The cast lets through values that the types would refuse, such as null or 1.5.
    const validate = () => validateCSVMapping(mapping as never);
    if (message) expect(validate).toThrow(message);
    else expect(validate).not.toThrow();
  });
});
