import { type Context, useContext } from "react";

/** Returns what a context holds. Without a provider around the component this throws, and names what is missing. */
export function useSafeContext<T>(context: Context<T | undefined>): T {
  const value = useContext(context);
  if (value === undefined) throw new Error(`This component must stand in ${context.displayName ?? "its provider"}`);
  return value;
}
