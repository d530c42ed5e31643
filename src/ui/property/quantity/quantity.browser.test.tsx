import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { AppServices } from "#frontend/AppServices.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { FormatsProviderManager } from "#frontend/quantity/FormatsProviderManager.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { QuantityTypeFormatsProvider } from "#frontend/quantity/QuantityTypeFormatsProvider.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { Schema } from "#schema/Schema.ts";
import { getStandardSchemaProps } from "#schema/standard/standardSchemas.ts";
import { EditorsRegistryProvider } from "#ui/property/edit/EditorsRegistry.tsx";
import { PropertyRecordEditor } from "#ui/property/edit/PropertyRecordEditor.tsx";
import { adjustFormatterSpec, convertValueFromDisplayToPersistence } from "./convertQuantity.ts";
import { FormatPrecision } from "./format/FormatPrecision.tsx";
import { UomSeparatorSelector } from "./format/FormatSelectors.tsx";
import { getPossibleUnits } from "./format/getPossibleUnits.ts";
import { getFormatterParserSpec } from "./getFormatterParserSpec.ts";
import { quantityEditorSpec } from "./QuantityEditor.tsx";

let formatter: QuantityFormatter;
beforeEach(async () => {
  formatter = new QuantityFormatter("metric");
  AppServices.set({
    quantityFormatter: formatter,
    formatsProvider: new FormatsProviderManager(new QuantityTypeFormatsProvider(formatter)),
  });
  await formatter.onInitialized();
});
afterEach(() => AppServices.clear());

test("shows all decimals while people edit, and keeps what they type in any unit", async () => {
  const record = new PropertyRecord(
    { valueFormat: PropertyValueFormat.Primitive, value: 0.123456789 },
    {
      name: "l",
      displayLabel: "Length",
      typename: "double",
      kindOfQuantityName: `QuantityTypeEnumValue-${QuantityType.Length}`,
    },
  );
  const kept: PropertyValue[] = [];
  await render(
    <EditorsRegistryProvider editors={[quantityEditorSpec]}>
      <PropertyRecordEditor
        propertyRecord={record}
        editorSystem="new"
        onCommit={({ newValue }) => kept.push(newValue)}
        onCancel={() => {}}
      />
    </EditorsRegistryProvider>,
  );
  const field = page.getByRole("textbox", { name: "Length" });
  await expect.element(field).toHaveValue("0.123 m");
  await field.click();
  await expect.element(field).toHaveValue("0.12345679 m");
  await userEvent.keyboard("{Control>}a{/Control}250 kg{Enter}");
  await expect.element(page.getByRole("alert")).toMatchTextContent("a unit that fits");
  await userEvent.keyboard("{Control>}a{/Control}250 cm{Enter}");
  await vi.waitFor(() => expect(kept).toMatchObject([{ value: 2.5 }]));
});

test("writes and reads numbers in one unit", async () => {
  await formatter.setActiveUnitSystem("imperial");
  const specs = await getFormatterParserSpec({ varnix: undefined, type: QuantityType.Length });
  const single = adjustFormatterSpec(specs?.formatterSpec);
  expect(specs?.formatterSpec.applyFormatting(0.4572)).toBe(`1'-6"`);
  expect(single?.applyFormatting(0.4572)).toBe("1.5");
  const unit = await formatter.unitsProvider.findUnitByName("Units.FT");
  expect(convertValueFromDisplayToPersistence(1.5, specs?.parserSpec.unitConversions, unit)).toBeCloseTo(0.4572, 9);
});

test("has nothing for a quantity whose format is in units of something else", async () => {
  const schemaContext = new SchemaContext();
  schemaContext.addLocater(new SchemaJsonLocater(getStandardSchemaProps));
  const references = ["Units", "Formats"].map((name) => ({ name, version: "1.0.0" }));
  const createItem = (shownUnit: string) => ({
    schemaItemType: "KindOfQuantity",
    relativeError: 0,
    persistenceUnit: "Units.M",
    presentationUnits: [`Formats.DefaultRealU[${shownUnit}]`],
  });
  const items = { WIDTH: createItem("Units.CM"), FAULTY: createItem("Units.KG") };
  await Schema.fromJson({ name: "Road", version: "1.0.0", alias: "r", references, items }, schemaContext);
  const [width, faulty] = await Promise.all(
    ["Road.WIDTH", "Road.FAULTY"].map((type) => getFormatterParserSpec({ varnix: { schemaContext }, type })),
  );
  expect([width?.formatterSpec.applyFormatting(2), faulty]).toEqual(["200.0 cm", undefined]);
});

test("offers smaller units of a system below another one", async () => {
  const { unitsProvider } = formatter;
  const feet = await unitsProvider.findUnitByName("Units.FT");
  const names = async (isComposite: boolean) =>
    (await getPossibleUnits(feet, unitsProvider, isComposite)).map(({ name }) => name);
  expect(await names(false)).toEqual(expect.arrayContaining(["Units.FT", "Units.M"]));
  const smaller = await names(true);
  expect(smaller).toContain("Units.IN");
  expect(smaller).not.toContain("Units.FT");
  expect(smaller).not.toContain("Units.CM");
});

test("changes the settings of a format", async () => {
  const onChange = vi.fn();
  const formatProps: FormatProps = { type: "Fractional", precision: 8, uomSeparator: "/" };
  await render(
    <>
      <FormatPrecision formatProps={formatProps} onChange={onChange} />
      <UomSeparatorSelector aria-label="Separator" separator="/" />
    </>,
  );
  const precision = page.getByRole("combobox", { name: "Precision" });
  await expect.element(precision).toHaveTextContent("1/8");
  await precision.click();
  await page.getByRole("option", { name: "1/4" }).click();
  expect(onChange).toHaveBeenCalledExactlyOnceWith({ ...formatProps, precision: 4 });
  // One that the list doesn't offer stays what it is.
  await expect.element(page.getByRole("combobox", { name: "Separator" })).toHaveTextContent("/");
});
