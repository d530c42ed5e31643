/*
 * Checks that texts which can't be had lead to an empty namespace, a default or the key, and not
 * to an error.
 */
import { expect, test } from "vitest";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { RootLocalization } from "./RootLocalization.ts";

test("a namespace without a file, or outside the folder, has no texts", async () => {
  expect(await RootLocalization._getLocalizationNamespace("en", "Missing")).toEqual({});
  expect(await RootLocalization._getLocalizationNamespace("..", "package")).toEqual({});
});

test("a text that can't be had is its default, else its key", () => {
  const { instance } = DaxelLumaroLocalization;
  // Without an instance translating fails, which is what safeTranslate must absorb. The instance
  // is static, so it is put back at the end for later tests.
  DaxelLumaroLocalization.instance = undefined;
  expect(RootLocalization.safeTranslate("restartDialog.title")).toBe("restartDialog.title");
  expect(RootLocalization.safeTranslate("restartDialog.title", { defaultValue: "Restart" })).toBe("Restart");
  DaxelLumaroLocalization.instance = instance;
});
