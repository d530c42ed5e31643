/*
 * Checks that the byte order of texts written by createTextOrder agrees with the numeric order of
 * Intl.Collator, in German and Swedish.
 */
import { expect, test } from "vitest";
import { createTextOrder } from "./createTextOrder.ts";

test.each([
  [
    "de",
    ["ärmel 7", "Arm 7", "Zaun", "Pfeiler 10", "pfeiler 9", "Pfeiler 010a", "Straße", "Strasse 2", "", "éa", "eb"],
  ],
  ["sv", ["Ärla", "zon", "Arm", "Öl"]],
])("texts go by the rules of their language: %s", (locale, texts) => {
  const order = createTextOrder(locale);
  // Compares UTF-8 bytes, where < on strings would compare UTF-16 units.
  const sorted = texts.toSorted((a, b) => Buffer.compare(Buffer.from(order(a)), Buffer.from(order(b))));
  expect(sorted).toEqual(texts.toSorted(new Intl.Collator(locale, { numeric: true }).compare));
});
