/*
 * Shows the selected instances as rows and writes the rows that people choose back to the
 * selection. Keys come from level 0 of the storage, pass through `loadElementKeys`, and give
 * `usePresentationTable` what it loads columns and rows for. Chosen rows are stored at level 1,
 * which the table doesn't listen to, while the button above the table replaces the selection
 * itself and so what the table is about. `useArrangement` hands sorting, filters and chosen rows
 * to the next table that is mounted for the same model and keys.
 */
import { useCallback, useMemo, useState } from "react";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { formatNumber } from "#features/panels/tree/formatNumber.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import { Selectables } from "#features/presentation/selection/Selectables.ts";
import type { SelectionStorage } from "#features/presentation/selection/SelectionStorage.ts";
import { ColumnValuesFilter, isFilterable } from "#features/presentation/table/ColumnValuesFilter.tsx";
import type { TableRowDefinition } from "#features/presentation/table/RowsBuilder.ts";
import { TableCellRenderer } from "#features/presentation/table/TableCellRenderer.tsx";
import type { TableColumnDefinition } from "#features/presentation/table/useColumns.ts";
import { usePresentationTable } from "#features/presentation/table/usePresentationTable.ts";
import { useUnifiedSelectionKeys } from "#features/presentation/table/useUnifiedSelectionKeys.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import type { Column } from "#ui/kit/table/Column.ts";
import { Table } from "#ui/kit/table/Table.tsx";
import { listRowIds, type TableState } from "#ui/kit/table/TableState.ts";
import { loadElementKeys } from "./loadElementKeys.ts";
import { createFilterExpression, useArrangement } from "./useArrangement.ts";
import "./SelectionTable.css";

export interface SelectionTableProps {
  readonly varnix: VarnixConnection;
  readonly selectionStorage: SelectionStorage;
  readonly onRowDoubleClick?: (key: InstanceKey) => void;
}

interface Row extends Omit<TableRowDefinition, "cells"> {
  /**
   * The cells by their key, which equals the name of the column, so that a cell finds its record
   * without searching a list.
   */
  readonly records: ReadonlyMap<string, PropertyRecord>;
}

/** What belongs to elements has no place in the table, and would take long to find. */
const ruleset: Ruleset = {
  id: "selection-table",
  rules: [{ ruleType: "Content", specifications: [{ specType: "SelectedNodeInstances" }] }],
};
/** How many rows are loaded at once. */
const pageSize = 200;
const sourceName = "Selection table";

const getKey = ({ key }: Row) => key;
/**
 * Rows are identified by their instance key written as JSON. Ids in a kept arrangement can thus be
 * turned back into keys before any row is loaded.
 */
const parseRowId = (id: string) => JSON.parse(id) as InstanceKey;

const toRow = ({ key, label, cells }: TableRowDefinition): Row => ({
  key,
  label,
  records: new Map(cells.map((cell) => [cell.key, cell.record])),
});

/**
 * All that is selected, in a table that people sort and filter. Rows are selected within the selection: panels of
 * properties then show these alone, and everything again when no row is chosen.
 */
