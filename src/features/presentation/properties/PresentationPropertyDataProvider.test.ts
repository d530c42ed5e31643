/*
 * Reads property data of a sample model through a started backend and compares the texts that a
 * grid would show. The tests share the backend, the connection and the favourites, while
 * `createProvider` gives them providers of their own that are disposed when the test ends. A test
 * that changes shared state, such as favourites or the formats of the app, puts it back, or later
 * tests would see other texts. `listTexts` turns the records of a category into a plain object
 * that is easy to compare.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { createEntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { getFieldByName } from "#features/presentation/content/fields.ts";
import { createNavigationPropertyTargetsRuleset, getItems } from "#features/presentation/editors/navigationTargets.ts";
import { FavoritePropertiesScope } from "#features/presentation/favorites/FavoritePropertiesManager.ts";
import { NoopFavoritePropertiesStorage } from "#features/presentation/favorites/FavoritePropertiesStorage.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import type { FormatSet } from "#quantity/format/FormatsProvider.ts";
import { FormatSetFormatsProvider } from "#schema/formats/FormatSetFormatsProvider.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import type { PropertyData } from "#ui/property/grid/PropertyData.ts";
import { PresentationPropertyDataProvider } from "./PresentationPropertyDataProvider.ts";

const backend = new BackendUnderTest();
let varnix: VarnixConnection;

// The order matters: the backend runs before the app is connected to its ipc, and the services are
// set before the connection is opened and content is requested.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter: new QuantityFormatter("metric") });
  await Presentation.initialize({ favorites: new NoopFavoritePropertiesStorage() });
  varnix = await VarnixConnection.openSnapshot(sampleModelName);
});
// Takes down in the opposite order, so that the backend goes last, after what was using it.
afterAll(async () => {
  Presentation.terminate();
  AppServices.clear();
  await backend.dispose();
});

async function createProvider(...labels: string[]): Promise<PresentationPropertyDataProvider> {
  // For the labels "Wall 1.1" and "Cold main 1" the condition becomes IN ('Wall 1.1','Cold main
  // 1').
  const entosql = `SELECT EntoInstanceId AS id FROM FundoCore.PhysicalElement
    WHERE UserLabel IN (${labels.map((label) => `'${label}'`)})`;
  const rows = await collect(createEntoSqlQueryExecutor(varnix).createQueryReader({ entosql }));
  const provider = new PresentationPropertyDataProvider({ varnix });
  // Disposing removes the listeners that the provider added on its first request, so that they
  // don't outlive the test.
  onTestFinished(() => provider[Symbol.dispose]());
  // The keys name the base class, not the class of the element itself. `KeySet` keeps the name as
  // "FundoCore.Element", with a point.
  provider.keys = new KeySet(rows.map(({ id }) => ({ className: "FundoCore:Element", id: String(id) })));
  return provider;
}

/** The texts of a category by the labels of the properties. */
function listTexts({ records }: PropertyData, category: string): Record<string, string | undefined> {
  // A category that is missing gives an empty object. `isMerged` is looked at first, so a merged
  // record reads "differs" whatever its value is. Of two properties with the same label, the later
  // one stays.
  const texts = (records[category] ?? []).map(({ property, value, isMerged }) => [
    property.displayLabel,
    isMerged ? "differs" : isPrimitiveValue(value) ? value.displayValue : "several",
  ]);
  return Object.fromEntries(texts);
}

test("shows an element by categories", async () => {
  const data = await (await createProvider("Wall 1.1")).getData();
  expect([data.label.property.displayLabel, data.description]).toEqual(["Wall 1.1", "Wall"]);
  // The label of the first category is left out of the comparison; its records are checked below
  // under the name "root".
  expect(data.categories.map(({ label }) => label).slice(1)).toEqual(["Dimensions", "Upkeep", "Placement", "Element"]);
  expect(listTexts(data, "SampleBuilding.Dimensions")).toEqual({ Length: "5.6 m", Thickness: "300 mm" });
  expect(listTexts(data, "root")).toMatchObject({ Storey: "1", "Fire rating": "90 minutes" });
});

test("marks what differs between several elements", async () => {
  const data = await (await createProvider("Wall 1.1", "Cold main 1")).getData();
  // `toEqual` also proves that Thickness is gone: a property stays when both elements have it, and
  // Fire rating is missing below for the same reason.
  expect(listTexts(data, "SampleBuilding.Dimensions")).toEqual({ Length: "differs" });
  expect(listTexts(data, "root")).toMatchObject({ Storey: "1" });
  expect(listTexts(data, "root")).not.toHaveProperty("Fire rating");
});

test("describes the elements that it has now", async () => {
  // The second provider serves only as a source of other keys.
  const [provider, other] = [await createProvider("Wall 1.1"), await createProvider("Cold main 1")];
  const read = async () => (await provider.getContentDescriptor())?.fields.map(({ name }) => name);
  const before = await read();
  // Setting the keys clears the remembered descriptors. Without that, the second read would get
  // the promise of the first one again.
  provider.keys = other.keys;
  expect(await read()).not.toEqual(before);
});

