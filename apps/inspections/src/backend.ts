import { type BriefcaseDb, type ElementProps, host, VarnixDb, VarnixHost, withEditTxn } from "@lumaro/backend";
import type { ListedNote, Note, NotesBackend } from "./notes.ts";

/** The notes are part of their element's record: undo, locks and sending to others include them. */
const property = "inspections";

/** What people set for everybody in a project. The host has the form for it. */
const sharedSettings = {
  schemaPrefix: "inspections",
  title: "%{Inspections:title}",
  settingDefs: {
    guidance: {
      type: "string" as const,
      title: "%{Inspections:guidance}",
      description: "%{Inspections:guidanceDescription}",
    },
  },
};

const query = `SELECT EntoInstanceId FROM FundoCore.Element WHERE JsonProperties LIKE '%"${property}"%'`;

export function activateBackend(): void {
  const notes: NotesBackend = { getNotes, saveNote };
  host.handle("inspections", notes);
  VarnixHost.settingsSchemas?.addGroup(sharedSettings);
}

/** The host takes back by itself what it was given with `host`. */
export function deactivateBackend(): void {
  VarnixHost.settingsSchemas?.removeGroup(sharedSettings.schemaPrefix);
}

async function getNotes(model: string): Promise<readonly ListedNote[]> {
  const db = VarnixDb.findByKey(model);
  const elements = db.withQueryReader(query, (reader) => Array.from(reader, ([id]) => String(id)));
  return elements.flatMap((id) => {
    const element = db.elements.getElementProps(id);
    const elementName = element.userLabel || element.code.value || id;
    return readNotes(element).map((note) => ({ ...note, elementName }));
  });
}

async function saveNote(model: string, note: Note): Promise<void> {
  const db = findBriefcase(model);
  // Others can't change the element meanwhile. When somebody else is changing it, this fails and says so.
  await db.locks.acquireLocks({ exclusive: note.element });
  const element = db.elements.getElementProps(note.element);
  const others = readNotes(element).filter(({ id }) => id !== note.id);
  const jsonProperties = { ...element.jsonProperties, [property]: [...others, note] };
  withEditTxn(db, "Save a note", (txn) => txn.updateElement({ id: note.element, jsonProperties }));
}

function readNotes({ jsonProperties }: ElementProps): readonly Note[] {
  const notes: unknown = jsonProperties?.[property];
  return Array.isArray(notes) ? notes : [];
}

function findBriefcase(model: string): BriefcaseDb {
  const db = VarnixDb.findByKey(model);
  if (db.isBriefcaseDb()) return db;
  throw new Error("This model can't be changed");
}
