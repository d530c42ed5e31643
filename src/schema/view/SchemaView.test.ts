/*
 * Checks look-ups, inheritance, hiding, item texts and merging on views built from encoded blobs,
 * with no database involved. `encodeSchema` turns a short notation into a blob, and `openView`
 * merges blobs in the given order into an empty view, so positions follow that order. Several
 * tests share the `road` blob, but each opens views of its own, so a merge in one test can't reach
 * another.
 */
import { describe, expect, test } from "vitest";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import { encodeSchemaView } from "./encodeSchemaView.ts";
import { SchemaView } from "./SchemaView.ts";
import { ClassType } from "./SchemaViewData.ts";
import type { FragmentClass, FragmentProperty, SchemaViewFragment } from "./SchemaViewFragment.ts";

type ClassProps = Partial<Omit<FragmentClass, "properties">> & { readonly properties?: readonly string[] };

/** Encodes a schema whose classes are numbered from its own id on. A property "Width:wide" has the label "wide". */
function encodeSchema(
  id: number,
  name: string,
  classes: Readonly<Record<string, ClassProps>>,
  more: Partial<SchemaViewFragment> = {},
): Uint8Array {
  // The first class gets the same id as its schema, and the next ones count up: Road with id 1 has
  // classes 0x1 to 0x6. Schemas that go into one view need start ids far enough apart for their
  // classes not to overlap.
  const schema = `0x${id.toString(16)}`;
  return encodeSchemaView({
    schemas: [{ id: schema, name, alias: name.slice(0, 1), version: [1, 2, 3] }],
    enumerations: [],
    kindsOfQuantity: [],
    propertyCategories: [],
    classes: Object.entries(classes).map(([className, props], index) => ({
      id: `0x${(id + index).toString(16)}`,
      schema,
      name: className,
      type: ClassType.Entity,
      modifier: 0,
      ...props,
      properties: (props.properties ?? []).map((text): FragmentProperty => {
        // Without a colon the label stays undefined, and the view then shows the name as label.
        const [propertyName, label] = text.split(":");
        return { name: propertyName, label, kind: PropertyKind.Primitive, primitiveType: PrimitiveType.String };
      }),
    })),
    ...more,
  });
}

function openView(...blobs: readonly Uint8Array[]): SchemaView {
  const view = SchemaView.createMergeable("now");
  for (const blob of blobs) view.mergeFragment(blob);
  return view;
}

/**
 * Lane redeclares Width in another case, names a mixin of a schema that doesn't exist, and spells
 * another mixin in a different case. Color, Gloss and Id are declared more than once on its way
 * up, so the order of precedence shows.
 */
const road = encodeSchema(1, "Road", {
  Thing: { properties: ["Id", "Width"] },
  Lane: {
    baseClass: ["Road", "Thing"],
    mixins: [
      ["Road", "Painted"],
      ["Gone", "Mixin"],
      ["ROAD", "lit"],
    ],
    properties: ["width:wide", "Speed"],
  },
  Coated: { type: ClassType.Mixin, properties: ["Color:base"] },
  Painted: { type: ClassType.Mixin, baseClass: ["Road", "Coated"], properties: ["Color:own", "Gloss", "Id"] },
  Lit: { type: ClassType.Mixin, properties: ["Gloss", "Lux"] },
  List: { type: ClassType.View, baseClass: ["Road", "Thing"], properties: ["Count"] },
});

