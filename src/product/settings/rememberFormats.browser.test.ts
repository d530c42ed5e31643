/*
 * Checks that chosen formats pass from one formatter to another through `localStorage`. Each
 * `start` makes a new formatter over the same storage, as another start or window would.
 */
import { expect, test } from "vitest";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { rememberFormats } from "./rememberFormats.ts";

async function start() {
  const formatter = new QuantityFormatter("metric");
  await formatter.onInitialized();
  await rememberFormats(formatter);
  // Looks the spec up on each call, so it shows formats that were loaded later.
  const write = () => formatter.findFormatterSpecByQuantityType(QuantityType.Length)?.applyFormatting(1.25);
  return { formatter, write };
}

test("formats that people have chosen are there at the next start and in other windows, until they are cleared", async () => {
  localStorage.clear();
  const first = await start();
  const usual = first.write();
  const props = first.formatter.getFormatPropsByQuantityType(QuantityType.Length);
  // `precision` comes after the spread and wins: with one decimal, 1.25 is written as 1.3.
  await first.formatter.setOverrideFormat(QuantityType.Length, { type: "Decimal", ...props, precision: 1 });
  const second = await start();
  expect(second.write()).toBe("1.3 m");
  await second.formatter.clearOverrideFormats(QuantityType.Length);
  // Browsers send this event only to other documents, so the test sends it itself. The formats are
  // then loaded asynchronously, hence the polling.
  dispatchEvent(new StorageEvent("storage", { key: "lumaro:quantityFormats" }));
  await expect.poll(first.write).toBe(usual);
  expect((await start()).write()).toBe(usual);
});
