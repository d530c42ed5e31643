/*
 * Checks how the classes of a schema inherit properties, custom attributes and constraints, and
 * how bad input is refused. Each test begins with `createSchema`, whose `add` enters a class in
 * its schema, reads its props and then makes its properties. `listProperties` turns a class into a
 * text such as "p:B q:M1", so that one comparison covers names, order and owners. Beside small
 * fixed hierarchies, a long random run compares the classes with a plain walk written in the test
 * itself.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import { EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { referTo } from "#schema/model/DelayedPromiseWithProps.ts";
import { Enumeration } from "#schema/model/Enumeration.ts";
import { createNavigationProperty } from "#schema/model/properties/NavigationProperty.ts";
import { PropertyCategory } from "#schema/model/properties/PropertyCategory.ts";
import { Schema } from "#schema/Schema.ts";
import { EntityClass } from "./EntityClass.ts";
import type { EntoClass } from "./EntoClass.ts";
import { Mixin } from "./Mixin.ts";
import { RelationshipClass } from "./RelationshipClass.ts";
import { StructClass } from "./StructClass.ts";

/** A schema S with a reference to a schema T, and a way to add classes with Integer properties. */
function createSchema() {
  const context = new SchemaContext();
  const schema = new Schema(context, "S", "s", 1, 0, 0);
  const reference = new Schema(context, "T", "t", 1, 0, 0);
  schema.addReferenceSync(reference);
  // Each character of `properties` becomes one property, so "yz" makes y and z. The class enters
  // its schema before its props are read, and the properties come last, when the base class and
  // mixins are already set.
  const add = <T extends EntoClass>(entoClass: T, properties = "", props: Parameters<T["fromJSONSync"]>[0] = {}): T => {
    entoClass.schema.addItem(entoClass);
    entoClass.fromJSONSync(props);
    for (const name of properties.split("")) entoClass.createPrimitivePropertySync(name);
    return entoClass;
  };
  return { schema, reference, add };
}

/** "y:B" for each property y that class B defines. */
async function listProperties(entoClass: EntoClass): Promise<string> {
  // Asks for the same list twice, first synchronously and then asynchronously. Each test that uses
  // this helper thereby also checks that the two ways agree, in order as well as in content.
  const texts = [entoClass.getPropertiesSync(), await entoClass.getProperties()].map((properties) =>
    properties.map((property) => `${property.name}:${property.class.name}`).join(" "),
  );
  expect(texts[1]).toBe(texts[0]);
  return texts[0];
}

describe("inherited properties", () => {
  // Names are compared without regard to case: Y of B overrides y of A and stands where y stood,
  // before z, while the new x goes to the end. The list of B is read before w is added to A, so a
  // list kept from that first read would fail the second check. Without the base class, B is back
  // to its own order, x before Y.
  test("an override takes the inherited place, and later changes are seen", async () => {
    const { schema, add } = createSchema();
    const a = add(new EntityClass(schema, "A"), "yz");
    const b = add(new EntityClass(schema, "B"), "xY", { baseClass: "S.A" });
    expect(await listProperties(b)).toBe("Y:B z:A x:B");
    a.createPrimitivePropertySync("w");
    expect(await listProperties(b)).toBe("Y:B z:A w:A x:B");
    await b.setBaseClass(undefined);
    expect(await listProperties(b)).toBe("x:B Y:B");
  });

  // E gets p from B, although M1 has one too, and q from M1, although M2 has one too. n comes
  // before q because M1 lists what it inherits from M0 ahead of its own.
  test("the base class wins over mixins, and an earlier mixin over a later one", async () => {
    const { schema, add } = createSchema();
    add(new EntityClass(schema, "B"), "p");
    add(new Mixin(schema, "M0"), "n", { appliesTo: "S.B" });
    add(new Mixin(schema, "M1"), "pq", { appliesTo: "S.B", baseClass: "S.M0" });
    add(new Mixin(schema, "M2"), "qr", { appliesTo: "S.B" });
    // "S.m1" names M1 a second time in another case, and has to be left out.
    const e = add(new EntityClass(schema, "E"), "", { baseClass: "S.B", mixins: ["S.M1", "S.M2", "S.m1"] });
    expect(e.mixins.map(({ name }) => name)).toEqual(["M1", "M2"]);
    expect(await listProperties(e)).toBe("p:B n:M0 q:M1 r:M2");
    // The order is depth first: M0 follows M1, which derives from it, and comes before the next
    // mixin.
    expect(Array.from(e.getAllBaseClassesSync(), ({ name }) => name)).toEqual(["B", "M1", "M0", "M2"]);
    expect((await e.getInheritedProperty("Q"))?.class.name).toBe("M1");
    // Among mixins only the asynchronous search goes on to what they inherit.
    expect([(await e.getInheritedProperty("n"))?.class.name, e.getInheritedPropertySync("n")]).toEqual([
      "M0",
      undefined,
    ]);
  });

  test("category and custom attributes come from the property that is overridden", () => {
    const { schema, add } = createSchema();
    schema.addItem(new PropertyCategory(schema, "Size"));
    const a = add(new EntityClass(schema, "A"), "x");
    const b = add(new EntityClass(schema, "B"), "x", { baseClass: "S.A" });
    const [base, own] = [a, b].map((entoClass) => entoClass.getPropertiesSync(true)[0]);
    expect(own.getCategorySync()).toBeUndefined();
    // The category is given to the base property only after the overriding one has been asked in
    // vain, so an answer of "none" must not be remembered.
    base.fromJSONSync({ name: "x", category: "S.Size" });
    expect(own.getCategorySync()?.name).toBe("Size");
    base.addCustomAttribute({ className: "C.X", from: "base" });
    base.addCustomAttribute({ className: "C.Y", from: "base" });
    own.addCustomAttribute({ className: "C.X", from: "own" });
    expect(Array.from(own.getCustomAttributesSync().values(), ({ className, from }) => [className, from])).toEqual([
      ["C.X", "own"],
      ["C.Y", "base"],
    ]);
    // The merged attributes are a separate result. The property's own map still holds just C.X,
    // without the C.Y that comes from the base.
    expect(own.customAttributes?.size).toBe(1);
  });
});

