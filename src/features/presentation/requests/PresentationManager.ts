import type { DisplayValueGroupProps, MergedItemProps } from "#common/presentation/ContentProps.ts";
import type { FieldDescriptor } from "#common/presentation/DescriptorProps.ts";
import {
  ContentFlags,
  DefaultContentDisplayTypes,
  type DescriptorOverrides,
} from "#common/presentation/DescriptorProps.ts";
import type { InstanceFilterDefinition } from "#common/presentation/InstanceFilterDefinition.ts";
import type { LabelDefinition } from "#common/presentation/LabelDefinition.ts";
import { listInstanceKeys } from "#common/presentation/listInstanceKeys.ts";
import type { NodePathElementProps, NodeProps } from "#common/presentation/NodeProps.ts";
import {
  type InstanceKeysRequest,
  maxItemsOfAnswer,
  type PageOptions,
  type PresentationRequest,
} from "#common/presentation/PresentationRequests.ts";
import { PresentationIpcEvents, type UpdateInfo, type UpdateReport } from "#common/presentation/presentationChannel.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { type RulesetVariable, VariableValueTypes } from "#common/presentation/RulesetVariable.ts";
import { ELEMENT_PROPERTIES_RULESET } from "#common/presentation/rulesets/ELEMENT_PROPERTIES_RULESET.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { OrderedId64Iterable } from "#core/ids/OrderedId64Iterable.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { Content, type Item } from "#features/presentation/content/Content.ts";
import { createElementPropertiesBuilder } from "#features/presentation/content/createElementPropertiesBuilder.ts";
import { createItemFormatter } from "#features/presentation/content/createItemFormatter.ts";
import { Descriptor, SelectClassInfo } from "#features/presentation/content/Descriptor.ts";
import type { FormatsMap } from "#features/presentation/content/defaultFormats.ts";
import type { ElementProperties } from "#features/presentation/content/ElementProperties.ts";
import { type InstanceKey, Key, type NodeKey } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { TRANSIENT_ELEMENT_CLASSNAME } from "#features/presentation/selection/transientElements.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { findSeparators } from "#quantity/format/Separators.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { FrontendLocalizationHelper } from "./FrontendLocalizationHelper.ts";
import { getRulesetId } from "./getRulesetId.ts";
import { type RequestDiagnosticsOptions, RpcRequestsHandler } from "./RpcRequestsHandler.ts";
import { type RulesetManager, RulesetManagerImpl } from "./RulesetManagerImpl.ts";
import { IpcRequestsHandler, RulesetVariablesManager } from "./RulesetVariablesManager.ts";
import { type AsyncIteratorResponse, StreamedResponseGenerator } from "./StreamedResponseGenerator.ts";
import { ensureVarnixInitialized, startVarnixInitialization } from "./varnixInitialization.ts";

export interface PresentationManagerProps {
  /** The language of requests and translations; that of the user unless it is set. */
  readonly activeLocale?: string;
  /** The units of texts; those of the page unless they are set. */
  readonly activeUnitSystem?: UnitSystemKey;
  readonly clientId?: string;
  /** In milliseconds. */
  readonly requestTimeout?: number;
  /** What sends the requests, in place of one for `clientId` and `requestTimeout`. */
  readonly rpcRequestsHandler?: RpcRequestsHandler;
  /** What keeps variables of rulesets in the backend. */
  readonly ipcRequestsHandler?: IpcRequestsHandler;
  /** Finds the schemas of a model; its `schemaContext` unless it is given. */
  readonly schemaContextProvider?: (varnix: VarnixConnection) => SchemaContext;
  /** Formats for quantities that models have none for in the unit system of a request. */
  readonly defaultFormats?: FormatsMap;
}

/** What every request has. Members that are set here count before those of the manager. */
export interface RequestOptions extends Pick<PresentationRequest, "rulesetVariables" | "locale" | "unitSystem"> {
  readonly varnix: VarnixConnection;
  readonly diagnostics?: RequestDiagnosticsOptions;
}

