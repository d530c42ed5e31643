import { isRecord } from "#core/json/isRecord.ts";

/** What the page has open, so that it opens it again after it was loaded anew. */
export interface OpenModelRecord {
  /** As people know it. */
  readonly name: string;
  readonly fileName: string;
}

// It ends with the window: the next start begins at home.
const key = "lumaro:openModel";

export function rememberOpenModel(record: OpenModelRecord): void {
  sessionStorage.setItem(key, JSON.stringify(record));
}

export function forgetOpenModel(): void {
  sessionStorage.removeItem(key);
}

export function readOpenModelRecord(): OpenModelRecord | undefined {
  try {
    const record: unknown = JSON.parse(sessionStorage.getItem(key) ?? "null");
    if (!isRecord(record)) return undefined;
    const { name, fileName } = record;
    return typeof name === "string" && typeof fileName === "string" ? { name, fileName } : undefined;
  } catch {
    return undefined;
  }
}
