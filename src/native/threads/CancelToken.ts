/** Tells a task in another thread that it was cancelled. */
export class CancelToken {
  /** Shared with the thread; 1 when cancelled. */
  readonly cell: Int32Array;

  constructor(cell: Int32Array = new Int32Array(new SharedArrayBuffer(4))) {
    this.cell = cell;
  }

  get isCanceled(): boolean {
    return Atomics.load(this.cell, 0) !== 0;
  }

  cancel(): void {
    Atomics.store(this.cell, 0, 1);
  }
}
