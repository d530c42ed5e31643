import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";

/** How many operations use the folder beside a model file: those of a model that was closed may still end. */
const users = new Map<string, number>();

/** Runs an operation with a temporary folder of its own beside a model file. Leftovers of earlier processes are deleted. */
export async function withTransferFolder<T>(
  { pathName }: { readonly pathName: string },
  operation: (folder: string) => Promise<T>,
): Promise<T> {
  const all = `${pathName}.changesets`;
  const count = users.get(all) ?? 0;
  const remove = (folder: string) => rmSync(folder, { recursive: true, force: true });
  if (count === 0) remove(all);
  mkdirSync(all, { recursive: true });
  const folder = mkdtempSync(join(all, "transfer-"));
  users.set(all, count + 1);
  try {
    return await operation(folder);
  } finally {
    const left = (users.get(all) ?? 1) - 1;
    if (left > 0) users.set(all, left);
    else users.delete(all);
    remove(left > 0 ? folder : all);
  }
}
