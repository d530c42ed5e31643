/*
 * Runs the formatter with real units and formats and compares the texts it writes, such as "12.5
 * m", with literal strings. A formatter set to metric and fully initialized stands ready before
 * each test, and tests that need separators or a formats provider build their own. Most checks
 * read specs through the synchronous lookups, so the change before them has to be awaited or
 * waited for. The last two tests put a replaceable manager between formatter and formats, and
 * follow one handle while the specs behind it change.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { findSeparators, getLocalSeparators } from "#quantity/format/Separators.ts";
import { FormatsProviderManager } from "./FormatsProviderManager.ts";
import { QuantityFormatter } from "./QuantityFormatter.ts";
import { QuantityType } from "./QuantityType.ts";
import { QuantityTypeFormatsProvider } from "./QuantityTypeFormatsProvider.ts";

let formatter: QuantityFormatter;
// Overrides, listeners and the active system live in the formatter, so a shared one would carry
// them into the next test. Initialization must be awaited, as the synchronous lookups give
// `undefined` until the first specs are made.
beforeEach(async () => {
  formatter = new QuantityFormatter("metric");
  await formatter.onInitialized();
});

/** Formats that nobody mistakes for the usual ones. */
const centimetres: FormatProps = {
  type: "decimal",
  precision: 1,
  formatTraits: ["showUnitLabel"],
  composite: { units: [{ name: "Units.CM" }] },
};

test("lengths read right in all unit systems, and what is typed comes back", async () => {
  const texts: string[] = [];
  for (const system of QuantityFormatter.unitSystemKeys) {
    await formatter.setActiveUnitSystem(system);
    for (const type of Object.values(QuantityType)) {
      const value = type === QuantityType.Angle || type === QuantityType.LatLong ? 0.5 : 12.5;
      const spec = await formatter.getFormatterSpecByQuantityTypeAndSystem(type);
      const text = formatter.formatQuantity(value, spec);
      if (type === QuantityType.LengthEngineering) texts.push(text);
      const parser = await formatter.getParserSpecByQuantityTypeAndSystem(type);
      const parsed = parser.parseToQuantityValue(text);
      expect(parsed, text).toMatchObject({ ok: true });
      // Writing rounds, so the value read back is compared by ratio: for 12.5 anything between
      // 12.375 and 12.625 passes.
      if (parsed.ok) expect(Math.abs(parsed.value / value - 1), text).toBeLessThan(0.01);
    }
  }
  // Systems may share a text, but at least three have to differ. The texts stand in the order of
  // `unitSystemKeys`, so the first one belongs to its first system.
  expect(new Set(texts).size).toBeGreaterThan(2);
  expect(texts[0]).toBe("12.5 m");
});

test("lengths have the separators of the user's language, and so have formats of models, until people choose others", async () => {
  const german = new QuantityFormatter("metric", undefined, getLocalSeparators("de"));
  await german.onInitialized();
  // Looks up the spec and the format set at each call, because an override replaces the spec and
  // one fetched earlier would keep the old format.
  const write = () => [
    german.findFormatterSpecByQuantityType(QuantityType.Length)?.applyFormatting(12.5),
    findSeparators(german.getFormatSet())?.decimalSeparator,
  ];
  expect(write()).toEqual(["12,5 m", ","]);
  // Earlier versions have stored formats without separators.
  const kilometres = { ...centimetres, precision: 4, composite: { units: [{ name: "Units.KM" }] } };
  // This format names no decimal separator, so the comma of the language is filled in. 12.5 m are
  // 0.0125 km, which takes all four decimals.
  await german.setOverrideFormat(QuantityType.Length, kilometres);
  expect(write()).toEqual(["0,0125 km", ","]);
  // A format that names its decimal separator is left as it is, so the point wins over the German
  // comma.
  await german.setOverrideFormat(QuantityType.Length, { ...centimetres, decimalSeparator: "." });
  expect(write()).toEqual(["1250 cm", "."]);
  await german.clearAllOverrideFormats();
  expect(write()).toEqual(["12,5 m", ","]);
});

