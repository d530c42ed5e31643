/*
 * Turns the changes of a briefcase into notices for listeners in this process and for the page.
 * Changes arrive either from the native side in one list, or from a thread's report in pieces of
 * JSON, and both ways end in `tell`. There a new instance gathers one batch, numbers the classes
 * that occur in it, and is dropped after its notice has gone out. Every notice can therefore be
 * read without the ones before it.
 */
import { pageConnection } from "#backend/state/pageConnection.ts";
import { visitInSteps } from "#backend/state/visitInSteps.ts";
import { EntityChanges, type EntityChangesProps, type EntityChangeType } from "#common/element/EntityChanges.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ChangedEntity, ChangeReport, EntityKind } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import type { TxnManager } from "./TxnManager.ts";

const changeTypes = new Map<DbOpcode, EntityChangeType>([
  [DbOpcode.Insert, "inserted"],
  [DbOpcode.Update, "updated"],
  [DbOpcode.Delete, "deleted"],
]);

function eventOf(
  { onElementsChanged, onModelsChanged }: TxnManager,
  kind: EntityKind,
): TxnManager["onElementsChanged"] {
  return kind === "Element" ? onElementsChanged : onModelsChanged;
}

/** Gathers changed elements or models for the listeners of a briefcase, and for its page. */
export class ChangedEntitiesProc {
  /** How many entities go into one notice. */
  static readonly maxPerEvent = 1000;
  private readonly varnix: BriefcaseDb;
  /**
   * The index in `meta` by full class name, so that a class is listed once per notice however many
   * entities have it.
   */
  private readonly classes = new Map<string, number>();
  private readonly meta: { readonly name: string; readonly bases: readonly number[] }[] = [];
  /** The index of each entity's class by its id. */
  private readonly entities = { inserted: new Map<Id64String, number>(), updated: new Map(), deleted: new Map() };

  /**
   * Holds entities of any change that came with a label, but `toProps` passes on those of deleted
   * ones only.
   */
  private readonly labels = new Map<Id64String, string>();

  private constructor(varnix: BriefcaseDb) {
    this.varnix = varnix;
  }

  /** Tells of what has just been changed: elements first, then models. */
  static process(varnix: BriefcaseDb, txns: TxnManager): void {
    for (const kind of ["Element", "Model"] as const) {
      // Checked first because reading the changes is wasted work when nobody listens.
      if (!ChangedEntitiesProc.hasListeners(varnix, txns, kind)) continue;
      const changed = varnix.nativeDb.txns.readChangedEntities(kind);
      // With 2500 changed elements the slices start at 0, 1000 and 2000, so the last notice has
      // 500. Without changes there is no notice.
      for (let first = 0; first < changed.length; first += ChangedEntitiesProc.maxPerEvent)
        ChangedEntitiesProc.tell(varnix, txns, kind, changed.slice(first, first + ChangedEntitiesProc.maxPerEvent));
    }
  }

  /** Tells of what a thread has changed, and lets the process answer others in between. */
  static async processReport(varnix: BriefcaseDb, txns: TxnManager, report: ChangeReport): Promise<void> {
    const tell = (kind: EntityKind) => (piece: string) => {
      // Asked again for each piece: between two steps the model may have been closed or the last
      // listener removed. The piece isn't even parsed then.
      if (ChangedEntitiesProc.hasListeners(varnix, txns, kind))
        ChangedEntitiesProc.tell(varnix, txns, kind, JSON.parse(piece));
    };
    await visitInSteps(report.elements, tell("Element"));
    await visitInSteps(report.models, tell("Model"));
  }

  private static hasListeners(varnix: BriefcaseDb, txns: TxnManager, kind: EntityKind): boolean {
    // No statement may be prepared while the model closes.
    return varnix.isOpen && (eventOf(txns, kind).numberOfListeners > 0 || pageConnection.isValid);
  }

  /** Tells of at most `maxPerEvent` entities. */
  private static tell(
    varnix: BriefcaseDb,
    txns: TxnManager,
    kind: EntityKind,
    changed: readonly ChangedEntity[],
  ): void {
    const batch = new ChangedEntitiesProc(varnix);
    for (const { id, opcode, classFullName, label } of changed) {
      // An opcode that the map doesn't know counts as an update. The class is stored as an index,
      // and `addClass` lists it when it is new.
      batch.entities[changeTypes.get(opcode) ?? "updated"].set(id, batch.addClass(classFullName));
      if (label) batch.labels.set(id, label);
    }
    const props = batch.toProps();
    eventOf(txns, kind).raiseEvent(new EntityChanges(props));
    pageConnection.notifyTxns(varnix, kind === "Element" ? "notifyElementsChanged" : "notifyModelsChanged", props);
  }

  /** Returns the index of a class. Its bases are listed before it. */
  private addClass(classFullName: string): number {
    const known = this.classes.get(classFullName);
    if (known !== undefined) return known;
    // The recursion adds the bases first. For a new class with one new base that has no bases
    // itself, the base gets index 0 and the class index 1, with `bases` being `[0]`.
    const bases = this.varnix.getMetaData(classFullName).baseClasses.map((base) => this.addClass(base));
    // `push` returns the new length, so the index is one less.
    const index = this.meta.push({ name: classFullName, bases }) - 1;
    this.classes.set(classFullName, index);
    return index;
  }

  private toProps(): EntityChangesProps {
    const props: Record<string, unknown> = { meta: this.meta };
    for (const [type, classes] of Object.entries(this.entities)) {
      // A kind of change without entities is left out of the notice, rather than sent as an empty
      // set.
      if (classes.size === 0) continue;
      // The ids are sorted here, so they no longer stand in the order of the map. The arrays below
      // must be built by going through the compressed ids, or classes and labels would belong to
      // the wrong entities.
      const ids = CompressedId64Set.sortAndCompress(classes.keys());
      props[type] = ids;
      props[`${type}Meta`] = Array.from(CompressedId64Set.iterable(ids), (id) => classes.get(id));
      // With at least one label in the batch, the array has an entry for every deleted id, and
      // `null` where there is none. That keeps positions equal to those of the ids.
      if (type === "deleted" && this.labels.size > 0)
        props.deletedLabels = Array.from(CompressedId64Set.iterable(ids), (id) => this.labels.get(id) ?? null);
    }
    return props as EntityChangesProps;
  }
}
