import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { findChangedElements, readChangesetFile } from "#native/VarnixNative.ts";

/** Throws unless a text is the id of a changeset. Files are named after them. */
export function checkChangesetId(id: string): void {
  if (!/^[0-9a-f]{40}$/.test(id)) throw new VarnixError(VarnixStatus.BadArg, `"${id}" is not the id of a changeset`);
}

/**
 * Reads a file that has come to the hub and throws unless it is the changeset that its record describes: a damaged one would
 * keep everybody from pulling. Returns the elements that it changes.
 */
export function checkChangeset(file: string, changeset: Omit<ChangesetFileProps, "index">): ReadonlySet<Id64String> {
  const content = tryRead(file);
  const described = ["id", "parentId", "briefcaseId", "size", "changesType", "description"] as const;
  const { id } = changeset;
  if (content && described.every((name) => content[name] === changeset[name]))
    return findChangedElements(content.changes);
  const message = `Changeset ${id} has not arrived at the hub as it was sent. Your changes are safe here: try again`;
  throw new VarnixError(VarnixStatus.ValidationFailed, message);
}

function tryRead(file: string): ReturnType<typeof readChangesetFile> | undefined {
  try {
    return readChangesetFile(file);
  } catch (error) {
    Logger.logException(BackendLoggerCategory.VarnixDb, error);
    return undefined;
  }
}
