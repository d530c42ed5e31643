/**
 * Follows the loading of a schema whose items come after the schema itself.
 * A failure is kept: everybody who waits receives it.
 */
export class SchemaLoadingController {
  private loading?: Promise<void>;
  private _isComplete = false;
  private _inProgress = false;

  /** Whether the loading ever began: `wait` tells how it ended. */
  get isStarted(): boolean {
    return this.loading !== undefined;
  }

  get isComplete(): boolean {
    return this._isComplete;
  }

  get inProgress(): boolean {
    return this._inProgress;
  }

  /** Takes the promise that settles when the schema is loaded or cannot be. */
  start(loading: Promise<unknown>): void {
    this._inProgress = true;
    this.loading = loading.then(
      () => {
        this._inProgress = false;
        this._isComplete = true;
      },
      (error) => {
        this._inProgress = false;
        throw error;
      },
    );
    // It may fail before `wait` is called, which then still reports the failure.
    this.loading.catch(() => {});
  }

  /** Resolves when the loading ends; at once when it was never started. */
  async wait(): Promise<void> {
    await this.loading;
  }
}
