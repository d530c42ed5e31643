import { randomUUID } from "node:crypto";
import { mkdirSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { dirname, relative, resolve } from "node:path";

/**
 * Points a link to another folder, at once for all who look: none of them finds the link missing. On Windows there is a
 * moment without it.
 */
export function exchangeLink(link: string, folder: string): void {
  const parent = dirname(link);
  const next = `${link}.${randomUUID()}`;
  mkdirSync(parent, { recursive: true });
  if (process.platform === "win32") {
    symlinkSync(resolve(folder), next, "junction");
    rmSync(link, { recursive: true, force: true });
  } else {
    symlinkSync(relative(parent, folder), next);
  }
  try {
    renameSync(next, link);
  } catch (error) {
    rmSync(next, { force: true });
    throw error;
  }
}