describe("deriving", () => {
  test("a class is itself and whatever it derives from, across schemas", async () => {
    const { schema, reference, add } = createSchema();
    const root = add(new EntityClass(reference, "Root"));
    const middle = add(new EntityClass(schema, "Middle"), "", { baseClass: "T.Root" });
    const leaf = add(new EntityClass(schema, "Leaf"), "", { baseClass: "S.Middle" });
    // The first entry compares the class with itself. The others go up two steps into schema T, by
    // name in a different case or by the class object.
    expect([leaf.isSync(leaf), leaf.isSync("ROOT", "t"), await leaf.is("ROOT", "t"), await leaf.is(root)]).toEqual(
      Array(4).fill(true),
    );
    // Deriving works in one direction: Leaf derives from Middle, not the reverse.
    expect([middle.isSync(leaf), await middle.is("Leaf", "S")]).toEqual([false, false]);
  });

  test("a class has the custom attributes of the nearest one that it derives from", () => {
    const { schema, add } = createSchema();
    const root = add(new EntityClass(schema, "Root"));
    const middle = add(new EntityClass(schema, "Middle"), "", { baseClass: "S.Root" });
    const leaf = add(new EntityClass(schema, "Leaf"), "", { baseClass: "S.Middle" });
    // Root gets its attribute last, so the result would be "Root" if the latest addition won
    // instead of the nearest class.
    for (const entoClass of [middle, root]) entoClass.addCustomAttribute({ className: "C.X", from: entoClass.name });
    expect(leaf.getCustomAttributesSync().get("C.X")).toMatchObject({ from: "Middle" });
  });

  test.each([
    ["a missing class", "S.Nothing", "S.Nothing"],
    ["a class of a schema that is not referenced", "U.Root", "Root"],
    ["itself", "S.A", "S.A"],
    ["a class that derives from it", "S.C", "S.C"],
  ])("%s is refused as base class, by name", (_, baseClass, culprit) => {
    const { schema, add } = createSchema();
    const a = add(new EntityClass(schema, "A"));
    add(new EntityClass(schema, "B"), "", { baseClass: "S.A" });
    add(new EntityClass(schema, "C"), "", { baseClass: "S.B" });
    // A is at the top of the line C, B, A, so taking S.C as its base class would close a circle.
    // The error text only has to contain the culprit's name.
    expect(() => a.fromJSONSync({ baseClass })).toThrow(culprit);
    // A refused base class must leave no trace, neither in the class nor in the hierarchy that
    // `getAllBaseClassesSync` walks.
    expect([a.baseClass, Array.from(a.getAllBaseClassesSync())]).toEqual([undefined, []]);
  });
});

