/*
 * Checks which source names the project to open, and that text which is no id, such as `../x`,
 * yields none.
 */
import { expect, test } from "vitest";
import { parseDaxelIdFromArgv } from "./launchArguments.ts";

const id = "9c9bbb4f-5a3e-4c2d-8a55-0d1d5ba0f001";

// In the second row the option's 0 is no id, so the result can only stem from the link.
test.each([
  ["the option", ["--profile", "ben", "--daxelId", id], id],
  ["a link, before the option", ["--daxelId=0", `daxel-lumaro://open?daxelId=${id}`], id],
  ["no id of a project", ["--daxelId", "../x"], undefined],
  ["neither", ["--profile", "ben"], undefined],
])("the project to open comes from %s", (_, args, expected) => {
  expect(parseDaxelIdFromArgv(args)).toBe(expected);
});
