import type { ComponentType } from "react";
import type { EditorMetadata, EditorProps, EditorSpec } from "./EditorSpec.ts";
import type { EditorValue } from "./EditorValue.ts";

/** Makes a spec of an editor that takes only some metadata and values. Call it once for each editor, not while drawing. */
export function createEditorSpec<Metadata extends EditorMetadata, Value extends EditorValue>({
  isMetadataSupported,
  isValueSupported,
  Editor,
}: {
  readonly isMetadataSupported: (metadata: EditorMetadata) => metadata is Metadata;
  readonly isValueSupported: (value: EditorValue) => value is Value;
  readonly Editor: ComponentType<EditorProps<Metadata, Value>>;
}): EditorSpec {
  const drawSupported = ({ metadata, value, ...props }: EditorProps) =>
    isMetadataSupported(metadata) && (
      <Editor {...props} metadata={metadata} value={value && isValueSupported(value) ? value : undefined} />
    );
  return {
    applies: (metadata, value) => isMetadataSupported(metadata) && (value === undefined || isValueSupported(value)),
    Editor: drawSupported,
  };
}