export function SelectionTable({ varnix, selectionStorage, onRowDoubleClick }: SelectionTableProps) {
  const { translate } = usePresentationTranslation();
  const varnixKey = createVarnixKey(varnix);
  const access = useMemo(() => createVarnixAccess({ varnix, hierarchyLevelSizeLimit: "unbounded" }), [varnix]);
  const selection = useMemo(
    () => ({
      getSelection: ({ level }: { readonly level: number }) =>
        loadElementKeys(access, selectionStorage.getSelection({ varnixKey, level })),
      selectionChange: {
        addListener: (listener: () => void) =>
          selectionStorage.selectionChangeEvent.addListener((args) => {
            // Leaves out level 1, where this table stores its own choices. Otherwise choosing a
            // row would make it load its keys again.
            if (args.varnixKey === varnixKey && args.level === 0) listener();
          }),
      },
    }),
    [selectionStorage, varnixKey, access],
  );
  const { keys, isLoading: isChanging } = useUnifiedSelectionKeys(selection);
  // Lets the column mapper and the button's handler read the newest keys. With `keys` itself as a
  // dependency, the mapper would be a new function after each change of the selection.
  const latestKeys = useLatestRef(keys);
  const columnMapper = useCallback(
    (definition: TableColumnDefinition): Column<Row> => ({
      id: definition.name,
      header: getHeader(definition),
      width: findWidth(definition.field),
      minWidth: 80,
      disableSorting: !isFilterable(definition.field),
      // A row may lack a record for a column, and its cell then stays empty.
      cell: ({ row }) => {
        const record = row.original.records.get(definition.name);
        return record && <TableCellRenderer record={record} />;
      },
      ...(isFilterable(definition.field) && {
        // The keys are read when the form is rendered, so it works with those of that moment
        // rather than those from when the columns were mapped.
        filterForm: (props) => (
          <ColumnValuesFilter {...props} varnix={varnix} keys={latestKeys.current} definition={definition} />
        ),
      }),
    }),
    [varnix, latestKeys],
  );
  const table = usePresentationTable({
    varnix,
    keys,
    ruleset,
    pageSize,
    columnMapper,
    rowMapper: toRow,
  });
  const { columns, rows, total, isLoading, loadMoreRows, sort, filter } = table;
  const { initialState, keep } = useArrangement({ owner: varnix, keys, columns, sort, filter });
  // Remembers the columns along with the rows, because a choice is valid only for the table it was
  // made in. Undefined means that nobody has chosen since mounting.
  const [chosen, setChosen] = useState<{ readonly columns: unknown; readonly keys: readonly InstanceKey[] }>();
  const chosenKeys = useMemo(() => {
    // An empty choice ends here with undefined instead of falling through to the kept arrangement.
    // Otherwise rows that people have just deselected would count as chosen again.
    if (chosen) return chosen.columns === columns && chosen.keys.length > 0 ? chosen.keys : undefined;
    // Until people choose something here, the rows of the arrangement that was taken over count as
    // chosen.
    const ids = initialState && listRowIds(initialState.selectedRowIds);
    return ids && ids.size > 0 ? Array.from(ids, parseRowId) : undefined;
  }, [chosen, columns, initialState]);
  const allColumns = useMemo((): readonly Column<Row>[] => {
    const name: Column<Row> = {
      id: "label",
      header: translate("table.name"),
      accessor: ({ label }) => label,
      width: 180,
      minWidth: 80,
      sticky: "left",
      disableSorting: true,
    };
    return [name, ...(columns ?? [])];
  }, [columns, translate]);
  const select = (selected: readonly Row[], state: TableState) => {
    keep(state);
    const place = { varnixKey, source: sourceName, level: 1 };
    const selectables = selected.map(({ key }) => parseRowId(key));
    // Stored for an empty choice as well, which is how `chosenKeys` tells "deselected" from "not
    // touched yet".
    setChosen({ columns, keys: selectables });
    if (selectables.length > 0) selectionStorage.replaceSelection({ ...place, selectables });
    else selectionStorage.clearSelection(place);
  };
  // These returns come after all hooks, as React needs the same hooks in the same order with each
  // render.
  if (keys.isEmpty) return <p className="selection-table-hint">{translate("table.nothing-selected")}</p>;
  if (!columns) return null;
  // In place of a category or a model, what it holds can be selected.
  const isHeld = !isChanging && keys.size !== Selectables.size(selectionStorage.getSelection({ varnixKey }));
  // With 50 keys, a filter that leaves 12 rows makes this true, while one that leaves none or all
  // 50 doesn't. Chosen rows make it true with or without a filter.
  const isPart = chosenKeys !== undefined || (table.isFiltered && total > 0 && total < keys.size);
  const selectOnlyThese = async () => {
    // Chosen rows go before the filter. Without them the table is asked for its keys, since `rows`
    // may hold just the first pages of what was found.
    const selectables = chosenKeys ?? (await table.loadKeys());
    // People may have selected something else meanwhile.
    if (latestKeys.current === keys) selectionStorage.replaceSelection({ varnixKey, source: sourceName, selectables });
  };
  return (
    <>
      {(isPart || isHeld) && (
        <div className="selection-table-found">
          <span role="status">
            {translate("table.found", {
              found: formatNumber(chosenKeys?.length ?? total),
              total: formatNumber(keys.size),
            })}
          </span>
          <Button size="small" onClick={() => selectOnlyThese().catch(UnexpectedErrors.handle)}>
            {translate("table.select-found")}
          </Button>
        </div>
      )}
      <Table
        // Other columns start again: without a filter, by name.
        key={getNumber(columns)}
        aria-label={translate("table.selected")}
        className="selection-table"
        density="extra-condensed"
        columns={allColumns}
        data={rows}
        getRowId={getKey}
        emptyTableContent={translate("table.no-matches")}
        isLoading={isLoading && rows.length === 0}
        hasMoreRows={rows.length < total}
        isSelectable
        onSelect={select}
        onRowClick={({ detail }, { original }) => {
          // The browser counts quick clicks in `detail`, so the second click of a double click has
          // 2, and a third in a row doesn't call the handler again.
          if (detail === 2) onRowDoubleClick?.(parseRowId(original.key));
        }}
        isSortable
        isArrangedByOwner
        initialState={initialState}
        onSort={(order, state) => {
          // Kept with each sorting, filtering and choice, so that a table mounted later can begin
          // from the last of them.
          keep(state);
          sort(order?.id, order?.isDescending);
        }}
        onFilter={(filters, state) => {
          // Each call passes the filters of all columns, which become one expression, so the new
          // one replaces the former as a whole.
          keep(state);
          filter(createFilterExpression(filters));
        }}
        isResizable
        columnResizeMode="expand"
        enableColumnReordering
        enableVirtualization
        // The next rows are there before people reach them.
        intersectionMargin={1500}
        onBottomReached={loadMoreRows}
      />
    </>
  );
}

