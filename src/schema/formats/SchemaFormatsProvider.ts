/*
 * Answers a format name in two ways: an item of the schema "Formats" is returned as its own JSON,
 * while any other name is taken for a kind of quantity, whose candidates are tried in order until
 * one suits the unit system. The asynchronous path loads what it needs; the synchronous one walks
 * the same candidates but gives up at the first part that isn't loaded. Both end in the same
 * conversion, which also records the kind of quantity, so that a later change of unit system can
 * tell whose formats are outdated.
 */
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type {
  FormatDefinition,
  FormatsChangedArgs,
  SyncFormatsProvider,
  UnitSystemKey,
} from "#quantity/format/FormatsProvider.ts";
import { replaceSeparators, type Separators } from "#quantity/format/Separators.ts";
import { getCachedSchemaSync, getLoadedUnitSync } from "#schema/context/getLoadedUnitSync.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { ISchemaLocater } from "#schema/context/SchemaLocater.ts";
import { toSchemaContext } from "#schema/context/toSchemaContext.ts";
import type { ClassProps, FormatItemProps } from "#schema/json/SchemaProps.ts";
import { Format, type UnitReference } from "#schema/model/quantities/Format.ts";
import { KindOfQuantity, type PresentationFormatReference } from "#schema/model/quantities/KindOfQuantity.ts";
import { OverrideFormat } from "#schema/model/quantities/OverrideFormat.ts";
import { UnitSystem } from "#schema/model/quantities/UnitSystem.ts";
import { parseFullName, SchemaItemKey } from "#schema/SchemaItemKey.ts";
import { SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
import { SchemaLoggerCategory } from "#schema/SchemaLoggerCategory.ts";
import {
  getDecidingUnit,
  getFormatPropsForCandidate,
  getFormatSelectionCandidates,
  type ResolvedUnit,
} from "./getFormatSelectionCandidates.ts";
import { selectFormat } from "./selectFormat.ts";

/**
 * Finds the format in which a kind of quantity shows its values in a unit system, and the formats of the schema
 * "Formats" by their own names.
 */
export class SchemaFormatsProvider implements SyncFormatsProvider {
  /**
   * Raised when the unit system changes, with the full names of the kinds of quantity answered so
   * far.
   */
  readonly onFormatsChanged = new QoEvent<(args: FormatsChangedArgs) => void>();
  private readonly context: SchemaContext;
  private readonly separators: Separators | undefined;
  /** The kinds of quantity whose formats were handed out, by full name. */
  private readonly formatsRetrieved = new Set<string>();
  /**
   * Used when a call names no system of its own.
   */
  private _unitSystem: UnitSystemKey | undefined;

  /**
   * Without a unit system, kinds of quantity show their values in their default format. `separators` replace those of their
   * formats.
   */
  constructor(contextOrLocater: ISchemaLocater, unitSystem?: UnitSystemKey, separators?: Separators) {
    // A context is used as it is, so schemas that it has loaded already can be answered
    // synchronously. Any other locater gets a new context, which starts empty.
    this.context = toSchemaContext(contextOrLocater);
    this.separators = separators;
    this._unitSystem = unitSystem;
  }

  get unitSystem(): UnitSystemKey | undefined {
    return this._unitSystem;
  }

  /** Another unit system changes all formats that were answered so far. */
  set unitSystem(unitSystem: UnitSystemKey | undefined) {
    if (unitSystem === this._unitSystem) return;
    // Set before the event is raised, so that a listener that asks again at once gets the format
    // for the new system.
    this._unitSystem = unitSystem;
    this.onFormatsChanged.raiseEvent({ formatsChanged: Array.from(this.formatsRetrieved) });
  }

  /** Loads the schemas that it takes. What goes wrong is logged, and nothing answered. */
  async getFormat(name: string, system?: UnitSystemKey): Promise<FormatDefinition | undefined> {
    try {
      const [schemaName, itemName] = parseFullName(name);
      const schema = await this.context.getSchema(new SchemaKey(schemaName));
      if (schema === undefined) return undefined;
      // The system and the separators play no part here, and the name isn't recorded: such a
      // format stays the same whatever the unit system.
      if (schema.name === "Formats") return (await schema.getItem(itemName, Format))?.toJSON(true);
      // Awaited here so that a rejection lands in the `catch` below instead of reaching the
      // caller.
      return await this.getKindOfQuantityFormatFromSchema(new SchemaItemKey(itemName, schema.schemaKey), system);
    } catch (error) {
      Logger.logError(
        SchemaLoggerCategory.Formats,
        `Failed to find the format ${name}: ${CorvaneError.getErrorMessage(error)}`,
      );
      return undefined;
    }
  }

  /** Like `getFormat`, from what is loaded. Returns `undefined` when a part of the format isn't. */
  getFormatSync(name: string, system?: UnitSystemKey): FormatDefinition | undefined {
    const [schemaName, itemName] = parseFullName(name);
    const schema = getCachedSchemaSync(this.context, new SchemaKey(schemaName), SchemaMatchType.Latest);
    if (schema === undefined) return undefined;
    if (schema.name === "Formats") return schema.getItemSync(itemName, Format)?.toJSON(true);
    return this.getKindOfQuantityFormatFromSchemaSync(new SchemaItemKey(itemName, schema.schemaKey), system);
  }

  /**
   * Failing to find the item is logged here and ends in `undefined`; failures while selecting the
   * format pass on to `getFormat`, which logs them.
   */
  private async getKindOfQuantityFormatFromSchema(
    itemKey: SchemaItemKey,
    systemOverride?: UnitSystemKey,
  ): Promise<FormatDefinition | undefined> {
    let kindOfQuantity: KindOfQuantity | undefined;
    try {
      kindOfQuantity = await this.context.getSchemaItem(itemKey, KindOfQuantity);
    } catch (error) {
      Logger.logError(SchemaLoggerCategory.Formats, `Failed to find KindOfQuantity ${itemKey.fullName}`, () =>
        CorvaneError.getErrorProps(error),
      );
    }
    // `??` keeps an empty string as an override. It then counts as no system, so the default
    // format is chosen even if the provider has a unit system.
    const selected = kindOfQuantity && (await selectFormat(kindOfQuantity, systemOverride ?? this._unitSystem));
    return kindOfQuantity && selected && this.convertToFormatDefinition(selected.props, kindOfQuantity);
  }

  private getKindOfQuantityFormatFromSchemaSync(
    itemKey: SchemaItemKey,
    systemOverride?: UnitSystemKey,
  ): FormatDefinition | undefined {
    const schema = getCachedSchemaSync(this.context, itemKey.schemaKey, SchemaMatchType.Latest);
    const kindOfQuantity = schema?.getItemSync(itemKey.name, KindOfQuantity);
    const props = kindOfQuantity && this.getKindOfQuantityFormatPropsSync(kindOfQuantity, systemOverride);
    return kindOfQuantity && props && this.convertToFormatDefinition(props, kindOfQuantity);
  }

  /**
   * Tries the candidates as they are generated, the best first, and returns the first that suits.
   * `undefined` means either that a part isn't loaded or that nothing suits and there is no
   * default format.
   */
  private getKindOfQuantityFormatPropsSync(
    kindOfQuantity: KindOfQuantity,
    systemOverride = this._unitSystem,
  ): FormatProps | undefined {
    const { context } = this;
    for (const candidate of getFormatSelectionCandidates(kindOfQuantity, systemOverride)) {
      const format = candidate.type === "persistence" ? undefined : resolveFormatSync(context, candidate.format);
      // Stops instead of trying the next candidate: a worse one might suit, and the answer would
      // then change once this format is loaded.
      if (candidate.type !== "persistence" && format === undefined) return undefined;
      const reference = getDecidingUnit(candidate, format);
      const unit = reference && resolveUnitSync(context, reference);
      // The same holds for a unit that is named but not loaded. A candidate without a deciding
      // unit goes on: a presentation format without units is then turned down, and the default one
      // accepted.
      if (reference !== undefined && unit === undefined) return undefined;
      const props = getFormatPropsForCandidate(candidate, format, unit);
      if (props !== undefined) return props;
    }
    return undefined;
  }

  /** The props without what makes them an item of a schema, under the name and the texts of the kind of quantity. */
  private convertToFormatDefinition(
    formatProps: FormatItemProps & ClassProps,
    kindOfQuantity: KindOfQuantity,
  ): FormatDefinition {
    const {
      $schema,
      schema,
      schemaVersion,
      schemaItemType,
      customAttributes,
      originalEntoSpecMajorVersion,
      originalEntoSpecMinorVersion,
      ...definition
    } = formatProps;
    // The texts of the format step in when the kind of quantity has `undefined` for them; an empty
    // text of its own stays.
    const { fullName, label = formatProps.label, description = formatProps.description } = kindOfQuantity;
    // Recorded under the item's own full name, so "Pipes:BOTH" and "Pipes.BOTH" count as one.
    this.formatsRetrieved.add(fullName);
    const { separators } = this;
    const format = separators ? replaceSeparators(definition, separators) : definition;
    // The name and texts come after the spread, so they replace those of the format.
    return { ...format, name: fullName, label, description };
  }
}

/**
 * Needs the unit and, if it names one, its unit system too. While that system isn't loaded the
 * result is `undefined`, as for a missing unit, which ends the search.
 */
function resolveUnitSync(context: SchemaContext, reference: UnitReference): ResolvedUnit | undefined {
  const unit = getLoadedUnitSync(context, reference);
  // Covers two cases: no unit gives `undefined`, and a unit without a system is returned alone.
  // The latter then suits no group, so the search goes on to the next candidate.
  if (unit?.unitSystem === undefined) return unit && { unit };
  const { schemaKey, name } = unit.unitSystem;
  const unitSystem = getCachedSchemaSync(context, schemaKey, SchemaMatchType.Exact)?.getItemSync(name, UnitSystem);
  return unitSystem && { unit, unitSystemName: unitSystem.name };
}

function resolveFormatSync(
  context: SchemaContext,
  format: PresentationFormatReference,
): Format | OverrideFormat | undefined {
  // An override is at hand with the kind of quantity itself; a reference has to be looked up in
  // its schema, which may not be loaded.
  if (OverrideFormat.isOverrideFormat(format)) return format;
  return getCachedSchemaSync(context, format.schemaKey, SchemaMatchType.Exact)?.getItemSync(format.name, Format);
}
