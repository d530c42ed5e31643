import { Id64, type Id64String } from "#core/ids/Id64.ts";

/** The briefcase id that no file is given: ids with it are stored nowhere. */
const transientBriefcaseId = 0xffffff;

/** Gives ids to what is only shown, such as decorations and attached reality models. */
export class TransientIds {
  private lastLocalId: number;

  constructor(lastLocalId = 0) {
    this.lastLocalId = lastLocalId;
  }

  /** Returns an id that this connection hasn't used yet. */
  getNext(): Id64String {
    return Id64.fromLocalAndBriefcaseIds(++this.lastLocalId, transientBriefcaseId);
  }

  /** Returns the id that `getNext` will return next. */
  peekNext(): Id64String {
    return Id64.fromLocalAndBriefcaseIds(this.lastLocalId + 1, transientBriefcaseId);
  }
}
