import { AppServices } from "#frontend/AppServices.ts";

/** Calls back when quantities may be written in another way than before. Returns a function that ends that. */
export function listenToFormats(onChanged: () => void): () => void {
  const { quantityFormatter } = AppServices;
  let unitSystem = quantityFormatter.activeUnitSystem;
  const listeners = [
    quantityFormatter.onActiveFormattingUnitSystemChanged.addListener(() => {
      unitSystem = quantityFormatter.activeUnitSystem;
      onChanged();
    }),
    AppServices.hasFormatsProvider &&
      AppServices.formatsProvider.onFormatsChanged.addListener(() => {
        // The news of another unit system, which changes formats too, is on its way.
        if (unitSystem === quantityFormatter.activeUnitSystem) onChanged();
      }),
  ];
  return () => {
    for (const remove of listeners) if (remove) remove();
  };
}
