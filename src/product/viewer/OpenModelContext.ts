import { createContext } from "react";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ModelContents, ModelSummary } from "#product/model/ModelContents.ts";
import type { SelectedElement } from "#product/model/useSelectedElement.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";

/** What the panels of the workspace share. */
export interface OpenModel {
  readonly contents: ModelContents;
  readonly selected: SelectedElement;
  /** The model whose elements are listed. */
  readonly listedModel: ModelSummary;
  readonly listModel: (id: Id64String) => void;
}

export const OpenModelContext = createContext<OpenModel | undefined>(undefined);
OpenModelContext.displayName = "an open model";

export const useOpenModel = (): OpenModel => useSafeContext(OpenModelContext);
