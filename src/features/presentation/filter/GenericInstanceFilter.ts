import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { PropertyFilterRuleOperator } from "#ui/property/filter/PropertyFilter.ts";

/** How a rule compares a property with its value. "like" asks whether a text contains the value. */
export type GenericInstanceFilterRuleOperator = PropertyFilterRuleOperator;

export interface GenericInstanceFilterRuleValue {
  readonly displayValue: string;
  readonly rawValue:
    | string
    | number
    | boolean
    | Date
    | XAndY
    | XYAndZ
    | { readonly className: string; readonly id: string };
  /** How far off equal numbers may be. */
  readonly roundingError?: number;
}

export interface GenericInstanceFilterRule {
  /** "this" for the filtered instance, or the alias of a related one. */
  readonly sourceAlias: string;
  readonly propertyName: string;
  readonly propertyTypeName: string;
  readonly operator: GenericInstanceFilterRuleOperator;
  readonly value?: GenericInstanceFilterRuleValue;
}

export interface GenericInstanceFilterRuleGroup {
  readonly operator: "and" | "or";
  readonly rules: readonly (GenericInstanceFilterRule | GenericInstanceFilterRuleGroup)[];
}

export interface GenericInstanceFilterRelationshipStep {
  readonly sourceClassName: string;
  readonly relationshipClassName: string;
  readonly targetClassName: string;
  readonly isForwardRelationship: boolean;
}

export interface GenericInstanceFilterRelatedInstance {
  /** From the filtered instance to the related one. */
  readonly path: readonly GenericInstanceFilterRelationshipStep[];
  readonly alias: string;
}

/** Says which instances are wanted, whatever shows them. */
export interface GenericInstanceFilter {
  readonly rules: GenericInstanceFilterRule | GenericInstanceFilterRuleGroup;
  /** The classes that have the properties of the rules. */
  readonly propertyClassNames: readonly string[];
  readonly relatedInstances: readonly GenericInstanceFilterRelatedInstance[];
  /** Only instances of these classes are wanted; all when there are none. */
  readonly filteredClassNames?: readonly string[];
}

export const GenericInstanceFilter = {
  isFilterRuleGroup: (
    rule: GenericInstanceFilterRule | GenericInstanceFilterRuleGroup,
  ): rule is GenericInstanceFilterRuleGroup => "rules" in rule,
} as const;