export interface RulesetRequestOptions extends RequestOptions {
  /** A ruleset, or the id of one that was registered here or that the backend knows. */
  readonly rulesetOrId: Ruleset | string;
}

export interface PagedOptions {
  readonly paging?: PageOptions;
}

export interface ContentDescriptorRequestOptions extends RulesetRequestOptions {
  readonly keys: KeySet;
  readonly displayType: string;
}

export interface ContentRequestOptions extends RulesetRequestOptions {
  readonly keys: KeySet;
  /** How the content should look: a descriptor, or what is to be changed in that of the rules. */
  readonly descriptor: Descriptor | DescriptorOverrides;
}

export interface HierarchyRequestOptions extends RulesetRequestOptions {
  /** The node whose children are wanted; none for the root nodes. */
  readonly parentKey?: NodeKey;
  readonly instanceFilter?: InstanceFilterDefinition;
  /** With more nodes the request fails with the status `ResultSetTooLarge`. */
  readonly sizeLimit?: number;
}

export interface ContentResponse extends AsyncIteratorResponse<Item> {
  readonly descriptor: Descriptor;
}

export interface UpdateEventArgs {
  readonly varnixKey: string;
  readonly rulesetId: string;
  readonly updateInfo: UpdateInfo["content"];
}

/** The page's way to the rules engine: what instances are called, what is known of them, and the trees that they form. */
export class PresentationManager implements Disposable {
  /** Raised when content of a ruleset may be out of date. */
  readonly onVarnixContentChanged = new QoEvent<(args: UpdateEventArgs) => void>();
  /** Raised when the nodes of a ruleset may be out of date. */
  readonly onVarnixHierarchyChanged = new QoEvent<(args: UpdateEventArgs) => void>();
  private readonly requests: RpcRequestsHandler;
  private readonly ipcHandler: IpcRequestsHandler | undefined;
  private readonly rulesetManager = RulesetManagerImpl.create();
  private readonly variables = new Map<string, RulesetVariablesManager>();
  private readonly localizer: FrontendLocalizationHelper;
  private readonly stopListening: (() => void) | undefined;
  private readonly getSchemaContext: (varnix: VarnixConnection) => SchemaContext;
  private readonly defaultFormats: FormatsMap | undefined;
  private unitSystem: UnitSystemKey | undefined;

  constructor(props: PresentationManagerProps = {}) {
    const { clientId, requestTimeout: timeout } = props;
    this.requests = props.rpcRequestsHandler ?? new RpcRequestsHandler({ clientId, timeout });
    this.localizer = new FrontendLocalizationHelper(props.activeLocale);
    this.unitSystem = props.activeUnitSystem;
    this.getSchemaContext = props.schemaContextProvider ?? (({ schemaContext }) => schemaContext);
    this.defaultFormats = props.defaultFormats;
    if (!IpcApp.isValid) return;
    this.ipcHandler = props.ipcRequestsHandler ?? new IpcRequestsHandler(this.requests.clientId);
    this.stopListening = IpcApp.addListener(PresentationIpcEvents.Update, (_event, report) =>
      this.handleUpdate(report as UpdateReport),
    );
  }

  [Symbol.dispose](): void {
    this.stopListening?.();
  }

  get activeLocale(): string | undefined {
    return this.localizer.locale;
  }

  set activeLocale(locale: string | undefined) {
    this.localizer.locale = locale;
  }

  get activeUnitSystem(): UnitSystemKey {
    return this.unitSystem ?? AppServices.quantityFormatter.activeUnitSystem;
  }

  set activeUnitSystem(unitSystem: UnitSystemKey | undefined) {
    this.unitSystem = unitSystem;
  }

  /** The rulesets that this page has brought. */
  rulesets(): RulesetManager {
    return this.rulesetManager;
  }

  /** The variables of a ruleset. */
  vars(rulesetId: string): RulesetVariablesManager {
    let manager = this.variables.get(rulesetId);
    if (!manager) {
      manager = new RulesetVariablesManager(rulesetId, this.ipcHandler);
      this.variables.set(rulesetId, manager);
    }
    return manager;
  }

