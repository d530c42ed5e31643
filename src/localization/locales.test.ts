import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";

const languages = readdirSync("locales").filter((language) => language !== "en");

/** The command line speaks English alone, and typed commands may. */
const mayBeEnglish = (key: string) => key.startsWith("cli.") || key.endsWith(".keyin");

test.each(readdirSync("locales/en"))("%s has the same texts in all languages", (file) => {
  const english = listKeys(readTexts("en", file));
  for (const language of languages) expect(listKeys(readTexts(language, file)), language).toEqual(english);
});

function readTexts(language: string, file: string): object {
  return JSON.parse(readFileSync(`locales/${language}/${file}`, "utf8"));
}

/** Languages differ in how many forms a text has for numbers. */
function listKeys(texts: object, start = ""): string[] {
  const keys = Object.entries(texts).flatMap(([name, text]) =>
    typeof text === "string" ? [start + name.replace(/_(zero|one|other)$/, "")] : listKeys(text, `${start}${name}.`),
  );
  return [...new Set(keys)].filter((key) => !mayBeEnglish(key)).sort();
}
