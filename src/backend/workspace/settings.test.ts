/*
 * Checks how settings are looked up and how schemas describe and validate them, with new objects
 * for each test. The first group covers which of several dictionaries wins and how files are read.
 * The second covers how schema groups replace each other and get defaults, then runs a table of
 * values against one shared set of type definitions.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import type { Setting, SettingDefinition, SettingGroup } from "#common/host/Setting.ts";
import { SettingsImpl } from "./SettingsImpl.ts";
import { SettingsPriority } from "./SettingsPriority.ts";
import { constructSettingsSchemas } from "./SettingsSchemasImpl.ts";

describe("SettingsImpl", () => {
  test("the dictionary of the highest priority wins, and one that is added again replaces itself", () => {
    const settings = new SettingsImpl();
    const add = (name: string, priority: number, value: Setting) =>
      settings.addDictionary({ name, priority }, { "a/b": value });
    add("own", SettingsPriority.daxel, [1]);
    add("low", SettingsPriority.defaults, "x");
    // Comes after "low" on purpose: "own" must still be first, now with `[2]`, and the list must
    // hold two entries, not three.
    add("own", SettingsPriority.daxel, [2]);
    const [first, ...others] = settings.getSettingEntries("a/b");
    expect(first.value).toEqual([2]);
    expect(others.map(({ dictionary }) => dictionary.props.name)).toEqual(["low"]);
    // What was read is a copy.
    (first.value as Setting[]).push(3);
    expect(settings.getSetting("a/b")).toEqual([2]);
    // Plain objects inherit `toString`, so a lookup that followed the prototype would find a
    // function here.
    expect(settings.getSetting("toString")).toBeUndefined();
  });

  test("reads files as people write them, and refuses one that was cut off", () => {
    const folder = mkdtempSync(join(tmpdir(), "settings-"));
    try {
      const settings = new SettingsImpl();
      // The comments, single quotes, bare key and trailing comma are valid JSON5, but `JSON.parse`
      // would reject them.
      writeFileSync(join(folder, "a.json5"), `// where\n{ 'web/home': "http://x", size: [1, 2,], } // end`);
      // This text is no JSON5, so `addDirectory` would fail if it read files with other endings
      // too.
      writeFileSync(join(folder, "notes.txt"), "no settings");
      settings.addDirectory(folder, SettingsPriority.application);
      expect(settings.getSetting("web/home")).toBe("http://x");
      expect(settings.getSetting("size")).toEqual([1, 2]);
      // A text that ends inside its array and a whole array in place of an object must both fail,
      // with the file's name in the message. The second argument of `expect` shows which text was
      // at fault.
      for (const text of ['{"size": [1, 2', "[1]", ""]) {
        writeFileSync(join(folder, "b.json"), text);
        expect(() => settings.addFile(join(folder, "b.json"), 0), text).toThrow("b.json");
      }
    } finally {
      rmSync(folder, { recursive: true });
    }
  });
});

describe("SettingsSchemasImpl", () => {
  test("a group replaces the one with its prefix, and gets the defaults that it lacks", () => {
    const schemas = constructSettingsSchemas();
    let changes = 0;
    schemas.onSchemaChanged.addListener(() => changes++);
    // Has a setting and a type that the next group with this prefix lacks, so both must be gone
    // afterwards.
    schemas.addGroup({
      schemaPrefix: "app",
      settingDefs: { old: { type: "string" } },
      typeDefs: { t: { type: "null" } },
    });
    schemas.addGroup([
      {
        schemaPrefix: "app",
        settingDefs: {
          text: { type: ["string", "null"] },
          none: { type: "null" },
          unset: { type: ["string", "null"], default: null },
          on: { type: "boolean", default: true },
        },
      },
    ]);
    const defaults = [...schemas.settingDefs].map(([name, definition]) => [name, definition.default]);
    // `text` and `unset` allow the same types, but only `text` is filled in: an explicit `null`
    // counts as a default. For the type `null` alone there is none to add.
    expect(defaults).toEqual([
      ["app/text", ""],
      ["app/none", undefined],
      ["app/unset", null],
      ["app/on", true],
    ]);
    expect(schemas.typeDefs.size).toBe(0);
    schemas.removeGroup("app");
    expect(schemas.settingDefs.size).toBe(0);
    // Two calls of `addGroup` and one of `removeGroup` make three; replacing a group raises no
    // extra event.
    expect(changes).toBe(3);
    expect(() => schemas.addGroup({} as SettingGroup)).toThrow('settings group has no "schemaPrefix" member');
  });

  // The group is added with the prefix "t", so "t/list" means `list` here. `longList` gets its
  // items at second hand, through `list`. `itself` leads straight back to itself, and `hen` does
  // so by way of `egg`.
  const typeDefs: Record<string, SettingDefinition> = {
    list: { type: "array", items: { type: "integer" } },
    longList: { type: "array", extends: "t/list" },
    itself: { type: "array", extends: "t/itself" },
    hen: { type: "array", extends: "t/egg" },
    egg: { type: "array", extends: "t/hen" },
    place: { type: "object", properties: { x: { type: "number" } }, required: ["x"] },
  };
  // A row without a `problem` must pass. In JavaScript 3.0 is the same number as 3, so it counts
  // as an integer. The rows with an unknown or circular base have an empty array as value, so no
  // item can cause their error.
  test.each<[name: string, SettingDefinition, value: Setting | undefined, problem?: string]>([
    ["whole number", { type: "integer" }, 3.0],
    ["fraction", { type: "integer" }, 3.5, 'value for t/s: "3.5" is wrong type, expected integer'],
    ["null", { type: "null" }, null],
    ["nothing", { type: "null" }, undefined],
    ["array as object", { type: "object" }, []],
    ["one of two types", { type: ["string", "null"] }, null],
    ["inherited items", { type: "array", extends: "t/longList" }, [1, 2]],
    ["wrong item", { type: "array", extends: "t/list" }, [1, "2"], "value for t/s[1]"],
    ["no items", { type: "array" }, [1], "array t/s has no items definition"],
    ["unknown base", { type: "array", extends: "t/x" }, [], "typeDef t/x does not exist for t/s"],
    ["own base", { type: "array", extends: "t/itself" }, [], "detected: t/itself -> t/itself"],
    ["circle", { type: "array", extends: "t/hen" }, [], "detected: t/hen -> t/egg -> t/hen"],
    ["missing member", { type: "object", extends: "t/place" }, {}, '"x" is missing in t/s'],
    ["wrong member", { type: "object", extends: "t/place" }, { x: "1" }, "value for t/s.x"],
  ])("checks a value: %s", (_, definition, value, problem) => {
    const schemas = constructSettingsSchemas();
    schemas.addGroup({ schemaPrefix: "t", settingDefs: { s: definition }, typeDefs });
    const check = () => schemas.validateSetting("t/s", value);
    // `toThrow` looks for the text anywhere in the message, so a row can give just the telling
    // part, such as the path `t/s[1]` of the wrong item.
    if (problem) expect(check).toThrow(problem);
    else expect(check).not.toThrow();
  });
});