  // Trees

  async getNodesIterator(options: HierarchyRequestOptions & PagedOptions): Promise<AsyncIteratorResponse<NodeProps>> {
    const { varnix, ...request } = this.toRequest(options);
    return this.stream(options, (paging) => this.requests.request(varnix, "getPagedNodes", { ...request, paging }));
  }

  /** All nodes of a page, with the number of those on all pages. */
  async getNodesAndCount(
    options: HierarchyRequestOptions & PagedOptions,
  ): Promise<{ readonly nodes: readonly NodeProps[]; readonly count: number }> {
    const { items, total } = await this.getNodesIterator(options);
    return { nodes: await collect(items), count: total };
  }

  async getNodesCount(options: HierarchyRequestOptions): Promise<number> {
    const { varnix, ...request } = this.toRequest(options);
    return (await this.requests.request(varnix, "getNodesCount", request)) ?? 0;
  }

  /** How the instances of the level below a node look, for filters. */
  async getNodesDescriptor(options: HierarchyRequestOptions): Promise<Descriptor | undefined> {
    const { varnix, ...request } = this.toRequest(options);
    return this.readDescriptor(varnix, this.requests.request(varnix, "getNodesDescriptor", request));
  }

  /** The ways from the root to the nodes of some instances. */
  async getNodePaths(
    options: RulesetRequestOptions & { readonly keys: readonly InstanceKey[] },
  ): Promise<readonly NodePathElementProps[]> {
    const { varnix, ...request } = this.toRequest(options);
    return this.localizer.localize((await this.requests.request(varnix, "getNodePaths", request)) ?? []);
  }

  /** The ways from the root to the nodes whose labels contain a text. */
  async getFilteredNodePaths(
    options: RulesetRequestOptions & { readonly filterText: string },
  ): Promise<readonly NodePathElementProps[]> {
    const { varnix, ...request } = this.toRequest(options);
    return this.localizer.localize((await this.requests.request(varnix, "getFilteredNodePaths", request)) ?? []);
  }

  // Content

  /** The classes that content of some classes comes from. */
  async getContentSources(
    options: RequestOptions & { readonly classes: readonly string[] },
  ): Promise<SelectClassInfo[]> {
    const { varnix, ...request } = this.toRequest(options);
    const { sources = [], classesMap = {} } = (await this.requests.request(varnix, "getContentSources", request)) ?? {};
    return sources.map((source) => SelectClassInfo.fromCompressedJSON(source, classesMap));
  }

  /** How the content of some keys looks; `undefined` when the ruleset says nothing of them. */
  async getContentDescriptor(options: ContentDescriptorRequestOptions): Promise<Descriptor | undefined> {
    const { varnix, ...request } = this.toRequest(options);
    const keys = stripTransientElementKeys(options.keys).toJSON();
    return this.readDescriptor(varnix, this.requests.request(varnix, "getContentDescriptor", { ...request, keys }));
  }

  async getContentSetSize(options: ContentRequestOptions): Promise<number> {
    const { varnix, ...request } = this.toContentRequest(options);
    return (await this.requests.request(varnix, "getContentSetSize", request)) ?? 0;
  }

  /** The records of some keys; `undefined` when the ruleset says nothing of them. */
  async getContentIterator(options: ContentRequestOptions & PagedOptions): Promise<ContentResponse | undefined> {
    const { varnix, ...request } = this.toContentRequest(options);
    let descriptor: Descriptor | undefined;
    const response = await this.stream(options, async (paging) => {
      // Only the first answer brings it.
      const withDescriptor = descriptor === undefined;
      const page = await this.requests.request(varnix, "getPagedContent", { ...request, paging, withDescriptor });
      descriptor ??= Descriptor.fromJSON(this.localizer.localize(page?.descriptor));
      return page;
    });
    if (!descriptor) return undefined;
    const format = await createItemFormatter(descriptor.fields, {
      schemaContext: this.getSchemaContext(varnix),
      unitSystem: request.unitSystem,
      defaultFormats: this.defaultFormats,
    });
    return { ...response, items: readItems(response.items, format), descriptor };
  }

