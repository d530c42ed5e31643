/*
 * Checks which locale results from the user's language and that of the texts: "de" names no
 * region, so its likely one, DE, makes "en-DE".
 */
import { expect, onTestFinished, test } from "vitest";
import { getTextLocale, setTextLanguage } from "./textLocale.ts";

test.each([
  ["de", "en", "en-DE"],
  ["fr-CH", "en", "en-CH"],
  ["en-GB", "en", "en-GB"],
  ["zh-TW", "zh-TW", "zh-TW"],
])("among texts for %s that are in %s, dates are in %s", (own, language, expected) => {
  // Later cases share this document.
  onTestFinished(() => {
    document.documentElement.lang = "";
    document.body.lang = "";
  });
  document.documentElement.lang = own;
  setTextLanguage(language);
  expect(getTextLocale()).toBe(expected);
});
