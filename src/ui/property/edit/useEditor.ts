import type { ComponentType } from "react";
import type { EditorMetadata, EditorProps } from "./EditorSpec.ts";
import { useRegisteredEditors } from "./EditorsRegistry.tsx";
import type { EditorValue } from "./EditorValue.ts";
import { FallbackEditor } from "./editors/TextEditors.tsx";
import { standardEditors } from "./standardEditors.ts";

/** Returns the first editor that fits: of those registered around, then those that properties ask for, then the usual ones. */
export function useEditor(metadata: EditorMetadata, value: EditorValue | undefined): ComponentType<EditorProps> {
  const registered = useRegisteredEditors();
  const applies = ({ applies }: (typeof standardEditors)[number]) => applies(metadata, value);
  return (registered.find(applies) ?? standardEditors.find(applies))?.Editor ?? FallbackEditor;
}
