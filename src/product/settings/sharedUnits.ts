import { UNIT_SYSTEM_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { unitSystems } from "#product/model/unitSystems.ts";
import { getSharedSetting, type SharedSettingsState, useSharedSettings } from "#product/state/useSharedSettings.ts";
import { loadOwnPreferences, useOwnPreferences } from "./preferences.ts";

/** The preference that counts for people who have chosen nothing: that of their project, else of their organisation. */
export function getDefaultUnits(shared: SharedSettingsState): string {
  const name = getSharedSetting(shared, UNIT_SYSTEM_PREFERENCE_NAME);
  return typeof name === "string" && Object.hasOwn(unitSystems, name) ? name : "Metric";
}

/** Sets the units of quantities to those that people choose for themselves, or those of the project that they go to. */
export function followSharedUnits(): void {
  const { quantityFormatter } = VarnixApp;
  const apply = () => {
    const { values } = useOwnPreferences.getState();
    if (!values) return;
    const own = unitSystems[String(values[UNIT_SYSTEM_PREFERENCE_NAME])];
    const wanted = own ?? unitSystems[getDefaultUnits(useSharedSettings.getState())];
    if (wanted !== quantityFormatter.activeUnitSystem)
      quantityFormatter.setActiveUnitSystem(wanted, true).catch(UnexpectedErrors.handle);
  };
  useSharedSettings.subscribe(apply);
  useOwnPreferences.subscribe(apply);
  loadOwnPreferences().catch(UnexpectedErrors.handle);
}
