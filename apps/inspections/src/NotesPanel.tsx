import { host } from "@lumaro/host";
import { Button, Checkbox, Textarea } from "@lumaro/ui";
import { store, useNotes } from "./NotesStore.ts";
import { reportFailure } from "./reportFailure.ts";
import { text } from "./texts.ts";
import "./NotesPanel.css";

/** Lists the notes of the model, and adds one to the selected element. */
export function NotesPanel() {
  const notes = useNotes((store) => store.notes);
  const showsDone = useNotes((store) => store.showsDone);
  const shown = notes.filter(({ isDone }) => showsDone || !isDone);
  return (
    <div className="inspections">
      <NoteForm />
      {shown.length === 0 && <p className="hint">{text("none")}</p>}
      <ul>
        {shown.map((note) => (
          <li key={note.id}>
            <button type="button" title={text("select")} onClick={() => store.select(note.element)}>
              {note.elementName}
            </button>
            <p>{note.text}</p>
            <Checkbox
              label={text("done")}
              checked={note.isDone}
              onChange={({ target }) => store.setDone(note, target.checked).catch(reportFailure)}
            />
          </li>
        ))}
      </ul>
    </div>
  );
}

function NoteForm() {
  const selected = useNotes((store) => store.selected);
  const draft = useNotes((store) => store.draft);
  if (!selected && !draft) return <p className="hint">{text("hint")}</p>;
  return (
    <form action={() => store.saveDraft().catch(reportFailure)}>
      <Textarea
        aria-label={text("note")}
        placeholder={String(host.getSharedSetting("inspections/guidance") ?? "")}
        value={draft}
        onChange={({ target }) => store.setDraft(target.value)}
      />
      <Button type="submit" styleType="high-visibility" disabled={!selected || !draft.trim()}>
        {text("save")}
      </Button>
    </form>
  );
}

/** Says in the status bar how many notes are open. */
export function OpenNotesField() {
  const count = useNotes((store) => store.notes.filter(({ isDone }) => !isDone).length);
  return <span>{text("open", { count })}</span>;
}

/** The app's page in the settings. */
export function SettingsPage() {
  const showsDone = useNotes((store) => store.showsDone);
  return (
    <Checkbox
      label={text("showDone")}
      checked={showsDone}
      onChange={({ target }) => store.setShowsDone(target.checked)}
    />
  );
}
