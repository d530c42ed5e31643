/*
 * Checks that the framework's texts are English by default.
 */
import { expect, test } from "vitest";
import { frameworkTexts } from "./frameworkTexts.ts";

test("without a language it speaks English", () => {
  expect(frameworkTexts.translate("dialog.close")).toBe("Close");
});
