import { existsSync, readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";

const languages = readdirSync("locales").filter((language) => language !== "en");

/** The command line speaks English alone, and typed commands may. */
const mayBeEnglish = (key: string) => key.startsWith("cli.") || key.endsWith(".keyin");

/** Some languages have the texts of a few packages only. One that has the main screens has all. */
const hasFile = (language: string, file: string) =>
  ["Workspace.json", file].some((name) => existsSync(`locales/${language}/${name}`));

test.each(readdirSync("locales/en"))("%s has the same texts in all languages, with the same values in them", (file) => {
  const english = listKeys("en", file);
  for (const language of languages.filter((name) => hasFile(name, file)))
    expect(listKeys(language, file), language).toEqual(english);
});

test("texts with numbers have all forms of their language", () => {
  for (const language of languages)
    for (const file of readdirSync(`locales/${language}`)) {
      const names = listTexts(readTexts(language, file)).map(([name]) => name);
      const forms = new Intl.PluralRules(language).resolvedOptions().pluralCategories;
      const counted = names.filter((name) => name.endsWith("_other")).map((name) => name.replace(/other$/, ""));
      const missing = counted
        .flatMap((start) => forms.map((form) => start + form))
        .filter((name) => !names.includes(name));
      expect(missing, `${language}/${file}`).toEqual([]);
    }
});

function readTexts(language: string, file: string): object {
  return JSON.parse(readFileSync(`locales/${language}/${file}`, "utf8"));
}

/** Languages differ in how many forms a text has for numbers: "other" is the one that all have. */
function listKeys(language: string, file: string): string[] {
  return listTexts(readTexts(language, file))
    .filter(([name]) => !/_(zero|one|few|many)$/.test(name) && !mayBeEnglish(name))
    .map(([name, text]) => [name, ...new Set(text.match(/{{\w+/g)?.sort())].join(" "))
    .sort();
}

function listTexts(texts: object, start = ""): [name: string, text: string][] {
  return Object.entries(texts).flatMap(([name, text]) =>
    typeof text === "string" ? [[start + name, text]] : listTexts(text, `${start}${name}.`),
  );
}
