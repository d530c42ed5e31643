/*
 * Checks `listenToFormats` with a real formatter and formats provider: switching the unit system
 * and raising a formats event each call back once, and nothing calls back after `stop()`.
 */
import { afterEach, expect, test } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { QuantityTypeFormatsProvider } from "#frontend/quantity/QuantityTypeFormatsProvider.ts";
import { listenToFormats } from "./listenToFormats.ts";

afterEach(() => AppServices.clear());

test("tells of other formats, and only once of those that come with another unit system", async () => {
  const quantityFormatter = new QuantityFormatter("metric");
  await quantityFormatter.onInitialized();
  const formatsProvider = new QuantityTypeFormatsProvider(quantityFormatter);
  AppServices.set({ quantityFormatter, formatsProvider });
  let count = 0;
  const stop = listenToFormats(() => count++);
  await quantityFormatter.setActiveUnitSystem("imperial");
  // Both the formatter and the formats provider are listened to, so a callback from each would
  // make this 2.
  expect(count).toBe(1);
  formatsProvider.onFormatsChanged.raiseEvent({ formatsChanged: "all" });
  expect(count).toBe(2);
  stop();
  // Metric differs from the system now active, so the count stays at 2 only because the listeners
  // are gone.
  await quantityFormatter.setActiveUnitSystem("metric");
  expect(count).toBe(2);
});
