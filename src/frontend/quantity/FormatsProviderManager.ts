import { QoEvent } from "#core/events/QoEvent.ts";
import type {
  FormatDefinition,
  FormatsChangedArgs,
  FormatsProvider,
  SyncFormatsProvider,
  UnitSystemKey,
} from "#quantity/format/FormatsProvider.ts";

/** Stands before the formats provider in use, so that users keep one reference when it is replaced. */
export class FormatsProviderManager implements SyncFormatsProvider {
  readonly onFormatsChanged = new QoEvent<(args: FormatsChangedArgs) => void>();
  private provider: FormatsProvider;
  private removeListener: () => void;

  constructor(provider: FormatsProvider) {
    this.provider = provider;
    this.removeListener = this.follow(provider);
  }

  /** Reading it gives the manager, which stays the same. */
  get formatsProvider(): FormatsProvider {
    return this;
  }

  set formatsProvider(provider: FormatsProvider) {
    this.removeListener();
    this.provider = provider;
    this.removeListener = this.follow(provider);
    this.onFormatsChanged.raiseEvent({ formatsChanged: "all" });
  }

  getFormat(name: string, system?: UnitSystemKey, context?: unknown): Promise<FormatDefinition | undefined> {
    return this.provider.getFormat(name, system, context);
  }

  /** `undefined` also when the provider can't answer at once. */
  getFormatSync(name: string, system?: UnitSystemKey, context?: unknown): FormatDefinition | undefined {
    return "getFormatSync" in this.provider
      ? (this.provider as SyncFormatsProvider).getFormatSync(name, system, context)
      : undefined;
  }

  private follow(provider: FormatsProvider): () => void {
    return provider.onFormatsChanged.addListener((args) => this.onFormatsChanged.raiseEvent(args));
  }
}
