import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { RpcInterface } from "#common/rpc/RpcInterface.ts";
import type { DisplayValueGroupProps, ItemProps, MergedItemProps } from "./ContentProps.ts";
import type { DescriptorProps } from "./DescriptorProps.ts";
import type { InstanceKeysProps } from "./KeySetProps.ts";
import type { LabelDefinition } from "./LabelDefinition.ts";
import type { NodePathElementProps, NodeProps } from "./NodeProps.ts";
import type {
  ContentDescriptorRequest,
  ContentRequest,
  ContentSourcesRequest,
  ContentSourcesResult,
  DistinctValuesRequest,
  FilteredNodePathsRequest,
  InstanceKeysRequest,
  LabelRequest,
  LabelsRequest,
  NodePathsRequest,
  NodesDescriptorRequest,
  NodesRequest,
  Paged,
  PresentationResponse,
} from "./PresentationRequests.ts";

/**
 * The rules engine: what the instances of an open model are called, what is known of them, and the trees that they form.
 * Without a `result`, there is nothing to answer. Operations fail with the statuses of `PresentationStatus`.
 */
export class PresentationRpcInterface extends RpcInterface {
  static readonly interfaceName = "PresentationRpcInterface";
  static readonly interfaceVersion = "1.0.0";

  // Content

  /** How the content of some keys looks; nothing when no rule of the ruleset is for content. */
  getContentDescriptor(
    _model: VarnixRpcProps,
    _request: ContentDescriptorRequest,
  ): Promise<PresentationResponse<DescriptorProps>> {
    return this.remote();
  }

  getPagedContent(
    _model: VarnixRpcProps,
    _request: ContentRequest,
  ): Promise<PresentationResponse<Paged<ItemProps | MergedItemProps> & { readonly descriptor?: DescriptorProps }>> {
    return this.remote();
  }

  /** The number of records: 1 when they are merged. */
  getContentSetSize(_model: VarnixRpcProps, _request: ContentRequest): Promise<PresentationResponse<number>> {
    return this.remote();
  }

  /** The values of a field, those that look the same as one. */
  getPagedDistinctValues(
    _model: VarnixRpcProps,
    _request: DistinctValuesRequest,
  ): Promise<PresentationResponse<Paged<DisplayValueGroupProps>>> {
    return this.remote();
  }

  /** The keys behind content, by class and id. `total` counts the keys. */
  getContentInstanceKeys(
    _model: VarnixRpcProps,
    _request: InstanceKeysRequest,
  ): Promise<
    PresentationResponse<{
      readonly total: number;
      readonly items: { readonly instanceKeys: readonly InstanceKeysProps[] };
    }>
  > {
    return this.remote();
  }

  /** The classes that content of these classes comes from. */
  getContentSources(
    _model: VarnixRpcProps,
    _request: ContentSourcesRequest,
  ): Promise<PresentationResponse<ContentSourcesResult>> {
    return this.remote();
  }

  // Labels

  getDisplayLabelDefinition(
    _model: VarnixRpcProps,
    _request: LabelRequest,
  ): Promise<PresentationResponse<LabelDefinition>> {
    return this.remote();
  }

  /** One label for each key, in their order, with an empty one for an instance that is gone. */
  getPagedDisplayLabelDefinitions(
    _model: VarnixRpcProps,
    _request: LabelsRequest,
  ): Promise<PresentationResponse<Paged<LabelDefinition>>> {
    return this.remote();
  }

  // Trees

  getPagedNodes(_model: VarnixRpcProps, _request: NodesRequest): Promise<PresentationResponse<Paged<NodeProps>>> {
    return this.remote();
  }

  getNodesCount(_model: VarnixRpcProps, _request: NodesRequest): Promise<PresentationResponse<number>> {
    return this.remote();
  }

  /** How the instances of the level below a node look, for filters. */
  getNodesDescriptor(
    _model: VarnixRpcProps,
    _request: NodesDescriptorRequest,
  ): Promise<PresentationResponse<DescriptorProps>> {
    return this.remote();
  }

  /** The ways from the root to the nodes whose labels contain a text, in any case. */
  getFilteredNodePaths(
    _model: VarnixRpcProps,
    _request: FilteredNodePathsRequest,
  ): Promise<PresentationResponse<readonly NodePathElementProps[]>> {
    return this.remote();
  }

  /** The ways from the root to the nodes of these instances. */
  getNodePaths(
    _model: VarnixRpcProps,
    _request: NodePathsRequest,
  ): Promise<PresentationResponse<readonly NodePathElementProps[]>> {
    return this.remote();
  }
}
