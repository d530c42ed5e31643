import type { ComponentType } from "react";
import type {
  EnumerationChoice,
  EnumerationChoicesInfo,
  PropertyConstraints,
  PropertyEditorParams,
} from "#frontend/property/PropertyDescription.ts";
import type { QuantityTypeArg } from "#frontend/quantity/QuantityType.ts";
import type { EditorValue } from "./EditorValue.ts";

export type EditorValueType = "string" | "number" | "bool" | "date" | "dateTime" | "enum" | "instanceKey";

/** What an editor knows about a value. */
export interface EditorMetadata {
  readonly type: EditorValueType;
  /** Whether the value represents several that differ. */
  readonly isMerged?: boolean;
  readonly constraints?: PropertyConstraints;
  readonly isInteger?: boolean;
  /** The type or kind of quantity whose formats write and read the number. */
  readonly quantityType?: QuantityTypeArg;
}

export interface EnumEditorMetadata extends EditorMetadata {
  readonly type: "enum";
  readonly choices: readonly EnumerationChoice[];
  /** Whether the value must be one of them. */
  readonly isStrict: boolean;
}

/** The metadata of a property that asks for an editor of its own. */
export interface PropertyEditorMetadata extends EditorMetadata {
  /** One of `StandardEditorNames`, or a name that an app's editors know. */
  readonly preferredEditor?: string;
  readonly params?: readonly PropertyEditorParams[];
  readonly enum?: EnumerationChoicesInfo;
}

export interface EditorProps<
  Metadata extends EditorMetadata = EditorMetadata,
  Value extends EditorValue = EditorValue,
> {
  readonly metadata: Metadata;
  readonly value?: Value;
  readonly onChange: (value: Value) => void;
  /** Ends the edit and keeps the value. */
  readonly commit?: () => void;
  readonly cancel?: () => void;
  readonly size?: "small";
  readonly disabled?: boolean;
  /** The id of the element that takes the value. */
  readonly id?: string;
  /** What the value is called, for screen readers. */
  readonly label?: string;
}

/** An editor, and what it is for. */
export interface EditorSpec {
  readonly applies: (metadata: EditorMetadata, value: EditorValue | undefined) => boolean;
  readonly Editor: ComponentType<EditorProps>;
}
