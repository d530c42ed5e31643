import type { ElementProps } from "#common/element/ElementProps.ts";
import type { ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";

/** What people may want of a new view. */
export interface ViewCreatorOptions {
  /** The background of the saved view that the new one follows, or black, unless given. */
  readonly bgColor?: ColorDef;
  /** Shows also what the saved view hides by sub-category. */
  readonly allSubCategoriesVisible?: boolean;
  /** The width of the window in heights. */
  readonly vpAspect?: number;
}

const noIdentity = { id: undefined, federationGuid: undefined, userLabel: undefined };

/** Returns the record of an element that isn't in the model yet. */
export function createNewProps(classFullName: string): ElementProps {
  return { classFullName, model: "0x10", code: { spec: "0x1", scope: "0x1", value: "" } };
}

/** Returns the record of a new view like a saved one. Saving it writes over nothing. */
export function copyViewProps(view: ViewState): ViewStateProps {
  const { viewDefinitionProps, categorySelectorProps, displayStyleProps, modelSelectorProps, ...rest } = view.toProps();
  const copy = <T extends ElementProps>(props: T): T => ({
    ...props,
    ...noIdentity,
    code: { spec: "0x1", scope: "0x1", value: "" },
  });
  return {
    ...rest,
    viewDefinitionProps: copy(viewDefinitionProps),
    categorySelectorProps: copy(categorySelectorProps),
    displayStyleProps: copy(displayStyleProps),
    ...(modelSelectorProps && { modelSelectorProps: copy(modelSelectorProps) }),
  };
}

/** Loads a new view, and gives it what the options want of every view. */
export async function finishView(view: ViewState, options: ViewCreatorOptions): Promise<void> {
  await view.load();
  const { displayStyle, categorySelector } = view;
  if (options.bgColor) displayStyle.backgroundColor = options.bgColor;
  if (options.allSubCategoriesVisible) displayStyle.enableAllLoadedSubCategories(categorySelector.categories);
}
