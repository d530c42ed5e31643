/** What something is called, with the value behind the text. */
export interface LabelDefinition {
  readonly displayValue: string;
  readonly rawValue: string | number | boolean | CompositeLabelValue;
  /** "string", or "composite" for a label of several parts. */
  readonly typeName: string;
}

export interface CompositeLabelValue {
  readonly separator: string;
  readonly values: readonly LabelDefinition[];
}
