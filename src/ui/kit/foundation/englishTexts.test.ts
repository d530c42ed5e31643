/*
 * Compares the translation files of each package with the English texts in code. Every language
 * must have exactly the same keys, and the `en` file the same wording too.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { componentTexts } from "#ui/property/componentTexts.ts";
import { modelComponentTexts } from "#ui/property/modelComponentTexts.ts";
import { englishTexts } from "./englishTexts.ts";

const languages = ["en", "ja", "ko", "zh-CN", "zh-TW"];
const packages = { UiCore: englishTexts, UiComponents: componentTexts, UiVarnixComponents: modelComponentTexts };

test.each(
  Object.entries(packages).flatMap(([name, english]) =>
    languages.map((language) => [name, language, english] as const),
  ),
)("%s has all its texts in %s", (name, language, english) => {
  const texts = flatten(JSON.parse(readFileSync(`locales/${language}/${name}.json`, "utf8")));
  expect(Object.keys(texts).sort()).toEqual(Object.keys(english).sort());
  if (language === "en") expect(texts).toEqual(english);
});

/**
 * Brings nested texts to one level: `{ tree: { expand: "Expand" } }` becomes `{ "tree.expand":
 * "Expand" }`. Inner objects are flattened first, then get the outer name in front, so any depth
 * works.
 */
function flatten(texts: object): Record<string, string> {
  return Object.fromEntries(
    Object.entries(texts).flatMap(([name, text]) =>
      typeof text === "string"
        ? [[name, text]]
        : Object.entries(flatten(text)).map(([member, inner]) => [`${name}.${member}`, inner]),
    ),
  );
}
