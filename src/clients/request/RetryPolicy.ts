/** Decides which failed requests are sent again, and after which wait. */
export interface RetryPolicy {
  /** How often a request is repeated after its first attempt. */
  readonly maxRetries: number;
  /** `error.response` is absent when no answer came. */
  shouldRetry(failure: { readonly error: unknown }): boolean;
  getSleepDurationInMs(retries: { readonly retriesInvoked: number }): number;
}

const retryConstants = { maxRetries: 3, baseDelayInMs: 300, delayFactor: 3 } as const;

/** Repeats what the service itself or the network has failed at, with waits that grow. */
export class HttpClientRetryPolicy implements RetryPolicy {
  readonly maxRetries: number;
  private readonly backoffAlgorithm: (retriesInvoked: number) => number;

  constructor({
    maxRetries = retryConstants.maxRetries,
    backoffAlgorithm = (retriesInvoked: number) =>
      retryConstants.baseDelayInMs * retryConstants.delayFactor ** retriesInvoked,
  } = {}) {
    this.maxRetries = maxRetries;
    this.backoffAlgorithm = backoffAlgorithm;
  }

  shouldRetry({ error }: { readonly error: unknown }): boolean {
    const status = Object(Object(error).response).status;
    return typeof status !== "number" || status >= 500;
  }

  getSleepDurationInMs({ retriesInvoked }: { readonly retriesInvoked: number }): number {
    return this.backoffAlgorithm(retriesInvoked);
  }
}
