import { useEffect, useReducer } from "react";
import { AppServices } from "#frontend/AppServices.ts";
import type { QuantityTypeArg } from "#frontend/quantity/QuantityType.ts";

/** Returns a number that rises whenever the texts of a kind of quantity may have become others. */
export function useFormattingChangeVersion(type: QuantityTypeArg | undefined): number {
  const [version, update] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (type === undefined) return;
    const { quantityFormatter, formatsProvider } = AppServices;
    const key = quantityFormatter.getQuantityTypeKey(type);
    const stopListening = [
      quantityFormatter.onActiveFormattingUnitSystemChanged.addListener(update),
      quantityFormatter.onQuantityFormatsChanged.addListener(({ quantityType }) => {
        if (quantityType.split("|").includes(key)) update();
      }),
      formatsProvider.onFormatsChanged.addListener(({ formatsChanged }) => {
        if (formatsChanged === "all" || formatsChanged.includes(key)) update();
      }),
    ];
    let isListening = true;
    if (!quantityFormatter.isReady) void quantityFormatter.whenInitialized.then(() => isListening && update());
    return () => {
      isListening = false;
      for (const stop of stopListening) stop();
    };
  }, [type]);
  return version;
}
