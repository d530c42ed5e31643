import type { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { IPropertyDataProvider } from "#ui/property/grid/PropertyData.ts";
import type { OnPropertyUpdated } from "#ui/property/grid/usePropertyEdits.ts";
import type { SelectedIds } from "./ElementSelection.ts";

/** A model's contents as people read them. All texts are ready to be shown. */
export interface ModelContents {
  /** The open model, for views of it. */
  readonly connection?: VarnixConnection;
  /** The selected elements, in the lists and in the view alike. */
  readonly selection: SelectedIds;
  /** What is known of them. */
  readonly properties: IPropertyDataProvider;
  /** Gives all of them another value. Absent for a model that can't be changed. */
  readonly changeProperty?: OnPropertyUpdated;
  /** Raised after each change of the model. */
  readonly onChanged?: QoEvent;
  readonly name: string;
  readonly description?: string;
  /** The parts that the model is divided into, which hold the elements. */
  readonly models: readonly ModelSummary[];
  readElements(model: Id64String, offset: number, count: number): Promise<readonly ElementSummary[]>;
  /** Finds an element in the lists; `undefined` if there is none with this id. */
  locate(element: Id64String): Promise<ElementPlace | undefined>;
}

/** Where an element stands in the lists. */
export interface ElementPlace {
  readonly element: ElementSummary;
  readonly model: Id64String;
  /** Among the elements of its model. */
  readonly index: number;
}

export interface ModelSummary {
  readonly id: Id64String;
  readonly name: string;
  readonly elementCount: number;
  /** "spatial" for things in space, "drawing" for drawings and sheets. Absent when its elements can't be drawn. */
  readonly kind?: "spatial" | "drawing";
}

export interface ElementSummary {
  readonly id: Id64String;
  readonly name: string;
  readonly className: string;
}
