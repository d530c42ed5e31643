import { ToolServices } from "#frontend/tools/input/ToolServices.ts";

/** The texts of the tools that change what a model is as a whole. */
export const editorNamespace = "Editor";

export function translate(key: string): string {
  return ToolServices.localization.getLocalizedString(`${editorNamespace}:${key}`);
}
