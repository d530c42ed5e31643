import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { QuantityFormatter, UnitFormattingSettingsProvider } from "#frontend/quantity/QuantityFormatter.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";

const storageKey = "lumaro:quantityFormats";
/** Keyed by unit system and type of quantity. */
type StoredFormats = { readonly [system in UnitSystemKey]?: Readonly<Record<string, FormatProps>> };

const readFormats = (): StoredFormats => JSON.parse(localStorage.getItem(storageKey) ?? "{}");

/** Keeps the formats that people choose for quantities from one start to the next, and takes over those of other windows. */
export async function rememberFormats(formatter: QuantityFormatter): Promise<void> {
  const provider: UnitFormattingSettingsProvider = {
    async storeFormatOverrides({ typeKey, overrideEntry, unitSystem }) {
      const changes = overrideEntry ?? (unitSystem && { [unitSystem]: undefined });
      const formats: Record<string, object> = { ...readFormats() };
      // JSON leaves out what is undefined.
      for (const [system, format] of Object.entries(changes ?? {}))
        formats[system] = { ...formats[system], [typeKey]: format };
      localStorage.setItem(storageKey, JSON.stringify(formats));
      return true;
    },
    // It is among the preferences.
    storeUnitSystemSetting: async () => true,
    async loadOverrides() {
      const systems = Object.entries(readFormats()) as [UnitSystemKey, Record<string, FormatProps>][];
      await formatter.reinitializeFormatAndParsingsMaps(
        new Map(systems.map(([system, formats]) => [system, new Map(Object.entries(formats))])),
      );
    },
  };
  formatter.settingsProvider = provider;
  addEventListener("storage", ({ key }) => {
    if (key === storageKey) provider.loadOverrides().catch(UnexpectedErrors.handle);
  });
  if (localStorage.getItem(storageKey) !== null) await provider.loadOverrides();
}

/** Lets the backend write texts in models, such as those of drawings, as people want them. */
export function shareFormats(formatter: QuantityFormatter): void {
  const share = () => LumaroIpcApp.ipcCall.setFormatSet(formatter.getFormatSet()).catch(UnexpectedErrors.handle);
  formatter.onQuantityFormatsChanged.addListener(share);
  // It follows each change of the unit system, too.
  formatter.onFormattingReady.addListener(share);
  share();
}
