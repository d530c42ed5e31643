import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "#core/json/isRecord.ts";

/**
 * Turns off saving and filling in of passwords in a browser that doesn't run yet. People type the passwords of their
 * servers into dialogs that say that nothing is stored.
 */
export function forbidPasswordStore(dataFolder: string): void {
  const path = join(dataFolder, "Default", "Preferences");
  const preferences = readPreferences(path);
  if (preferences.credentials_enable_service === false) return;
  mkdirSync(join(dataFolder, "Default"), { recursive: true });
  writeFileSync(path, JSON.stringify({ ...preferences, credentials_enable_service: false }));
}

/** Without a file, or with one that is damaged, the browser begins with its own preferences. */
function readPreferences(path: string): Readonly<Record<string, unknown>> {
  try {
    const preferences: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isRecord(preferences) ? preferences : {};
  } catch {
    return {};
  }
}
