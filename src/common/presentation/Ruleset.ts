import type { LevelProps, NodeStyleProps } from "./NodeProps.ts";
import type { RulesetVariable } from "./RulesetVariable.ts";

/**
 * Says what is shown of a model. All rules whose condition holds apply. Their specifications follow each other, and an
 * instance comes once.
 */
export interface Ruleset {
  readonly id: string;
  /** The JSON schema that the ruleset was written with. */
  readonly $schema?: string;
  readonly rules: readonly Rule[];
  /** The values of variables that nobody has set. */
  readonly vars?: readonly RulesetVariable[];
  /** Says which rulesets this one is meant to complete. It is only kept for apps. */
  readonly supplementationInfo?: Readonly<Record<string, unknown>>;
}

/**
 * A condition on instances, such as `this.Storey >= 1 AND this.UserLabel ~ "wall"`.
 *
 * - Comparisons are joined by AND, OR and parentheses. Their operators are `=`, `<>`, `>`, `>=`, `<`, `<=` and `~`, which
 *   asks whether a text contains another, in any case.
 * - On the left stands a property (`this.Storey`, `this.Maker.Name`, `this.Origin.x`), a variable (`Variable("id")`), or
 *   `CompareDoubles(a, b)`, which is 0 for numbers that are equal except for rounding.
 * - On the right stands a number, TRUE, FALSE, NULL, a variable, or a text in double quotes: see `quoteExpressionText`.
 *   With a list of them in parentheses, `=` asks for any of these.
 * - `this IS (Schema.Class, Schema.Other)` asks for instances of these classes and those that derive from them.
 */
export type Expression = string;

export type Rule = ContentRule | NodesRule;

export interface ContentRule {
  readonly ruleType: "Content";
  /** May read variables only. */
  readonly condition?: Expression;
  readonly specifications: readonly ContentSpecification[];
}

export interface NodesRule {
  readonly ruleType: "Nodes";
  /** The nodes below which this rule adds some: those of instances of these classes, or a fixed one. Without it, the root. */
  readonly parent?: Classes | { readonly nodeId: string };
  /** May read variables only. */
  readonly condition?: Expression;
  readonly specifications: readonly NodeSpecification[];
}

export interface ClassesOfSchema {
  readonly schemaName: string;
  readonly classNames: readonly string[];
  /** Whether derived classes count too. */
  readonly arePolymorphic?: boolean;
}

export type Classes = ClassesOfSchema | readonly ClassesOfSchema[];

/** The way from an instance to related ones. */
export type RelatedPath = readonly RelatedStep[];

export interface RelatedStep {
  /** Full name of the relationship class. */
  readonly relationship: string;
  /** "Forward" leads from the source of the relationship to its target. */
  readonly direction: "Forward" | "Backward";
  /** Takes the step any number of times, also not at all. */
  readonly isRecursive?: boolean;
}

/** Properties of related instances, shown with those of the instance. */
export interface RelatedProperties {
  readonly path: RelatedPath;
  /** Names of those to show; without it, all. */
  readonly properties?: readonly string[];
}

interface ContentSpecificationOptions {
  /** Takes only the keys of these classes. */
  readonly onlyFrom?: Classes;
  readonly instanceFilter?: Expression;
  readonly relatedProperties?: readonly RelatedProperties[];
  /** Given to each record. */
  readonly extendedData?: Readonly<Record<string, unknown>>;
}

export type ContentSpecification = ContentSpecificationOptions &
  (
    | {
        /** The instances of the request's keys; for the key of a group, those in it. */
        readonly specType: "SelectedNodeInstances";
      }
    | {
        /** All instances of some classes, whatever the keys are. */
        readonly specType: "ContentInstancesOfSpecificClasses";
        readonly classes: Classes;
      }
    | {
        /** What the instances of the keys lead to. */
        readonly specType: "RelatedInstances";
        readonly path: RelatedPath;
      }
    | {
        /** The instances of a level of a tree. The engine writes this into the descriptors of levels. */
        readonly specType: "InstancesOfLevel";
        readonly level: LevelProps;
      }
  );

export type NodeGrouping =
  { readonly type: "class" | "label" } | { readonly type: "property"; readonly property: string };

/** What all nodes of a specification have in common. */
export interface NodeMembers {
  readonly description?: string;
  readonly imageId?: string;
  readonly isExpanded?: boolean;
  readonly isCheckboxVisible?: boolean;
  readonly isChecked?: boolean;
  readonly isCheckboxEnabled?: boolean;
  readonly style?: NodeStyleProps;
  readonly extendedData?: Readonly<Record<string, unknown>>;
}

interface NodeSpecificationOptions {
  readonly instanceFilter?: Expression;
  /** Groups within groups, from the outermost. */
  readonly groupBy?: readonly NodeGrouping[];
  readonly node?: NodeMembers;
}

export type InstanceNodeSpecification = NodeSpecificationOptions &
  (
    | { readonly specType: "NodesOfClasses"; readonly classes: Classes }
    | { readonly specType: "RelatedNodes"; readonly path: RelatedPath; readonly classes?: Classes }
  );

export interface FixedNodeSpecification {
  readonly specType: "FixedNode";
  readonly nodeId: string;
  readonly label: string;
  readonly node?: NodeMembers;
}

export type NodeSpecification = InstanceNodeSpecification | FixedNodeSpecification;
