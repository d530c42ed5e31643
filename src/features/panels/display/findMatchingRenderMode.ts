import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { displayStyleFieldArray, getModeSettings, type ViewDisplayRenderModes } from "./renderModes.ts";

/** Returns the look that a 3D view has; `undefined` when it has none of ours. */
export function findMatchingRenderMode(viewport: Viewport): ViewDisplayRenderModes | undefined {
  if (!viewport.view.is3d()) return undefined;
  const shown = viewport.displayStyle.settings.toOverrides({ includeAll: true });
  return displayStyleFieldArray.find((entry) => containsSubset(getModeSettings(entry), shown))?.name;
}

/**
 * Whether a value has all that is expected. What a record has besides doesn't count, nor do members that are off or
 * missing in it.
 */
export function containsSubset(expected: unknown, actual: unknown, compareLengths = false): boolean {
  if (compareLengths && getLength(expected) !== getLength(actual)) return false;
  if (typeof expected !== typeof actual) return false;
  if (expected === null || actual === null) return expected === actual;
  if (Array.isArray(expected) && Array.isArray(actual))
    return (
      expected.length === actual.length &&
      expected.every((element, index) => containsSubset(element, actual[index], compareLengths))
    );
  if (typeof expected === "object") return areObjectsEqual(expected as object, actual as object);
  return expected === actual;
}

export function areObjectsEqual(expected: object, actual: object): boolean {
  const values = new Map<string, unknown>(Object.entries(actual));
  return Object.entries(expected).every(
    ([key, value]) => isCustomSetting(key) || !values.get(key) || containsSubset(value, values.get(key)),
  );
}

/** Whether people have settings of their own for it, whatever the look. */
export function isCustomSetting(key: string): boolean {
  return key === "sky" || key === "ground";
}

function getLength(value: unknown): number | undefined {
  return typeof value === "string" || Array.isArray(value) ? value.length : undefined;
}
