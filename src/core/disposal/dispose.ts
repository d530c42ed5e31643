/** An object that holds resources until it is disposed. */
export interface IDisposable {
  dispose(): void;
}

/** Disposes the object, if there is one, and returns `undefined`: `this.tree = dispose(this.tree);` */
export function dispose(disposable: IDisposable | undefined): undefined {
  disposable?.dispose();
  return undefined;
}

export function isDisposable(value: unknown): value is IDisposable {
  return typeof value === "object" && value !== null && "dispose" in value && typeof value.dispose === "function";
}
