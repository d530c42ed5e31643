import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { englishTexts } from "./englishTexts.ts";

test.each(["en", "ja", "ko", "zh-CN", "zh-TW"])("the kit has all its texts in %s", (language) => {
  const groups: Record<string, Record<string, string>> = JSON.parse(
    readFileSync(`locales/${language}/UiCore.json`, "utf8"),
  );
  const texts = Object.fromEntries(
    Object.entries(groups).flatMap(([group, members]) =>
      Object.entries(members).map(([name, text]) => [`${group}.${name}`, text]),
    ),
  );
  expect(Object.keys(texts).sort()).toEqual(Object.keys(englishTexts).sort());
  if (language === "en") expect(texts).toEqual(englishTexts);
});
