/*
 * Ties the standard type names of navigation and number properties to editor classes. Each class
 * names the component to show as its Editor, and the numeric ones also switch off blur handling by
 * the container. Nothing is registered on import: registerEditors has to be called.
 */
import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import { PropertyEditorBase } from "#ui/property/edit/legacy/PropertyEditor.ts";
import { hasRegisteredEditor, registerDefaultPropertyEditor } from "#ui/property/edit/legacy/PropertyEditorManager.ts";
import { NavigationPropertyTargetEditor } from "./NavigationPropertyTargetEditor.tsx";
import { NumericPropertyEditor } from "./NumericPropertyEditor.tsx";
import { PresentationEditorNames } from "./PresentationEditorNames.ts";
import { QuantityPropertyEditor } from "./QuantityPropertyEditor.tsx";

class NavigationTargetEditorBase extends PropertyEditorBase {
  readonly Editor = NavigationPropertyTargetEditor;
}

/** Editors of numbers commit by themselves when people leave them. */
class NumericEditorBase extends PropertyEditorBase {
  readonly Editor = NumericPropertyEditor;

  override get containerHandlesBlur(): boolean {
    return false;
  }
}

/**
 * Takes over the blur handling of the numeric editor and replaces only the component.
 */
class QuantityEditorBase extends NumericEditorBase {
  override readonly Editor = QuantityPropertyEditor;
}

const numericTypes = [
  StandardTypeNames.Double,
  StandardTypeNames.Float,
  StandardTypeNames.Int,
  StandardTypeNames.Integer,
  StandardTypeNames.Number,
];

/** Registers the editors for properties of models. An editor that an app has registered for a type stays. */
export function registerEditors(): void {
  // This registration passes no editor name, so it first checks whether the type already has an
  // editor.
  if (!hasRegisteredEditor(StandardTypeNames.Navigation))
    registerDefaultPropertyEditor(StandardTypeNames.Navigation, NavigationTargetEditorBase);
  for (const typeName of numericTypes) {
    // One type gets two editors here, and the separate names keep them apart.
    registerDefaultPropertyEditor(typeName, NumericEditorBase, PresentationEditorNames.Numeric);
    registerDefaultPropertyEditor(typeName, QuantityEditorBase, PresentationEditorNames.Quantity);
  }
}
