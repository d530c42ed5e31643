/*
 * Hands the props of the filter builder on by three ways. What the rules need to act goes into one
 * context, what changes their look goes into another, and the rest goes straight to the renderer
 * of the outermost group, which draws the tree from there. No state is kept here: a change runs
 * through `actions` and comes back as a new `rootGroup`.
 */
import { useMemo } from "react";
import type { EditorSystem } from "#ui/property/edit/PropertyRecordEditor.tsx";
import { PropertyFilterBuilderContext, PropertyFilterBuilderRuleRenderingContext } from "./contexts.ts";
import { PropertyFilterBuilderRuleGroupRenderer } from "./PropertyFilterBuilderRuleGroupRenderer.tsx";
import { type PropertyFilterBuilderRuleGroup, ROOT_GROUP_PATH } from "./PropertyFilterBuilderState.ts";
import "./PropertyFilterBuilder.css";

export interface PropertyFilterBuilderRendererProps
  extends PropertyFilterBuilderContext,
    PropertyFilterBuilderRuleRenderingContext {
  readonly rootGroup: PropertyFilterBuilderRuleGroup;
  /** Says how the outermost rules are joined, without letting people change that. */
  readonly isGroupOperatorDisabled?: boolean;
  /**
   * Unless this is true, a rule that stands alone in the outermost group can't be deleted.
   */
  readonly allowLastRuleDelete?: boolean;
  readonly editorSystem?: EditorSystem;
}

/** Draws rules that somebody else keeps, as `usePropertyFilterBuilder` does. */
export function PropertyFilterBuilderRenderer({
  rootGroup,
  actions,
  properties,
  onRulePropertySelected,
  ruleOperatorRenderer,
  ruleValueRenderer,
  propertyRenderer,
  isDisabled,
  ...groupProps
}: PropertyFilterBuilderRendererProps) {
  // A context draws its readers again whenever its value is another object, so this one stays the
  // same until a part of it changes.
  const builder = useMemo(
    () => ({ actions, properties, onRulePropertySelected }),
    [actions, properties, onRulePropertySelected],
  );
  // Kept apart from the builder, so that a new renderer doesn't touch those who read only the
  // other context. A renderer written inline is a new function at each drawing and renews this
  // object too.
  const rendering = useMemo(
    () => ({ ruleOperatorRenderer, ruleValueRenderer, propertyRenderer, isDisabled }),
    [ruleOperatorRenderer, ruleValueRenderer, propertyRenderer, isDisabled],
  );
  return (
    <PropertyFilterBuilderContext value={builder}>
      <PropertyFilterBuilderRuleRenderingContext value={rendering}>
        <PropertyFilterBuilderRuleGroupRenderer {...groupProps} path={ROOT_GROUP_PATH} group={rootGroup} />
      </PropertyFilterBuilderRuleRenderingContext>
    </PropertyFilterBuilderContext>
  );
}
