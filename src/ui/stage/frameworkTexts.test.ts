import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import english from "#locales/en/UiFramework.json" with { type: "json" };
import { frameworkTexts } from "./frameworkTexts.ts";

test.each(["ja", "ko", "zh-CN", "zh-TW"])("the framework has all its texts in %s", (language) => {
  const texts = JSON.parse(readFileSync(`locales/${language}/UiFramework.json`, "utf8"));
  expect(listKeys(texts)).toEqual(listKeys(english));
});

test("without a language it speaks English", () => {
  expect(frameworkTexts.translate("dialog.close")).toBe("Close");
});

/** The forms for one and for several are as many as a language has. */
function listKeys(texts: object, start = ""): string[] {
  const keys = Object.entries(texts).flatMap(([name, text]) =>
    typeof text === "string" ? [start + name.replace(/_(zero|one|other)$/, "")] : listKeys(text, `${start}${name}.`),
  );
  return [...new Set(keys)].sort();
}
