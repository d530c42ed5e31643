/*
 * Lets people choose a unit system and adjust how each type of quantity is written. The formats
 * live in `VarnixApp.quantityFormatter`, not in the page: handlers write to it, its events arrive
 * through `subscribe`, and React reads the new state back. `NumbersSetting` follows each change
 * with `alignSeparators`, so that separators chosen for one type reach the others. `Examples`
 * needs specs of systems that may not be in use, so it gets its texts asynchronously for each
 * tile.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { getSeparators, replaceSeparators } from "#quantity/format/Separators.ts";
import type { SettingsManager } from "#ui/kit/foundation/SettingsManager.ts";
import {
  useSaveBeforeActivatingNewSettingsTab,
  useSaveBeforeClosingSettingsContainer,
} from "#ui/kit/foundation/SettingsManager.ts";
import { RadioTile, RadioTileGroup } from "#ui/kit/input/Checkbox.tsx";
import { Select } from "#ui/kit/input/Select.tsx";
import { FormatPanel } from "#ui/property/quantity/format/FormatPanel.tsx";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { SettingsItem } from "./SettingsItem.tsx";

const { Length, Area, Volume, Angle, Coordinate, Stationing, LengthSurvey, LengthEngineering, LatLong } = QuantityType;

/** What people choose formats for, each with a value in its own unit that shows many digits. */
const quantities = [
  [Length, "length", 7.123456],
  [Area, "area", 15.456789],
  [Volume, "volume", 24.234567],
  [Angle, "angle", 0.5234567],
  [Coordinate, "coordinate", 1234.567891],
  [Stationing, "stationing", 1234.567891],
  [LengthSurvey, "lengthSurvey", 7.123456],
  [LengthEngineering, "lengthEngineering", 7.123456],
  [LatLong, "latLong", 0.9123456],
] as const;

/** The names by which people look for the settings of numbers. */
const settingNames = ["precision", "decimalSeparator", "sign", "showUnit"] as const;

/**
 * The system in use comes from the formatter, not from these props; `defaultUnitSystem` only
 * decides whether a way back is offered.
 */
export interface QuantityFormatSettingsPageProps {
  readonly initialQuantityType: QuantityType;
  /** Without any, people don't choose one. */
  readonly availableUnitSystems: readonly UnitSystemKey[];
  readonly settingsManager: SettingsManager;
  /** Shown as changed while another one is in use, with a way back. */
  readonly defaultUnitSystem?: UnitSystemKey;
  /** What else is to be said of the unit system, such as who has chosen the default. */
  readonly unitSystemNote?: string;
  /** Called when people choose another one. The page doesn't remember it. */
  readonly onUnitSystemChosen?: (unitSystem: UnitSystemKey) => void;
}

/**
 * Stands outside the components so that it stays the same function: `useSyncExternalStore`
 * subscribes anew whenever it gets a different one.
 */
const subscribe = (onChange: () => void) => {
  const { quantityFormatter } = VarnixApp;
  // A spec can change with the unit system, with an override, or when formatting becomes ready, so
  // one listener hears all three. React compares snapshots, so an event that leaves a value as it
  // was causes no new rendering.
  const removals = [
    quantityFormatter.onActiveFormattingUnitSystemChanged.addListener(onChange),
    quantityFormatter.onQuantityFormatsChanged.addListener(onChange),
    quantityFormatter.onFormattingReady.addListener(onChange),
  ];
  return () => {
    for (const remove of removals) remove();
  };
};

/** In which units people read and type, and how finely. Each change counts at once, so that nothing waits to be saved. */
export function QuantityFormatSettingsPage({
  initialQuantityType,
  availableUnitSystems,
  settingsManager,
  defaultUnitSystem,
  unitSystemNote,
  onUnitSystemChosen,
}: QuantityFormatSettingsPageProps) {
  const { translate } = useTranslation();
  // The tab of this page is entered with `pageWillHandleCloseRequest`, so the page has to answer.
  // Nothing waits to be saved, so this and the next hook let the request go ahead at once.
  useSaveBeforeClosingSettingsContainer(settingsManager, (close, args) => close(args));
  useSaveBeforeActivatingNewSettingsTab(settingsManager, (showTab, tabId) => showTab(tabId));
  const { quantityFormatter } = VarnixApp;
  const unitSystem = useSyncExternalStore(subscribe, () => quantityFormatter.activeUnitSystem);
  // The callback runs right away and doesn't wait for the switch, so it is called even if the
  // switch fails later. The checked tile follows the formatter, not the click.
  const choose = (system: UnitSystemKey) => {
    quantityFormatter.setActiveUnitSystem(system, true).catch(UnexpectedErrors.handle);
    onUnitSystemChosen?.(system);
  };
  return (
    <div className="uifw-settings-page">
      {availableUnitSystems.length > 0 && (
        <SettingsItem
          title={translate("settings.quantity-formatting.unitSystem")}
          description={translate("settings.quantity-formatting.unitSystemDescription")}
          keywords={availableUnitSystems.map((system) => translate(`settings.quantity-formatting.systems.${system}`))}
          onReset={defaultUnitSystem && defaultUnitSystem !== unitSystem ? () => choose(defaultUnitSystem) : undefined}
          settingUi={
            <>
              <RadioTileGroup aria-label={translate("settings.quantity-formatting.unitSystem")}>
                {availableUnitSystems.map((system) => (
                  <RadioTile
                    key={system}
                    name="uifw-unit-system"
                    label={translate(`settings.quantity-formatting.systems.${system}`)}
                    description={<Examples system={system} />}
                    checked={system === unitSystem}
                    onChange={() => choose(system)}
                  />
                ))}
              </RadioTileGroup>
              {unitSystemNote && <p className="uifw-settings-note">{unitSystemNote}</p>}
            </>
          }
        />
      )}
      <NumbersSetting initialQuantityType={initialQuantityType} />
    </div>
  );
}

