import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { Format } from "#quantity/format/Format.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type {
  FormatSet,
  FormatsChangedArgs,
  FormatsProvider,
  UnitSystemKey,
} from "#quantity/format/FormatsProvider.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { FormattingReadyCollector } from "#quantity/format/FormattingReadyCollector.ts";
import { replaceSeparators, type Separators } from "#quantity/format/Separators.ts";
import { ParseError, type ParseResult } from "#quantity/parse/ParseResult.ts";
import { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import { BasicUnitsProvider } from "#quantity/units/BasicUnitsProvider.ts";
import type { UnitConversionProps } from "#quantity/units/UnitConversionProps.ts";
import type { UnitProps } from "#quantity/units/UnitProps.ts";
import type { UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import { AlternateUnitLabelsRegistry, getDefaultAlternateUnitLabels } from "./AlternateUnitLabelsRegistry.ts";
import { FormatSpecRegistry, type FormattingSpecEntry } from "./FormatSpecRegistry.ts";
import { getQuantityTypeKey, QuantityType, type QuantityTypeArg, type QuantityTypeKey } from "./QuantityType.ts";
import { findKindsOfQuantityType, type QuantityTypeDefinition, unitSystemKeys } from "./QuantityTypeDefinition.ts";

const loggerCategory = `${FrontendLoggerCategory.Package}.quantityFormatter`;

/** Formats that replace the usual ones in some unit systems. */
export type OverrideFormatEntry = { readonly [system in UnitSystemKey]?: FormatProps };

/** Keeps a user's unit system and formats from one start to the next. */
export interface UnitFormattingSettingsProvider {
  /** Without an entry, the override of `unitSystem` is to be forgotten. */
  storeFormatOverrides(args: {
    readonly typeKey: QuantityTypeKey;
    readonly overrideEntry?: OverrideFormatEntry;
    readonly unitSystem?: UnitSystemKey;
  }): Promise<boolean>;
  storeUnitSystemSetting(args: { readonly system: UnitSystemKey }): Promise<boolean>;
  /** Ends by calling `reinitializeFormatAndParsingsMaps`. */
  loadOverrides(): Promise<void>;
}

export interface QuantityFormatsChangedArgs {
  /** The key of a type, or several with "|" between them. */
  readonly quantityType: string;
}

/** A value and what it is. */
export interface FormatQuantityArgs<Value> {
  readonly value: Value;
  /** The unit that the value is in, or is wanted in: "Units.M". */
  readonly valueUnitName: string;
  readonly kindOfQuantityName: string;
}

export interface CreateSpecArgs {
  readonly persistenceUnitName: string;
  readonly formatProps: FormatProps;
  readonly formatName?: string;
}

/** The specs of a kind of quantity, as they are at any time; `undefined` until they are there. */
export interface FormatSpecHandle {
  readonly formatterSpec: FormatterSpec | undefined;
  readonly parserSpec: ParserSpec | undefined;
}

/** Why specs are out of date. */
interface ReloadIntent {
  /** What changed, for formats that a provider gives. */
  readonly formatsChanged?: FormatsChangedArgs;
  readonly announcesUnitSystem?: boolean;
}

/**
 * Writes and reads quantities in the unit system that people have chosen. It holds a ready spec for each type, so that
 * writing a value asks nobody:
 *
 *     const spec = formatter.findFormatterSpecByQuantityType(QuantityType.Length);
 *     const text = spec ? formatter.formatQuantity(12.5, spec) : "";
 */
export class QuantityFormatter implements IDisposable {
  static readonly unitSystemKeys = unitSystemKeys;

  /** Raised once the specs of another unit system are ready. */
  readonly onActiveFormattingUnitSystemChanged = new QoUiEvent<{ readonly system: UnitSystemKey }>();
  readonly onQuantityFormatsChanged = new QoUiEvent<QuantityFormatsChangedArgs>();
  readonly onUnitsProviderChanged = new QoUiEvent();
  /** Raised before specs count as ready. Listeners add the work that has to be finished first. */
  readonly onBeforeFormattingReady = new QoEvent<(collector: FormattingReadyCollector) => void>();
  readonly onFormattingReady = new QoUiEvent();
  /** Raised when tools should start again, as they hold values in the units of before. */
  readonly onToolRestartWanted = new QoUiEvent();

  readonly quantityTypesRegistry = new Map<QuantityTypeKey, QuantityTypeDefinition>();
  readonly alternateUnitLabelsProvider = new AlternateUnitLabelsRegistry(getDefaultAlternateUnitLabels());
  /** Resolves when specs are ready for the first time. */
  readonly whenInitialized: Promise<void>;
  settingsProvider: UnitFormattingSettingsProvider | undefined;
  private readonly resolveInitialized: () => void;
  private readonly formatsProvider: FormatsProvider | undefined;
  private readonly localSeparators: Separators | undefined;
  private readonly removeFormatsListener: (() => void) | undefined;
  private readonly formatterSpecs = new Map<QuantityTypeKey, FormatterSpec>();
  private readonly parserSpecs = new Map<QuantityTypeKey, ParserSpec>();
  private readonly overrides = new Map<UnitSystemKey, Map<QuantityTypeKey, FormatProps>>();
  private readonly specRegistry = new FormatSpecRegistry(async (formatProps, persistenceUnitName) => ({
    formatterSpec: await this.createFormatterSpec({ formatProps, persistenceUnitName }),
    parserSpec: await this.createParserSpec({ formatProps, persistenceUnitName }),
  }));
  /** Kinds of quantity with the units that values are kept in, for which handles have no specs yet. */
  private readonly awaitedSpecs = new Map<string, readonly [kindOfQuantity: string, persistenceUnit: string]>();
  private _activeUnitSystem: UnitSystemKey = "imperial";
  private readonly internalUnits: UnitsProvider = new BasicUnitsProvider();
  private _unitsProvider = this.internalUnits;
  private _isReady = false;
  private hasStandardTypes = false;
  private announcesUnitSystem = false;
  /** Reloads run one after the other. */
  private lastReload: Promise<void> = Promise.resolve();
  private pendingReloads = 0;

  /** True means "metric", false "imperial". `localSeparators` count where people have chosen none. */
  constructor(
    showMetricOrUnitSystem?: boolean | UnitSystemKey,
    formatsProvider?: FormatsProvider,
    localSeparators?: Separators,
  ) {
    if (typeof showMetricOrUnitSystem === "boolean")
      this._activeUnitSystem = showMetricOrUnitSystem ? "metric" : "imperial";
    else if (showMetricOrUnitSystem) this._activeUnitSystem = showMetricOrUnitSystem;
    const { promise, resolve } = Promise.withResolvers<void>();
    this.whenInitialized = promise;
    this.resolveInitialized = resolve;
    this.formatsProvider = formatsProvider;
    this.localSeparators = localSeparators;
    this.removeFormatsListener = formatsProvider?.onFormatsChanged.addListener((formatsChanged) => {
      this.scheduleReload({ formatsChanged }).catch((error: unknown) => Logger.logError(loggerCategory, error));
    });
  }

  /** Registers the built-in types and makes their specs. */
  async onInitialized(): Promise<void> {
    const { createStandardQuantityTypes } = await import("./createStandardQuantityTypes.ts");
    for (const definition of await createStandardQuantityTypes())
      if (!this.quantityTypesRegistry.has(definition.key)) this.quantityTypesRegistry.set(definition.key, definition);
    this.hasStandardTypes = true;
    await this.scheduleReload({});
  }

  dispose(): void {
    this.removeFormatsListener?.();
  }

  /** Whether all specs are there. */
  get isReady(): boolean {
    return this._isReady;
  }

  // Unit systems

  get activeUnitSystem(): UnitSystemKey {
    return this._activeUnitSystem;
  }

  /** True means "imperial", false "metric": the other way round than in the constructor. */
  async setActiveUnitSystem(isImperialOrUnitSystem: boolean | UnitSystemKey, restartActiveTool = false): Promise<void> {
    let system = isImperialOrUnitSystem;
    if (typeof system === "boolean") system = system ? "imperial" : "metric";
    if (system === this._activeUnitSystem) return;
    this._activeUnitSystem = system;
    await this.scheduleReload({ announcesUnitSystem: true });
    await this.settingsProvider?.storeUnitSystemSetting({ system });
    if (restartActiveTool) this.onToolRestartWanted.emit();
  }

  /** Finds the unit system that a setting names, in any case. */
  getUnitSystemFromString(inputSystem: string, fallback: UnitSystemKey = "imperial"): UnitSystemKey {
    return unitSystemsByName[inputSystem.toLowerCase()] ?? fallback;
  }

  // Types

  getQuantityTypeKey(type: QuantityTypeArg): QuantityTypeKey {
    return getQuantityTypeKey(type);
  }

  /** Returns whether the type was registered: a known one is only replaced if asked. */
  async registerQuantityType(entry: QuantityTypeDefinition, replace = false): Promise<boolean> {
    if (this.quantityTypesRegistry.has(entry.key) && !replace) return false;
    this.quantityTypesRegistry.set(entry.key, entry);
    await this.settingsProvider?.loadOverrides();
    await this.loadSpecsOrDefaults(
      entry,
      this._activeUnitSystem,
      this.getEffectiveProps(entry, this._activeUnitSystem),
    );
    return true;
  }

  /** The format of a type in a unit system; `undefined` for a type that isn't registered. */
  getFormatPropsByQuantityType(
    quantityType: QuantityTypeArg,
    system: UnitSystemKey = this._activeUnitSystem,
    ignoreOverrides = false,
  ): FormatProps | undefined {
    const definition = this.quantityTypesRegistry.get(getQuantityTypeKey(quantityType));
    return definition && this.getEffectiveProps(definition, system, ignoreOverrides);
  }

  private getEffectiveProps(
    definition: QuantityTypeDefinition,
    system: UnitSystemKey,
    ignoreOverrides = false,
  ): FormatProps {
    const override = ignoreOverrides ? undefined : this.overrides.get(system)?.get(definition.key);
    if (override) return this.completeOverride(override);
    const props = definition.getDefaultFormatPropsBySystem(system);
    return this.localSeparators ? replaceSeparators(props, this.localSeparators) : props;
  }

  /** Adds the separators of the user's language to a format that says nothing of them. */
  private completeOverride(props: FormatProps): FormatProps {
    if (!this.localSeparators || props.decimalSeparator !== undefined) return props;
    const { decimalSeparator, thousandSeparator } = this.localSeparators;
    return { ...props, decimalSeparator, thousandSeparator };
  }

  // Specs

  /** The spec of a type in the active unit system; `undefined` until it is ready. */
  findFormatterSpecByQuantityType(type: QuantityTypeArg): FormatterSpec | undefined {
    return this.formatterSpecs.get(getQuantityTypeKey(type));
  }

  findParserSpecByQuantityType(type: QuantityTypeArg): ParserSpec | undefined {
    return this.parserSpecs.get(getQuantityTypeKey(type));
  }

  async getFormatterSpecByQuantityTypeAndSystem(
    type: QuantityTypeArg,
    system: UnitSystemKey = this._activeUnitSystem,
  ): Promise<FormatterSpec> {
    const known = system === this._activeUnitSystem && this.findFormatterSpecByQuantityType(type);
    if (known) return known;
    const definition = this.expectDefinition(type);
    return definition.generateFormatterSpec(this.getEffectiveProps(definition, system), this._unitsProvider);
  }

  async getParserSpecByQuantityTypeAndSystem(
    type: QuantityTypeArg,
    system: UnitSystemKey = this._activeUnitSystem,
  ): Promise<ParserSpec> {
    const known = system === this._activeUnitSystem && this.findParserSpecByQuantityType(type);
    if (known) return known;
    const definition = this.expectDefinition(type);
    const props = this.getEffectiveProps(definition, system);
    return definition.generateParserSpec(props, this._unitsProvider, this.alternateUnitLabelsProvider);
  }

  async generateFormatterSpecByType(type: QuantityTypeArg, formatProps: FormatProps): Promise<FormatterSpec> {
    const definition = this.quantityTypesRegistry.get(getQuantityTypeKey(type));
    if (definition) return definition.generateFormatterSpec(formatProps, this._unitsProvider);
    throw new Error(`Unable to generate FormatSpec for QuantityType ${type}`);
  }

  private expectDefinition(type: QuantityTypeArg): QuantityTypeDefinition {
    const quantityKey = getQuantityTypeKey(type);
    const definition = this.quantityTypesRegistry.get(quantityKey);
    if (definition) return definition;
    throw new Error(`Unable to find registered quantity type with key ${quantityKey}`);
  }

  async createFormatterSpec(args: CreateSpecArgs): Promise<FormatterSpec> {
    const { format, unit } = await this.createFormat(args);
    return FormatterSpec.create(`${format.name}_format_spec`, format, this._unitsProvider, unit);
  }

  async createParserSpec(args: CreateSpecArgs): Promise<ParserSpec> {
    const { format, unit } = await this.createFormat(args);
    return ParserSpec.create(format, this._unitsProvider, unit, this.alternateUnitLabelsProvider);
  }

  private async createFormat({ persistenceUnitName, formatProps, formatName = "temp" }: CreateSpecArgs) {
    const unit = await this._unitsProvider.findUnitByName(persistenceUnitName);
    if (!unit.isValid) throw new Error(`Unknown unit "${persistenceUnitName}"`);
    return { unit, format: await Format.createFromJSON(formatName, this._unitsProvider, formatProps) };
  }

  // Specs of kinds of quantity

  /** The specs of a kind of quantity in use, by the units that values are kept in. */
  getSpecsByName(
    name: string,
    { system = this._activeUnitSystem }: { readonly system?: UnitSystemKey } = {},
  ): Map<string, FormattingSpecEntry> | undefined {
    return this.specRegistry.findByName(name, system);
  }

  /** Makes the specs of a kind of quantity, and keeps them as its formats change. */
  async addFormattingSpecsToRegistry(
    name: string,
    persistenceUnitName: string,
    formatProps?: FormatProps,
    system?: UnitSystemKey,
  ): Promise<void> {
    for (const key of system ? [system] : unitSystemKeys) {
      const props = formatProps ?? (await this.formatsProvider?.getFormat(name, key));
      if (props) await this.specRegistry.add(name, persistenceUnitName, props, key);
    }
  }

  /** Starts making the specs of a kind of quantity. The returned handle has them as soon as they are there. */
  getFormatSpecHandle(kindOfQuantityName: string, persistenceUnitName: string): FormatSpecHandle {
    const find = () => this.specRegistry.find(kindOfQuantityName, persistenceUnitName, this._activeUnitSystem);
    if (!find()) {
      this.awaitedSpecs.set(`${kindOfQuantityName} ${persistenceUnitName}`, [kindOfQuantityName, persistenceUnitName]);
      this.addAwaitedSpecs().catch((error: unknown) => Logger.logError(loggerCategory, error));
    }
    return {
      get formatterSpec() {
        return find()?.formatterSpec;
      },
      get parserSpec() {
        return find()?.parserSpec;
      },
    };
  }

  /** Makes the specs that handles wait for, as far as their formats are known by now. */
  private async addAwaitedSpecs(): Promise<void> {
    for (const [key, [kindOfQuantity, persistenceUnit]] of this.awaitedSpecs) {
      try {
        await this.addFormattingSpecsToRegistry(kindOfQuantity, persistenceUnit);
      } catch (error) {
        Logger.logWarning(loggerCategory, Logger.getExceptionMessage(error), { kindOfQuantity, persistenceUnit });
      }
      if (this.specRegistry.find(kindOfQuantity, persistenceUnit, this._activeUnitSystem))
        this.awaitedSpecs.delete(key);
    }
  }

  // Writing and reading

  formatQuantity(magnitude: number, formatterSpec: FormatterSpec): string {
    return formatterSpec.applyFormatting(magnitude);
  }

  /** A kind of quantity without a format gives the plain number. */
  async formatQuantityAsync(args: FormatQuantityArgs<number>): Promise<string> {
    const { value, valueUnitName, kindOfQuantityName } = args;
    const formatProps = await this.formatsProvider?.getFormat(kindOfQuantityName, this._activeUnitSystem);
    if (!formatProps) return String(value);
    const spec = await this.createFormatterSpec({ persistenceUnitName: valueUnitName, formatProps });
    return this.formatQuantity(value, spec);
  }

  async parseToQuantityValueAsync(args: FormatQuantityArgs<string>): Promise<ParseResult> {
    const { value, valueUnitName, kindOfQuantityName } = args;
    const formatProps = await this.formatsProvider?.getFormat(kindOfQuantityName, this._activeUnitSystem);
    if (!formatProps) return { ok: false, error: ParseError.InvalidParserSpec };
    const spec = await this.createParserSpec({ persistenceUnitName: valueUnitName, formatProps });
    return spec.parseToQuantityValue(value);
  }

  /** A conversion that can't be resolved is logged, and returned as it is. */
  async getConversion(fromUnit: UnitProps, toUnit: UnitProps): Promise<UnitConversionProps> {
    const conversion = await this._unitsProvider.getConversion(fromUnit, toUnit);
    if (conversion.error)
      Logger.logWarning(
        loggerCategory,
        `Unit conversion from "${fromUnit.name}" to "${toUnit.name}" could not be resolved.`,
      );
    return conversion;
  }

  // Formats of the user's own

  /** Replaces the format of a type in the active unit system. */
  async setOverrideFormat(type: QuantityTypeArg, overrideFormat: FormatProps): Promise<void> {
    await this.setOverrideFormatsByQuantityTypeKey(getQuantityTypeKey(type), {
      [this._activeUnitSystem]: overrideFormat,
    });
  }

  /** Rejects for a format that can't be used, and leaves the one before. */
  async setOverrideFormatsByQuantityTypeKey(
    typeKey: QuantityTypeKey,
    overrideEntry: OverrideFormatEntry,
  ): Promise<void> {
    const definition = this.quantityTypesRegistry.get(typeKey);
    for (const system of unitSystemKeys) {
      const props = overrideEntry[system];
      if (props) await definition?.generateFormatterSpec(props, this._unitsProvider);
    }
    for (const system of unitSystemKeys) {
      const props = overrideEntry[system];
      if (!props) continue;
      const overrides = this.overrides.get(system) ?? new Map<QuantityTypeKey, FormatProps>();
      this.overrides.set(system, overrides);
      overrides.set(typeKey, props);
    }
    await this.settingsProvider?.storeFormatOverrides({ typeKey, overrideEntry });
    if (!definition || !overrideEntry[this._activeUnitSystem]) return;
    await this.loadSpecs(definition, this.getEffectiveProps(definition, this._activeUnitSystem));
    this.onQuantityFormatsChanged.emit({ quantityType: typeKey });
  }

  /** Restores the format of a type in the active unit system. */
  async clearOverrideFormats(type: QuantityTypeArg): Promise<void> {
    await this.clearOverrideFormatsByQuantityTypeKey(getQuantityTypeKey(type));
  }

  async clearOverrideFormatsByQuantityTypeKey(typeKey: QuantityTypeKey): Promise<void> {
    if (this.overrides.get(this._activeUnitSystem)?.has(typeKey)) await this.clearOverrides([typeKey]);
  }

  /** Restores the formats of all types in the active unit system. */
  async clearAllOverrideFormats(): Promise<void> {
    const typeKeys = [...(this.overrides.get(this._activeUnitSystem)?.keys() ?? [])];
    if (typeKeys.length > 0) await this.clearOverrides(typeKeys);
  }

  private async clearOverrides(typeKeys: readonly QuantityTypeKey[]): Promise<void> {
    const unitSystem = this._activeUnitSystem;
    for (const typeKey of typeKeys) this.overrides.get(unitSystem)?.delete(typeKey);
    await Promise.all(typeKeys.map((typeKey) => this.settingsProvider?.storeFormatOverrides({ typeKey, unitSystem })));
    await Promise.all(
      typeKeys.map(async (typeKey) => {
        const definition = this.quantityTypesRegistry.get(typeKey);
        if (definition) await this.loadSpecs(definition, this.getEffectiveProps(definition, unitSystem));
      }),
    );
    this.onQuantityFormatsChanged.emit({ quantityType: typeKeys.join("|") });
  }

  /**
   * The formats that people have chosen themselves in the active unit system, by kind of quantity. That of lengths is there
   * too where the user's language has separators of its own: they count for all formats of models.
   */
  getFormatSet(): FormatSet {
    const formats: FormatSet["formats"] = {};
    const length = this.localSeparators && this.getFormatPropsByQuantityType(QuantityType.Length);
    if (length)
      for (const kindOfQuantity of findKindsOfQuantityType(getQuantityTypeKey(QuantityType.Length)))
        formats[kindOfQuantity] = length;
    for (const [typeKey, props] of this.overrides.get(this._activeUnitSystem) ?? [])
      for (const kindOfQuantity of findKindsOfQuantityType(typeKey))
        formats[kindOfQuantity] = this.completeOverride(props);
    return { formats, unitSystem: this._activeUnitSystem };
  }

  hasActiveOverride(type: QuantityTypeArg, checkOnlyActiveUnitSystem = false): boolean {
    const key = getQuantityTypeKey(type);
    const systems = checkOnlyActiveUnitSystem ? [this._activeUnitSystem] : unitSystemKeys;
    return systems.some((system) => this.overrides.get(system)?.has(key));
  }

  /** Takes over what a settings provider has loaded. */
  async reinitializeFormatAndParsingsMaps(
    overrideFormatPropsByUnitSystem: ReadonlyMap<UnitSystemKey, ReadonlyMap<QuantityTypeKey, FormatProps>>,
    unitSystemKey?: UnitSystemKey,
    fireUnitSystemChanged = false,
    startDefaultTool = false,
  ): Promise<void> {
    this.overrides.clear();
    for (const [system, overrides] of overrideFormatPropsByUnitSystem) this.overrides.set(system, new Map(overrides));
    if (unitSystemKey) this._activeUnitSystem = unitSystemKey;
    await this.scheduleReload({ announcesUnitSystem: fireUnitSystemChanged });
    if (startDefaultTool) this.onToolRestartWanted.emit();
  }

  // Units

  get unitsProvider(): UnitsProvider {
    return this._unitsProvider;
  }

  /** Takes units from somewhere else. If that fails, the built-in ones count again. */
  async setUnitsProvider(unitsProvider: UnitsProvider): Promise<void> {
    this._unitsProvider = unitsProvider;
    try {
      await this.scheduleReload({});
    } catch (error) {
      Logger.logWarning(loggerCategory, Logger.getExceptionMessage(error), Logger.getExceptionMetaData(error));
      Logger.logWarning(
        loggerCategory,
        "An exception occurred initializing the VarnixApp.quantityFormatter with the given UnitsProvider. Defaulting back to the internal units provider.",
      );
      this._unitsProvider = this.internalUnits;
      await this.scheduleReload({});
      return;
    }
    this.onUnitsProviderChanged.emit();
  }

  async resetToUseInternalUnitsProvider(): Promise<void> {
    if (this._unitsProvider !== this.internalUnits) await this.setUnitsProvider(this.internalUnits);
  }

  // Reloading

  private scheduleReload(intent: ReloadIntent): Promise<void> {
    this.pendingReloads++;
    const reload = this.lastReload.then(async () => {
      try {
        await this.executeReload(intent);
      } finally {
        this.pendingReloads--;
      }
      // What changes before the built-in types are there doesn't make the formatter ready.
      if (this.pendingReloads === 0 && this.hasStandardTypes) await this.finalizeReload();
    });
    // A failure is its caller's; the next reload runs all the same.
    this.lastReload = reload.catch(() => {});
    return reload;
  }

  private async executeReload({ formatsChanged, announcesUnitSystem }: ReloadIntent): Promise<void> {
    if (formatsChanged && this.formatsProvider) {
      await this.specRegistry.rebuild(this.formatsProvider, formatsChanged.formatsChanged);
      const { impliedUnitSystem } = formatsChanged;
      if (impliedUnitSystem) {
        this._activeUnitSystem = impliedUnitSystem;
        this.announcesUnitSystem = true;
      }
    }
    if (announcesUnitSystem) this.announcesUnitSystem = true;
    // All formats first: they belong to one moment.
    const system = this._activeUnitSystem;
    const definitions = [...this.quantityTypesRegistry.values()];
    const formats = definitions.map((definition) => this.getEffectiveProps(definition, system));
    for (const [index, definition] of definitions.entries())
      await this.loadSpecsOrDefaults(definition, system, formats[index]);
    await this.addAwaitedSpecs();
  }

  /** A stored format may have a unit of an app that is gone, or hasn't started yet. Other types mustn't wait for it. */
  private async loadSpecsOrDefaults(
    definition: QuantityTypeDefinition,
    system: UnitSystemKey,
    formatProps: FormatProps,
  ): Promise<void> {
    try {
      await this.loadSpecs(definition, formatProps);
    } catch (error) {
      if (!this.overrides.get(system)?.has(definition.key)) throw error;
      const message = `The chosen format of ${definition.key} can't be used: ${Logger.getExceptionMessage(error)}`;
      Logger.logWarning(loggerCategory, message);
      await this.loadSpecs(definition, this.getEffectiveProps(definition, system, true));
    }
  }

  private async loadSpecs(definition: QuantityTypeDefinition, formatProps: FormatProps): Promise<void> {
    const { key } = definition;
    const units = this._unitsProvider;
    const formatterSpec = await definition.generateFormatterSpec(formatProps, units);
    const parserSpec = await definition.generateParserSpec(formatProps, units, this.alternateUnitLabelsProvider);
    this.formatterSpecs.set(key, formatterSpec);
    this.parserSpecs.set(key, parserSpec);
  }

  private async finalizeReload(): Promise<void> {
    const collector = new FormattingReadyCollector();
    this.onBeforeFormattingReady.raiseEvent(collector);
    await collector.awaitAll();
    this._isReady = true;
    this.resolveInitialized();
    this.onFormattingReady.emit();
    if (!this.announcesUnitSystem) return;
    this.announcesUnitSystem = false;
    this.onActiveFormattingUnitSystemChanged.emit({ system: this._activeUnitSystem });
  }
}

const unitSystemsByName: Readonly<Record<string, UnitSystemKey | undefined>> = {
  metric: "metric",
  si: "metric",
  imperial: "imperial",
  "british-imperial": "imperial",
  uscustomary: "usCustomary",
  "us-customary": "usCustomary",
  us: "usCustomary",
  ussurvey: "usSurvey",
  "us-survey": "usSurvey",
  survey: "usSurvey",
};
