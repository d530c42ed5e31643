import type { Id64String } from "#core/ids/Id64.ts";
import { type PresentationFormat, parseFormatString } from "#quantity/format/parseFormatString.ts";
import { EntoName } from "#schema/EntoName.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { SchemaView } from "./SchemaView.ts";
import type { SchemaViewClass } from "./SchemaViewClass.ts";
import type {
  EnumerationRecord,
  EnumeratorRecord,
  ItemRange,
  KindOfQuantityRecord,
  PropertyCategoryRecord,
  SchemaRecord,
} from "./SchemaViewData.ts";

/** Where the texts of a thing stand. */
interface NamedRecord {
  readonly nameStringIdx: number;
  readonly labelStringIdx: number;
  readonly descriptionStringIdx: number;
}

/**
 * Stands for one record of a view. It holds a position and reads every value when asked, so it is cheap to make and
 * stays right as long as the view lives.
 */
abstract class SchemaViewRecord {
  readonly view: SchemaView;
  readonly idx: number;

  constructor(view: SchemaView, idx: number) {
    this.view = view;
    this.idx = idx;
  }

  protected abstract get record(): NamedRecord;

  get name(): string {
    return this.text(this.record.nameStringIdx);
  }

  /** The text to show to people: the name, decoded, where there is no label. */
  get label(): string {
    return this.text(this.record.labelStringIdx) || EntoName.decode(this.name);
  }

  /** Empty where there is none. */
  get description(): string {
    return this.text(this.record.descriptionStringIdx);
  }

  protected text(stringIdx: number): string {
    return this.view.data.strings[stringIdx];
  }
}

/** A schema with all that it owns. */
export class SchemaViewSchema extends SchemaViewRecord {
  protected get record(): SchemaRecord {
    return this.view.data.schemas[this.idx];
  }

  get entoInstanceId(): Id64String {
    return this.record.entoInstanceId;
  }

  get alias(): string {
    return this.text(this.record.aliasStringIdx);
  }

  get version(): EntoVersion {
    const { readVersion, writeVersion, minorVersion } = this.record;
    return new EntoVersion(readVersion, writeVersion, minorVersion);
  }

  get classes(): SchemaViewClass[] {
    return mapRange(this.record.classes, (idx) => this.view.createClass(idx));
  }

  get enumerations(): SchemaViewEnumeration[] {
    return mapRange(this.record.enumerations, (idx) => new SchemaViewEnumeration(this.view, idx));
  }

  get kindsOfQuantity(): SchemaViewKindOfQuantity[] {
    return mapRange(this.record.koqs, (idx) => new SchemaViewKindOfQuantity(this.view, idx));
  }

  get propertyCategories(): SchemaViewPropertyCategory[] {
    return mapRange(this.record.propCategories, (idx) => new SchemaViewPropertyCategory(this.view, idx));
  }
}

function mapRange<T>({ start, count }: ItemRange, create: (idx: number) => T): T[] {
  return Array.from({ length: count }, (_, offset) => create(start + offset));
}

/** What the items of a schema have in common. */
export abstract class SchemaViewItem extends SchemaViewRecord {
  protected abstract override get record(): NamedRecord & { readonly schemaIdx: number };

  get schema(): SchemaViewSchema {
    return new SchemaViewSchema(this.view, this.record.schemaIdx);
  }

  /** "Schema:Item". */
  get fullName(): string {
    return `${this.schema.name}:${this.name}`;
  }
}

export class SchemaViewEnumeration extends SchemaViewItem {
  protected get record(): EnumerationRecord {
    return this.view.data.enumerations[this.idx];
  }

  get type(): EnumerationRecord["type"] {
    return this.record.type;
  }

  /** Whether only the listed values are allowed. */
  get isStrict(): boolean {
    return this.record.isStrict;
  }

  get enumerators(): SchemaViewEnumerator[] {
    const { enumeratorStart: start, enumeratorCount: count } = this.record;
    return mapRange({ start, count }, (idx) => new SchemaViewEnumerator(this.view, idx));
  }
}

export class SchemaViewEnumerator extends SchemaViewRecord {
  protected get record(): EnumeratorRecord {
    return this.view.data.enumerators[this.idx];
  }

  get value(): number | string {
    return this.record.value;
  }
}

export class SchemaViewKindOfQuantity extends SchemaViewItem {
  protected get record(): KindOfQuantityRecord {
    return this.view.data.koqs[this.idx];
  }

  /** The full name of the unit in which values are stored. */
  get persistenceUnit(): string {
    return this.text(this.record.persistenceUnitStringIdx);
  }

  get relativeError(): number {
    return this.record.relativeError;
  }

  /** The preferred one first. */
  get presentationFormats(): PresentationFormat[] {
    return this.record.presentationStringIdxs.map((idx) => parseFormatString(this.text(idx)));
  }
}

export class SchemaViewPropertyCategory extends SchemaViewItem {
  protected get record(): PropertyCategoryRecord {
    return this.view.data.propCategories[this.idx];
  }

  get entoInstanceId(): Id64String {
    return this.record.entoInstanceId;
  }

  get priority(): number {
    return this.record.priority;
  }
}
