import type { Id64String } from "#core/ids/Id64.ts";

/** A model's contents as people read them. All texts are ready to be shown. */
export interface ModelContents {
  readonly name: string;
  readonly description?: string;
  /** The parts that the model is divided into, which hold the elements. */
  readonly models: readonly ModelSummary[];
  readElements(model: Id64String, offset: number, count: number): Promise<readonly ElementSummary[]>;
  readProperties(element: Id64String): Promise<readonly PropertyGroup[]>;
}

export interface ModelSummary {
  readonly id: Id64String;
  readonly name: string;
  readonly elementCount: number;
}

export interface ElementSummary {
  readonly id: Id64String;
  readonly name: string;
  readonly className: string;
}

export interface PropertyGroup {
  /** Absent for what comes first, right below the element's name. */
  readonly label?: string;
  readonly properties: readonly PropertyText[];
}

export interface PropertyText {
  /** No two of a group or a value have the same. */
  readonly name: string;
  readonly label: string;
  /** What has members of its own shows them. */
  readonly value: string | readonly PropertyText[];
}
