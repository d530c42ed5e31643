import type { QoEvent } from "#core/events/QoEvent.ts";
import type { FormatProps } from "./FormatProps.ts";

/** The groups of units between which people choose. */
export type UnitSystemKey = "metric" | "imperial" | "usCustomary" | "usSurvey";

/** A format with the texts that people choose it by. */
export interface FormatDefinition extends FormatProps {
  name?: string;
  label?: string;
  description?: string;
}

/** Formats by name, as people edit and share them. */
export interface FormatSet {
  /** A text names another entry of the set. */
  formats: Record<string, FormatDefinition | string>;
  /** The unit system that the formats were written for. */
  unitSystem: UnitSystemKey;
}

export interface FormatsChangedArgs {
  /** The names whose formats changed. */
  readonly formatsChanged: "all" | string[];
  /** The unit system that listeners should change to. */
  readonly impliedUnitSystem?: UnitSystemKey;
}

/** Finds the format to use for a name, as a rule the full name of a kind of quantity. */
export interface FormatsProvider {
  /** The context belongs to the providers: each passes it on to its fallback, so that a circle of them ends. */
  getFormat(name: string, system?: UnitSystemKey, context?: unknown): Promise<FormatDefinition | undefined>;
  readonly onFormatsChanged: QoEvent<(args: FormatsChangedArgs) => void>;
}

/** A formats provider that can answer at once from what is loaded. */
export interface SyncFormatsProvider extends FormatsProvider {
  getFormatSync(name: string, system?: UnitSystemKey, context?: unknown): FormatDefinition | undefined;
}
