/*
 * Follows links from changed elements to the ones they drive, and calls a listener for those in an
 * order where drivers come first. Each round reads the recorded changes, collects links, joins
 * them into a graph, sorts it and tells its elements. What the listener writes meanwhile is looked
 * at in the next round, until a round finds no links. One `LinkFinder` serves all rounds and
 * remembers what was followed, which keeps the same change from starting over.
 */
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import { fullNameOf } from "#native/schema/readClassMetadata.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import type { ChangeRecorder } from "./ChangeRecorder.ts";
import { readChangedRows } from "./changedEntities.ts";
import type { TxnListener } from "./TxnListener.ts";

/** One element that drives another. */
interface Link {
  readonly id: bigint;
  readonly classId: number;
  readonly source: bigint;
  readonly target: bigint;
  /**
   * True only for links taken from the old values of a deletion. Such a link still tells its
   * target, but holds up nobody in the order.
   */
  readonly isDeleted: boolean;
}

/** An element with the links that have to be followed. */
interface Node {
  readonly inputs: Link[];
  readonly outputs: Link[];
}

const linkTable = "fundo_ElementLink";

/**
 * Tells the elements that others drive of what has changed, each one after all its own drivers. What changes on that
 * occasion is recorded as indirect, and may drive further elements.
 * @param isMerged also tells those that have changed themselves: others may have changed what drives them
 */
export function updateDrivenElements(
  file: EntoFile,
  recorder: ChangeRecorder,
  listener: TxnListener,
  isMerged: boolean = false,
): void {
  if (!listener._onBeforeOutputsHandled && !listener._onDriverChanged && !listener._onAllInputsHandled) return;
  const finder = new LinkFinder(file, isMerged);
  const wasIndirect = recorder.isIndirect;
  try {
    for (;;) {
      const nodes = connect(finder.findNew(recorder.read()));
      if (nodes.size === 0) return;
      const ordered = orderByDrivers(nodes);
      recorder.isIndirect = true;
      for (const [element, node] of ordered) tellElement(file, element, node, listener);
    }
  } finally {
    recorder.isIndirect = wasIndirect;
  }
}

/** Whether others drive an element. */
export function isDriven(file: EntoFile, element: bigint): boolean {
  const sql = `SELECT 1 FROM ${linkTable} WHERE TargetId=? AND EntoClassId IN (SELECT value FROM json_each(?))`;
  return file.connection.readRow(sql, element, JSON.stringify([...findLinkClasses(file)])) !== undefined;
}

/**
 * If the file lacks the class, the set is empty and the queries here match no link.
 */
export function findLinkClasses({ schemas }: EntoFile): ReadonlySet<number> {
  return schemas.findClass("FundoCore", "ElementDrivesElement")?.descendants ?? new Set();
}

/** Finds the links that have to be followed for changes. Each change is followed once. */
class LinkFinder {
  private readonly file: EntoFile;
  private readonly isMerged: boolean;
  private readonly classIds: ReadonlySet<number>;
  private readonly knownElements = new Set<bigint>();
  private readonly knownLinks = new Set<bigint>();

  constructor(file: EntoFile, isMerged: boolean) {
    this.file = file;
    this.isMerged = isMerged;
    this.classIds = findLinkClasses(file);
  }

  findNew(changes: Uint8Array): Link[] {
    const changed = this.readChangedLinks(changes);
    if (changed.length === 0 && !this.isAnyInUse()) return [];
    // The target of a changed link starts even if it is known already: what drives it is different
    // now.
    const starts = new Set(changed.map(({ target }) => target));
    for (const element of readChangedRows(this.file.connection, changes, "Element").keys())
      if (!this.knownElements.has(element)) starts.add(element);
    const links = new Map(changed.map((link) => [link.id, link]));
    for (const link of this.readOnwards(starts)) links.set(link.id, link);
    // If A drives B and only B has changed, nothing may lead on from B. This adds the link from A,
    // so that B is told too.
    if (this.isMerged) for (const link of this.readInputs(starts)) links.set(link.id, link);
    for (const element of starts) this.knownElements.add(element);
    for (const { id, source, target } of links.values()) {
      this.knownLinks.add(id);
      // If A drives B and the listener changes B for that reason, B doesn't start another round:
      // its own links onwards are already in this one.
      this.knownElements.add(source).add(target);
    }
    return [...links.values()];
  }

  private isAnyInUse(): boolean {
    const sql = `SELECT 1 FROM ${linkTable} WHERE EntoClassId IN (SELECT value FROM json_each(?)) LIMIT 1`;
    return this.file.connection.readRow(sql, JSON.stringify([...this.classIds])) !== undefined;
  }

  /** The links that are new, gone, or have other properties. */
  private readChangedLinks(changes: Uint8Array): Link[] {
    const links: Link[] = [];
    const cursor = new ChangesetCursor(changes);
    while (cursor.next()) {
      if (cursor.table.name !== linkTable) continue;
      const id = cursor.keyValue(0) as bigint;
      if (this.knownLinks.has(id)) continue;
      const isDeleted = cursor.opcode === DbOpcode.Delete;
      // The values of a deleted row can only come from the changes, where columns 1 to 3 are in
      // the order of the query. Otherwise the file is asked, since an update needn't carry the
      // columns that stayed the same.
      const row = isDeleted
        ? [1, 2, 3].map((column) => cursor.oldValue(column))
        : this.file.connection.readRow(`SELECT EntoClassId,SourceId,TargetId FROM ${linkTable} WHERE Id=?`, id);
      // Without a row the class becomes NaN, which isn't among the ids, and the link is skipped.
      const [classId, source, target] = (row ?? []) as bigint[];
      if (this.classIds.has(Number(classId))) links.push({ id, classId: Number(classId), source, target, isDeleted });
    }
    return links;
  }

