/** A label, icon or flag that may change: it is read again when one of its events comes. */
export type Conditional<T> =
  T | { readonly value: T; readonly syncEventIds: readonly string[]; readonly refresh: () => boolean };

/** Returns what a conditional value is now. */
export function getConditionalValue<T>(conditional: Conditional<T>): T {
  const isConditional = typeof conditional === "object" && conditional !== null && "syncEventIds" in conditional;
  return isConditional ? getConditionalValue(conditional.value as Conditional<T>) : (conditional as T);
}
