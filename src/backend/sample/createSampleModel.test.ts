/*
 * Tests the sample as a whole: that making it twice gives equal content, that its quantities are
 * formatted for people, and that edits travel to a copy. `contentOf` reduces a model to comparable
 * records, and parts are found by their labels, so the tests depend on the labels the layout
 * gives. Files that a test makes beside the model are removed when it finishes.
 */
import { rmSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { performQuickIntegrityCheck } from "#backend/db/performQuickIntegrityCheck.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { GeometricElement3d, PhysicalElement } from "#backend/elements/GeometricElement3d.ts";
import { GeometricModel } from "#backend/elements/models/GeometricModel.ts";
import { deleteElementTree } from "#backend/elements/tree/deleteElementTree.ts";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { ElementProps, GeometricElement3dProps } from "#common/element/ElementProps.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Format } from "#quantity/format/Format.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { SchemaFormatsProvider } from "#schema/formats/SchemaFormatsProvider.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { SchemaUnitProvider } from "#schema/units/SchemaUnitProvider.ts";
import { createSampleModel } from "./createSampleModel.ts";
import { copySample, findPart, openSample } from "./testing/openSample.ts";

/** All elements and models as records, and the index of places. */
function contentOf(db: StandaloneDb) {
  // Arrays are compared position by position, so the order of the ids counts too, and the places
  // are sorted by id.
  const idsOf = (from: string) => [...db.queryEntityIds({ from })];
  return {
    elements: idsOf("FundoCore.Element").map((id) => db.elements.getElementProps({ id, wantGeometry: true })),
    models: idsOf("FundoCore.Model").map((id) => db.models.getModelProps(id)),
    places: db.nativeDb.connection.readRows("SELECT * FROM qvf_Spatial ORDER BY Id"),
  };
}

test("the sample is the same each time, without a fault, and holds its parts", async () => {
  const db = openSample();
  const path = join(db.pathName, "..", "another.qvf");
  // Registered before the file is made, so that it is removed even if an expectation below fails.
  onTestFinished(() => rmSync(path));
  createSampleModel(path);
  expect(() => createSampleModel(path)).toThrow("exists already");
  const { elements, places } = contentOf(db);
  const { elements: others, places: otherPlaces } = contentOf(openSample(path));
  // `lastMod` depends on when an element was written, so it is blanked on both sides; ids, GUIDs
  // and geometry must match.
  expect(others.map((props) => ({ ...props, lastMod: "" }))).toEqual(
    elements.map((props) => ({ ...props, lastMod: "" })),
  );
  expect(otherPlaces).toEqual(places);

  for (const result of await performQuickIntegrityCheck(db)) expect(result).toMatchObject({ passed: true });
  const whole = db.projectExtents;
  for (const id of db.queryEntityIds({ from: "FundoCore.PhysicalModel" })) {
    const extents = db.models.getModel(id, GeometricModel).queryExtents();
    expect(extents.isNull, id).toBe(false);
    // A union that leaves the project extents as they are proves that the model lies within them.
    // The comparison is approximate to allow for rounding.
    expect(whole.union(extents).isAlmostEqual(whole), id).toBe(true);
  }
});

// 300 mm are 11.81 inches; 0.81 of an inch is 12.98 sixteenths, which rounds to 13/16.
test.each([
  ["metric", "300 mm"],
  ["imperial", `0'-11 13/16"`],
] as const)("people read the roof's thickness in the %s system as %s", async (system, text) => {
  const db = openSample();
  const { thickness } = db.elements.getElementProps<ElementProps & { thickness: number }>(findPart(db, "Roof"));
  // The way to the format leads from the property to its kind of quantity, whose full name selects
  // the format for the chosen system.
  const property = db.schemaContext.getSchemaItemSync("SampleBuilding.Slab", EntityClass)?.getPropertySync("Thickness");
  const name = property?.getKindOfQuantitySync()?.fullName ?? "";
  const props = expectDefined(await new SchemaFormatsProvider(db.schemaContext, system).getFormat(name));
  const units = new SchemaUnitProvider(db.schemaContext);
  const format = await Format.createFromJSON(name, units, props);
  // Thickness is stored in metres, so the formatter converts from that unit.
  const spec = await FormatterSpec.create(name, format, units, await units.findUnitByName("Units.M"));
  expect(spec.applyFormatting(thickness)).toBe(text);
});

test("edits reach a copy of the model by changeset: elements, models and places", () => {
  const path = copySample();
  const db = openSample();
  const copy = openSample(path);
  // A changeset holds differences only, so both models must start from the same content.
  expect(contentOf(copy)).toEqual(contentOf(db));

  withEditTxn(db, "Rebuild", (txn) => {
    // The edits cover an update with placement, label and JSON that has a non-ASCII letter, then
    // an insert, then the deletion of a parent with its children.
    const column = db.elements.getElement(findPart(db, "Column 0.A1"), PhysicalElement);
    column.placement.origin.x = -100;
    column.userLabel = "Moved";
    column.jsonProperties.note = { by: "ä" };
    column.update(txn);
    const pattern = db.elements.getElementProps<GeometricElement3dProps>({ id: column.id, wantGeometry: true });
    // The copy must get an id and a GUID of its own, so those of the pattern are left out. The
    // pattern is read after the update, so the new column stands at -100 too.
    const { id: _, federationGuid: __, ...props } = pattern;
    txn.insertElement({ ...props, userLabel: "New" });
    deleteElementTree(txn, findPart(db, "Hot main 2"));
  });
  const changeset = db.nativeDb.changesets.createChangeset(join(path, "..", "rebuild.changes"), "Rebuild");
  onTestFinished(() => rmSync(changeset.pathname));
  copy.nativeDb.applyChangeset({ ...changeset, index: 1, pushDate: "", userCreated: "" });

  expect(contentOf(copy)).toEqual(contentOf(db));
  const column = copy.elements.getElement(findPart(copy, "Moved"), GeometricElement3d);
  // Corner columns are square and centred on their origin, so the range starts half a width, 0.2,
  // before -100.
  expect(column.calculateRange3d().low.x).toBeCloseTo(-100.2);
  const near = "SELECT count(*) FROM qvf_Spatial WHERE x0<? AND x1>?";
  // Counts the boxes that overlap the stretch from -101 to -99: the moved column and the new one.
  // The count comes back as a bigint.
  expect(copy.nativeDb.connection.readRow(near, -99, -101)).toEqual([2n]);
  // The branch was a child of the deleted main, so it must be gone as well.
  expect(() => findPart(copy, "Hot branch 2.3")).toThrow("no");
});
