import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** Where a group of elements came from. */
export const ModifyElementSource = {
  Unknown: 0,
  /** People have clicked them. */
  Selected: 1,
  /** The elements were selected before the tool began. */
  SelectionSet: 2,
  /** From a box or a line. */
  DragSelect: 3,
} as const;
export type ModifyElementSource = (typeof ModifyElementSource)[keyof typeof ModifyElementSource];

interface GroupMark {
  /** Where the group begins in the list of elements. */
  start: number;
  source: ModifyElementSource;
}

/** The elements that a tool is going to work on, in groups: one for each time that some were added. */
export class ElementAgenda {
  readonly varnix: VarnixConnection;
  /** Each id once. */
  readonly elements: Id64String[] = [];
  /** The starts rise, and no group is empty. */
  readonly groupMarks: GroupMark[] = [];
  /** Whether the elements stand out as long as they are here. */
  manageHiliteState = true;
  private readonly known = new Set<Id64String>();

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
  }

  get length(): number {
    return this.elements.length;
  }

  get isEmpty(): boolean {
    return this.length === 0;
  }

  has(id: Id64String): boolean {
    return this.known.has(id);
  }

  find(id: Id64String): boolean {
    return this.has(id);
  }

  /** Adds the ids that aren't here yet as one group. Returns whether there were any. */
  add(ids: Id64Arg): boolean {
    const start = this.length;
    for (const id of Id64.iterable(ids)) {
      if (this.known.has(id)) continue;
      this.known.add(id);
      this.elements.push(id);
    }
    if (this.length === start) return false;
    this.groupMarks.push({ start, source: ModifyElementSource.Unknown });
    this.setEntriesHiliteState(true, start, this.length);
    return true;
  }

  /** Removes the ids that are here, and adds the others as one group. Returns whether anything changed. */
  invert(ids: Id64Arg): boolean {
    const given = Id64.toIdSet(ids);
    const removed = [...given].filter((id) => this.has(id));
    const added = [...given].filter((id) => !this.has(id));
    for (const id of removed) this.removeOne(id);
    return this.add(added) || removed.length > 0;
  }

  /** Returns whether the id was here. */
  remove(id: Id64String): boolean {
    const index = this.has(id) ? this.elements.indexOf(id) : -1;
    if (index < 0) return false;
    this.setEntriesHiliteState(false, index, index + 1);
    this.known.delete(id);
    this.elements.splice(index, 1);
    for (const mark of this.groupMarks) if (mark.start > index) mark.start--;
    // A group that is empty now begins where the next one does, or at the end.
    const isFilled = ({ start }: GroupMark, i: number) => start < (this.groupMarks[i + 1]?.start ?? this.length);
    this.groupMarks.splice(0, this.groupMarks.length, ...this.groupMarks.filter(isFilled));
    return true;
  }

  removeOne(id: Id64String): void {
    this.remove(id);
  }

  /** Removes the newest group. */
  popGroup(): void {
    const mark = this.groupMarks.pop();
    if (!mark) return;
    this.setEntriesHiliteState(false, mark.start, this.length);
    for (const id of this.elements.splice(mark.start)) this.known.delete(id);
  }

  clear(): void {
    this.setEntriesHiliteState(false);
    this.elements.length = this.groupMarks.length = 0;
    this.known.clear();
  }

  /** Says where the newest group came from. */
  setSource(source: ModifyElementSource): void {
    const mark = this.groupMarks.at(-1);
    if (mark) mark.source = source;
  }

  getSource(): ModifyElementSource {
    return this.groupMarks.at(-1)?.source ?? ModifyElementSource.Unknown;
  }

  /**
   * Emphasizes the elements from `groupStart` up to, not including `groupEnd`, or ends that; all of them with an end of
   * 0. What is selected stays emphasized.
   */
  setEntriesHiliteState(on: boolean, groupStart = 0, groupEnd = 0): void {
    if (!this.manageHiliteState) return;
    const { hilited, selectionSet } = this.varnix;
    const entries = groupEnd === 0 ? this.elements : this.elements.slice(groupStart, groupEnd);
    const elements = entries.filter((id) => !selectionSet.has(id));
    if (elements.length === 0) return;
    if (on) hilited.add({ elements });
    else hilited.remove({ elements });
  }
}
