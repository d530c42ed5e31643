import { type IDisposable, isDisposable } from "./dispose.ts";

/** Makes a function disposable: disposing calls it. */
export class FuncDisposable implements IDisposable {
  private readonly action: () => void;

  constructor(action: () => void) {
    this.action = action;
  }

  dispose(): void {
    this.action();
  }
}

/** Disposes what it holds in the order of addition. */
export class DisposableList implements IDisposable {
  private readonly disposables: IDisposable[] = [];

  constructor(disposables: readonly (IDisposable | (() => void))[] = []) {
    for (const disposable of disposables) this.add(disposable);
  }

  add(disposable: IDisposable | (() => void)): void {
    this.disposables.push(isDisposable(disposable) ? disposable : new FuncDisposable(disposable));
  }

  /** Takes out an object that was added as such. */
  remove(disposable: IDisposable): void {
    const index = this.disposables.indexOf(disposable);
    if (index >= 0) this.disposables.splice(index, 1);
  }

  dispose(): void {
    for (const disposable of this.disposables) disposable.dispose();
  }
}
