/*
 * Runs the real frontstage manager with two empty screens to check that a prepared way to the
 * model expires once people go home.
 */
import { afterEach, expect, test } from "vitest";
import { samplesFrontstageId, showHome } from "#product/home/showHome.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import { reviewScreenId } from "./screens.tsx";
import { noteHomecoming, prepareWorkspace } from "./showWorkspace.ts";

const { frontstages } = UiFramework;

// The active screen is global state and would otherwise leak into the next test.
afterEach(() => frontstages.setActiveFrontstageDef(undefined));

test("people who go home while a model opens stay there", async () => {
  for (const id of [reviewScreenId, samplesFrontstageId]) {
    const contentGroup = new ContentGroup({ id, layout: StandardContentLayouts.singleView, contents: [] });
    frontstages.addFrontstage({ id, version: 1, contentGroup });
  }
  showHome(samplesFrontstageId);
  // Remembers the number of homecomings so far, so the first call below still matches it.
  const showModel = prepareWorkspace();
  showModel();
  await expect.poll(() => frontstages.activeFrontstageId).toBe(reviewScreenId);
  // Raises that number, which turns the second call of the same function into one that does
  // nothing.
  noteHomecoming();
  showHome(samplesFrontstageId);
  showModel();
  await expect.poll(() => frontstages.activeFrontstageId).toBe(samplesFrontstageId);
});
