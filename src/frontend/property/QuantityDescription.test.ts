/*
 * Checks that a description from `createQuantityDescription` writes a number with its unit right
 * after it is made.
 */
import { expect, test } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { createQuantityDescription } from "./QuantityDescription.ts";

test("a number has its unit from the first moment on", async () => {
  const quantityFormatter = new QuantityFormatter("metric");
  await quantityFormatter.onInitialized();
  AppServices.set({ localization: new EmptyLocalization(), quantityFormatter });
  // Nothing is awaited between this call and the formatting below, so the unit must not depend on
  // the handle having its specs already.
  const { editor } = createQuantityDescription({
    name: "altitude",
    displayLabel: "Altitude",
    kindOfQuantityName: "DefaultToolsUnits.LENGTH",
    persistenceUnitName: "Units.M",
  });
  const [number] = editor?.params ?? [];
  expect("formatFunction" in number && number.formatFunction(520)).toBe("520.0 m");
});