describe("SchemaView", () => {
  // The colon wins over the dot as separator, so "Road:La.ne" looks for an item "la.ne" in Road. A
  // name without either separator finds nothing, even if a class is called that.
  test.each([
    ["road.LANE", "Road:Lane"],
    ["R:lane", "Road:Lane"],
    ["Road:", undefined],
    ["Lane", undefined],
    ["Road:La.ne", undefined],
    ["Rail.Lane", undefined],
  ])("finds classes by schema or alias, in any case: %s", (name, expected) => {
    // Schemas without classes leave their alias to others.
    const view = openView(encodeSchema(50, "Rules", {}), road, encodeSchema(60, "Ropes", {}));
    expect(view.findClass(name)?.fullName).toBe(expected);
  });

  test("inherited properties keep their places, and the nearest declaration counts", () => {
    const view = openView(road);
    const lane = view.findClass("Road.Lane");
    const list = lane?.getProperties().map((property) => `${property.class?.name}.${property.name}:${property.label}`);
    // Thing comes first with Id and Width, then Painted after its base Coated, then Lit, then
    // Lane's own. Lane's "width" replaces Thing's "Width" in its place, while Speed goes to the
    // end. Among mixins the first declaration stays: Coated's Color before Painted's, Painted's
    // Gloss before Lit's.
    expect(list).toEqual([
      "Thing.Id:Id",
      "Lane.width:wide",
      "Coated.Color:base",
      "Painted.Gloss:Gloss",
      "Lit.Lux:Lux",
      "Lane.Speed:Speed",
    ]);
    expect(lane?.getProperty("WIDTH")?.class?.name).toBe("Lane");
    expect(lane?.getOwnProperties().map(({ name }) => name)).toEqual(["width", "Speed"]);
    // A view class shows what it declares itself and nothing of its base class Thing; its
    // properties belong to no class.
    const shown = view.findClass("Road.List");
    expect(shown?.getProperties().map((property) => [property.name, property.class])).toEqual([["Count", undefined]]);
  });

  test("a class is what it derives from, mixins included, also that of another view", () => {
    const view = openView(road);
    // Sea takes the first schema position here, so Road's differs between the two views and can't
    // be what classes are matched by.
    const other = openView(encodeSchema(50, "Sea", {}), road);
    const lane = view.createClass(view.resolveClassIdx("Road.Lane"));
    const bases = Array.from(view.getTransitiveBases(lane.idx), (idx) => view.createClass(idx).name);
    // Depth first: Painted is followed by its base Coated before the next mixin, Lit, has its
    // turn. The mixin from Gone is left out.
    expect(bases).toEqual(["Thing", "Painted", "Coated", "Lit"]);
    expect(lane.mixins.map(({ name }) => name)).toEqual(["Painted", "Lit"]);
    const candidates = ["Lane", "Thing", "Coated", "List", "Nothing"];
    expect(candidates.filter((name) => lane.is(`Road.${name}`))).toEqual(["Lane", "Thing", "Coated"]);
    expect(candidates.filter((name) => lane.is(other.findClass(`Road.${name}`) ?? ""))).toEqual([
      "Lane",
      "Thing",
      "Coated",
    ]);
  });

  test("a class is hidden as it says, or as its nearest base class says", () => {
    const view = openView(
      encodeSchema(1, "Road", {
        Hidden: { isHidden: true },
        Below: { baseClass: ["Road", "Hidden"] },
        Shown: { baseClass: ["Road", "Hidden"], isHidden: false },
        BelowShown: { baseClass: ["Road", "Shown"] },
        HiddenMixin: { type: ClassType.Mixin, isHidden: true },
        Mixed: { mixins: [["Road", "HiddenMixin"]] },
      }),
    );
    // An explicit `false` ends the inheritance, so BelowShown is visible through Shown although
    // Hidden lies further up. A hidden mixin doesn't hide the class that applies it.
    const hidden = view.findSchema("Road")?.classes.filter(({ isEffectivelyHidden }) => isEffectivelyHidden);
    expect(hidden?.map(({ name }) => name)).toEqual(["Hidden", "Below", "HiddenMixin"]);
  });

  test("items tell their texts and what belongs to them", () => {
    const item = { schema: "0x1", label: "", description: "How it lies" };
    const view = openView(
      encodeSchema(
        1,
        "Road",
        {},
        {
          enumerations: [
            {
              ...item,
              id: "0x2",
              name: "State",
              type: PrimitiveType.Integer,
              isStrict: true,
              enumerators: [
                { name: "Under_x0020_way", value: -1 },
                { name: "Done", label: "Built", value: 2 ** 40 },
              ],
            },
          ],
          kindsOfQuantity: [
            {
              ...item,
              id: "0x3",
              name: "Length",
              persistenceUnit: "Units.M",
              presentationUnits: ["Formats.DefaultReal(2)[Units.FT|']"],
              relativeError: 1e-4,
            },
          ],
          propertyCategories: [{ ...item, id: "0x4", name: "Layout", priority: -5 }],
        },
      ),
    );
    // An enumerator without a label shows its name with `_x0020_` decoded to a space. The value 2
    // ** 40 makes sure that values beyond 32 bits survive the encoding.
    expect(view.findEnumeration("R:STATE")?.enumerators).toMatchObject([
      { label: "Under way", value: -1, description: "" },
      { label: "Built", value: 2 ** 40 },
    ]);
    expect(view.findKindOfQuantity("Road.Length")).toMatchObject({
      label: "Length",
      relativeError: 1e-4,
      presentationFormats: [{ precision: 2, unitAndLabels: [["Units.FT", "'"]] }],
    });
    expect(view.findPropertyCategory("Road.Layout")).toMatchObject({
      entoInstanceId: "0x4",
      fullName: "Road:Layout",
      priority: -5,
      description: "How it lies",
    });
  });

  test("objects and positions hold when another schema comes in, whose classes may derive from them", () => {
    const view = openView(road);
    const thing = view.findClass("Road.Thing");
    const thingIdx = thing?.idx ?? -1;
    // Positions count from 0 in the order of `road`: Thing is 0, Lane 1 and List 5. This call also
    // fills the cached map, which the merge below has to drop for Path to appear at 6.
    expect(view.buildDerivedClassMap().get(thingIdx)).toEqual([1, 5]);
    const definitionCount = view.data.propDefs.length;
    view.mergeFragment(
      encodeSchema(20, "Trail", { Path: { baseClass: ["Road", "Thing"], properties: ["Width:broad", "WIDTH"] } }),
    );
    expect(view.buildDerivedClassMap().get(thingIdx)).toEqual([1, 5, 6]);
    expect(view.findClass("T:Path")?.baseClass?.fullName).toBe(thing?.fullName);
    // "Width" differs from what is there in its label alone, "WIDTH" in its name.
    expect(view.data.propDefs).toHaveLength(definitionCount + 1);
  });

  test("a blob may lie anywhere in its memory", () => {
    // The blob starts at byte 1 of its buffer, where typed arrays with wider elements can't be
    // laid over the memory directly.
    const bytes = new Uint8Array(road.length + 1);
    bytes.set(road, 1);
    expect(openView(bytes.subarray(1)).data.classes).toEqual(openView(road).data.classes);
  });

  test("a schema that can't be merged says why", () => {
    // Returns a function, because `toThrow` has to make the call itself to catch the error.
    const mergeInto = (view: SchemaView, schema: string) => () =>
      view.mergeFragment(encodeSchema(20, "Trail", { Path: { schema } }));
    expect(mergeInto(openView(road), "0x99")).toThrow("SchemaView blob: unknown schema entoInstanceId 0x99");
    // 0x1 is Road's id, which the view knows, but the items of a fragment must belong to a schema
    // in that same fragment.
    expect(mergeInto(openView(road), "0x1")).toThrow(
      "SchemaView fragment: item references schema entoInstanceId 0x1 not present in this fragment",
    );
    // The data comes from a mergeable view and 0x14 is the blob's own schema (20), so the missing
    // merge context alone causes the error.
    expect(mergeInto(new SchemaView(openView(road).data, ""), "0x14")).toThrow(
      "SchemaView is not mergeable: create it via SchemaView.createMergeable to merge fragments.",
    );
    // In turn: no bytes at all, a blob cut short, one without its last byte, and one without its
    // first.
    for (const blob of [new Uint8Array(), road.subarray(0, 400), road.subarray(0, -1), road.subarray(1)])
      expect(() => openView(blob)).toThrow("SchemaView blob: the bytes are damaged");
  });
});