  /** All records of a page. */
  async getContent(options: ContentRequestOptions & PagedOptions): Promise<Content | undefined> {
    return (await this.getContentAndSize(options))?.content;
  }

  /** All records of a page, with the number of those on all pages. */
  async getContentAndSize(
    options: ContentRequestOptions & PagedOptions,
  ): Promise<{ readonly content: Content; readonly size: number } | undefined> {
    const response = await this.getContentIterator(options);
    if (!response) return undefined;
    return { content: new Content(response.descriptor, await collect(response.items)), size: response.total };
  }

  /** The values of a field, those that look the same as one. */
  async getDistinctValuesIterator(
    options: ContentRequestOptions & PagedOptions & { readonly fieldDescriptor: FieldDescriptor },
  ): Promise<AsyncIteratorResponse<DisplayValueGroupProps>> {
    const { varnix, ...request } = this.toContentRequest(options);
    return this.stream(options, (paging) =>
      this.requests.request(varnix, "getPagedDistinctValues", { ...request, paging }),
    );
  }

  /** The keys of the instances behind some content. A second reader goes on where the first one has stopped. */
  async getContentInstanceKeys(
    options: RulesetRequestOptions &
      PagedOptions & { readonly keys: KeySet } & Pick<InstanceKeysRequest, "fieldsFilterExpression">,
  ): Promise<{ readonly total: number; readonly items: () => AsyncIterableIterator<InstanceKey> }> {
    const { varnix, ...request } = this.toRequest(options);
    const keys = stripTransientElementKeys(options.keys).toJSON();
    const { total, items } = await this.stream(options, async (paging) => {
      const page = await this.requests.request(varnix, "getContentInstanceKeys", { ...request, keys, paging });
      return (
        page && {
          total: page.total,
          items: listInstanceKeys(page.items.instanceKeys),
        }
      );
    });
    return { total, items: () => items };
  }

  /**
   * Everything that is known of an element, as a plain object, or as another parser makes it. `undefined` for an element
   * that isn't there.
   */
  async getElementProperties<T = ElementProperties>({
    elementId,
    contentParser = createElementPropertiesBuilder() as (descriptor: Descriptor, item: Item) => T,
    ...options
  }: RequestOptions & {
    readonly elementId: Id64String;
    readonly contentParser?: (descriptor: Descriptor, item: Item) => T;
  }): Promise<T | undefined> {
    const response = await this.getContentIterator({
      ...options,
      descriptor: { displayType: DefaultContentDisplayTypes.PropertyPane, contentFlags: ContentFlags.ShowLabels },
      rulesetOrId: ELEMENT_PROPERTIES_RULESET.id,
      keys: new KeySet({ className: "FundoCore:Element", id: elementId }),
    });
    const first = await response?.items.next();
    return response && first && !first.done ? contentParser(response.descriptor, first.value) : undefined;
  }

  // Labels

  async getDisplayLabelDefinition(
    options: RequestOptions & { readonly key: InstanceKey },
  ): Promise<LabelDefinition | undefined> {
    const { varnix, ...request } = this.toRequest(options);
    return this.localizer.localize(await this.requests.request(varnix, "getDisplayLabelDefinition", request));
  }

  /** One label for each key, in their order. */
  async getDisplayLabelDefinitionsIterator(
    options: RequestOptions & PagedOptions & { readonly keys: readonly InstanceKey[] },
  ): Promise<AsyncIteratorResponse<LabelDefinition>> {
    const { varnix, ...request } = this.toRequest(options);
    return this.stream(options, async ({ start = 0, size = maxItemsOfAnswer }) => {
      const keys = options.keys.slice(start, start + Math.min(size, maxItemsOfAnswer));
      const page = await this.requests.request(varnix, "getPagedDisplayLabelDefinitions", { ...request, keys });
      return page && { items: page.items, total: options.keys.length };
    });
  }

