import type { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { createContextWithMandatoryProvider } from "./createContextWithMandatoryProvider.ts";
import type { IPropertyDataProvider } from "./PropertyData.ts";

/** What a grid tells all of its rows. */
export interface PropertyGridContext {
  readonly dataProvider: IPropertyDataProvider;
  readonly orientation: Orientation;
  /** Ends all edits, and keeps nothing of them. */
  readonly onEditCancel?: () => void;
}

export const [PropertyGridContextProvider, PropertyGridContextConsumer, usePropertyGridContext] =
  createContextWithMandatoryProvider<PropertyGridContext>("PropertyGridContext");
