/**
 * Follows the loading of a schema whose items come after the schema itself.
 * A failure is kept: everybody who waits receives it.
 */
export class SchemaLoadingController {
  #loading?: Promise<void>;
  #isComplete = false;
  #inProgress = false;

  /** Whether the loading ever began: `wait` tells how it ended. */
  get isStarted(): boolean {
    return this.#loading !== undefined;
  }

  get isComplete(): boolean {
    return this.#isComplete;
  }

  get inProgress(): boolean {
    return this.#inProgress;
  }

  /** Takes the promise that settles when the schema is loaded or cannot be. */
  start(loading: Promise<unknown>): void {
    this.#inProgress = true;
    this.#loading = loading.then(
      () => {
        this.#inProgress = false;
        this.#isComplete = true;
      },
      (error) => {
        this.#inProgress = false;
        throw error;
      },
    );
    // It may fail before `wait` is called, which then still reports the failure.
    this.#loading.catch(() => {});
  }

  /** Resolves when the loading ends; at once when it was never started. */
  async wait(): Promise<void> {
    await this.#loading;
  }
}
