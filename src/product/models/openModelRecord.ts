import { isRecord } from "#core/json/isRecord.ts";

/** What the page has open, so that it opens it again after it was reloaded. */
export interface OpenModelRecord {
  /** As people know it. */
  readonly name: string;
  readonly fileName: string;
}

// It is kept with the window: the next start begins at home, unless it goes on where this one was.
const key = "lumaro:openModel";

export function rememberOpenModel(record: OpenModelRecord): void {
  sessionStorage.setItem(key, JSON.stringify(record));
}

export function forgetOpenModel(): void {
  for (const storage of [sessionStorage, localStorage]) storage.removeItem(key);
}

/** Makes the next window of this profile open the model, too. */
export function handOverOpenModel(): void {
  const record = sessionStorage.getItem(key);
  if (record) localStorage.setItem(key, record);
}

export function readOpenModelRecord(): OpenModelRecord | undefined {
  try {
    const record: unknown = JSON.parse(sessionStorage.getItem(key) ?? localStorage.getItem(key) ?? "null");
    if (!isRecord(record)) return undefined;
    const { name, fileName } = record;
    return typeof name === "string" && typeof fileName === "string" ? { name, fileName } : undefined;
  } catch {
    return undefined;
  }
}
