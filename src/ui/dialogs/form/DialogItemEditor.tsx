/*
 * Draws the parts of one setting: its editor, its label and the lock that may go with it. Each
 * part follows its property through `useDialogItem`, so a change goes to the provider and comes
 * back to the other parts by its sync event, not by props. The form options decide whether the
 * editor or the label draws the lock, and the two conditions exclude each other, so that it
 * appears once.
 */
import { useContext, useMemo } from "react";
import type { BaseDialogItem, DialogItem } from "#frontend/property/DialogItem.ts";
import { PropertyEditorParamTypes } from "#frontend/property/PropertyDescription.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import type { UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SvgLock, SvgLockUnlocked } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { PropertyRecordEditor } from "#ui/property/edit/PropertyRecordEditor.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { FormOptionsContext } from "./FormOptions.ts";
import { useDialogItem } from "./useDialogItem.ts";
import "./form.css";

export interface DialogItemProps {
  readonly uiDataProvider: UiLayoutDataProvider;
  readonly item: DialogItem;
}

/** Edits one setting. A new value goes to the provider as soon as people have finished it. */
export function DialogItemEditor({ uiDataProvider, item }: DialogItemProps) {
  const { value, isDisabled, change } = useDialogItem(uiDataProvider, item);
  // The property editor works on records, so the plain value is wrapped in one. The record stays
  // the same until the value, the disabled state or the item changes, which lets the commit below
  // compare by identity.
  const record = useMemo(() => {
    const created = new PropertyRecord({ ...value, valueFormat: PropertyValueFormat.Primitive }, item.property);
    created.isDisabled = isDisabled;
    return created;
  }, [value, isDisabled, item]);
  const { hasLocksInEditors, shouldCommitOnChange } = useContext(FormOptionsContext);
  const editor = (
    <PropertyRecordEditor
      propertyRecord={record}
      editorSystem="new"
      shouldCommitOnChange={shouldCommitOnChange}
      size="small"
      onCommit={({ newValue }) => {
        // Passing through a field changes nothing.
        if (newValue === record.value || !isPrimitiveValue(newValue)) return;
        // The value is unwrapped here, and `displayValue` goes along so that the text shown stays
        // with the raw value.
        const { value: raw, displayValue } = newValue;
        if (isSettingValue(raw)) change({ value: raw, displayValue });
      }}
    />
  );
  // When locks don't belong in editors, `EditorLabel` draws the lock instead.
  if (!hasLocksInEditors || !item.lockProperty) return editor;
  return (
    <span className="uifw-editor-with-lock">
      {editor}
      <LockEditor uiDataProvider={uiDataProvider} item={item.lockProperty} />
    </span>
  );
}

/**
 * Null, undefined, arrays and plain objects are refused, so a commit with one of these leaves the
 * setting as it was. Dates need their own test because `typeof` calls them objects.
 */
function isSettingValue(value: unknown): value is string | number | boolean | Date {
  return ["string", "number", "boolean"].includes(typeof value) || value instanceof Date;
}

/** Says what a setting is, with the lock that holds its value, if it has one. */
export function EditorLabel({ uiDataProvider, item }: DialogItemProps) {
  const { isDisabled } = useDialogItem(uiDataProvider, item);
  const { name, displayLabel, editor } = item.property;
  // The presence of these params marks the label as suppressed, but it is hidden from view only if
  // `suppressLabelPlaceholder` is set as well. Otherwise it keeps its place in the row.
  const suppression = editor?.params?.find((params) => params.type === PropertyEditorParamTypes.SuppressEditorLabel);
  const { hasLocksInEditors } = useContext(FormOptionsContext);
  // In the data attributes, `|| undefined` makes React leave the attribute out. With false it
  // would write "false", and a selector for the bare attribute would still match.
  return (
    <>
      {item.lockProperty && !hasLocksInEditors && (
        <LockEditor uiDataProvider={uiDataProvider} item={item.lockProperty} />
      )}
      <label
        htmlFor={name}
        // Screen readers name the editor by it all the same.
        className={joinClasses("uifw-editor-label", suppression?.suppressLabelPlaceholder && "dxu-visually-hidden")}
        data-suppressed={suppression !== undefined || undefined}
        data-disabled={isDisabled || undefined}
      >
        {displayLabel || name}
      </label>
    </>
  );
}

/** A switch that holds a setting at its value. */
export function LockEditor({
  uiDataProvider,
  item,
}: Pick<DialogItemProps, "uiDataProvider"> & { readonly item: BaseDialogItem }) {
  const { translate } = useTranslation();
  // A lock is a setting with a property of its own, so it is read and changed like any other.
  const { value, isDisabled, change } = useDialogItem(uiDataProvider, item);
  // Anything but true counts as unlocked, also a missing value, and the first press then sets
  // true.
  const isLocked = value.value === true;
  return (
    <IconButton
      styleType="borderless"
      size="small"
      label={item.property.displayLabel || translate("toolSettings.toggleLock")}
      aria-pressed={isLocked}
      disabled={isDisabled}
      onClick={() => change({ value: !isLocked })}
    >
      {isLocked ? <SvgLock /> : <SvgLockUnlocked />}
    </IconButton>
  );
}