describe("another unit system", () => {
  test("is announced once its specs are there, and only when it is another one", async () => {
    const told: unknown[] = [];
    formatter.onFormattingReady.addListener(() => told.push("ready"));
    formatter.onActiveFormattingUnitSystemChanged.addListener(({ system }) => {
      const spec = formatter.findFormatterSpecByQuantityType(QuantityType.Coordinate);
      told.push([system, spec && formatter.formatQuantity(0.3048, spec)]);
    });
    // Here `false` means metric, which is already active, so the call returns before any reload
    // and adds nothing to `told`. `true` then means imperial, and 0.3048 m make exactly one foot.
    await formatter.setActiveUnitSystem(false);
    await formatter.setActiveUnitSystem(true);
    expect(told).toEqual(["ready", ["imperial", "1.0 ft"]]);
  });

  test.each<[string, UnitSystemKey]>([
    ["SI", "metric"],
    ["british-imperial", "imperial"],
    ["Survey", "usSurvey"],
    ["us", "usCustomary"],
    ["toString", "imperial"],
  ])("%s names %s", (name, system) => {
    // Names are put in lower case before the lookup. "toString" becomes "tostring", which has no
    // entry, and so ends at the fallback, imperial.
    expect(formatter.getUnitSystemFromString(name)).toBe(system);
  });
});

test("formats of the user's own count until they are cleared, and are stored", async () => {
  const stored: unknown[] = [];
  formatter.settingsProvider = {
    storeFormatOverrides: async (args) => stored.push(args) > 0,
    storeUnitSystemSetting: async () => true,
    loadOverrides: async () => {},
  };
  const changed: string[] = [];
  formatter.onQuantityFormatsChanged.addListener(({ quantityType }) => changed.push(quantityType));
  const write = () => formatter.findFormatterSpecByQuantityType(QuantityType.Length)?.applyFormatting(1.5);
  const lengthKey = formatter.getQuantityTypeKey(QuantityType.Length);
  // An override for a system that isn't active is kept and stored, but makes no new spec and
  // raises no event.
  await formatter.setOverrideFormatsByQuantityTypeKey(lengthKey, { usSurvey: centimetres });
  expect([write(), changed]).toEqual(["1.5 m", []]);
  await formatter.setOverrideFormat(QuantityType.Length, centimetres);
  await formatter.setOverrideFormat(QuantityType.Coordinate, centimetres);
  expect([write(), formatter.hasActiveOverride(QuantityType.Length, true)]).toEqual(["150 cm", true]);
  await formatter.clearAllOverrideFormats();
  // Clearing touches the active system only. The usSurvey override is still there, so the check
  // across all systems stays true.
  expect([
    write(),
    formatter.hasActiveOverride(QuantityType.Length, true),
    formatter.hasActiveOverride(QuantityType.Length),
  ]).toEqual(["1.5 m", false, true]);
  // Clearing several types raises one event, with their keys joined in the order in which the
  // overrides were set.
  expect(changed.at(-1)).toBe(`${lengthKey}|${formatter.getQuantityTypeKey(QuantityType.Coordinate)}`);
  // Three calls set overrides, and clearing stores once for each of the two types: 3 + 2 = 5.
  expect(stored).toHaveLength(5);
});

test("units that can't be loaded give way to the built-in ones", async () => {
  const { unitsProvider } = formatter;
  const fail = () => Promise.reject(new Error("offline"));
  // Doesn't reject although the reload fails: the formatter returns to its built-in units and
  // reloads before the promise resolves.
  await formatter.setUnitsProvider({ ...unitsProvider, findUnitByName: fail } as typeof unitsProvider);
  expect(formatter.unitsProvider === unitsProvider).toBe(true);
  expect(formatter.findFormatterSpecByQuantityType(QuantityType.Area)?.applyFormatting(2)).toBe("2.0 m²");
});

