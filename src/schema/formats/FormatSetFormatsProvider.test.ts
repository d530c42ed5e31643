/*
 * Checks look-ups in a set whose entries may name other entries, the names told after edits, and
 * the stop when a provider falls back on itself. The helper builds a provider on a literal set and
 * collects the names of each event, so that a test can compare the whole sequence at once.
 */
import { expect, test } from "vitest";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { FormatDefinition, FormatSet } from "#quantity/format/FormatsProvider.ts";
import { FormatSetFormatsProvider } from "./FormatSetFormatsProvider.ts";

const decimal: FormatDefinition = { type: "Decimal", precision: 2 };
const fractional: FormatDefinition = { type: "Fractional", precision: 8 };

function createProvider(formats: FormatSet["formats"], fallbackProvider?: FormatSetFormatsProvider) {
  const provider = new FormatSetFormatsProvider({ formatSet: { formats, unitSystem: "metric" }, fallbackProvider });
  const changes: unknown[] = [];
  provider.onFormatsChanged.addListener(({ formatsChanged }) => changes.push(formatsChanged));
  return { provider, changes };
}

// "toString" is in the table because plain objects inherit it: a look-up must count own entries
// only.
test.each<[name: string, format: FormatDefinition | undefined]>([
  ["Roads.WIDTH", decimal],
  ["Roads:WIDTH", decimal],
  ["alias", decimal],
  ["elsewhere", fractional],
  ["Roads.DEPTH", fractional],
  ["circle", undefined],
  ["toString", undefined],
])("%s", async (name, format) => {
  const fallback = createProvider({ "Roads.DEPTH": fractional }).provider;
  const formats = {
    "Roads.WIDTH": decimal,
    alias: "Roads.WIDTH",
    elsewhere: "Roads.DEPTH",
    circle: "back",
    back: "circle",
  };
  // "elsewhere" leads to "Roads.DEPTH", which this set lacks, so the fallback is asked for
  // "Roads.DEPTH", not for "elsewhere". "circle" leads to "back" and round again, which ends the
  // look-up before the fallback.
  const { provider } = createProvider(formats, fallback);
  expect(await provider.getFormat(name)).toBe(format);
  expect(provider.getFormatSync(name)).toBe(format);
});

test("edits tell of all names that they concern", async () => {
  const { provider, changes } = createProvider({ A: "B", B: "A" });
  await provider.addFormat("C", "A");
  await provider.addFormat("A", decimal);
  expect(provider.getFormatSync("B")).toBe(decimal);
  await provider.removeFormat("A");
  expect(provider.getFormatSync("B")).toBeUndefined();
  await provider.removeFormat("C");
  await provider.addFormat("A", decimal);
  // B and C both name A, so edits of A tell of them too, with the edited name last. C is gone by
  // the last edit, which leaves B and A.
  expect(changes).toEqual([["C"], ["B", "C", "A"], ["B", "C", "A"], ["C"], ["B", "A"]]);
});

test("a provider that falls back on itself ends without an answer", async () => {
  const provider: FormatSetFormatsProvider = new FormatSetFormatsProvider({
    formatSet: { formats: {}, unitSystem: "metric" },
    fallbackProvider: { onFormatsChanged: new QoEvent(), getFormat: (...args) => provider.getFormat(...args) },
  });
  expect(await provider.getFormat("A")).toBeUndefined();
});
