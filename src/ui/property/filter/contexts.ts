import { type ComponentType, createContext, type ReactNode } from "react";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import type { PropertyValue } from "#frontend/property/PropertyValue.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import type { EditorSystem } from "#ui/property/edit/PropertyRecordEditor.tsx";
import type { PropertyFilterBuilderActions } from "./PropertyFilterBuilderActions.ts";
import type { PropertyFilterBuilderRuleOperator } from "./PropertyFilterBuilderState.ts";

export interface PropertyFilterBuilderRuleOperatorProps {
  readonly operator?: PropertyFilterBuilderRuleOperator;
  readonly property: PropertyDescription;
  readonly onChange: (operator: PropertyFilterBuilderRuleOperator) => void;
}

export interface PropertyFilterBuilderRuleValueProps {
  readonly property: PropertyDescription;
  readonly operator: PropertyFilterBuilderRuleOperator;
  readonly value?: PropertyValue;
  readonly onChange: (value: PropertyValue) => void;
  readonly editorSystem?: EditorSystem;
}

/** What the rules are about. */
export interface PropertyFilterBuilderContext {
  readonly actions: PropertyFilterBuilderActions;
  /** The properties that rules can be about. */
  readonly properties: readonly PropertyDescription[];
  readonly onRulePropertySelected?: (property: PropertyDescription) => void;
}

/** How the rules are drawn. */
export interface PropertyFilterBuilderRuleRenderingContext {
  /** Takes the place of the usual list of comparisons. */
  readonly ruleOperatorRenderer?: ComponentType<PropertyFilterBuilderRuleOperatorProps>;
  /** Takes the place of the usual editor. */
  readonly ruleValueRenderer?: ComponentType<PropertyFilterBuilderRuleValueProps>;
  /** Draws a property among those to choose from. */
  readonly propertyRenderer?: (name: string) => ReactNode;
  readonly isDisabled?: boolean;
}

export const PropertyFilterBuilderContext = createContext<PropertyFilterBuilderContext | undefined>(undefined);
PropertyFilterBuilderContext.displayName = "PropertyFilterBuilderRenderer";

export const PropertyFilterBuilderRuleRenderingContext = createContext<PropertyFilterBuilderRuleRenderingContext>({});

export const useFilterBuilder = (): PropertyFilterBuilderContext => useSafeContext(PropertyFilterBuilderContext);
