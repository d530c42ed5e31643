import { DatabaseSync } from "node:sqlite";

/**
 * Gives freed memory back to the system, in some 50 ms. The C library of Linux keeps what lies between pieces that are still
 * in use: 200 MB after a large model was open. The runtime has no way to call its `malloc_trim`, but SQLite calls any
 * function by which an extension is said to begin.
 */
export function returnFreedMemory(): void {
  if (process.platform !== "linux") return;
  using database = new DatabaseSync(":memory:", { allowExtension: true });
  try {
    database.loadExtension("libc.so.6", "malloc_trim");
  } catch {
    // SQLite takes "memory was given back" for a failure. Other C libraries don't have the function.
  }
}
