/*
 * Renders the gallery in a browser once for each pair of theme and contrast and lets axe look for
 * obstacles. The page is checked first, then the menu, the dialog and the toasts, each after the
 * click that opens it. What axe finds becomes lines of text, so a failed comparison with the empty
 * list shows the rule and the markup.
 */
import axe from "axe-core";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { Gallery } from "./Gallery.tsx";

/** Without `isFirst` only for colours: nothing else changes with the theme. */
async function findObstacles(element: Element, isFirst: boolean): Promise<readonly string[]> {
  // What still fades in is too pale.
  // It stops early where its element goes: `allSettled` takes that for an end, too.
  await Promise.allSettled(document.getAnimations().map((animation) => isEndless(animation) || animation.finished));
  const { violations } = await axe.run(element, {
    rules: { region: { enabled: false } },
    ...(!isFirst && { runOnly: ["color-contrast"] }),
  });
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`),
  );
}

function isEndless({ effect }: Animation): boolean {
  // The `finished` promise of an endless animation never settles, so waiting for it would hang the
  // test. Such an animation yields `true` instead, which `allSettled` takks as settled at once.
  return effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY;
}

test.each([
  ["light", false],
  ["dark", false],
  ["light", true],
  ["dark", true],
] as const)(
  "screen readers and weak eyes can use every control: %s, high contrast %s",
  async (theme, highContrast) => {
    await page.viewport(1400, 1000);
    // One of the four rows runs all rules but "region"; the other three check contrast alone.
    const isFirst = theme === "light" && !highContrast;
    const screen = await render(
      <ThemeProvider theme={theme} themeOptions={{ highContrast, applyBackground: true }}>
        <Gallery />
      </ThemeProvider>,
    );
    expect(await findObstacles(screen.getByRole("main").element(), isFirst)).toEqual([]);

    await screen.getByRole("button", { name: "Edit" }).click();
    expect(await findObstacles(screen.getByRole("menu").element(), isFirst)).toEqual([]);
    await userEvent.keyboard("{Escape}");
    await screen.getByRole("button", { name: "Dialog" }).click();
    expect(await findObstacles(screen.getByRole("dialog").element(), isFirst)).toEqual([]);
    await userEvent.keyboard("{Escape}");
    for (const name of ["Negative", "Informational"]) await screen.getByRole("button", { name }).click();
    const toasts = document.querySelector(".dxu-toast-wrapper");
    // Without a wrapper `toasts` is null, which doesn't equal the empty list: missing toasts fail
    // the test, too.
    expect(toasts && (await findObstacles(toasts, isFirst))).toEqual([]);
  },
  120_000,
);
