/** What the schema of one preference says of its values; other members are for the dialog that edits it. */
export interface PreferenceDefinition {
  readonly type?: string;
  readonly enum?: readonly unknown[];
  readonly default?: unknown;
  readonly [member: string]: unknown;
}

/** A group as dialogs show it: its preferences by full name, in order, and the schema's other members. */
export interface PreferenceGroup {
  readonly name: string;
  readonly preferences: Readonly<Record<string, PreferenceDefinition>>;
  readonly [member: string]: unknown;
}
