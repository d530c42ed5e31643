import { type ComponentType, type Consumer, createContext, type Provider, useContext } from "react";
import { UiError } from "#ui/kit/foundation/UiError.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";

/**
 * Makes a context that components can't do without. Returns its provider, its consumer, and a hook that takes the
 * component that calls it, for the message when there is no provider around.
 */
export function createContextWithMandatoryProvider<T>(
  contextName: string,
): readonly [Provider<T | undefined>, Consumer<T | undefined>, (consumer: ComponentType<never>) => T] {
  const context = createContext<T | undefined>(undefined);
  context.displayName = contextName;
  // biome-ignore lint/correctness/noComponentHookFactories: each context has its own, made once with it
  const useMandatoryContext = (consumer: ComponentType<never>): T => {
    const value = useContext(context);
    if (value !== undefined) return value;
    throw new UiError(
      UiComponents.loggerCategory("createContextWithMandatoryProvider"),
      `'${consumer.displayName ?? consumer.name}' expects to be wrapped by a '${contextName}' provider.`,
    );
  };
  return [context.Provider, context.Consumer, useMandatoryContext];
}