  /** All links that lead on from elements, directly or over others. */
  private readOnwards(starts: ReadonlySet<bigint>): Link[] {
    // Used twice: to reach further elements, and to list the links that leave those reached.
    // SQLite keeps the order of a CROSS JOIN, so it looks up links by element and not the other
    // way round.
    const from = `reached CROSS JOIN class CROSS JOIN ${linkTable} l ON l.EntoClassId=class.Id AND l.SourceId=reached.Id`;
    // UNION drops elements that were reached before, so this ends even in a circle;
    // `orderByDrivers` reports that later. The ids are joined by hand, as in "[16,32]", because
    // JSON.stringify throws on a bigint.
    const rows = this.file.connection.readRows(
      `WITH RECURSIVE class(Id) AS (SELECT value FROM json_each(?)),
        reached(Id) AS (SELECT value FROM json_each(?) UNION SELECT l.TargetId FROM ${from})
        SELECT l.Id,l.EntoClassId,l.SourceId,l.TargetId FROM ${from}`,
      JSON.stringify([...this.classIds]),
      `[${[...starts]}]`,
    );
    return rows.map(toLink);
  }

  /** The links that lead to elements directly. */
  private readInputs(targets: ReadonlySet<bigint>): Link[] {
    const rows = this.file.connection.readRows(
      `SELECT l.Id,l.EntoClassId,l.SourceId,l.TargetId FROM json_each(?) target CROSS JOIN ${linkTable} l
        ON l.TargetId=target.value WHERE l.EntoClassId IN (SELECT value FROM json_each(?))`,
      `[${[...targets]}]`,
      JSON.stringify([...this.classIds]),
    );
    return rows.map(toLink);
  }
}

function toLink(row: SqliteRow): Link {
  const [id, classId, source, target] = row as bigint[];
  return { id, classId: Number(classId), source, target, isDeleted: false };
}

function connect(links: readonly Link[]): Map<bigint, Node> {
  const nodes = new Map<bigint, Node>();
  const nodeOf = (element: bigint) => {
    let node = nodes.get(element);
    if (!node) {
      node = { inputs: [], outputs: [] };
      nodes.set(element, node);
    }
    return node;
  };
  for (const link of links) {
    nodeOf(link.target).inputs.push(link);
    if (!link.isDeleted) nodeOf(link.source).outputs.push(link);
  }
  return nodes;
}

/** Each element after all that drive it. */
function orderByDrivers(nodes: ReadonlyMap<bigint, Node>): [bigint, Node][] {
  // How many drivers of an element aren't placed yet.
  const waitingFor = new Map<bigint, number>();
  const ordered: [bigint, Node][] = [];
  for (const [element, node] of nodes) {
    const count = node.inputs.filter(({ isDeleted }) => !isDeleted).length;
    waitingFor.set(element, count);
    if (count === 0) ordered.push([element, node]);
  }
  // The list grows while it is walked, and the loop gets to what is added. With links A to B, A to
  // C and B to C, the counts start at 0, 1 and 2: A brings B to 0 and C to 1, then B brings C to
  // 0, which gives A, B, C.
  for (const [, { outputs }] of ordered)
    for (const { target } of outputs) {
      const count = (waitingFor.get(target) ?? 0) - 1;
      waitingFor.set(target, count);
      const node = nodes.get(target);
      if (count === 0 && node) ordered.push([target, node]);
    }
  // What is left over still waits for a driver: it is in a circle or behind one.
  if (ordered.length === nodes.size) return ordered;
  const circle = Array.from(nodes.keys()).filter((element) => (waitingFor.get(element) ?? 0) > 0);
  throw new CorvaneError(
    VarnixStatus.ValidationFailed,
    `Elements drive each other in a circle, or are driven by one: ${circle.slice(0, 10).map(idFromInteger).join(", ")}`,
  );
}

function tellElement(file: EntoFile, element: bigint, { inputs, outputs }: Node, listener: TxnListener): void {
  const { connection, schemas } = file;
  const nameOf = (classId: number) => {
    const entoClass = schemas.classById(classId);
    return entoClass ? fullNameOf(entoClass) : "";
  };
  // Read only when its turn comes: the listener may have deleted the element earlier in the round.
  const row = connection.readRow("SELECT EntoClassId FROM fundo_Element WHERE Id=?", element);
  // Deleted elements aren't updated.
  if (!row) return;
  const [className, elementId] = [nameOf(Number(row[0])), idFromInteger(element)];
  for (const { id, classId, source, isDeleted } of inputs)
    listener._onDriverChanged?.(
      { id: idFromInteger(id), classFullName: nameOf(classId), sourceId: idFromInteger(source), targetId: elementId },
      isDeleted,
    );
  // In a chain A to B to C, A gets only the last call, C all but the last, and B all of them.
  if (inputs.length > 0) listener._onAllInputsHandled?.(className, elementId);
  if (outputs.length > 0) listener._onBeforeOutputsHandled?.(className, elementId);
}
