/*
 * Turns content from the backend into table rows. The traverser drives the builder: `startItem`
 * opens a row, the appended records become its cells, and `finishItem` adds it to `rows`. The open
 * row is the state that these steps share, so they have to run in that order for one item after
 * another.
 */
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import type { Content, Item } from "#features/presentation/content/Content.ts";
import { createContentTraverser } from "#features/presentation/content/createContentTraverser.ts";
import { InternalPropertyRecordsBuilder } from "#features/presentation/content/records/InternalPropertyRecordsBuilder.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";

export interface TableCellDefinition {
  /** The name of the column. */
  readonly key: string;
  readonly record: PropertyRecord;
}

export interface TableRowDefinition {
  /** The first instance of the row, as a JSON text. */
  readonly key: string;
  /** What the instance is called. */
  readonly label: string;
  readonly cells: readonly TableCellDefinition[];
}

type WritableRow = TableRowDefinition & { readonly cells: TableCellDefinition[] };

/** Makes a row of each record. Related instances have no place in it. */
export class RowsBuilder extends InternalPropertyRecordsBuilder {
  readonly rows: TableRowDefinition[] = [];
  /**
   * Set only between the start and the end of an item. Records appended outside that time are
   * dropped.
   */
  private row: WritableRow | undefined;

  constructor(varnix: Pick<VarnixConnection, "key" | "name">) {
    const varnixKey = createVarnixKey(varnix);
    super(
      (item) => ({
        item,
        // `this` can't be used before `super` returns, but this function runs only later, during
        // the traversal, and then finds the row that is open.
        append: ({ record, fieldHierarchy: { field } }) => {
          if (!field.isNestedContentField()) this.row?.cells.push({ key: field.name, record });
        },
      }),
      (record) => {
        record.varnixKey = varnixKey;
      },
    );
  }

  override startItem(props: { readonly item: Item }): boolean {
    const { primaryKeys, label } = props.item;
    // Opened before the base class starts the item, so that whatever is appended from then on has
    // a row to go to.
    this.row = { key: JSON.stringify(primaryKeys[0]), label: label.displayValue, cells: [] };
    return super.startItem(props);
  }

  override finishItem(): void {
    if (this.row) this.rows.push(this.row);
    this.row = undefined;
    super.finishItem();
  }
}

export function createRows({ descriptor, contentSet }: Content, varnix: Pick<VarnixConnection, "key" | "name">) {
  // Rows pile up in a builder, so each content gets a new one.
  const builder = new RowsBuilder(varnix);
  createContentTraverser(builder, descriptor)(contentSet);
  return builder.rows;
}
