import type { ComponentType, CSSProperties, ReactNode, Ref } from "react";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { PropertyValue } from "#frontend/property/PropertyValue.ts";

export interface PropertyUpdatedArgs {
  readonly propertyRecord: PropertyRecord;
  readonly newValue: PropertyValue;
}

/** What an editor of records tells those who show it. */
export interface TypeEditor {
  /** Returns nothing when what is typed is no value. */
  getPropertyValue(): Promise<PropertyValue | undefined>;
  /** Says why it is none. */
  getFault?(): string | undefined;
  readonly htmlElement: HTMLElement | null;
  readonly hasFocus: boolean;
}

export interface PropertyEditorProps {
  readonly propertyRecord?: PropertyRecord;
  readonly onCommit?: (args: PropertyUpdatedArgs) => void;
  readonly onCancel?: () => void;
  readonly onBlur?: () => void;
  /** Gives the editor the focus when it appears. */
  readonly setFocus?: boolean;
  readonly className?: string;
  readonly style?: CSSProperties;
  /** Commits with each change, not only on Enter. */
  readonly shouldCommitOnChange?: boolean;
  /** Stands at the end of the field, such as the button of a lock. */
  readonly decoration?: ReactNode;
  readonly ref?: Ref<TypeEditor>;
}

/** The props of an editor that has its record. */
export type PropertyRecordEditorProps = PropertyEditorProps & { readonly propertyRecord: PropertyRecord };

export interface CommitResult {
  /** Whether the value was refused. The editor then stays open. */
  readonly encounteredError: boolean;
  /** Why. */
  readonly errorMessage?: string;
}

/** Checks values and keeps them. */
export interface DataController {
  validateValue(newValue: PropertyValue, record: PropertyRecord): Promise<CommitResult>;
  commitValue(newValue: PropertyValue, record: PropertyRecord): Promise<CommitResult>;
}

/** A kind of editor for whole records: its component, and what the container around it does. */
export abstract class PropertyEditorBase {
  abstract readonly Editor: ComponentType<PropertyEditorProps>;
  customDataController: DataController | undefined;

  /** Whether the container commits when the focus leaves. An editor that has its own ways turns these off. */
  get containerHandlesBlur(): boolean {
    return true;
  }
  get containerHandlesEscape(): boolean {
    return true;
  }
  get containerHandlesEnter(): boolean {
    return true;
  }
  get containerHandlesTab(): boolean {
    return true;
  }
  /** Whether the keys that are pressed in the container don't reach the components around it. */
  get containerStopsKeydownPropagation(): boolean {
    return true;
  }

  /** Takes over what a description has for its editor. */
  applyEditorParams(_property: PropertyDescription, _record: PropertyRecord): void {}

  async validateValue(newValue: PropertyValue, record: PropertyRecord): Promise<CommitResult> {
    return this.customDataController?.validateValue(newValue, record) ?? { encounteredError: false };
  }

  async commitValue(newValue: PropertyValue, record: PropertyRecord): Promise<CommitResult> {
    return this.customDataController?.commitValue(newValue, record) ?? { encounteredError: false };
  }
}
