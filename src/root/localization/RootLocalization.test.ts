import { readdirSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";
import { RootLocalization } from "./RootLocalization.ts";

type Texts = { readonly [key: string]: string | Texts };

/** Scripts read these, so they stay English. */
const englishOnly = /^cli\./;

let english: Map<string, string>;

beforeAll(async () => {
  english = await readTexts("en");
});

test.each(readdirSync(join(getProductFolder(), "locales")).filter((language) => language !== "en"))(
  "%s has the product's texts with all their values",
  async (language) => {
    const texts = await readTexts(language);
    const translated = [...english].filter(([key]) => !englishOnly.test(key));
    const describe = ([key, text]: [string, string]): string => [key, ...(text.match(/{{\w+}}/g) ?? [])].join(" ");
    expect([...texts].map(describe).sort()).toEqual(translated.map(describe).sort());
  },
);

test("a namespace without a file, or outside the folder, has no texts", async () => {
  expect(await RootLocalization._getLocalizationNamespace("en", "Missing")).toEqual({});
  expect(await RootLocalization._getLocalizationNamespace("..", "package")).toEqual({});
});

test("a text that can't be had is its default, else its key", () => {
  const { instance } = DaxelLumaroLocalization;
  DaxelLumaroLocalization.instance = undefined;
  expect(RootLocalization.safeTranslate("restartDialog.title")).toBe("restartDialog.title");
  expect(RootLocalization.safeTranslate("restartDialog.title", { defaultValue: "Restart" })).toBe("Restart");
  DaxelLumaroLocalization.instance = instance;
});

async function readTexts(language: string): Promise<Map<string, string>> {
  const texts = new Map<string, string>();
  const collect = (group: Texts, path: string): void => {
    for (const [key, text] of Object.entries(group)) {
      if (typeof text === "string") texts.set(path + key, text);
      else collect(text, `${path}${key}.`);
    }
  };
  collect((await RootLocalization._getLocalizationNamespace(language, "DaxelLumaro")) as Texts, "");
  return texts;
}