  // What all requests have in common

  /** Adds what the manager knows. Without a backend that keeps variables, requests carry those that were set here. */
  private toRequest<T extends RequestOptions & { readonly rulesetOrId?: Ruleset | string }>(options: T): T {
    const { varnix, rulesetOrId, rulesetVariables = [] } = options;
    startVarnixInitialization(varnix);
    const rulesetId = rulesetOrId && getRulesetId(rulesetOrId);
    const ruleset = typeof rulesetOrId === "string" ? this.rulesetManager.get(rulesetOrId)?.toJSON() : undefined;
    const set = this.ipcHandler || rulesetId === undefined ? [] : this.vars(rulesetId).getAllVariables();
    return {
      locale: this.activeLocale,
      unitSystem: this.activeUnitSystem,
      separators: findSeparators(AppServices.quantityFormatter.getFormatSet()),
      ...options,
      ...(ruleset && { rulesetOrId: ruleset }),
      rulesetVariables: [...rulesetVariables, ...set].map(sortIds),
    };
  }

  private toContentRequest<T extends ContentRequestOptions>(options: T) {
    const { descriptor } = options;
    return {
      ...this.toRequest(options),
      keys: stripTransientElementKeys(options.keys).toJSON(),
      descriptor: descriptor instanceof Descriptor ? descriptor.createDescriptorOverrides() : descriptor,
    };
  }

  private async readDescriptor(
    varnix: VarnixConnection,
    answer: Promise<Parameters<typeof Descriptor.fromJSON>[0]>,
  ): Promise<Descriptor | undefined> {
    try {
      return Descriptor.fromJSON(this.localizer.localize(await answer));
    } finally {
      await ensureVarnixInitialized(varnix);
    }
  }

  /** Brings a long answer piece by piece. */
  private stream<T>(
    { paging }: PagedOptions,
    getPage: (paging: PageOptions) => Promise<{ readonly total: number; readonly items: readonly T[] } | undefined>,
  ): Promise<AsyncIteratorResponse<T>> {
    const getBatch = async (page: PageOptions) => {
      const { total = 0, items = [] } = (await getPage(page)) ?? {};
      return { total, items: this.localizer.localize(items) };
    };
    return new StreamedResponseGenerator({ paging, getBatch }).createAsyncIteratorResponse();
  }

  private handleUpdate(report: UpdateReport): void {
    for (const [varnixKey, rulesets] of Object.entries(report))
      for (const [rulesetId, { content, hierarchy }] of Object.entries(rulesets)) {
        if (content) this.onVarnixContentChanged.raiseEvent({ varnixKey, rulesetId, updateInfo: content });
        if (hierarchy) this.onVarnixHierarchyChanged.raiseEvent({ varnixKey, rulesetId, updateInfo: hierarchy });
      }
  }
}

async function* readItems(
  items: AsyncIterable<Item | MergedItemProps>,
  format = (item: Item): Item => item,
): AsyncGenerator<Item, void, undefined> {
  for await (const item of items) {
    if ("primaryKeys" in item) yield format(item);
    else {
      const { instanceKeys, ...merged } = item;
      yield format({ ...merged, primaryKeys: listInstanceKeys(instanceKeys) });
    }
  }
}

/** Leaves out what exists in views alone: the backend knows nothing of it. */
export function stripTransientElementKeys(keys: KeySet): KeySet {
  if (!keys.hasInstancesOf(TRANSIENT_ELEMENT_CLASSNAME)) return keys;
  return new KeySet().add(keys, (key) => !Key.isInstanceKey(key) || key.className !== TRANSIENT_ELEMENT_CLASSNAME);
}

function sortIds(variable: RulesetVariable): RulesetVariable {
  if (variable.type !== VariableValueTypes.Id64Array) return variable;
  return { ...variable, value: variable.value.toSorted(OrderedId64Iterable.compare) };
}