test("random classes inherit what a walk along their base classes and mixins finds, after every change", async () => {
  const random = seededRandom(7);
  const pick = <T>(list: readonly T[]) => list[random.integer(0, list.length - 1)];
  const { schema, add } = createSchema();
  // The mixins name S.E0 before that class is added, so this relies on `appliesTo` not being
  // looked up while it is read.
  const mixins = [0, 1, 2, 3, 4].map((i) => add(new Mixin(schema, `M${i}`), "", { appliesTo: "S.E0" }));
  // Classes with an odd number get two picks, which can be the same mixin; it then counts once.
  const entities = Array.from({ length: 12 }, (_, i) =>
    add(
      new EntityClass(schema, `E${i}`),
      "",
      i % 2 ? { mixins: [pick(mixins), pick(mixins)].map(({ fullName }) => fullName) } : {},
    ),
  );

  // The base class goes first and the mixins follow in their order. Both walks below take their
  // precedence from this.
  const parentsOf = (entoClass: EntoClass): EntoClass[] => {
    const baseClass = entoClass.getBaseClassSync();
    const own = entoClass instanceof EntityClass ? [...entoClass.getMixinsSync()] : [];
    return baseClass ? [baseClass, ...own] : own;
  };
  // A class reached along several paths stays at its first place, since a Set ignores later
  // additions of what it has.
  const findAncestors = (entoClass: EntoClass): EntoClass[] => [
    ...new Set(parentsOf(entoClass).flatMap((parent) => [parent, ...findAncestors(parent)])),
  ];
  // The entries go into the Map twice. With p:B p:M1 q:M1 q:M2, the first pass fixes the places p,
  // q; the reversed pass then writes the earliest parent last, which gives p:B q:M1. The class's
  // own entries come at the end and replace the owner but not the place. The first spread has
  // copied the list before `reverse` turns it round in place.
  const findOwners = (entoClass: EntoClass): Map<string, EntoClass> => {
    const inherited = parentsOf(entoClass).flatMap((parent) => [...findOwners(parent)]);
    const own = entoClass.getPropertiesSync(true).map(({ name }) => [name, entoClass] as const);
    // A name keeps its first place. Later parents don't replace what earlier ones have.
    return new Map([...inherited, ...inherited.reverse(), ...own]);
  };

  // Even steps change a base class, odd ones add a property unless the class has its own of that
  // name. Entities are listed twice, so they are picked about twice as often as mixins.
  for (let step = 0; step < 150; step++) {
    const line = pick([mixins, entities, entities]);
    const index = random.integer(0, line.length - 1);
    const property = pick([..."abcdefgh"]);
    if (step % 2 === 0) {
      // Only classes earlier in the same list can become the base class, so no circle can arise.
      // Index 3 chooses among 0, 1, 2 and none; index 0 always ends up with none.
      const baseClass = pick([undefined, ...line.slice(0, index)]);
      await line[index].setBaseClass(baseClass && referTo(baseClass));
      expect(line[index].getBaseClassSync()).toBe(baseClass);
    } else if (!line[index].getPropertySync(property, true)) line[index].createPrimitivePropertySync(property);
    // All 17 classes are compared after each step, not just the changed one, because a change has
    // to reach whatever derives from it.
    for (const entoClass of [...entities, ...mixins]) {
      const owners = Array.from(findOwners(entoClass), ([name, owner]) => `${name}:${owner.name}`);
      expect(await listProperties(entoClass), `${entoClass.name} in step ${step}`).toBe(owners.join(" "));
      const ancestors = Array.from(entoClass.getAllBaseClassesSync(), ({ name }) => name);
      const awaited: string[] = [];
      for await (const { name } of entoClass.getAllBaseClasses()) awaited.push(name);
      expect(awaited).toEqual(ancestors);
      expect(ancestors, `${entoClass.name} in step ${step}`).toEqual(findAncestors(entoClass).map(({ name }) => name));
    }
  }
});

