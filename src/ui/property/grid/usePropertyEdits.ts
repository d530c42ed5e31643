import { useCallback, useEffect, useRef, useState } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import type { PropertyUpdatedArgs } from "#ui/property/edit/legacy/PropertyEditor.ts";
import { shouldCommit } from "#ui/property/edit/legacy/shouldCommit.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import type { MutableCategorizedProperty, MutableGridItem } from "./model/GridItem.ts";
import type { IPropertyDataProvider } from "./PropertyData.ts";

/** What people do with the value of a row. */
export interface PropertyEdit {
  /** The record as it was when they began. */
  readonly record: PropertyRecord;
  readonly newValue?: PropertyValue;
  /** "kept" is shown until the new data comes. */
  readonly state: "typing" | "saving" | "kept";
  /** Why the new value wasn't taken, or what people should know before they save it. */
  readonly fault?: string;
  /** Whether the record is older than a value that was saved just before. */
  readonly isRepeated?: boolean;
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

export interface PropertyEditsOptions {
  readonly dataProvider: IPropertyDataProvider;
  readonly onPropertyUpdated: OnPropertyUpdated | undefined;
  /** The rows that are shown. */
  readonly items: readonly MutableGridItem[];
  /**
   * What the properties are of. Another one ends all edits. Without it, each change of the data does that which people haven't
   * made themselves: it may be of something else.
   */
  readonly subject?: unknown;
  /** Whether newer data is on its way. */
  readonly isLoading?: boolean;
}

/** Keeps the edits of a grid. They outlive their rows, which go when people scroll. */
export function usePropertyEdits({
  dataProvider,
  onPropertyUpdated,
  items,
  subject,
  isLoading = false,
}: PropertyEditsOptions): PropertyEdits {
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
  const hasSubject = subject !== undefined;
  useEffect(
    () =>
      dataProvider.onDataChanged.addListener(() => {
        // What people are typing in another row outlives the change that they have made themselves. What couldn't be saved
        // outlives any: often it can be saved then, and the reason why it couldn't may be gone.
        if (ownChanges.current === 0) {
          isOutdated.current = !hasSubject;
          const fault = translate("editor.outdated");
          return setEdits(
            (last) =>
              new Map(
                [...last].flatMap(([key, edit]) =>
                  edit.fault ? [[key, { ...edit, fault }]] : hasSubject ? [[key, edit]] : [],
                ),
              ),
          );
        }
        ownChanges.current--;
      }),
    [dataProvider, hasSubject, translate],
  );
  useEffect(() => {
    if (!hasSubject) return;
    const hasOtherValue = ([key, { record, state, fault, isRepeated }]: readonly [string, PropertyEdit]) => {
      if (state !== "typing" || fault !== undefined || isRepeated) return false;
      const item = items.find((candidate) => candidate.key === key);
      return item !== undefined && "derivedRecord" in item && shouldCommit(record.value, item.derivedRecord.value);
    };
    setEdits((last) => {
      const changed = [...last].filter(hasOtherValue);
      if (changed.length === 0) return last;
      const fault = translate("editor.outdated");
      return new Map([...last, ...changed.map(([key, edit]) => [key, { ...edit, fault }] as const)]);
    });
  }, [items, hasSubject, translate]);
  return {
    edits,
    start: useUnreactiveCallback((item) => {
      // People would change what they have left.
      if (isLoading && isOutdated.current) return;
      const isRepeated = edits.get(item.key)?.record === item.derivedRecord;
      set(item.key, { record: item.derivedRecord, state: "typing", isRepeated });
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
