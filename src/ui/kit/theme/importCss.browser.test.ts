/*
 * Loads the same rule under two types; browsers refuse "text/plain" as a stylesheet module, so
 * that one needs the `fetch`.
 */
import { expect, test } from "vitest";
import { importCss } from "./importCss.ts";

test.each(["text/css", "text/plain"])("a stylesheet is loaded from a file of the type %s", async (type) => {
  const address = URL.createObjectURL(new Blob(["p { color: red }"], { type }));
  const { default: sheet } = await importCss(address);
  expect(sheet.cssRules[0].cssText).toBe("p { color: red; }");
});
