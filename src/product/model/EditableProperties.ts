import { ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import type { Content } from "#features/presentation/content/Content.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import { findField, getInnerFields } from "#features/presentation/content/records/findField.ts";
import { PresentationPropertyDataProvider } from "#features/presentation/properties/PresentationPropertyDataProvider.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue, type PropertyValue } from "#frontend/property/PropertyValue.ts";
import { text } from "#product/texts.ts";

/** Gives what is known of elements, and saves what people change of it. */
export class EditableProperties extends PresentationPropertyDataProvider {
  private readonly updateElements: FrontendToBackendMethods["updateElements"];

  constructor(varnix: VarnixConnection, updateElements: FrontendToBackendMethods["updateElements"]) {
    super({ varnix });
    this.updateElements = updateElements;
  }

  override async getContent(): Promise<Content | undefined> {
    const content = await super.getContent();
    for (const field of content?.descriptor.fields ?? []) protect(field, !isChangeable(field));
    return content;
  }

  /** Gives all elements of the grid the same value, in one step that can be undone. */
  async save(record: PropertyRecord, value: PropertyValue): Promise<void> {
    const content = await this.getContent();
    const field = content && findField(content.descriptor, record.property.name);
    if (!field?.isPropertiesField() || field.isReadonly || !isPrimitiveValue(value))
      throw new Error(`${record.property.displayLabel} can't be changed here`);
    const name = EntoJsNames.toJsName(field.properties[0].property.name);
    const elements = await this.getPropertyRecordInstanceKeys(record);
    const changes = elements.map(({ id }) => ({ id, [name]: value.value ?? null }));
    try {
      await this.updateElements(this.varnix.key, changes);
    } catch (error) {
      if (!ConflictingLocksError.isError(error) || !error.holders) throw error;
      throw new Error(text("properties.locked", { holders: error.holders }), { cause: error });
    }
  }
}

/** Elements keep codes, places and the like in records of their own. */
function isChangeable(field: Field): boolean {
  if (field.isReadonly || !field.isPropertiesField()) return false;
  const [{ property }, ...others] = field.properties;
  const isPlain = property.name === "UserLabel" || !property.classInfo.name.startsWith("FundoCore:");
  return isPlain && others.every((other) => other.property.name === property.name);
}

/** What a value consists of can't be changed on its own. */
function protect(field: Field, isReadonly: boolean): void {
  field.isReadonly = isReadonly;
  for (const inner of getInnerFields(field)) protect(inner, true);
}
