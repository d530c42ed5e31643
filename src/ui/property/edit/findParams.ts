import type { PropertyEditorParams } from "#frontend/property/PropertyDescription.ts";
import type { EditorMetadata, PropertyEditorMetadata } from "./EditorSpec.ts";

/** Returns the first parameters of a type that a property has for its editor. */
export function findParams<Params extends PropertyEditorParams>(
  metadata: EditorMetadata | PropertyEditorMetadata,
  type: Params["type"],
): Params | undefined {
  if (!("params" in metadata)) return undefined;
  return metadata.params?.find((params): params is Params => params.type === type);
}
