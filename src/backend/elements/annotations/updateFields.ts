import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { isITextAnnotation } from "#backend/elements/ITextAnnotation.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { hostState } from "#backend/state/hostState.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { FieldRun } from "#common/text/FieldRun.ts";
import { formatFieldValue } from "#common/text/formatFieldValue.ts";
import { type TextBlock, traverseTextBlockComponent } from "#common/text/TextBlock.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { FormatSet } from "#quantity/format/FormatsProvider.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import { createFieldFormatting, type FieldFormatting, formatMagnitude } from "./fieldFormatting.ts";

/** The value of a property, with what its schema says of it. */
export interface FieldPropertyValue {
  readonly value: unknown;
  /** The full name of the quantity that numbers measure. */
  readonly kindOfQuantity?: string;
}

/** What fields are updated with. */
export interface UpdateFieldsContext {
  /** Leaves the fields of other elements alone. */
  readonly hostElementId?: Id64String;
  readonly formatting: FieldFormatting;
  /** `undefined` when there is no such value, or no such element any more. */
  getProperty(field: FieldRun): FieldPropertyValue | undefined;
}

/**
 * Registers a format set for fields that name it by this id. They use it whenever they are updated. The last one of an id
 * counts.
 */
export function registerFormatSet(id: string, formatSet: FormatSet): void {
  hostState.formatSets.set(id, formatSet);
}

export function createUpdateContext(
  varnix: VarnixDb,
  hostElementId: Id64String | undefined,
  isDeleted: boolean,
): UpdateFieldsContext {
  const { formatSet } = hostState;
  const formatSets = Array.from(hostState.formatSets, ([id, set]) => ({ id, formatSet: set }));
  return {
    ...(hostElementId !== undefined && { hostElementId }),
    formatting: createFieldFormatting({ varnix, formatSets, ...(formatSet && { formatSet }) }),
    getProperty: (field) =>
      isDeleted && field.propertyHost.elementId === hostElementId ? undefined : readProperty(varnix, field),
  };
}

/** Computes the text of a field again. Returns whether it has changed. */
export function updateField(field: FieldRun, context: UpdateFieldsContext): boolean {
  if (context.hostElementId !== undefined && field.propertyHost.elementId !== context.hostElementId) return false;
  const text = computeText(field, context) ?? FieldRun.invalidContentIndicator;
  if (text === field.cachedContent) return false;
  field.setCachedContent(text);
  return true;
}

function computeText(field: FieldRun, context: UpdateFieldsContext): string | undefined {
  try {
    const property = context.getProperty(field);
    const options = field.formatOptions;
    return (
      property &&
      formatFieldValue({
        value: property.value,
        options,
        formatMagnitude: (magnitude) =>
          formatMagnitude(magnitude, property.kindOfQuantity, options, context.formatting),
      })
    );
  } catch (error) {
    // The other fields of the text still show their values.
    Logger.logException(BackendLoggerCategory.VarnixDb, error);
    return undefined;
  }
}

/** Computes all fields of a text again. Returns whether any has changed. */
export function updateFields(textBlock: TextBlock, context: UpdateFieldsContext): boolean {
  let hasChanged = false;
  for (const { child } of traverseTextBlockComponent(textBlock))
    if (child instanceof FieldRun && updateField(child, context)) hasChanged = true;
  return hasChanged;
}

/** Like `updateFields`, but only for fields whose elements are in the model. Others keep their last text. */
export function updateLiveFields(textBlock: TextBlock, varnix: VarnixDb): boolean {
  const fields: FieldRun[] = [];
  for (const { child } of traverseTextBlockComponent(textBlock))
    if (child instanceof FieldRun && varnix.elements.tryGetElementProps(child.propertyHost.elementId))
      fields.push(child);
  if (fields.length === 0) return false;
  const context = createUpdateContext(varnix, undefined, false);
  return fields.filter((field) => updateField(field, context)).length > 0;
}

/**
 * Brings the fields of an annotation up to date. A failure is logged, and the change that brought it about goes on.
 * @param sourceId the element whose fields are meant; all when `undefined`
 * @param isDeleted whether that element is gone
 */
export function doUpdateFields(
  txn: EditTxn,
  annotationId: Id64String,
  sourceId?: Id64String,
  isDeleted: boolean = false,
): void {
  const { varnix } = txn;
  try {
    const element = varnix.elements.getElement(annotationId);
    if (!isITextAnnotation(element)) return;
    const context = createUpdateContext(varnix, sourceId, isDeleted);
    const changed = element.getTextBlocks().filter(({ textBlock }) => updateFields(textBlock, context));
    if (changed.length === 0) return;
    element.updateTextBlocks(changed);
    txn.updateElement(element.toJSON());
  } catch (error) {
    Logger.logException(BackendLoggerCategory.VarnixDb, error);
  }
}

function readProperty(varnix: VarnixDb, { propertyHost, propertyPath }: FieldRun): FieldPropertyValue | undefined {
  const { elementId, schemaName, className } = propertyHost;
  // The names come from a text that anybody may have written: only those of the schema get into the query.
  const { entoclass, properties } = varnix.getMetaData(`${schemaName}:${className}`);
  const wanted = propertyPath.propertyName.toLowerCase();
  const property = properties.values().find(({ name }) => name.toLowerCase() === wanted);
  if (!property) return undefined;
  const idColumn = isAspect(varnix, entoclass) ? "Element.Id" : "EntoInstanceId";
  const found = varnix.withQueryReader(
    `SELECT [${property.name}] FROM ${entoclass.replace(":", ".")} WHERE ${idColumn}=:id LIMIT 1`,
    (reader): unknown => (reader.step() ? reader.current[0] : undefined),
    new QueryBinder().bindId("id", elementId),
  );
  const { kindOfQuantity, primitiveType } = property.props;
  let value: unknown = found;
  for (const accessor of propertyPath.accessors ?? []) {
    if (typeof accessor === "number") value = Array.isArray(value) ? value.at(accessor) : undefined;
    else value = isRecord(value) ? value[accessor] : undefined;
  }
  if (value === undefined || value === null) return undefined;
  if (primitiveType === PrimitiveType.DateTime && typeof value === "string") value = new Date(value);
  return { value, ...(kindOfQuantity !== undefined && { kindOfQuantity }) };
}

function isAspect(varnix: VarnixDb, classFullName: string): boolean {
  for (
    let name: string | undefined = classFullName;
    name !== undefined;
    name = varnix.getMetaData(name).baseClasses.at(0)
  )
    if (name === "FundoCore:ElementAspect") return true;
  return false;
}
