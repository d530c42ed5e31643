import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import type { DisplayValueGroupProps, ItemProps, MergedItemProps } from "#common/presentation/ContentProps.ts";
import { ContentFlags, type DescriptorProps } from "#common/presentation/DescriptorProps.ts";
import type { InstanceKeysProps } from "#common/presentation/KeySetProps.ts";
import type { LabelDefinition } from "#common/presentation/LabelDefinition.ts";
import type { NodePathElementProps, NodeProps } from "#common/presentation/NodeProps.ts";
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
} from "#common/presentation/PresentationRequests.ts";
import { maxItemsOfAnswer } from "#common/presentation/PresentationRequests.ts";
import { PresentationRpcInterface } from "#common/presentation/PresentationRpcInterface.ts";
import { answerByRules, answerRequest } from "./answerRequest.ts";
import { getContentFields } from "./content/ContentFields.ts";
import { createDescriptor } from "./content/createDescriptor.ts";
import { type RequestedContent, selectContent } from "./content/RequestedContent.ts";
import { countRecords, readContent } from "./content/readContent.ts";
import { readDistinctValues } from "./content/readDistinctValues.ts";
import { readInstanceKeys } from "./content/readInstanceKeys.ts";
import { createLevelRuleset } from "./hierarchy/createLevelRuleset.ts";
import { findFilteredNodePaths, findNodePaths } from "./hierarchy/findNodePaths.ts";
import { countNodes, readNodes } from "./hierarchy/readNodes.ts";
import { getLabels } from "./labels/readLabels.ts";
import { findOccurringClasses } from "./queries/InstanceSet.ts";

/** The rules engine as pages ask it. It keeps no content: each request is answered by a few queries over what is saved. */
export class PresentationRpcImpl extends PresentationRpcInterface {
  override getContentDescriptor(
    model: VarnixRpcProps,
    request: ContentDescriptorRequest,
  ): Promise<PresentationResponse<DescriptorProps>> {
    const { keys, displayType } = request;
    return answerByRules(model, request, async (context) => {
      const content = await selectContent(context, keys, displayType === undefined ? {} : { displayType });
      return content && createDescriptor(content);
    });
  }

  override getPagedContent(
    model: VarnixRpcProps,
    request: ContentRequest,
  ): Promise<PresentationResponse<Paged<ItemProps | MergedItemProps> & { readonly descriptor?: DescriptorProps }>> {
    return answerContent(model, request, async (content) => {
      const page = await readContent(content, request.paging);
      return request.withDescriptor ? { ...page, descriptor: createDescriptor(content) } : page;
    });
  }

  override getContentSetSize(model: VarnixRpcProps, request: ContentRequest): Promise<PresentationResponse<number>> {
    return answerContent(model, request, async (content) => countRecords(content));
  }

  override getPagedDistinctValues(
    model: VarnixRpcProps,
    request: DistinctValuesRequest,
  ): Promise<PresentationResponse<Paged<DisplayValueGroupProps>>> {
    return answerContent(model, request, (content) =>
      readDistinctValues(content, request.fieldDescriptor, request.paging),
    );
  }

  override getContentInstanceKeys(
    model: VarnixRpcProps,
    request: InstanceKeysRequest,
  ): Promise<
    PresentationResponse<{
      readonly total: number;
      readonly items: { readonly instanceKeys: readonly InstanceKeysProps[] };
    }>
  > {
    const { fieldsFilterExpression } = request;
    const descriptor = {
      contentFlags: ContentFlags.NoFields,
      ...(fieldsFilterExpression && { fieldsFilterExpression }),
    };
    return answerContent(model, { ...request, descriptor }, (content) => readInstanceKeys(content, request.paging));
  }

  override getContentSources(
    model: VarnixRpcProps,
    request: ContentSourcesRequest,
  ): Promise<PresentationResponse<ContentSourcesResult>> {
    return answerRequest(model, request, async (queriedModel) => {
      const classNames = await findOccurringClasses(queriedModel, request.classes);
      const { selectClasses, classesMap } = getContentFields(queriedModel, classNames, [], {
        hasFields: false,
        isMerged: false,
      });
      return { sources: selectClasses, classesMap };
    });
  }

  override getDisplayLabelDefinition(
    model: VarnixRpcProps,
    request: LabelRequest,
  ): Promise<PresentationResponse<LabelDefinition>> {
    return answerRequest(model, request, async (queriedModel) => (await getLabels(queriedModel, [request.key]))[0]);
  }

  override getPagedDisplayLabelDefinitions(
    model: VarnixRpcProps,
    request: LabelsRequest,
  ): Promise<PresentationResponse<Paged<LabelDefinition>>> {
    const { keys, paging: { start = 0, size = maxItemsOfAnswer } = {} } = request;
    const page = keys.slice(start, start + Math.min(size, maxItemsOfAnswer));
    return answerRequest(model, request, async (queriedModel) => ({
      total: keys.length,
      items: await getLabels(queriedModel, page),
    }));
  }

  override getPagedNodes(
    model: VarnixRpcProps,
    request: NodesRequest,
  ): Promise<PresentationResponse<Paged<NodeProps>>> {
    return answerByRules(model, request, (context) => readNodes(context, request));
  }

  override getNodesCount(model: VarnixRpcProps, request: NodesRequest): Promise<PresentationResponse<number>> {
    return answerByRules(model, request, (context) => countNodes(context, request));
  }

  override getNodesDescriptor(
    model: VarnixRpcProps,
    request: NodesDescriptorRequest,
  ): Promise<PresentationResponse<DescriptorProps>> {
    return answerByRules(model, request, async (context) => {
      const ruleset = createLevelRuleset(context, request.parentKey);
      const content = await selectContent({ ...context, ruleset }, { instanceKeys: [], nodeKeys: [] });
      return content && createDescriptor(content);
    });
  }

  override getFilteredNodePaths(
    model: VarnixRpcProps,
    request: FilteredNodePathsRequest,
  ): Promise<PresentationResponse<readonly NodePathElementProps[]>> {
    return answerByRules(model, request, (context) => findFilteredNodePaths(context, request.filterText));
  }

  override getNodePaths(
    model: VarnixRpcProps,
    request: NodePathsRequest,
  ): Promise<PresentationResponse<readonly NodePathElementProps[]>> {
    return answerByRules(model, request, (context) => findNodePaths(context, request.keys));
  }
}

/** Handles a request about the content of some keys. */
function answerContent<Result>(
  model: VarnixRpcProps,
  request: ContentRequest,
  answer: (content: RequestedContent) => Promise<Result>,
): Promise<PresentationResponse<Result>> {
  return answerByRules(model, request, async (context) => {
    const content = await selectContent(context, request.keys, request.descriptor);
    return content && answer(content);
  });
}
