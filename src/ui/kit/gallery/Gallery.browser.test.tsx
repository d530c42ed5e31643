import axe from "axe-core";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { Gallery } from "./Gallery.tsx";

test.each([
  ["light", false],
  ["dark", false],
  ["light", true],
  ["dark", true],
] as const)("screen readers and weak eyes can use every control: %s, high contrast %s", async (theme, highContrast) => {
  await page.viewport(1400, 1000);
  await render(
    <ThemeProvider theme={theme} themeOptions={{ highContrast, applyBackground: true }}>
      <Gallery />
    </ThemeProvider>,
  );
  const { violations } = await axe.run(document.querySelector("main") ?? document, {
    // Animations that run would make colours pale.
    rules: { region: { enabled: false } },
  });
  const found = violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`),
  );
  expect(found).toEqual([]);
});
