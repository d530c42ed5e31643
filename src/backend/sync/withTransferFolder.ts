import { mkdirSync, rmSync } from "node:fs";

/** Runs an operation with a temporary folder beside a model file. Leftovers of earlier processes are deleted. */
export async function withTransferFolder<T>(
  { pathName }: { readonly pathName: string },
  operation: (folder: string) => Promise<T>,
): Promise<T> {
  const folder = `${pathName}.changesets`;
  const remove = () => rmSync(folder, { recursive: true, force: true });
  remove();
  mkdirSync(folder);
  try {
    return await operation(folder);
  } finally {
    remove();
  }
}
