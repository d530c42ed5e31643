/** Which hosts the product can reach from this machine. */
export interface NetworkReport {
  /** ISO 8601. */
  readonly generatedAt: string;
  readonly domains: readonly {
    readonly host: string;
    /** Why the host can't be reached, in the person's language. */
    readonly issue?: string;
  }[];
  /** All of it in English, for support. */
  readonly text: string;
}
