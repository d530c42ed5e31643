import { mkdirSync, rmSync } from "node:fs";

/** Lends a folder for changesets beside a model file. What a process has left there goes too. */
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
