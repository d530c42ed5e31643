import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { OnPropertyUpdated } from "#ui/property/grid/usePropertyEdits.ts";
import type { SelectedElements } from "./SelectedElements.ts";

/** What the page's screens need of a model. */
export interface ModelContents {
  /** The open model, for trees and views of it. */
  readonly connection?: VarnixConnection;
  readonly name: string;
  readonly description?: string;
  /** Whether it has nothing to work on. */
  readonly isEmpty: boolean;
  readonly selected: SelectedElements;
  /** Gives all selected elements another value. Absent for a model that can't be changed. */
  readonly changeProperty?: OnPropertyUpdated;
}
