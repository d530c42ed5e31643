import { DbOpcode } from "#core/database/DbOpcode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import { findChangedElement } from "./findNeededLocks.ts";
import { MergeReferences } from "./MergeReferences.ts";
import { findLinkClasses } from "./updateDrivenElements.ts";

/** What others must not have locked when somebody sends changes. */
export interface TouchedElements {
  /** Elements that are changed or deleted, or whose aspects or models are. */
  readonly changed: ReadonlySet<Id64String>;
  /** The models and parents above these: their locks protect what is below. */
  readonly above: ReadonlySet<Id64String>;
}

/**
 * Finds what the changes in a file touch, once they are applied. What only follows other changes needs no lock, but any sender
 * can say that of a change: it holds for elements that others drive or that drive others, and for what is below these.
 */
export function findTouchedElements(file: EntoFile, changes: Uint8Array): TouchedElements {
  const references = new MergeReferences(file);
  const linkClasses = findLinkClasses(file);
  const changed = new Set<bigint>();
  const following = new Set<bigint>();
  const inserted = new Set<bigint>();
  const oldOwners = new Set<bigint>();
  const oldParents = new Map<bigint, bigint>();
  /** The elements of links that are gone. */
  const unlinked = new Set<bigint>();
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    const { isIndirect, opcode, table } = cursor;
    if (table.name === "fundo_ElementLink" && opcode === DbOpcode.Delete && linkClasses.has(Number(cursor.oldValue(1))))
      for (const column of [2, 3]) unlinked.add(cursor.oldValue(column) as bigint);
    const element = findChangedElement(file, references, cursor);
    if (element === undefined) continue;
    if (table.name === "fundo_Element") {
      const parent = cursor.oldValue(parentColumn);
      if (typeof parent === "bigint") oldParents.set(element, parent);
      const model = cursor.oldValue(modelColumn);
      if (!isIndirect) for (const owner of [model, parent]) if (typeof owner === "bigint") oldOwners.add(owner);
      if (opcode === DbOpcode.Insert) inserted.add(element);
    }
    (isIndirect ? following : changed).add(element);
  }

  const classes = JSON.stringify([...linkClasses]);
  const isFollowing = (element: bigint): boolean => {
    const starts = new Set<bigint>();
    for (let id: bigint | undefined = element; id !== undefined && !starts.has(id); id = oldParents.get(id))
      starts.add(id);
    return file.connection.readRow(selectLinked, `[${[...starts]}]`, classes, `[${[...unlinked]}]`) !== undefined;
  };
  for (const element of following.difference(inserted)) if (!isFollowing(element)) changed.add(element);
  const old = changed.difference(inserted);
  const above = file.connection.readRows(selectAbove, `[${[...old, ...oldOwners]}]`).flat() as bigint[];
  return { changed: toIds(old), above: toIds(above) };
}

// Places of columns in the rows of elements.
const modelColumn = 2;
const parentColumn = 3;

const selectLinked = `WITH RECURSIVE class(Id) AS (SELECT value FROM json_each(?2)),
    above(Id) AS (SELECT value FROM json_each(?1)
      UNION SELECT ParentId FROM above JOIN fundo_Element USING(Id) WHERE ParentId IS NOT NULL)
  SELECT 1 FROM above WHERE Id IN (SELECT value FROM json_each(?3))
    OR EXISTS(SELECT 1 FROM fundo_ElementLink WHERE TargetId=above.Id AND EntoClassId IN class)
    OR EXISTS(SELECT 1 FROM class CROSS JOIN fundo_ElementLink l ON EntoClassId=class.Id AND SourceId=above.Id) LIMIT 1`;

const selectAbove = `WITH RECURSIVE above(Id) AS (SELECT value FROM json_each(?)
    UNION SELECT ModelId FROM above JOIN fundo_Element USING(Id)
    UNION SELECT ParentId FROM above JOIN fundo_Element USING(Id) WHERE ParentId IS NOT NULL)
  SELECT Id FROM above`;

function toIds(ids: Iterable<bigint>): Set<Id64String> {
  return new Set(Array.from(ids, idFromInteger));
}
