import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { Separators } from "#quantity/format/Separators.ts";
import type { ClassesMap, DescriptorOverrides, FieldDescriptor, SelectClassProps } from "./DescriptorProps.ts";
import type { InstanceFilterDefinition } from "./InstanceFilterDefinition.ts";
import type { InstanceKeyProps, KeySetProps } from "./KeySetProps.ts";
import type { NodeKeyProps } from "./NodeProps.ts";
import type { ClientDiagnostics, DiagnosticsOptions } from "./PresentationDiagnostics.ts";
import type { Ruleset } from "./Ruleset.ts";
import type { RulesetVariable } from "./RulesetVariable.ts";

/** What every request may have. */
export interface PresentationRequest {
  /** The ruleset itself, or the id of one that the backend knows. */
  readonly rulesetOrId?: Ruleset | string;
  /** Count before those that the client has set, and these before the ruleset's own. */
  readonly rulesetVariables?: readonly RulesetVariable[];
  /** The language of numbers and dates. */
  readonly locale?: string;
  readonly unitSystem?: UnitSystemKey;
  /** Replace those of the model's formats. */
  readonly separators?: Separators;
  /** Says whose variables count. */
  readonly clientId?: string;
  readonly diagnostics?: DiagnosticsOptions;
}

export interface PagedRequest extends PresentationRequest {
  /** Without a size, all that one answer may have; with size 0, none. */
  readonly paging?: PageOptions;
}

export interface PageOptions {
  readonly start?: number;
  readonly size?: number;
}

export interface PresentationResponse<Result> {
  readonly result?: Result;
  readonly diagnostics?: ClientDiagnostics;
}

/** Part of an answer: it may have fewer items than the request's page. `total` counts all items, on every page. */
export interface Paged<Item> {
  readonly total: number;
  readonly items: readonly Item[];
}

/** The most items of one answer; the next request starts behind what came. */
export const maxItemsOfAnswer = 1000;
/** The most instance keys of one answer. */
export const maxKeysOfAnswer = 100_000;

export interface ContentDescriptorRequest extends PresentationRequest {
  readonly keys: KeySetProps;
  readonly displayType?: string;
}

export interface ContentRequest extends PagedRequest {
  readonly keys: KeySetProps;
  readonly descriptor?: DescriptorOverrides;
  /** Whether the answer has the descriptor, too. */
  readonly withDescriptor?: boolean;
}

export interface DistinctValuesRequest extends ContentRequest {
  readonly fieldDescriptor: FieldDescriptor;
}

export interface InstanceKeysRequest extends PagedRequest {
  readonly keys: KeySetProps;
  /** Leaves the keys for which it holds; see `DescriptorOverrides`. */
  readonly fieldsFilterExpression?: string | undefined;
}

export interface ContentSourcesRequest extends PresentationRequest {
  /** Full names; derived classes count too. */
  readonly classes: readonly string[];
}

export interface ContentSourcesResult {
  readonly sources: readonly SelectClassProps[];
  readonly classesMap: ClassesMap;
}

export interface LabelRequest extends PresentationRequest {
  readonly key: InstanceKeyProps;
}

export interface LabelsRequest extends PagedRequest {
  readonly keys: readonly InstanceKeyProps[];
}

export interface NodesRequest extends PagedRequest {
  /** Without it, the root level. */
  readonly parentKey?: NodeKeyProps;
  readonly instanceFilter?: InstanceFilterDefinition;
  /** With more nodes than this the request fails with `ResultSetTooLarge`. */
  readonly sizeLimit?: number;
}

export interface NodesDescriptorRequest extends PresentationRequest {
  readonly parentKey?: NodeKeyProps;
}

export interface FilteredNodePathsRequest extends PresentationRequest {
  readonly filterText: string;
}

export interface NodePathsRequest extends PresentationRequest {
  readonly keys: readonly InstanceKeyProps[];
}