test("a chosen format with a unit that isn't there now gives way to the usual one, and holds up no other", async () => {
  const furlongs = { ...centimetres, composite: { units: [{ name: "Racing.FURLONG" }] } };
  // The format is tried out before it is entered, so a rejected one leaves no override behind.
  await expect(formatter.setOverrideFormat(QuantityType.Length, furlongs)).rejects.toThrow("Racing.FURLONG");
  expect(formatter.hasActiveOverride(QuantityType.Length)).toBe(false);

  const stored = new Map([[formatter.getQuantityTypeKey(QuantityType.Length), furlongs]]);
  // Loaded overrides are taken over untested. With usCustomary active the metric one isn't used
  // yet; the switch to metric then meets the unknown unit and falls back for lengths alone.
  await formatter.reinitializeFormatAndParsingsMaps(new Map([["metric", stored]]), "usCustomary");
  await formatter.setActiveUnitSystem("metric");
  const write = (type: QuantityType) => formatter.findFormatterSpecByQuantityType(type)?.applyFormatting(2);
  expect([write(QuantityType.Length), write(QuantityType.Area)]).toEqual(["2.0 m", "2.0 m²"]);
});

test("specs of a kind of quantity follow the formats provider", async () => {
  const types = new QuantityTypeFormatsProvider(formatter);
  const manager = new FormatsProviderManager(types);
  const following = new QuantityFormatter("metric", manager);
  await following.onInitialized();
  const handle = following.getFormatSpecHandle("DefaultToolsUnits.LENGTH", "Units.M");
  expect(handle.formatterSpec).toBeUndefined();
  // The handle's specs are made in the background, one system after another. Waiting for usSurvey
  // serves the metric checks below only while metric comes earlier in `unitSystemKeys`.
  await vi.waitUntil(() => following.getSpecsByName("DefaultToolsUnits.LENGTH", { system: "usSurvey" }), {
    timeout: 20_000,
  });
  expect(handle.formatterSpec?.applyFormatting(2)).toBe("2.0 m");
  expect(handle.parserSpec?.parseToQuantityValue("20 centimetres")).toEqual({ ok: true, value: 0.2 });
  const ask = { value: 7, valueUnitName: "Units.M", kindOfQuantityName: "DefaultToolsUnits.LENGTH" };
  expect(await following.formatQuantityAsync(ask)).toBe("7.0 m");
  expect(await following.formatQuantityAsync({ ...ask, kindOfQuantityName: "Other.KIND" })).toBe("7");

  const onFormatsChanged = types.onFormatsChanged;
  // Listens before the provider is replaced, so that the event can't be missed. The replacement
  // reports all formats as changed, which rebuilds the registered specs, and the old handle finds
  // the new ones.
  const changed = new Promise<unknown>((resolve) => following.onFormattingReady.addOnce(() => resolve(undefined)));
  manager.formatsProvider = { onFormatsChanged, getFormat: async () => centimetres };
  await changed;
  expect(handle.formatterSpec?.applyFormatting(2)).toBe("200 cm");
});

test("specs that are asked for before there are formats come with these, and follow the user's own", async () => {
  // The formatter wants a provider and that provider wants the formatter. The manager breaks the
  // circle: it starts with a provider that knows no format and gets the real one afterwards.
  const formats = new FormatsProviderManager({ onFormatsChanged: new QoEvent(), getFormat: async () => undefined });
  const starting = new QuantityFormatter("metric", formats);
  formats.formatsProvider = new QuantityTypeFormatsProvider(starting);
  const handle = starting.getFormatSpecHandle("DefaultToolsUnits.LENGTH", "Units.M");
  expect(handle.formatterSpec).toBeUndefined();
  void starting.onInitialized();
  // Awaited specs are made at the end of a reload, before the formatter counts as ready, so the
  // handle is filled once this resolves.
  await starting.whenInitialized;
  expect(handle.formatterSpec?.applyFormatting(2)).toBe("2.0 m");
  const ready = new Promise<unknown>((resolve) => starting.onFormattingReady.addOnce(() => resolve(undefined)));
  await starting.setOverrideFormat(QuantityType.Length, centimetres);
  // Setting an override schedules no reload by itself; the handle's specs change only after the
  // formats provider has reported the new format.
  await ready;
  expect(handle.formatterSpec?.applyFormatting(2)).toBe("200 cm");
});
