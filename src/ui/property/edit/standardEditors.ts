/*
 * Lists the built-in editors and states for each which metadata and which values it takes. `isOf`
 * makes the metadata check from the types and, where given, the name that `preferredEditor` must
 * have; the shared objects below add the value check. `useEditor` goes through the list from the
 * start and takes the first entry that applies, so the order decides. A number that prefers
 * "slider" also passes the plain number check further down, and gets its slider only because that
 * entry comes earlier.
 */
import type { StandardEditorNames } from "#frontend/property/PropertyDescription.ts";
import { createEditorSpec } from "./createEditorSpec.tsx";
import type { EditorMetadata, EditorSpec, EditorValueType } from "./EditorSpec.ts";
import { isBooleanValue, isDateValue, isEnumValue, isNumericValue, isTextValue } from "./EditorValue.ts";
import { BooleanEditor, ToggleEditor } from "./editors/BooleanEditors.tsx";
import { ColorEditor } from "./editors/ColorEditor.tsx";
import { DateTimeEditor } from "./editors/DateEditors.tsx";
import { EnumButtonGroupEditor, EnumEditor } from "./editors/EnumEditors.tsx";
import { CustomNumberEditor } from "./editors/formattedNumbers.tsx";
import { NumericEditor } from "./editors/NumericEditor.tsx";
import { NumericInputEditor } from "./editors/NumericInputEditor.tsx";
import { SliderEditor } from "./editors/SliderEditor.tsx";
import { TextAreaEditor, TextEditor } from "./editors/TextEditors.tsx";
import { weightEditorSpec } from "./editors/WeightEditor.tsx";

/** Supports a type of value; with a name, only where a property asks for this editor. */
const isOf =
  (types: readonly EditorValueType[], name?: StandardEditorNames) =>
  (metadata: EditorMetadata): metadata is EditorMetadata =>
    types.includes(metadata.type) &&
    (name === undefined || ("preferredEditor" in metadata && metadata.preferredEditor === name));

/**
 * These objects are spread into the specs, so that the editors of one type accept the same values
 * and differ only in their metadata check and component. An entry without a name ignores
 * `preferredEditor`: a number that prefers an editor no entry names still passes the check of
 * `NumericEditor`.
 */
const texts = { isValueSupported: isTextValue };
const numbers = { isValueSupported: isNumericValue };
const booleans = { isValueSupported: isBooleanValue };
/**
 * Serves both "date" and "dateTime", which share one entry and one editor.
 */
const dates = { isValueSupported: isDateValue };
const choices = { isValueSupported: isEnumValue };

/** First those that properties ask for by name, then one for each type of value. */
export const standardEditors: readonly EditorSpec[] = [
  createEditorSpec({ ...numbers, isMetadataSupported: isOf(["number"], "color-picker"), Editor: ColorEditor }),
  weightEditorSpec,
  createEditorSpec({ ...numbers, isMetadataSupported: isOf(["number"], "slider"), Editor: SliderEditor }),
  createEditorSpec({ ...numbers, isMetadataSupported: isOf(["number"], "numeric-input"), Editor: NumericInputEditor }),
  createEditorSpec({ ...numbers, isMetadataSupported: isOf(["number"], "number-custom"), Editor: CustomNumberEditor }),
  createEditorSpec({
    ...choices,
    isMetadataSupported: isOf(["enum"], "enum-buttongroup"),
    Editor: EnumButtonGroupEditor,
  }),
  createEditorSpec({ ...texts, isMetadataSupported: isOf(["string"], "multi-line"), Editor: TextAreaEditor }),
  createEditorSpec({ ...booleans, isMetadataSupported: isOf(["bool"], "toggle"), Editor: ToggleEditor }),
  createEditorSpec({ ...numbers, isMetadataSupported: isOf(["number"]), Editor: NumericEditor }),
  createEditorSpec({ ...choices, isMetadataSupported: isOf(["enum"]), Editor: EnumEditor }),
  createEditorSpec({ ...texts, isMetadataSupported: isOf(["string"]), Editor: TextEditor }),
  createEditorSpec({ ...booleans, isMetadataSupported: isOf(["bool"]), Editor: BooleanEditor }),
  createEditorSpec({ ...dates, isMetadataSupported: isOf(["date", "dateTime"]), Editor: DateTimeEditor }),
];
