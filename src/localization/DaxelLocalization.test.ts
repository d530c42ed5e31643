/*
 * Checks how keys become texts: in the engine-backed service, in its variant for the product, and
 * in the one that only echoes keys. Most tests read from a small table in memory through
 * createNamespaceLoader, so they need neither disk nor network, and a list of the reads shows what
 * was loaded. The table leaves German incomplete on purpose of the fallback to English. The
 * product's instance and the logger are shared state, so the tests that set them also reset them.
 */
import { afterEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { Logger } from "#core/logging/Logger.ts";
import { DaxelLocalization } from "./DaxelLocalization.ts";
import { DaxelLumaroLocalization } from "./DaxelLumaroLocalization.ts";
import { EmptyLocalization } from "./EmptyLocalization.ts";
import { createNamespaceLoader } from "./NamespaceLoader.ts";
import { TranslationLogger } from "./TranslationLogger.ts";

const files: Record<string, object> = {
  "en/A": { greeting: "Hello {{name}}", group: { length: "Length" }, app: { pick: "Pick" } },
  "de/A": { greeting: "Hallo {{name}}" },
  "en/B": { title: "Title of B" },
  "en/C": { title: "Title of C" },
};

/** A service in German that reads the files above, and what it read. */
function createLocalization(ns?: string[]) {
  const read: string[] = [];
  const localization = new DaxelLocalization({
    initOptions: { lng: "de", ns },
    backendPlugin: createNamespaceLoader(async (language, namespace) => {
      read.push(`${language}/${namespace}`);
      // Spreading undefined gives {}, so a file missing from the table, such as "de/B", loads as
      // an empty namespace and not as a failure.
      return { ...files[`${language}/${namespace}`] };
    }),
  });
  return { localization, read };
}

describe("DaxelLocalization", () => {
  test("looks texts up in the language, then in English, with values put in", async () => {
    const { localization } = createLocalization();
    await localization.initialize(["A"]);
    expect(localization.getLocalizedString("A:greeting", { name: "<Eva>" })).toBe("Hallo &lt;Eva&gt;");
    // Without a namespace the key belongs to "A", the first one initialized. "de/A" has no such
    // group, so the English text answers.
    expect(localization.getLocalizedString("group.length")).toBe("Length");
    expect(localization.getLocalizedString(["A:none", "A:group.length"])).toBe("Length");
    expect(localization.getLocalizedString("A:none", { defaultValue: "instead" })).toBe("instead");
    // Neither option wins: the method sets lng to "en" after spreading the options, and the "A:"
    // it puts before the key outranks ns.
    expect(localization.getEnglishString("A", "greeting", { name: "Eva", lng: "de", ns: "B" })).toBe("Hello Eva");
    // Only the first colon ends the namespace; the second one separates steps of the path, like a
    // dot.
    expect([localization.getLocalizedString("A:app:pick"), localization.getEnglishString("A", "app:pick")]).toEqual([
      "Pick",
      "Pick",
    ]);
    expect(localization.getLocalizedKeys("<%{A:group.length}>")).toBe("<Length>");
    await localization.changeLanguage("en");
    expect(localization.getLocalizedString("A:greeting", { name: "Eva" })).toBe("Hello Eva");
  });

  test("in a page, takes the language from the address and the texts from the web", async () => {
    vi.stubGlobal("location", { search: "?lng=ja" });
    // fetch answers a data: address without a server. The loader fills in both placeholders, so
    // the text itself tells which language and namespace were asked for.
    const localization = new DaxelLocalization({ urlTemplate: 'data:application/json,{"from":"{{lng}}/{{ns}}"}' });
    await localization.initialize(["Own"]);
    vi.unstubAllGlobals();
    expect(localization.getLanguageList()).toEqual(["ja", "en"]);
    expect(localization.getLocalizedString("Own:from")).toBe("ja/Own");
  });

  test("refuses what is not a text", async () => {
    const { localization } = createLocalization();
    await localization.initialize(["A"]);
    // The key names a group. The engine's handler for objects returns undefined, which the service
    // rejects as no string.
    expect(() => localization.getLocalizedString("A:group")).toThrow("Translation key(s) string not found");
    // This key has a text, yet the options alone make the call throw, before any lookup.
    expect(() => localization.getLocalizedString("A:group.length", { returnObjects: true })).toThrow(
      "Translation key must map to a string, but the given options will result in an object",
    );
  });

  test("loads the namespaces of both lists once, and the given ones as one load", async () => {
    const { localization, read } = createLocalization(["C", "A"]);
    const loading = localization.initialize(["A", "B"]);
    expect(localization.getNamespacePromise("A")).toBe(loading);
    expect(localization.getNamespacePromise("B")).toBe(loading);
    // "C" comes from the settings, not from the argument: it is loaded too, but has no promise of
    // its own on record.
    expect(localization.getNamespacePromise("C")).toBeUndefined();
    await loading;
    // Sorted, as the order of reads is not what matters. A namespace read twice would appear twice
    // and fail here.
    expect(read.filter((file) => file.startsWith("en")).sort()).toEqual(["en/A", "en/B", "en/C"]);
    expect(localization.getLocalizedString("group.length"), "A is the default namespace").toBe("Length");
  });

  test("loads a namespace when it is registered, even while starting, and again after it was forgotten", async () => {
    const { localization } = createLocalization();
    await expect(localization.registerNamespace("B")).rejects.toThrow("initialized before");
    // Deliberately not awaited: registering has to wait for the running start by itself.
    localization.initialize(["A"]);
    await localization.registerNamespace("B");
    expect(localization.getLocalizedString("B:title")).toBe("Title of B");
    localization.unregisterNamespace("B");
    // With its texts gone, the engine answers with the key less its namespace.
    expect(localization.getLocalizedString("B:title")).toBe("title");
    // This loads anew only because unregistering also dropped the remembered promise.
    await localization.registerNamespace("B");
    expect(localization.getLocalizedString("B:title")).toBe("Title of B");
  });
});

test.each([
  ["UiCore:dialog.ok", "dialog.ok"],
  ["a:b:c", "b"],
  ["namespace:", ""],
  ["plain", "plain"],
  [["a:first", "a:second"], "first"],
])("EmptyLocalization answers %j with %j", (key, expected) => {
  expect(new EmptyLocalization().getLocalizedString(key)).toBe(expected);
});

test("an app that initializes the running texts of the product only adds its own", async () => {
  const localization = new DaxelLumaroLocalization(async (language, name) => files[`${language}/${name}`] ?? {}, {
    lng: "en",
  });
  await localization.initialize(["A"]);
  // Set only after the first initialize, which therefore starts the engine. The next call finds
  // itself on the instance and merely registers "B".
  DaxelLumaroLocalization.instance = localization;
  onTestFinished(() => {
    DaxelLumaroLocalization.instance = undefined;
  });
  const adding = localization.initialize(["B"]);
  // Checked before the load of "B" is awaited: texts in use must stay readable meanwhile.
  expect(localization.getLocalizedString("A:group.length")).toBe("Length");
  await adding;
  expect(localization.getLocalizedString("B:title")).toBe("Title of B");
});

test("the product's files lie in the folder of texts and nowhere else", () => {
  expect(DaxelLumaroLocalization.loadLocalesPath("zh-CN", "DaxelLumaro")).toBe("locales/zh-CN/DaxelLumaro.json");
  // One bad part is enough: "secrets" would pass, but ".." has characters other than word
  // characters and hyphens.
  expect(DaxelLumaroLocalization.loadLocalesPath("..", "secrets")).toBeUndefined();
});

describe("TranslationLogger", () => {
  afterEach(() => Logger.initialize());

  test("logs the texts among the arguments, each on a line", () => {
    const warnings: string[] = [];
    Logger.initialize(undefined, (category, message) => warnings.push(`${category}: ${message}`));
    new TranslationLogger().warn(["one", 2, "three"]);
    // The number is dropped, since after the first argument only strings are kept.
    expect(warnings).toEqual(["i18n: one\n  three"]);
  });
});
