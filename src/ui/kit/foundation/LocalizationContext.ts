import { createContext, useContext } from "react";
import type { Localization } from "#localization/Localization.ts";

/** Gives the components below the texts of the app. */
export const LocalizationContext = createContext<Localization | undefined>(undefined);

export function useLocalization(): Localization | undefined {
  return useContext(LocalizationContext);
}
