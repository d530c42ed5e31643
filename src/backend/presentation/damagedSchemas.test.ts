/*
 * Damages the schema tables of a copied sample with plain SQL and checks that elements can still
 * be edited and shown. The damage is written through a separate SQLite connection before
 * `openSample` opens the copy, so the database has to cope with it from the start. The first test
 * runs one case per kind of damage and asks for labels, fields and inherited properties. The
 * second takes away the row of a class that elements belong to and also looks at the file after
 * opening.
 */
import { DatabaseSync } from "node:sqlite";
import { expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { copySample, findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { QueriedSchemaLocater } from "#schema/locating/QueriedSchemaLocater.ts";
import { EntoClass } from "#schema/model/classes/EntoClass.ts";
import { SchemaItemKey } from "#schema/SchemaItemKey.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { PresentationRpcImpl } from "./PresentationRpcImpl.ts";

/**
 * Subqueries that take the place of an id inside the statements below. They look it up in the
 * copy, so no id is written down here.
 */
const wall = "(SELECT Id FROM ento_Class WHERE Name='Wall')";
const schema = "(SELECT SchemaId FROM ento_Class WHERE Name='Wall')";
const part = `(SELECT BaseClassId FROM ento_ClassBase WHERE Ordinal=0 AND ClassId=${wall})`;
/**
 * Three ways for a JSON column to be useless: text cut off in the middle, an object with nothing
 * in it, and keys with values of the wrong type. The single quotes belong to the SQL literal.
 */
const documents = {
  broken: `'{"label":'`,
  empty: "'{}'",
  odd: `'{"name":4,"type":[],"schemaItemType":5,"label":{},"baseClass":7,"customAttributes":"x","typeName":1,"enumerators":2}'`,
} as const;

// `isNoted` says whether the label of the wall's class must mention the damage. Three documents
// times five places give 15 cases, next to one without damage and those that remove or bend single
// facts.
test.each<[damage: string, sql: string, isNoted: boolean]>([
  ["none", "SELECT 1", false],
  ...Object.entries(documents).flatMap<[string, string, boolean]>(([how, json]) => [
    [`${how} class`, `UPDATE ento_Class SET Json=${json} WHERE Id=${wall}`, true],
    [`${how} properties`, `UPDATE ento_Property SET Json=${json} WHERE ClassId=${wall}`, true],
    [`${how} enumerations and units`, `UPDATE ento_Item SET Json=${json} WHERE SchemaId=${schema}`, true],
    [`${how} schema`, `UPDATE ento_Schema SET Json=${json} WHERE Id=${schema}`, false],
    [`${how} relationship`, `UPDATE ento_Class SET Json=${json} WHERE Name='PhysicalElementAssemblesElements'`, false],
  ]),
  [
    "a schema with another name",
    `UPDATE ento_Schema SET Json=json_set(Json,'$.name','Other') WHERE Id=${schema}`,
    false,
  ],
  [
    "a relationship that lacks what it connects",
    "UPDATE ento_Class SET Json=json_remove(Json,'$.target.constraintClasses') WHERE Name='GeometricElement3dHasTypeDefinition'",
    false,
  ],
  ["the row of the schema is gone", `DELETE FROM ento_Schema WHERE Id=${schema}`, false],
  ["the base class is gone", `DELETE FROM ento_Class WHERE Id=${part}`, true],
  ["the class of all elements is gone", "DELETE FROM ento_Class WHERE Name='Element'", true],
  [
    "the bases of relationships are gone",
    "DELETE FROM ento_Class WHERE Kind=1 AND Id IN (SELECT BaseClassId FROM ento_ClassBase)",
    false,
  ],
  ["the base class isn't known", `DELETE FROM ento_ClassBase WHERE ClassId=${wall}`, false],
  [
    "the base class derives from it",
    `UPDATE ento_ClassBase SET BaseClassId=${wall} WHERE Ordinal=0 AND ClassId=${part}`,
    false,
  ],
  ["a class is its own base", `UPDATE ento_ClassBase SET BaseClassId=ClassId WHERE ClassId=${wall}`, false],
])("people can look at elements and change them although schemas are damaged: %s", async (_, sql, isNoted) => {
  const path = copySample();
  // node:sqlite enforces foreign keys by default, which could refuse such deletions or carry them
  // on to other rows.
  const file = new DatabaseSync(path, { enableForeignKeyConstraints: false });
  file.exec(sql);
  file.close();
  const db = openSample(path);
  const rpc = new PresentationRpcImpl();
  const model = db.getRpcProps();
  const fromPage = new SchemaContext();
  fromPage.addLocater(new QueriedSchemaLocater((...query) => db.createQueryReader(...query)));

  // The numbers are the least count of fields expected. The slab shows that a neighbouring class
  // stays usable too.
  for (const [label, className, count] of [
    ["Wall 0.1", "Wall", 17],
    ["Slab 0", "Slab", 14],
  ] as const) {
    const id = findPart(db, label);
    withEditTxn(db, (txn) => txn.updateElement({ id, userLabel: `${label}, changed` }));
    const keys = { instanceKeys: [["FundoCore:Element", [id]]], nodeKeys: [] } as const;
    const request = { rulesetOrId: "ElementProperties", keys, descriptor: { displayType: "PropertyPane" } };
    const { result } = await rpc.getPagedContent(model, { ...request, withDescriptor: true });
    const [item] = result?.items ?? [];
    expect(item.label.displayValue).toBe(`${label}, changed`);
    // The table fixes only the wall's note. The slab's is left open, since some of the damage hits
    // what both classes share.
    if (className === "Wall") expect(item.classInfo?.label.includes("damaged")).toBe(isNoted);
    expect(result?.descriptor?.fields.length).toBeGreaterThanOrEqual(count);
    const key = new SchemaItemKey(className, new SchemaKey("SampleBuilding"));
    for (const context of [fromPage, db.schemaContext])
      expect((await context.getSchemaItem(key, EntoClass))?.getPropertySync("UserLabel")).toBeDefined();
  }
});

test("elements whose class is gone are there with all their values, and count as damaged", async () => {
  const path = copySample();
  const file = new DatabaseSync(path, { enableForeignKeyConstraints: false });
  file.exec(`DELETE FROM ento_Class WHERE Id=${wall}`);
  const db = openSample(path);
  // Other threads read the file.
  expect(
    file.prepare("SELECT Id FROM fundo_Element WHERE EntoClassId NOT IN (SELECT Id FROM ento_Class)").all(),
  ).toEqual([]);
  // Stays open until here to look at the file after `openSample`: by then each element has to
  // refer to a class that exists.
  file.close();
  // Whatever opening does about the missing class must leave no pending transaction behind.
  expect(db.nativeDb.txns.hasPendingTxns, "others have the class").toBe(false);
  const id = findPart(db, "Wall 0.1");
  const keys = { instanceKeys: [["FundoCore:Element", [id]]], nodeKeys: [] } as const;
  const request = { rulesetOrId: "ElementProperties", keys, descriptor: { displayType: "PropertyPane" } };
  const { result } = await new PresentationRpcImpl().getPagedContent(db.getRpcProps(), request);
  const [item] = result?.items ?? [];
  expect(item.classInfo?.label).toContain("damaged");
  // `Storey` comes from Part, whose row is still there, so its value must survive the loss of
  // Wall.
  expect(Object.keys(item.values)).toContain("SampleBuilding.Part.Storey");
});
