import { expect, test } from "vitest";
import { ThemeService } from "./ThemeService.ts";

test("a new preference reaches the screens as a theme, and the root as it is", () => {
  const system = matchMedia("(prefers-color-scheme: dark)").matches ? "dark" : "light";
  const other = system === "dark" ? "light" : "dark";
  const shown: string[] = [];
  const told: string[] = [];
  ThemeService.initialize("os", (theme) => told.push(theme));
  const stop = ThemeService.onThemeChanged.addListener((theme) => shown.push(theme));
  expect(ThemeService.theme).toBe(system);
  for (const theme of [other, other, "os"] as const) ThemeService.theme = theme;
  stop();
  expect(shown).toEqual([other, system]);
  expect(told).toEqual([other, "os"]);
});
