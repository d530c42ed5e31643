/** An object that holds resources until it is disposed. */
export interface IDisposable {
  dispose(): void;
}

export function isDisposable(value: unknown): value is IDisposable {
  return typeof value === "object" && value !== null && "dispose" in value && typeof value.dispose === "function";
}