/** Returns a width, in pixels, for the title of a column with its button, and for most values. */
function findWidth({ label, type }: Field): number {
  // Points have three numbers, with their units.
  const leastWidth = /^point/i.test(type.typeName) ? 210 : 150;
  // A label of 20 characters gives 8 * 20 + 56 = 216 pixels. One of 5 gives 96 and is raised to
  // 150, or to 210 for points; one of 40 gives 376 and is cut to 300.
  return Math.min(Math.max(8 * label.length + 56, leastWidth), 300);
}

/**
 * Holds its keys weakly, so numbering an array of columns doesn't keep it in memory.
 */
const numbers = new WeakMap<object, number>();
let lastNumber = 0;

/** Tells objects apart in keys of components. */
function getNumber(object: object): number {
  // The counter moves only for an object without a number. The same columns therefore keep their
  // key and the table its state, while a new array gets a new key and React mounts the table
  // afresh.
  const number = numbers.get(object) ?? ++lastNumber;
  numbers.set(object, number);
  return number;
}

/** Returns the label of a column. Where several have the same, it says whose property it is. */
function getHeader({ field, descriptor }: TableColumnDefinition): string {
  // Fields are compared by identity first, so that a field isn't taken for its own duplicate. Two
  // fields labelled "Height", of a wall and a door, become "Height (Wall)" and "Height (Door)".
  const isUnique = descriptor.fields.every((other) => other === field || other.label !== field.label);
  // Only fields of properties have a class to name. Others keep their plain label even when it
  // occurs twice.
  if (isUnique || !field.isPropertiesField()) return field.label;
  return `${field.label} (${field.properties[0].property.classInfo.label})`;
}
