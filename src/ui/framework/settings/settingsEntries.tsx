/*
 * Builds the two standard tabs of the settings, one for quantities and one for the user interface.
 * Each function takes the place of its tab as a number and some options, fills in defaults, and
 * returns an entry with the page already made as an element. An application hands these entries to
 * the settings through a provider or straight to a container.
 */
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { unitSystemKeys } from "#frontend/quantity/QuantityTypeDefinition.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import type { SettingsTabEntry } from "#ui/kit/foundation/SettingsManager.ts";
import { SvgMeasure, SvgWindowSettings } from "#ui/kit/icons/icons.tsx";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { QuantityFormatSettingsPage, type QuantityFormatSettingsPageProps } from "./QuantityFormatSettingsPage.tsx";
import { UiSettingsPage, type UiSettingsPageProps } from "./UiSettingsPage.tsx";

const { translate } = frameworkTexts;

/**
 * The two picked options go to the page as they are; the two below get defaults first.
 */
export interface QuantityFormatsSettingsOptions
  extends Pick<QuantityFormatSettingsPageProps, "defaultUnitSystem" | "onUnitSystemChosen"> {
  /** All four unless given. */
  readonly availableUnitSystems?: Iterable<UnitSystemKey>;
  /** Lengths unless given. */
  readonly initialQuantityType?: QuantityType;
}

/** Returns the tab of the settings for units and how numbers are written. */
export function getQuantityFormatsSettingsManagerEntry(
  itemPriority: number,
  {
    availableUnitSystems = unitSystemKeys,
    initialQuantityType = QuantityType.Length,
    ...choices
  }: QuantityFormatsSettingsOptions = {},
): SettingsTabEntry {
  // Texts are translated when this is called, so an entry keeps the language of that moment. The
  // systems are copied into an array because the page needs their number and goes through them
  // more than once; an empty one hides the choice of units.
  return {
    itemPriority,
    tabId: "uifw:Quantity",
    label: translate("settings.quantity-formatting.label"),
    subLabel: translate("settings.quantity-formatting.subLabel"),
    tooltip: translate("settings.quantity-formatting.tooltip"),
    page: (
      <QuantityFormatSettingsPage
        initialQuantityType={initialQuantityType}
        availableUnitSystems={[...availableUnitSystems]}
        settingsManager={UiFramework.settingsManager}
        {...choices}
      />
    ),
    isDisabled: false,
    icon: <SvgMeasure />,
    pageWillHandleCloseRequest: true,
  };
}

/** Returns the tab of the settings for the user interface itself. */
export function getUiSettingsManagerEntry(itemPriority: number, options: UiSettingsPageProps = {}): SettingsTabEntry {
  // Has no `pageWillHandleCloseRequest`, because this page doesn't listen for close requests and
  // has nothing left to save.
  return {
    itemPriority,
    tabId: "uifw:UiStateStorage",
    label: translate("settings.uiSettingsPage.label"),
    tooltip: translate("settings.uiSettingsPage.tooltip"),
    page: <UiSettingsPage {...options} />,
    isDisabled: false,
    icon: <SvgWindowSettings />,
  };
}