describe("making properties", () => {
  test("types are found by name, primitive ones first", async () => {
    const { schema, reference, add } = createSchema();
    const a = add(new EntityClass(schema, "A"), "x");
    // The enumeration called "string" sits in the class's own schema, where it competes with the
    // primitive type of that name.
    for (const [owner, name] of [
      [reference, "Colour"],
      [schema, "string"],
    ] as const)
      owner.addItem(new Enumeration(owner, name, PrimitiveType.String));
    expect(a.createPrimitivePropertySync("text", "String").propertyType).toBe(PrimitiveType.String);
    const colour = a.createPrimitivePropertySync("colour", "T.Colour");
    expect([colour.isPrimitive(), colour.isEnumeration() && colour.enumeration.fullName]).toEqual([true, "T.Colour"]);
    const list = await a.createPrimitiveArrayProperty("list", "double");
    expect([list.isArray(), list.minOccurs, list.maxOccurs]).toEqual([true, 0, 2147483647]);
    // The list was made with double, so props that say int must be refused rather than change its
    // type.
    expect(() => list.fromJSONSync({ name: "list", typeName: "int" })).toThrow(
      expect.objectContaining({ errorNumber: EntoSchemaStatus.InvalidEntoJson, message: "" }),
    );
  });

  test("a bad type or a second property of a name is refused, and changes nothing", async () => {
    const { schema, add } = createSchema();
    const a = add(new EntityClass(schema, "A"), "x");
    add(new StructClass(schema, "Size"));
    add(new RelationshipClass(schema, "AHasA"), "", { source: {}, target: {} });
    const taken = "An EntoProperty with the name X already exists in the class A.";
    // Both the name and the type are wrong here. The expected message shows that the name is
    // checked first, and that X clashes with x.
    expect(() => a.createPrimitivePropertySync("X", "nonsense")).toThrow(taken);
    await expect(createNavigationProperty(a, "X", "AHasA", "forward")).rejects.toThrow(taken);
    // S.Size exists but is a struct, so it is the kind of item that is refused, not a missing one.
    expect(() => a.createPrimitivePropertySync("y", "S.Size")).toThrow(
      "The provided primitive type, S.Size, is not a valid PrimitiveType or Enumeration.",
    );
    expect(() => a.createStructPropertySync("y", "S.A")).toThrow(
      "The provided Struct type, S.A, is not a valid StructClass.",
    );
    await expect(createNavigationProperty(a, "y", "S.A", "forward")).rejects.toThrow(
      "The provided RelationshipClass, S.A",
    );
    await expect(createNavigationProperty(a, "y", "AHasA", "up")).rejects.toThrow("The provided StrengthDirection, up");
    // None of the six refused calls may leave a property behind; x is still the only one.
    expect(a.getPropertiesSync()).toHaveLength(1);
  });
});

describe("relationship constraints", () => {
  // Each row gives the constraint class, the polymorphic flag and which classes are then
  // supported. B derives from A and takes on M, which applies to A. So a polymorphic A admits B
  // and M, while a polymorphic M admits B but not A. A struct is never supported, not even when it
  // is the constraint class itself.
  test.each([
    ["A", true, { A: true, B: true, M: true, N: false, St: false }],
    ["A", false, { A: true, B: false, M: false, N: false, St: false }],
    ["M", true, { A: false, B: true, M: true, N: false, St: false }],
    ["St", true, { A: false, B: false, M: false, N: false, St: false }],
  ])("for %s, polymorphic: %s", async (constraintClass, polymorphic, expected) => {
    const { schema, add } = createSchema();
    add(new EntityClass(schema, "A"));
    add(new EntityClass(schema, "Other"));
    add(new Mixin(schema, "M"), "", { appliesTo: "S.A" });
    add(new Mixin(schema, "N"), "", { appliesTo: "S.Other" });
    add(new EntityClass(schema, "B"), "", { baseClass: "S.A", mixins: ["S.M"] });
    add(new StructClass(schema, "St"));
    const base = add(new RelationshipClass(schema, "Base"), "", { source: {}, target: {} });
    const derived = add(new RelationshipClass(schema, "Derived"), "", { baseClass: "S.Base", source: {}, target: {} });
    // Only Base gets a constraint, and only after Derived exists. Derived has an empty source and
    // must give the same answers through its base class.
    base.source.fromJSONSync({ polymorphic, constraintClasses: [`S.${constraintClass}`] });
    for (const [name, isSupported] of Object.entries(expected)) {
      const tested = await schema.getClass(name);
      // If a class were not found, the value would be `undefined`, which differs from `false`, so
      // a failed look-up can't pass as "not supported".
      for (const relationship of [base, derived])
        expect(tested && (await relationship.source.supportsClass(tested)), name).toBe(isSupported);
      // The target has no constraint classes in either relationship, and so supports nothing.
      expect(tested && (await derived.target.supportsClass(tested))).toBe(false);
    }
  });
});
