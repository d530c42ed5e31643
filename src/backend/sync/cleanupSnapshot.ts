import { rmSync } from "node:fs";
import type { SnapshotDb } from "./SnapshotDb.ts";

/** Closes a snapshot that is needed no longer, and deletes its file. */
export function cleanupSnapshot({ snapshot }: { readonly snapshot?: SnapshotDb }): void {
  if (!snapshot) return;
  const { pathName } = snapshot;
  snapshot.close();
  if (pathName) rmSync(pathName, { force: true });
}
