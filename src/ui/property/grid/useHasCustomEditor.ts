/*
 * Tells whether a record has an editor of its own, by its metadata in the new system and otherwise
 * by the names of its type and editor.
 */
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { EditorInterop } from "#ui/property/edit/EditorInterop.ts";
import { useRegisteredEditors } from "#ui/property/edit/EditorsRegistry.tsx";
import { hasRegisteredEditor } from "#ui/property/edit/legacy/PropertyEditorManager.ts";
import type { EditorSystem } from "#ui/property/edit/PropertyRecordEditor.tsx";

/** Returns whether an editor has been registered for a record. */
export function useHasCustomEditor(record: PropertyRecord, editorSystem: EditorSystem): boolean {
  const registered = useRegisteredEditors();
  // The empty object leaves `metadata` undefined, which leads to the lookup by name below.
  const { metadata, value } = editorSystem === "new" ? EditorInterop.getMetadataAndValue(record) : {};
  if (metadata) return registered.some(({ applies }) => applies(metadata, value));
  return hasRegisteredEditor(record.property.typename, record.property.editor?.name);
}