/** How a system writes a length and an area. */
function Examples({ system }: { readonly system: UnitSystemKey }): ReactNode {
  // Empty until the first texts arrive, so a tile shows no examples at first. When the system
  // changes, the old texts stay until the new ones replace them.
  const [texts, setTexts] = useState<readonly string[]>([]);
  useEffect(() => {
    // Belongs to one run of the effect. Without it, a slow answer for an earlier system could
    // overwrite the texts of the present one, or arrive after the tile is gone.
    let isWanted = true;
    const { quantityFormatter } = VarnixApp;
    // Skips the name in the middle of the tuple: only the type and the sample value matter here.
    const write = ([type, , value]: (typeof quantities)[number]) =>
      quantityFormatter
        .getFormatterSpecByQuantityTypeAndSystem(type, system)
        .then((spec) => quantityFormatter.formatQuantity(value, spec));
    // The first two entries are the length 7.123456 and the area 15.456789, so reordering
    // `quantities` changes what the tiles show. If either fails, neither is shown and the error is
    // handled.
    Promise.all(quantities.slice(0, 2).map(write)).then(
      (written) => isWanted && setTexts(written),
      UnexpectedErrors.handle,
    );
    return () => {
      isWanted = false;
    };
  }, [system]);
  return texts.map((text) => (
    <span key={text} className="uifw-settings-examples">
      {text}
    </span>
  ));
}

/** Gives all types the separators of one: nobody wants to read a comma in lengths and a point in areas. */
async function alignSeparators(quantityType: QuantityType): Promise<void> {
  const { quantityFormatter } = VarnixApp;
  // Read after the change has landed, so these are already the new props. Without any there is
  // nothing to copy, and the other types stay as they are.
  const changed = quantityFormatter.getFormatPropsByQuantityType(quantityType);
  if (!changed) return;
  const separators = getSeparators(changed);
  for (const [type] of quantities) {
    const props = quantityFormatter.getFormatPropsByQuantityType(type);
    // Compares the contents, as two separator objects needn't be the same object. Types that
    // already agree get no needless override. After a comma is chosen for lengths, areas with a
    // point are rewritten, while lengths match themselves and are skipped. Only the separators are
    // replaced; precision, sign and units stay with each type.
    if (props && JSON.stringify(getSeparators(props)) !== JSON.stringify(separators))
      await quantityFormatter.setOverrideFormat(type, replaceSeparators(props, separators));
  }
}

/** How the quantities of a type are written in the unit system in use. */
function NumbersSetting({ initialQuantityType }: { readonly initialQuantityType: QuantityType }) {
  const { translate } = useTranslation();
  const components = UiVarnixComponents.useTranslation();
  // The prop only gives the starting choice; after that the select decides.
  const [quantityType, setQuantityType] = useState(initialQuantityType);
  const { quantityFormatter } = VarnixApp;
  // The snapshot closes over `quantityType`, so choosing another type finds its spec in the same
  // rendering. It is undefined while there is no spec, and then neither the sample nor the panel
  // shows.
  const spec = useSyncExternalStore(subscribe, () => quantityFormatter.findFormatterSpecByQuantityType(quantityType));
  // A type that isn't in `quantities` has no sample value and is shown with 0.
  const value = quantities.find(([type]) => type === quantityType)?.[2] ?? 0;
  // Waits for the change before aligning, because `alignSeparators` reads the stored format. The
  // one `catch` at the end covers both steps.
  const finish = (change: Promise<void>) => {
    change.then(() => alignSeparators(quantityType)).catch(UnexpectedErrors.handle);
  };
  const change = (formatProps: FormatProps) => finish(quantityFormatter.setOverrideFormat(quantityType, formatProps));
  // Resetting aligns, too: once the override is gone, the separators of the default format spread
  // to the other types.
  const reset = () => finish(quantityFormatter.clearOverrideFormats(quantityType));
  return (
    <SettingsItem
      title={translate("settings.quantity-formatting.numbers")}
      description={translate("settings.quantity-formatting.numbersDescription")}
      keywords={[
        ...quantities.map(([, name]) => translate(`settings.quantity-formatting.types.${name}`)),
        ...settingNames.map((name) => components.translate(`QuantityFormat.labels.${name}`)),
      ]}
      onReset={quantityFormatter.hasActiveOverride(quantityType, true) ? reset : undefined}
      settingUi={
        <>
          <div className="uifw-settings-line">
            <Select
              options={quantities.map(([type, name]) => ({
                value: type,
                label: translate(`settings.quantity-formatting.types.${name}`),
              }))}
              value={quantityType}
              onChange={setQuantityType}
              triggerProps={{ "aria-label": translate("settings.quantity-formatting.type") }}
            />
            <output>{spec && quantityFormatter.formatQuantity(value, spec)}</output>
          </div>
          {spec && <FormatPanel formatProps={spec.format.toJSON()} onChange={change} />}
        </>
      }
    />
  );
}
