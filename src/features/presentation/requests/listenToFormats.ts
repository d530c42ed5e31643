import { AppServices } from "#frontend/AppServices.ts";

/** Calls back when quantities may be written in another way than before. Returns a function that ends that. */
export function listenToFormats(onChanged: () => void): () => void {
  const listeners = [
    AppServices.quantityFormatter.onActiveFormattingUnitSystemChanged.addListener(onChanged),
    AppServices.hasFormatsProvider && AppServices.formatsProvider.onFormatsChanged.addListener(onChanged),
  ];
  return () => {
    for (const remove of listeners) if (remove) remove();
  };
}
