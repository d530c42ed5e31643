/*
 * Types into a number field in a real browser and checks what is marked invalid, what is saved and
 * what is shown afterwards.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "#product/texts.ts";
import { NumberField } from "./CommittedField.tsx";

test("a number counts when people have finished it, and only if it is one that is allowed", async () => {
  await loadTexts("en", async (language, namespace) => (await fetch(`/locales/${language}/${namespace}.json`)).json());
  const save = vi.fn();
  const field = <NumberField label="Days" value={3} minimum={1} maximum={10} isInteger onChange={save} />;
  const screen = await render(field);
  const input = page.getByRole("textbox", { name: "Days" });
  // In turn: nothing, below 1, above 10, not whole, and no number.
  for (const typed of ["", "0", "11", "2.5", "x"]) {
    await input.fill(typed);
    await userEvent.keyboard("{Enter}");
    await expect.element(input).toHaveAttribute("aria-invalid", "true");
  }
  // Escape drops the refused "x" and brings back the given value.
  await userEvent.keyboard("{Escape}");
  await expect.element(input).toHaveValue("3");
  expect(save).not.toHaveBeenCalled();
  await input.fill("10");
  // Tab leaves the field after Enter has saved, and that must not save 10 a second time.
  await userEvent.keyboard("{Enter}{Tab}");
  expect(save.mock.calls).toEqual([[10]]);
  // Somebody else has changed it meanwhile.
  await screen.rerender(<NumberField label="Days" value={7} onChange={save} />);
  await expect.element(input).toHaveValue("7");
});
