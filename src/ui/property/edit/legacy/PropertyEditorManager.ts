import { InteropPropertyEditor } from "./InteropPropertyEditor.tsx";
import type { PropertyEditorBase } from "./PropertyEditor.ts";

type EditorClass = new () => PropertyEditorBase;

const editors = new Map<string, EditorClass>();
/** Type names have no blanks. */
const toKey = (typeName: string, editorName = "") => `${typeName} ${editorName}`;

/**
 * Registers an editor of records for a type: for properties that ask for it by `editorName`, or for all others.
 * Only with `replaces` does it take the place of one that is there.
 */
export function registerDefaultPropertyEditor(
  typeName: string,
  Editor: EditorClass,
  editorName?: string,
  replaces = false,
): void {
  const key = toKey(typeName, editorName);
  const known = editors.get(key);
  if (known && known !== Editor && !replaces) {
    const name = editorName === undefined ? "" : ` with the name "${editorName}"`;
    throw new Error(`Type "${typeName}" already has an editor${name}. Did you mean to replace it?`);
  }
  editors.set(key, Editor);
}

/** Returns whether an editor is registered for exactly this type and name. */
export function hasRegisteredEditor(typeName: string, editorName?: string): boolean {
  return editors.has(toKey(typeName, editorName));
}

/** Makes the editor that a property asks for, or that of its type, or one that serves all types. */
export function createPropertyEditor(typeName: string, editorName?: string): PropertyEditorBase {
  const Editor = editors.get(toKey(typeName, editorName)) ?? editors.get(toKey(typeName)) ?? InteropPropertyEditor;
  return new Editor();
}