test("puts favourites first, in the order of the user, and knows whose values they are", async () => {
  const provider = await createProvider("Roof");
  const { favoriteProperties } = Presentation;
  const fields = (await provider.getContent())?.descriptor.fields ?? [];
  // The fields must come from the descriptor of the content, as the favourites take fields and not
  // names.
  const [storey, thickness] = ["SampleBuilding.Part.Storey", "SampleBuilding.Slab.Thickness"].map((name) => {
    const field = getFieldByName(fields, name);
    if (!field) throw new Error(`No field ${name}`);
    return field;
  });
  let changeCount = 0;
  // The first `getData` makes the provider listen to the favourites. Without this line the count
  // would stay at 0.
  await provider.getData();
  provider.onDataChanged.addListener(() => changeCount++);
  // The two scopes differ on purpose: the provider asks with the scope Varnix, and a favourite of
  // the scope Global has to count there too.
  await favoriteProperties.add(storey, varnix, FavoritePropertiesScope.Global);
  await favoriteProperties.add(thickness, varnix, FavoritePropertiesScope.Varnix);
  expect(changeCount).toBe(2);
  // Gives the name of the first category, followed by the labels of the favourites in their order.
  const read = async () => {
    const data = await provider.getData();
    return [data.categories[0].name, ...(data.records.Favorite ?? []).map(({ property }) => property.displayLabel)];
  };
  expect(await read()).toEqual(["Favorite", "Storey", "Thickness"]);
  // With `undefined` as the field to follow, Thickness moves to the front.
  await favoriteProperties.changeFieldPriority(varnix, thickness, undefined);
  expect(await read()).toEqual(["Favorite", "Thickness", "Storey"]);

  // The first record is Thickness by now, a property of the slab. Its key names the class of the
  // element, although the provider was given the base class.
  const [record] = (await provider.getData()).records.Favorite;
  const keys = await provider.getPropertyRecordInstanceKeys(record);
  expect(keys.map(({ className }) => className)).toEqual(["SampleBuilding:Slab"]);

  // Storey was added with the scope Global, yet is removed with the scope Varnix; clearing then
  // takes Thickness. With no favourite left, the category is missing from the records rather than
  // empty.
  await favoriteProperties.remove(storey, varnix, FavoritePropertiesScope.Varnix);
  await favoriteProperties.clear(varnix, FavoritePropertiesScope.Varnix);
  expect((await provider.getData()).records).not.toHaveProperty("Favorite");
});

test("finds where a navigation property may lead", async () => {
  const fields = (await (await createProvider("Wall 1.1")).getContent())?.descriptor.fields ?? [];
  const category = getFieldByName(fields, "FundoCore.GeometricElement3d.Category");
  // A field of another kind has no `properties`, so the kind is checked before the first property
  // is read.
  const info = category?.isPropertiesField() ? category.properties[0].property.navigationPropertyInfo : undefined;
  if (!info) throw new Error("The category leads nowhere");
  const ruleset = createNavigationPropertyTargetsRuleset(info);
  const findLabels = async (filter?: string) => (await getItems(varnix, ruleset, filter)).map(({ label }) => label);
  // The model may have more categories than these two, so the list only has to contain them.
  expect(await findLabels()).toEqual(expect.arrayContaining(["Walls", "Windows"]));
  // The filter ignores upper and lower case, and "Windows" drops out.
  expect(await findLabels("WALL")).toEqual(["Walls"]);
  expect(await findLabels('" OR DisplayLabel <> "'), "a quotation mark is only a part of the text").toEqual([]);
});

test("writes quantities in the formats that the app has for them", async () => {
  const formatSet: FormatSet = { unitSystem: "metric", formats: {} };
  const formatsProvider = new FormatSetFormatsProvider({ formatSet });
  AppServices.set({ formatsProvider });
  // The provider of formats belongs to the whole app, so it is taken out again for other tests.
  onTestFinished(() => AppServices.set({ formatsProvider: undefined }));
  const provider = await createProvider("Wall 1.1");
  const category = "SampleBuilding.Dimensions";
  // This first read also fills the cache, so the last line proves that a new format makes the
  // provider read again.
  const [{ property: length }] = (await provider.getData()).records[category];
  // The format is stored under the kind of quantity of Length alone. So 5.6 m becomes "560 cm",
  // with the unit label and the space asked for here, while Thickness keeps its "300 mm".
  formatsProvider.addFormat(String(length.kindOfQuantityName), {
    type: "Decimal",
    precision: 1,
    formatTraits: ["showUnitLabel"],
    uomSeparator: " ",
    composite: { units: [{ name: "Units.CM", label: "cm" }] },
  });
  expect(listTexts(await provider.getData(), category)).toEqual({ Length: "560 cm", Thickness: "300 mm" });
});
