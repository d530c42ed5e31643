/*
 * Runs `SchemaLocalization` against a `LocalizationProvider` whose loader hands out documents held
 * in memory, for one small schema built from JSON. The German document has gaps on purpose, so
 * that a lookup has to go on to the English one or to the texts of the schema itself. The last
 * tests change the version, name or locale of the German document and follow what happens to it: a
 * wrong version is logged and the document ignored, a wrong name or locale makes loading fail.
 */
import { afterEach, describe, expect, test } from "vitest";
import { Logger } from "#core/logging/Logger.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { EntityClassProps, EnumerationProps } from "#schema/json/SchemaProps.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { Enumeration } from "#schema/model/Enumeration.ts";
import { Schema } from "#schema/Schema.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { LocalizationProvider, type SchemaLocalizationProps } from "./LocalizationProvider.ts";
import { SchemaLocalization } from "./SchemaLocalization.ts";

/**
 * `Height` has an empty label and no description, so the name is all that is left to show for it.
 */
const door: EntityClassProps = {
  schemaItemType: "EntityClass",
  properties: [
    { name: "Width", type: "PrimitiveProperty", typeName: "double", label: "Clear width", description: "In metres" },
    { name: "Height", type: "PrimitiveProperty", typeName: "double", label: "" },
  ],
};
const state: EnumerationProps = {
  schemaItemType: "Enumeration",
  type: "int",
  isStrict: true,
  enumerators: [{ name: "Open", value: 1, label: "Is open" }],
};
/**
 * Only the major version counts when texts are matched: 01.02.03 reads as 1, as does the 01.00.00
 * of the German document.
 */
const schema = Schema.fromJsonSync(
  { name: "Rooms", version: "01.02.03", alias: "r", items: { Door: door, State: state } },
  new SchemaContext(),
);

/**
 * The empty label of `Door` counts as missing, and `Height` has no entry at all.
 */
const german: SchemaLocalizationProps = {
  name: "Rooms",
  locale: "de",
  version: "01.00.00",
  label: "Räume",
  items: {
    Door: { label: "", description: "Verbindet Räume", members: { Width: { label: "Breite" } } },
    State: { members: { Open: { label: "Offen", description: "Jeder kann hindurch" } } },
  },
};
/**
 * Without a version a document is taken to fit the schema.
 */
const english: SchemaLocalizationProps = { name: "Rooms", locale: "en", items: { Door: { label: "Doorway" } } };

/**
 * Loads before it returns, since the getters read only what `loadLocalizations` has stored. A
 * locale without a document makes the loader return `undefined`.
 */
async function localize(locale: string, baseLocale?: string, ...documents: SchemaLocalizationProps[]) {
  const provider = new LocalizationProvider(async (_, locale) => documents.find((found) => found.locale === locale));
  const localization = new SchemaLocalization(provider, locale, baseLocale);
  await localization.loadLocalizations([schema.schemaKey]);
  return localization;
}

test("texts come in the user's language, else in the base language", async () => {
  const localization = await localize("de", "en", german, english);
  expect(localization.getLabel("Rooms")).toBe("Räume");
  expect(localization.getLabel("Rooms", "Door")).toBe("Doorway");
  expect(localization.getDescription("Rooms", "Door")).toBe("Verbindet Räume");
  // `getLabel` knows the documents only; it doesn't fall back to the schema's own label or name.
  expect(localization.getLabel("Rooms", "Door", "Height")).toBeUndefined();
  expect((await localize("de", undefined, german)).getLabel("Rooms", "Door")).toBeUndefined();
});

test("members without localized texts keep their own", async () => {
  const localization = await localize("de", "en", german, english);
  const entityClass = schema.getItemSync("Door", EntityClass);
  const enumeration = schema.getItemSync("State", Enumeration);
  if (entityClass === undefined || enumeration === undefined) throw new Error("The schema is not complete");
  const properties = Array.from(entityClass.getPropertiesSync(), (property) =>
    localization.getLocalizedProperty(entityClass, property),
  );
  // The description of `Width` comes from the schema, as neither document has one. `toEqual`
  // disregards the `undefined` description of `Height`.
  expect(properties).toEqual([{ label: "Breite", description: "In metres" }, { label: "Height" }]);
  expect(enumeration.enumerators.map((found) => localization.getLocalizedEnumerator(enumeration, found))).toEqual([
    { label: "Offen", description: "Jeder kann hindurch" },
  ]);
});

describe("documents", () => {
  const warnings: string[] = [];
  afterEach(() => Logger.initialize());

  // "02.00.00" gives 2. "latest" doesn't begin with a digit, so its major version is `undefined`,
  // and that word ends up in the message.
  test.each([
    ["02.00.00", "2"],
    ["latest", "undefined"],
  ])("of the version %s are not for a schema of version 1", async (version, major) => {
    // Both rows share the array; without this the second would also find the warning of the first.
    warnings.length = 0;
    Logger.initialize(undefined, (_, message) => warnings.push(message));
    const localization = await localize("de", "en", { ...german, version }, english);
    expect(localization.getLabel("Rooms")).toBeUndefined();
    expect(localization.getLabel("Rooms", "Door")).toBe("Doorway");
    expect(warnings).toEqual([
      `Localization version mismatch for schema "Rooms". Schema major version is 1, but localization is for major version ${major}.`,
    ]);
  });

  test.each([
    [{ name: "" }, "Invalid localization JSON for Rooms:de - missing schema name or locale"],
    [{ name: "Halls" }, 'Localization JSON mismatch for Rooms:de - expected schema name "Rooms" but got "Halls"'],
    [{ locale: "at" }, 'Localization JSON mismatch for Rooms:de - expected locale "de" but got "at"'],
  ])("%j is refused, and asked for again", async (fault, message) => {
    // Reassigned below, so that the same provider first returns the faulty document and then the
    // good one.
    let document = { ...german, ...fault };
    let loads = 0;
    const provider = new LocalizationProvider(async () => {
      loads++;
      return document;
    });
    const localization = new SchemaLocalization(provider, "de");
    const load = () => localization.loadLocalizations([new SchemaKey("Rooms", schema.schemaKey.version)]);
    await expect(load()).rejects.toThrow(message);
    document = { ...german };
    await load();
    await load();
    // The failed load stores nothing, so the second asks the loader again. The third finds the
    // stored document and leaves the count at 2.
    expect(loads).toBe(2);
    expect(localization.getLabel("Rooms")).toBe("Räume");
  });
});
