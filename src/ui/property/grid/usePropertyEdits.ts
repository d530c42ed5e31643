import { useCallback, useEffect, useRef, useState } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import type { PropertyUpdatedArgs } from "#ui/property/edit/legacy/PropertyEditor.ts";
import { shouldCommit } from "#ui/property/edit/legacy/shouldCommit.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import type { MutableCategorizedProperty } from "./model/GridItem.ts";
import type { IPropertyDataProvider } from "./PropertyData.ts";

/** What people do with the value of a row. */
export interface PropertyEdit {
  /** The record as it was when they began. */
  readonly record: PropertyRecord;
  readonly newValue?: PropertyValue;
  /** "kept" is shown until the new data comes. */
  readonly state: "typing" | "saving" | "kept";
  /** Why the new value wasn't taken. */
  readonly fault?: string;
}

/**
 * Saves a new value, and returns whether it was accepted. The text of an error that it throws is shown to people, who
 * can then go on with what they have typed.
 */
export type OnPropertyUpdated = (args: PropertyUpdatedArgs, parentCategorySelectionKey: string) => Promise<boolean>;

export interface PropertyEdits {
  /** Keyed by row. */
  readonly edits: ReadonlyMap<string, PropertyEdit>;
  readonly start: (item: MutableCategorizedProperty) => void;
  readonly commit: (item: MutableCategorizedProperty, newValue: PropertyValue) => void;
  readonly cancel: (item: MutableCategorizedProperty) => void;
  readonly cancelAll: () => void;
}

/**
 * Keeps the edits of a grid. They outlive their rows, which go when people scroll.
 *
 * @param subject what the properties are of. Another one ends all edits.
 * @param isLoading whether newer data is on its way
 */
export function usePropertyEdits(
  dataProvider: IPropertyDataProvider,
  onPropertyUpdated: OnPropertyUpdated | undefined,
  subject?: unknown,
  isLoading = false,
): PropertyEdits {
  const { translate } = UiComponents.useTranslation();
  const [edits, setEdits] = useState<ReadonlyMap<string, PropertyEdit>>(new Map());
  const set = useCallback((key: string, edit: PropertyEdit | undefined) => {
    setEdits((last) => {
      const next = new Map(last);
      if (edit) next.set(key, edit);
      else next.delete(key);
      return next;
    });
  }, []);
  const saves = useRef(0);
  /** How many changes of the data come from here. */
  const ownChanges = useRef(0);
  /** Whether the rows show what they may no longer be of. */
  const isOutdated = useRef(false);

  const commit = async (item: MutableCategorizedProperty, newValue: PropertyValue) => {
    const { key } = item;
    const edit = edits.get(key);
    if (edit?.state === "saving") return;
    const record = edit?.record ?? item.derivedRecord;
    if (!onPropertyUpdated || !shouldCommit(record.value, newValue)) return set(key, undefined);
    const saved: PropertyEdit = { record, newValue, state: "saving" };
    set(key, saved);
    saves.current++;
    ownChanges.current++;
    let fault: string | undefined;
    try {
      const isTaken = await onPropertyUpdated({ propertyRecord: record, newValue }, item.parentCategorySelectionKey);
      if (!isTaken) fault = translate("editor.refused");
    } catch (error) {
      fault = error instanceof Error ? error.message : String(error);
    }
    saves.current--;
    if (fault !== undefined) ownChanges.current = Math.max(ownChanges.current - 1, 0);
    const outcome: PropertyEdit = {
      record,
      newValue,
      ...(fault === undefined ? { state: "kept" } : { state: "typing", fault }),
    };
    // The row may be that of something else by now.
    setEdits((last) => (last.get(key) === saved ? new Map(last).set(key, outcome) : last));
  };
  const cancelAll = useCallback(() => setEdits(new Map()), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another subject ends all edits
  useEffect(() => {
    cancelAll();
    // It was a change of the data too, but those that are being saved are still to come.
    ownChanges.current = saves.current;
    isOutdated.current = isLoading;
  }, [subject, cancelAll]);
  useEffect(() => {
    if (!isLoading) isOutdated.current = false;
  }, [isLoading]);
  useEffect(
    () =>
      dataProvider.onDataChanged.addListener(() => {
        // What people are typing in another row outlives the change that they have made themselves. What couldn't be saved
        // outlives any: often it can be saved then, and the reason why it couldn't may be gone.
        if (ownChanges.current === 0) {
          isOutdated.current = true;
          const fault = translate("editor.outdated");
          return setEdits(
            (last) => new Map([...last].flatMap(([key, edit]) => (edit.fault ? [[key, { ...edit, fault }]] : []))),
          );
        }
        ownChanges.current--;
      }),
    [dataProvider, translate],
  );
  return {
    edits,
    start: useUnreactiveCallback((item) => {
      // People would change what they have left.
      if (isLoading && isOutdated.current) return;
      set(item.key, { record: item.derivedRecord, state: "typing" });
    }),
    commit: useUnreactiveCallback((item, newValue) => void commit(item, newValue)),
    cancel: useUnreactiveCallback((item) => set(item.key, undefined)),
    cancelAll,
  };
}

/** Returns the record that a row shows: with the new value while the data still has the old one. */
export function getShownRecord(record: PropertyRecord, edit: PropertyEdit | undefined): PropertyRecord {
  if (!edit?.newValue || edit.record !== record) return record;
  const { newValue } = edit;
  // A plain number's text is what people have typed, not what the format makes of it. That of a measured one has its unit.
  const isNumber =
    isPrimitiveValue(newValue) && typeof newValue.value === "number" && !record.property.kindOfQuantityName;
  return record.copyWithNewValue(
    isNumber ? { valueFormat: PropertyValueFormat.Primitive, value: newValue.value } : newValue,
  );
}
