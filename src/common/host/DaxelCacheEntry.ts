/** A model that was opened on this machine. */
export interface VarnixCacheEntry {
  readonly varnixId: string;
  readonly displayName: string;
  readonly description: string;
  /** Paths of the model's local files; `default` is its default briefcase. */
  readonly bimFiles: { readonly default: string };
}

/** A project of which models were opened. */
export interface DaxelCacheEntry {
  readonly daxelId: string;
  readonly displayName: string;
  readonly daxelNumber: string;
  /** Keyed by model id, the one opened last at the end. */
  readonly varnixs: Readonly<Record<string, VarnixCacheEntry>>;
}
