import { BriefcaseConnection, Id64, QoEvent } from "@lumaro/frontend";
import { host } from "@lumaro/host";
import { createVarnixKey, getUnifiedSelectionStorage, UiFramework } from "@lumaro/ui";
import { useSyncExternalStore } from "react";
import type { ListedNote, NotesBackend } from "./notes.ts";

const backend = host.connectBackend<NotesBackend>("inspections");
const showsDoneKey = "inspections:showsDone";

/** The notes of the open model, and the one that somebody is writing. */
class NotesStore {
  readonly onChanged = new QoEvent();
  notes: readonly ListedNote[] = [];
  /** The text of the note that isn't saved yet. */
  draft = "";
  /** The element that the next note is about. */
  selected: string | undefined;
  /** A setting: whether the panel lists the notes that are done, too. */
  showsDone = localStorage.getItem(showsDoneKey) === "true";
  private model: BriefcaseConnection | undefined;
  private removers: (() => void)[] = [];

  /** Follows the open model. Returns a function that ends that. */
  start(): () => void {
    const remove = UiFramework.onVarnixConnectionChanged.addListener(() => this.followModel());
    this.followModel();
    return () => {
      remove();
      this.leaveModel();
    };
  }

  setDraft(draft: string): void {
    this.draft = draft;
    this.onChanged.raiseEvent();
  }

  setShowsDone(showsDone: boolean): void {
    this.showsDone = showsDone;
    localStorage.setItem(showsDoneKey, String(showsDone));
    this.onChanged.raiseEvent();
  }

  async saveDraft(): Promise<void> {
    const { model, selected, draft } = this;
    if (!model || !selected || !draft.trim()) return;
    const note = { id: crypto.randomUUID(), element: selected, text: draft.trim(), isDone: false };
    // A second click finds nothing to save, and people can go on writing.
    this.setDraft("");
    try {
      await backend.saveNote(model.key, note);
    } catch (error) {
      this.setDraft([draft, this.draft].filter(Boolean).join("\n"));
      throw error;
    }
  }

  async setDone({ elementName: _, ...note }: ListedNote, isDone: boolean): Promise<void> {
    if (this.model) await backend.saveNote(this.model.key, { ...note, isDone });
  }

  select(element: string): void {
    this.model?.selectionSet.replace(element);
  }

  private followModel(): void {
    this.leaveModel();
    const model = UiFramework.getVarnixConnection();
    if (model instanceof BriefcaseConnection) {
      this.model = model;
      const read = () => this.readNotes(model);
      this.removers = [
        model.txns.onCommitted.addListener(read),
        // After an undo, and when changes of others have come.
        model.txns.onChangesApplied.addListener(read),
        getUnifiedSelectionStorage().selectionChangeEvent.addListener(() => this.followSelection(model)),
      ];
      this.followSelection(model);
      void read();
    }
    this.onChanged.raiseEvent();
  }

  private leaveModel(): void {
    for (const remove of this.removers) remove();
    this.removers = [];
    this.model = undefined;
    this.notes = [];
    this.selected = undefined;
  }

  /** What people have selected is one element, even if the view marks its parts, too. */
  private followSelection(model: BriefcaseConnection): void {
    const { instanceKeys, custom } = getUnifiedSelectionStorage().getSelection({ varnixKey: createVarnixKey(model) });
    const [first, ...others] = Array.from(instanceKeys.values(), (ids) => [...ids]).flat();
    // Handles and marks can be selected, too. The model doesn't have them.
    const isElement = others.length === 0 && custom.size === 0 && !!first && !Id64.isTransient(first);
    this.selected = isElement ? first : undefined;
    this.onChanged.raiseEvent();
  }

  private async readNotes(model: BriefcaseConnection): Promise<void> {
    const notes = await backend.getNotes(model.key);
    // People may have opened another model meanwhile.
    if (this.model !== model) return;
    this.notes = notes;
    this.onChanged.raiseEvent();
  }
}

export const store = new NotesStore();

/** Returns a value of the store, and has the component drawn anew when it changes. */
export function useNotes<T>(select: (notes: NotesStore) => T): T {
  return useSyncExternalStore(subscribe, () => select(store));
}

const subscribe = (onChange: () => void) => store.onChanged.addListener(onChange);
