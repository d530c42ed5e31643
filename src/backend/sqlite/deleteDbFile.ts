import { existsSync, readdirSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";

/**
 * Deletes an SQLite file that isn't open, if there is one, and all beside it whose names begin with its name: SQLite would apply
 * an old log to the next file of that name.
 */
export function deleteDbFile(path: string): void {
  const [folder, name] = [dirname(path), basename(path)];
  if (!existsSync(folder)) return;
  for (const other of readdirSync(folder))
    if (other.startsWith(name)) rmSync(join(folder, other), { recursive: true, force: true });
}
