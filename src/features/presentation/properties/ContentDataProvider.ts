import type { PageOptions } from "#common/presentation/PresentationRequests.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { Logger } from "#core/logging/Logger.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import type { Content } from "#features/presentation/content/Content.ts";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import { findField } from "#features/presentation/content/records/findField.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { listenToFormats } from "#features/presentation/requests/listenToFormats.ts";
import { RulesetRegistrationHelper } from "#features/presentation/requests/RulesetRegistrationHelper.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import { createDiagnosticsOptions, type DiagnosticsProps } from "./createDiagnosticsOptions.ts";
import { MemoizedRequests } from "./MemoizedRequests.ts";

export interface ContentDataProviderProps extends DiagnosticsProps {
  readonly varnix: VarnixConnection;
  /** A ruleset, or the id of one. */
  readonly ruleset: Ruleset | string;
  readonly displayType: string;
}

/** What is out of date. */
export interface CacheInvalidationProps {
  readonly descriptor?: boolean;
  readonly descriptorConfiguration?: boolean;
  readonly content?: boolean;
  readonly size?: boolean;
  /** The texts of values. They come with the content. */
  readonly formatting?: boolean;
}

/** The content of some keys, kept until something changes that shapes it. */
export class ContentDataProvider implements Disposable {
  readonly varnix: VarnixConnection;
  readonly displayType: string;
  /** The size of the pages that the owner asks for. */
  pagingSize: number | undefined;
  private readonly ruleset: RulesetRegistrationHelper;
  private readonly diagnostics: ReturnType<typeof createDiagnosticsOptions>;
  private keySet = new KeySet();
  private readonly listeners: (() => void)[] = [];
  private readonly defaultDescriptor = new MemoizedRequests(() => this.requestDescriptor());
  private readonly configuredDescriptor = new MemoizedRequests(() => this.configureDescriptor());
  private readonly contentAndSize = new MemoizedRequests((paging: PageOptions | undefined) =>
    this.requestContent(paging),
  );

  constructor({ varnix, ruleset, displayType, ...diagnostics }: ContentDataProviderProps) {
    this.varnix = varnix;
    this.displayType = displayType;
    this.ruleset = new RulesetRegistrationHelper(Presentation.presentation.rulesets(), ruleset);
    this.diagnostics = createDiagnosticsOptions(diagnostics);
  }

  [Symbol.dispose](): void {
    for (const remove of this.listeners.splice(0)) remove();
    this.ruleset[Symbol.dispose]();
  }

  get rulesetId(): string {
    return this.ruleset.rulesetId;
  }

  /** What the content is about. */
  get keys(): KeySet {
    return this.keySet;
  }

  set keys(keys: KeySet) {
    this.keySet = keys;
    this.invalidateCache({ descriptor: true, content: true });
  }

  /** How the content looks; `undefined` when the ruleset says nothing of the keys. */
  getContentDescriptor(): Promise<Descriptor | undefined> {
    this.setupListeners();
    return this.configuredDescriptor.get();
  }

  async getContentSetSize(): Promise<number> {
    this.setupListeners();
    return (await this.contentAndSize.get(undefined))?.size ?? 0;
  }

  /** The content of a page, or all of it; `undefined` when there is none. */
  async getContent(pageOptions?: PageOptions): Promise<Content | undefined> {
    if (pageOptions && pageOptions.size !== this.pagingSize)
      Logger.logWarning(
        "Presentation.Components.Content",
        `ContentDataProvider.pagingSize doesn't match pageOptions in ContentDataProvider.getContent call.
        Make sure you set provider's pagingSize to avoid excessive backend requests.`,
      );
    this.setupListeners();
    return (await this.contentAndSize.get(pageOptions))?.content;
  }

  /** The field that a property of the content was made from. */
  async getFieldByPropertyDescription({ name }: PropertyDescription): Promise<Field | undefined> {
    const descriptor = await this.getContentDescriptor();
    return descriptor && findField(descriptor, name);
  }

  /** Forgets what is out of date, so that it is requested again. Subclasses also drop what they have made of it. */
  invalidateCache({ descriptor, descriptorConfiguration, content, size, formatting }: CacheInvalidationProps): void {
    if (descriptor) this.defaultDescriptor.clear();
    if (descriptor || descriptorConfiguration) this.configuredDescriptor.clear();
    // Most texts are written by the backend, so all come again with the content.
    if (content || size || formatting) this.contentAndSize.clear();
  }

  /** Changes the descriptor that the rules give. */
  protected configureContentDescriptor(descriptor: Descriptor): Descriptor {
    return descriptor;
  }

  /** Follows what shapes the content, from the first request on. */
  protected setupListeners(): void {
    if (this.listeners.length > 0) return;
    const { presentation } = Presentation;
    const varnixKey = createVarnixKey(this.varnix);
    const all = { descriptor: true, content: true };
    this.listeners.push(
      presentation.onVarnixContentChanged.addListener((args) => {
        if (args.rulesetId === this.rulesetId && args.varnixKey === varnixKey) this.invalidateCache(all);
      }),
      presentation.rulesets().onRulesetModified.addListener(({ id }) => {
        if (id === this.rulesetId) this.invalidateCache(all);
      }),
      presentation.vars(this.rulesetId).onVariableChanged.addListener(() => this.invalidateCache(all)),
      listenToFormats(() => this.invalidateCache({ formatting: true })),
    );
  }

  private get requestOptions() {
    const { varnix, rulesetId, diagnostics } = this;
    return { varnix, rulesetOrId: rulesetId, ...(diagnostics && { diagnostics }) };
  }

  private async configureDescriptor(): Promise<Descriptor | undefined> {
    const descriptor = await this.defaultDescriptor.get();
    return descriptor && this.configureContentDescriptor(descriptor);
  }

  private async requestDescriptor(): Promise<Descriptor | undefined> {
    if (this.keySet.isEmpty) return undefined;
    const { displayType, keys } = this;
    return Presentation.presentation.getContentDescriptor({ ...this.requestOptions, displayType, keys });
  }

  private async requestContent(paging: PageOptions | undefined) {
    if (this.keySet.isEmpty) return undefined;
    const { displayType, keys } = this;
    const options = { ...this.requestOptions, keys, descriptor: { displayType } };
    return Presentation.presentation.getContentAndSize({ ...options, ...(paging && { paging }) });
  }
}
