import type { Localization } from "#localization/Localization.ts";

let localization: Localization | undefined;

/** The kit as a whole: where it finds its texts, and the names under which it logs. */
export const UiCore = {
  localizationNamespace: "UiCore",
  packageName: "ui.kit",

  get initialized(): boolean {
    return localization !== undefined;
  },

  /** Loads the kit's texts. Until then it speaks English. */
  async initialize(source: Localization): Promise<void> {
    await source.registerNamespace(UiCore.localizationNamespace);
    localization = source;
  },

  terminate(): void {
    localization?.unregisterNamespace(UiCore.localizationNamespace);
    localization = undefined;
  },

  /** Translates a key of the kit's namespace. Only once initialized. */
  translate(key: string): string {
    if (!localization) throw new Error("UiCore.translate was called before UiCore.initialize");
    return localization.getLocalizedString(`${UiCore.localizationNamespace}:${key}`);
  },

  /** Returns the log category of a component: its name, or an object of its class. */
  loggerCategory(source: string | object): string {
    return `${UiCore.packageName}.${typeof source === "string" ? source : source.constructor.name}`;
  },
};
