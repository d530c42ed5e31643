/** A note about an element of the model. */
export interface Note {
  readonly id: string;
  /** The id of the element. */
  readonly element: string;
  readonly text: string;
  readonly isDone: boolean;
}

export interface ListedNote extends Note {
  readonly elementName: string;
}

/** What the backend part does for the page. `model` is the key of the open model. */
export interface NotesBackend {
  getNotes(model: string): Promise<readonly ListedNote[]>;
  /** Adds a note, or puts it in the place of the one with its id. */
  saveNote(model: string, note: Note): Promise<void>;
}
