/*
 * Checks in a browser, with the keyboard alone, that opening the menu moves the focus into it and
 * that Escape returns it.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { BackstageAppButton } from "./BackstageAppButton.tsx";
import { BackstageComposer } from "./BackstageComposer.tsx";

test("the application's menu takes the focus, and gives it back to its button", async () => {
  await render(
    <ThemeProvider>
      <BackstageAppButton label="Menu" />
      <BackstageComposer />
    </ThemeProvider>,
  );
  await userEvent.keyboard("{Tab}{Enter}");
  // Escape must wait for this: pressed earlier, it might not reach the menu.
  await vi.waitFor(() => expect(document.activeElement?.role).toBe("menu"));
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(document.activeElement?.ariaLabel).toBe("Menu"));
});
